/*
 * Presents a WAV, RF64 or AIFF file as a shorter one that holds just a format and a sound chunk.
 * The constructor walks the chunks once, remembers where the sound lies and writes a new head in
 * memory. Reading then joins that head and the sound, which still comes from the source, and
 * position counts within the joined whole. If the constructor gives up early, head and soundSize
 * stay empty and the stream has length 0.
 */
#include "audio/soundonlystream.h"

#include <algorithm>

namespace
{
// The first letter becomes the lowest byte, as readInt() gives it, so the names compare directly
// in AIFF files too.
constexpr int makeId (const char (&text)[5])
{
    return static_cast<int> (juce::ByteOrder::makeInt (text[0], text[1], text[2], text[3]));
}

constexpr size_t shortestFormat = 16;

// Beyond any format, any number of notes, and any recording that is loaded.
constexpr juce::int64 longestFormat = 64, longestSound = 1 << 30;
// An empty chunk takes just 8 bytes, so a file could hold very many of them.
constexpr int mostChunks = 10000;

// Where an AIFF file says how long it is, beside the size of its sound.
constexpr int framesOffset = 2;
const auto mostFrames = juce::ByteOrder::swapIfLittleEndian (0x7fffffffu);
} // namespace

SoundOnlyStream::SoundOnlyStream (juce::InputStream& file) : source (file)
{
    const int letters = file.readInt();
    const bool isAiff = letters == makeId ("FORM");
    if (!isAiff && letters != makeId ("RIFF") && letters != makeId ("RF64"))
        return;

    // Unsigned, so that a size of 2 GB or more doesn't turn negative.
    const auto readSize = [&] { return (juce::uint32) (isAiff ? file.readIntBigEndian() : file.readInt()); };
    const int formatId = isAiff ? makeId ("COMM") : makeId ("fmt ");
    const int soundId = isAiff ? makeId ("SSND") : makeId ("data");
    const juce::int64 emptySound = isAiff ? 8 : 0; // which has a head of its own
    // Set before the chunks are looked at: isWavOrAiff() is true even if no usable sound turns up.
    isChunked = true;
    const juce::int64 allSize = readSize(), end = file.getPosition() + allSize;
    const int type = file.readInt();
    juce::MemoryBlock format;
    juce::int64 longSize = 0; // of sound that is too long for a chunk
    juce::Range<juce::int64> sound;

    for (int chunks = 0; chunks < mostChunks && !file.isExhausted() && (format.isEmpty() || sound.isEmpty()); ++chunks)
    {
        const int id = file.readInt();
        const juce::int64 size = readSize(), start = file.getPosition(), rest = file.getTotalLength() - start;
        if (id == formatId)
            file.readIntoMemoryBlock (format, (ssize_t) std::min (size, longestFormat));
        else if (id == makeId ("ds64"))
        {
            file.skipNextBytes (8);
            longSize = file.readInt64();
        }
        else if (id == soundId)
        {
            // A program that was interrupted didn't come to write how much it had recorded.
            const bool isUnfinished = size <= emptySound && end <= start + size;
            const auto told = longSize > 0 ? longSize : size;
            sound = { start, start + std::min ({ isUnfinished ? rest : told, rest, longestSound }) };
        }
        // Chunks begin at even places: one of 5 bytes takes up 6.
        file.setPosition (start + size + (size & 1));
    }
    if (format.isEmpty() || sound.getLength() <= emptySound)
        return;

    // Fills up with zeros to at least 16 bytes and an even number, 17 becoming 18, so that the new
    // head needs no padding.
    format.ensureSize (std::max (shortestFormat, (format.getSize() + 1) & ~(size_t) 1), true);
    coding = isAiff ? 0 : juce::ByteOrder::littleEndianShort (format.getData());
    constexpr int wholeNumbers = 1, realNumbers = 3, moreBehind = 0xfffe;
    if (!isAiff && coding != wholeNumbers && coding != realNumbers && coding != moreBehind)
        return; // JUCE would look for Vorbis in some
    if (isAiff && juce::ByteOrder::bigEndianInt (&format[framesOffset]) == 0) // interrupted, too
        format.copyFrom (&mostFrames, framesOffset, sizeof (mostFrames));

    soundStart = sound.getStart();
    soundSize = sound.getLength();
    juce::MemoryOutputStream out (head, false);
    const auto writeSize = [&] (juce::int64 size)
    { isAiff ? out.writeIntBigEndian ((int) size) : out.writeInt ((int) size); };
    const auto formatSize = (juce::int64) format.getSize();
    out.writeInt (isAiff ? makeId ("FORM") : makeId ("RIFF"));
    // The type, two chunk heads of 8 bytes and their contents: a format of 16 and a sound of 1000
    // bytes give 1036. An RF64 file can become RIFF because longestSound fits the 32 bits.
    writeSize (4 + 8 + formatSize + 8 + soundSize);
    out.writeInt (type);
    out.writeInt (formatId);
    writeSize (formatSize);
    out << format;
    out.writeInt (soundId);
    writeSize (soundSize);
}

bool SoundOnlyStream::setPosition (juce::int64 newPosition)
{
    position = std::clamp<juce::int64> (newPosition, 0, getTotalLength());
    return true;
}

// A read may span both parts: with a head of 44 bytes, 100 bytes from position 40 are 4 from the
// head and up to 96 from the start of the sound.
int SoundOnlyStream::read (void* destination, int size)
{
    const auto headSize = (juce::int64) head.getSize();
    const auto fromHead = (int) std::clamp<juce::int64> (headSize - position, 0, size);
    if (fromHead > 0)
        head.copyTo (destination, (int) position, (size_t) fromHead);
    position += fromHead;

    const auto wanted = (int) std::min<juce::int64> (size - fromHead, getTotalLength() - position);
    if (wanted <= 0 || !source.setPosition (soundStart + position - headSize))
        return fromHead;
    // A failed read counts as nothing, and the position moves by what really arrived.
    const int fromSound = std::max (0, source.read (static_cast<char*> (destination) + fromHead, wanted));
    position += fromSound;
    return fromHead + fromSound;
}
