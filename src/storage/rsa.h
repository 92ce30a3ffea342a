#pragma once

#include <array>
#include <juce_core/juce_core.h>
#include <optional>

/** The key records as they are stored: numbers big-endian, right-aligned, for moduli of up to 1024 bits. */
struct RsaPublicKey
{
    juce::uint16 bits = 0;
    std::array<juce::uint8, 128> modulus{}, exponent{};
};

struct RsaPrivateKey
{
    juce::uint16 bits = 0;
    std::array<juce::uint8, 128> modulus{}, publicExponent{}, exponent{};
    std::array<std::array<juce::uint8, 64>, 2> primes{}, primeExponents{};
    std::array<juce::uint8, 64> coefficient{};
};

/** Signs a short message, such as a digest, and reads it back from its signature (PKCS #1 v1.5, block type 1). */
class jRSA
{
public:
    void setPublicKey (const RsaPublicKey& key) { publicKey = key; }
    void setPrivateKey (const RsaPrivateKey& key) { privateKey = key; }

    /** The signature, as long as the modulus. Nothing when the message is too long for the key. */
    std::optional<juce::MemoryBlock> privateEncrypt (const void* message, size_t size) const;

    /** The signed message. Nothing when the signature wasn't made with the matching private key. */
    std::optional<juce::MemoryBlock> publicDecrypt (const void* signature, size_t size) const;

private:
    RsaPublicKey publicKey;
    RsaPrivateKey privateKey;
};
