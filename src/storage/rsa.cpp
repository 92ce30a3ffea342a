/*
 * Signs a short message with an RSA private key and gets it back from the signature with the
 * public key. privateEncrypt pads the message to the length of the modulus and raises it to the
 * private exponent by way of the two primes; publicDecrypt raises the signature to the public
 * exponent and accepts the outcome if the padding is intact. The matching key has to be set first:
 * without one its size is 0 bits, and both refuse.
 */
#include "storage/rsa.h"

#include <algorithm>

namespace
{
constexpr int mostBits = 1024;
constexpr size_t leastPadding = 8;

/** Padding begins with 0x00 0x01 and ends with 0x00. */
constexpr size_t paddingMarks = 3;

// BigInteger loads the least significant byte first, so the bytes are turned round in a copy.
juce::BigInteger readNumber (const juce::uint8* bigEndian, size_t size)
{
    juce::MemoryBlock littleEndian (bigEndian, size);
    std::reverse (littleEndian.begin(), littleEndian.end());
    juce::BigInteger number;
    number.loadFromMemoryBlock (littleEndian);
    return number;
}

template <size_t size>
juce::BigInteger readNumber (const std::array<juce::uint8, size>& bigEndian)
{
    return readNumber (bigEndian.data(), size);
}

juce::MemoryBlock writeNumber (const juce::BigInteger& number, size_t size)
{
    // The number comes least significant byte first and may be shorter than the block. Zeros added
    // at its end become leading zeros once it is reversed.
    auto block = number.toMemoryBlock();
    block.ensureSize (size, true);
    block.setSize (size);
    std::reverse (block.begin(), block.end());
    return block;
}

juce::BigInteger power (juce::BigInteger base, const juce::BigInteger& exponent, const juce::BigInteger& modulus)
{
    base.exponentModulo (exponent, modulus);
    return base;
}

// Rounds up to whole bytes: 1023 bits take 128. A key above the limit gives 0, which makes both
// callers refuse.
size_t getBlockSize (int bits) { return bits <= mostBits ? (size_t) (bits + 7) / 8 : 0; }
} // namespace

std::optional<juce::MemoryBlock> jRSA::privateEncrypt (const void* message, size_t size) const
{
    const auto blockSize = getBlockSize (privateKey.bits);
    if (size + leastPadding + paddingMarks > blockSize)
        return {};

    juce::MemoryBlock block (blockSize);
    block.fillWith (0xff);
    block[0] = 0;
    block[1] = 1;
    // A 16-byte message in a 128-byte block has this mark at 111, behind 0xff at 2 to 110.
    block[blockSize - size - 1] = 0;
    block.copyFrom (message, (int) (blockSize - size), size);

    const auto number = readNumber (static_cast<const juce::uint8*> (block.getData()), blockSize);
    if (number >= readNumber (privateKey.modulus))
        return {};

    // The two primes are a quarter of the work of the whole modulus.
    const auto p = readNumber (privateKey.primes[0]), q = readNumber (privateKey.primes[1]);
    const auto moduloP = power (number, readNumber (privateKey.primeExponents[0]), p);
    const auto moduloQ = power (number, readNumber (privateKey.primeExponents[1]), q);
    // Adding p keeps the difference from falling below zero before the last remainder is taken.
    const auto difference = (moduloP + p - moduloQ % p) % p;
    const auto quotient = difference * readNumber (privateKey.coefficient) % p;
    return writeNumber (moduloQ + quotient * q, blockSize);
}

std::optional<juce::MemoryBlock> jRSA::publicDecrypt (const void* signature, size_t size) const
{
    const auto blockSize = getBlockSize (publicKey.bits);
    if (size > blockSize)
        return {};

    const auto modulus = readNumber (publicKey.modulus);
    const auto number = readNumber (static_cast<const juce::uint8*> (signature), size);
    if (number >= modulus)
        return {};

    const auto block = writeNumber (power (number, readNumber (publicKey.exponent), modulus), blockSize);
    const auto* begin = reinterpret_cast<const juce::uint8*> (block.begin());
    const auto* end = begin + block.getSize();
    if (blockSize < leastPadding + paddingMarks || begin[0] != 0 || begin[1] != 1)
        return {};

    // The first byte that isn't 0xff has to be the closing zero, with at least eight 0xff before
    // it. What follows is the message.
    const auto* separator = std::find_if (begin + 2, end, [] (juce::uint8 byte) { return byte != 0xff; });
    if (separator == end || *separator != 0 || separator - (begin + 2) < (std::ptrdiff_t) leastPadding)
        return {};
    return juce::MemoryBlock (separator + 1, (size_t) (end - separator - 1));
}
