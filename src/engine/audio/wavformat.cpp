/*
 * Walks through the chunks of a RIFF file before JUCE's WAV reader gets it, and refuses the file
 * when a chunk other than the sound runs past the end of the stream.
 */
#include "engine/audio/wavformat.h"

namespace
{

constexpr int makeId (const char (&text)[5])
{
    return static_cast<int> (juce::ByteOrder::makeInt (text[0], text[1], text[2], text[3]));
}

/** Whether every part of the file is there. The sound itself may be cut off. */
bool isComplete (juce::InputStream& stream)
{
    if (stream.readInt() != makeId ("RIFF"))
        return false;

    const auto length = static_cast<juce::uint32> (stream.readInt());
    const auto end = std::min (stream.getPosition() + length, stream.getTotalLength());
    stream.skipNextBytes (4);

    while (stream.getPosition() < end)
    {
        const int id = stream.readInt();
        // Unsigned, as a size of 2^31 or more would be negative as an int and send the walk
        // backwards.
        const auto size = static_cast<juce::uint32> (stream.readInt());

        if (stream.getPosition() + size > stream.getTotalLength())
            return id == makeId ("data");

        // Chunks are padded to an even length: a size of 5 moves on by 6.
        stream.setPosition (stream.getPosition() + size + (size & 1));
    }

    return true;
}

} // namespace

juce::AudioFormatReader* safeWavFormat::createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails)
{
    const auto start = stream->getPosition();
    const bool isReadable = isComplete (*stream);
    // The reader parses the header anew, so it must start where the check did.
    stream->setPosition (start);

    if (isReadable)
        return WavAudioFormat::createReaderFor (stream, deleteStreamIfOpeningFails);

    if (deleteStreamIfOpeningFails)
        delete stream;

    return nullptr;
}
