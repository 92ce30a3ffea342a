/*
 * Walks the chunks of a WAV file before JUCE's own reader does, and lets that reader have the file
 * only if no chunk whose size it believes runs past the end.
 */
#include "audio/wavformat.h"

#include <algorithm>

namespace
{

constexpr int makeId (const char (&text)[5])
{
    return static_cast<int> (juce::ByteOrder::makeInt (text[0], text[1], text[2], text[3]));
}

/** The parts whose size JUCE believes. */
constexpr int believed[] = { makeId ("bext"), makeId ("smpl"), makeId ("inst"),
                             makeId ("INST"), makeId ("cue "), makeId ("LIST") };

/** Whether the file has all the notes and markers that it announces. */
bool isHonest (juce::InputStream& stream)
{
    // Anything else is refused, RF64 included.
    if (stream.readInt() != makeId ("RIFF"))
        return false;

    const auto length = static_cast<juce::uint32> (stream.readInt());
    // The size in the head may be too large, so the real end of the file also limits the walk.
    const auto end = std::min (stream.getPosition() + length, stream.getTotalLength());
    stream.skipNextBytes (4);

    while (stream.getPosition() < end)
    {
        const int id = stream.readInt();
        const auto size = static_cast<juce::uint32> (stream.readInt());

        // Sound that is cut off does no harm.
        if (stream.getPosition() + size > stream.getTotalLength())
            return std::none_of (std::begin (believed), std::end (believed), [id] (int other) { return id == other; });

        stream.setPosition (stream.getPosition() + size + (size & 1));
    }

    return true;
}

} // namespace

juce::AudioFormatReader* SafeWavFormat::createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails)
{
    const auto start = stream->getPosition();
    const bool isReadable = isHonest (*stream);
    // The check has moved the stream, and JUCE's reader starts from the head again.
    stream->setPosition (start);

    if (isReadable)
        return WavAudioFormat::createReaderFor (stream, deleteStreamIfOpeningFails);

    // A refusal treats the stream as a failed opening does: it is deleted on request and otherwise
    // stays with the caller.
    if (deleteStreamIfOpeningFails)
        delete stream;

    return nullptr;
}
