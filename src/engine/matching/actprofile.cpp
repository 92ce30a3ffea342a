/*
 * Stores a magnitude spectrum as two blocks, each with a magic number and a length: first a value
 * tree with the sample rate, then the bins as 32-bit floats. Reading goes through parse(), which
 * checks sizes, ranges and values. When that fails, the caller gets an empty spectrum and the
 * stream back at its old position. Writing lays out the same two blocks in memory and then
 * replaces the file in one step.
 */
#include "engine/matching/actprofile.h"

#include "common/atomicfile.h"
#include "common/userdoor.h"
#include "engine/core/optionstore.h"
#include "storage/valuetreefile.h"
#include <algorithm>
#include <cmath>

namespace
{
constexpr int treeMagic = 0x59264485, spectrumMagic = 0x15583726;
constexpr int largestTree = 1 << 16;
constexpr int fewestBins = 64, mostBins = 65536;

/** A block is a magic number, its length and its bytes. */
bool readBlock (juce::InputStream& stream, int magic, int largestSize, juce::MemoryBlock& block)
{
    if (stream.readInt() != magic)
        return false;
    const int size = stream.readInt();
    // The limit is checked before the bytes are read, so a damaged length can't ask for a huge
    // block. A stream that ends early delivers fewer bytes than announced and fails here.
    return size >= 0 && size <= largestSize && (int) stream.readIntoMemoryBlock (block, size) == size;
}

bool parse (juce::InputStream& stream, juce::ValueTree& tree, alignedbuffer<double>& spectrum)
{
    juce::MemoryBlock treeData, bins;
    if (!readBlock (stream, treeMagic, largestTree, treeData) ||
        !readBlock (stream, spectrumMagic, mostBins * (int) sizeof (float), bins))
        return false;

    tree = readValueTree (treeData);
    // A missing property reads as 0 and falls below the range. The negated comparison further down
    // also refuses a rate that is not a number.
    const double sampleRate = tree["samplerate"];
    // The length is counted in bins: the smallest good block has 256 bytes, which gives 64.
    const int length = (int) (bins.getSize() / sizeof (float));
    if (!(sampleRate >= 1000.0 && sampleRate <= 1000000.0) || length < fewestBins || !juce::isPowerOfTwo (length))
        return false;

    spectrum.allocate (length);
    juce::MemoryInputStream values (bins, false);
    for (auto& value : spectrum)
        value = values.readFloat();
    // Bins of zero are fine, but one negative, infinite or undefined value refuses the whole
    // profile.
    return std::all_of (spectrum.begin(), spectrum.end(), [] (double v) { return std::isfinite (v) && v >= 0.0; });
}
} // namespace

bool readActProfile (juce::InputStream& stream, double& sampleRate, alignedbuffer<double>& spectrum, bool showMessages,
                     const juce::String& path)
{
    const auto start = stream.getPosition();
    juce::ValueTree tree;
    if (!parse (stream, tree, spectrum))
    {
        spectrum.allocate (0);
        stream.setPosition (start);
        return false;
    }

    // Set only on success, so after a failure the caller's rate is unchanged.
    sampleRate = tree["samplerate"];
    // A tree without this property reads as 0 and counts as the older method.
    if ((int) tree["creationmethod"] < 1 && showMessages && !getIgnoreOldActProfiles() && !path.endsWith (".sa"))
        notifyUserLater ("ACT profile load",
                         "The ACT profile being loaded, " + path +
                             ", was originally created using an outdated method. Although it will still function "
                             "perfectly, it's recommended that you recreate this profile using the same input to "
                             "achieve a higher level of clarity.");
    return true;
}

juce::Result writeActProfile (const juce::File& file, double sampleRate, const alignedbuffer<double>& spectrum)
{
    const auto tree =
        writeValueTree (juce::ValueTree ("actprofile", { { "samplerate", sampleRate }, { "creationmethod", 1 } }));

    juce::MemoryOutputStream out;
    out.writeInt (treeMagic);
    out.writeInt ((int) tree.getSize());
    out << tree;
    out.writeInt (spectrumMagic);
    // In bytes, not bins: 4096 bins are announced as 16384. Only a power of two from 64 to 65536
    // bins can be read back.
    out.writeInt (spectrum.length() * (int) sizeof (float));
    for (const double value : spectrum)
        out.writeFloat ((float) value);
    return writeFileAtomically (file, out.getMemoryBlock());
}

juce::String getActProfilePath (const juce::String& path)
{
    // A dot counts only behind the last separator: "a.b/take" becomes "a.b/take.actprofile", while
    // "a/take.wav" becomes "a/take.actprofile".
    const int dot = path.lastIndexOfChar ('.');
    return (dot > path.lastIndexOfAnyOf ("/\\") ? path.substring (0, dot) : path) + ".actprofile";
}
