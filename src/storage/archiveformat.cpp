#include "storage/archiveformat.h"

#include <juce_cryptography/juce_cryptography.h>

namespace archiveformat
{
namespace
{
constexpr char entryCipherKey[] = "every rig has a tone7k2m9x4q1w8e5r3t6";
constexpr int keyLength = sizeof (entryCipherKey) - 1;
static_assert (keyLength == 37);
} // namespace

void cipherArchiveEntry (void* data, size_t size, juce::uint32 seedA, juce::uint32 seedB, int entryIndex)
{
    static const juce::BlowFish cipher (entryCipherKey, keyLength);

    auto counterA = seedA;
    auto counterB = seedB + (juce::uint32) entryIndex;
    auto* bytes = static_cast<juce::uint8*> (data);

    for (size_t position = 0; position < size; position += 8)
    {
        auto left = counterA++;
        auto right = counterB++;
        cipher.encrypt (left, right);

        const auto keystream = (juce::uint64) right << 32 | left;
        for (size_t i = 0; i < 8 && position + i < size; ++i)
            bytes[position + i] ^= (juce::uint8) (keystream >> (8 * i));
    }
}
} // namespace archiveformat
