/*
 * Signs short messages with a fixed 512-bit key, reads them back and holds the signature against a
 * known one. Both tests get their key from makeKeys, which fills the public and the private half
 * from hex text through put. The second test hands in input that must be refused, and there an
 * empty result is the sign of success.
 */
#include "storage/rsa.h"

#include <gtest/gtest.h>

namespace
{
// Sets the number at the end of its field, as the most significant byte comes first: "010001"
// gives three bytes, which fill the last three places. Hex for more bytes than the field has would
// make the copy start before it.
template <size_t size>
void put (std::array<juce::uint8, size>& field, const juce::String& hex)
{
    juce::MemoryBlock bytes;
    bytes.loadFromHexString (hex);
    std::copy (bytes.begin(), bytes.end(), field.end() - bytes.getSize());
}

const juce::String modulus = "9e3b7e2283873dcfdc8adc5625d219cda9cb25e040259f342f0224cb409815f5"
                             "de8b39d515b015e66af515181866ab854b085e4470b6cb3b0cc3160ed705893f";

jRSA makeKeys()
{
    RsaPublicKey known;
    known.bits = 512;
    put (known.modulus, modulus);
    put (known.exponent, "010001");

    RsaPrivateKey secret;
    secret.bits = 512;
    put (secret.modulus, modulus);
    put (secret.primes[0], "cec52f9432885c77a5d7ba518c907da267e598d79b36b202afcbb23e66590d3e");
    put (secret.primes[1], "c3e9b352eea9003ec7273d150e2f4050a967322e7b7ea24bf1537a7f59a08ddf");
    put (secret.primeExponents[0], "5b3b06a4f2276ae3289e2ad2ab24699a6e47b78335d6d769848b1ef0bfd9b940");
    put (secret.primeExponents[1], "bbf5e6502320aac0421b160dc8157df25e76a8b9e89e0dfcf8b3490d6e1c9e26");
    put (secret.coefficient, "2e02b5303a945b72d781c1f9b78a1df2f1875e59ca77d4a9a9f7008935731621");

    jRSA rsa;
    rsa.setPublicKey (known);
    rsa.setPrivateKey (secret);
    return rsa;
}
} // namespace

TEST (Rsa, MakesAndReadsTheSignatureThatOtherToolsMake)
{
    // openssl rsautl -sign with the same key
    const auto expected = "5c72a49297910ad00c6f8413188c2b8686cae09128aa7818f2b1df512649e9ba"
                          "353adb2cde69d9b0d806219f6f8995566cbe7ff052a610671fa1721effedd83b";
    const juce::String message = "0123456789abcdef";
    const auto rsa = makeKeys();

    const auto signature = rsa.privateEncrypt (message.toRawUTF8(), 16);
    ASSERT_TRUE (signature.has_value());
    // 512 bits are 64 bytes. The group size 0 leaves out the spaces that would otherwise stand
    // between the bytes.
    EXPECT_EQ (juce::String::toHexString (signature->getData(), 64, 0), expected);

    const auto read = rsa.publicDecrypt (signature->getData(), 64);
    ASSERT_TRUE (read.has_value());
    EXPECT_EQ (read->toString(), message);
}

TEST (Rsa, RefusesWhatNeverWasSigned)
{
    const auto rsa = makeKeys();
    auto signature = *rsa.privateEncrypt ("digest", 6);
    signature[20] ^= 1;
    EXPECT_FALSE (rsa.publicDecrypt (signature.getData(), 64));

    juce::MemoryBlock tooLarge (65);
    tooLarge.fillWith (0xff);
    // 64 bytes of 0xff are a number above the modulus, which starts with 0x9e. The next line is
    // refused for its length already.
    EXPECT_FALSE (rsa.publicDecrypt (tooLarge.getData(), 64));
    EXPECT_FALSE (rsa.publicDecrypt (tooLarge.getData(), 65));

    // The padding takes at least 11 bytes, so a key of 64 bytes signs up to 53. The next line asks
    // for 54.
    EXPECT_TRUE (rsa.privateEncrypt (tooLarge.getData(), 64 - 11));
    EXPECT_FALSE (rsa.privateEncrypt (tooLarge.getData(), 64 - 10));
    EXPECT_FALSE (jRSA().privateEncrypt ("digest", 6));
    EXPECT_FALSE (jRSA().publicDecrypt ("digest", 6));
}
