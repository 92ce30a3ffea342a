/*
 * Decodes MP3 through mpg123, which reads and seeks in a JUCE stream by two callbacks.
 * createReaderFor() first lets isMp3() try some frames with a decoder of its own, which puts the
 * stream back where it was, and only then builds an Mp3Reader. That reader takes the format from
 * the first frame, scans the stream for its length, and serves each request by decoding
 * interleaved floats and sorting them into channels.
 */
#include "audio/mp3format.h"

#include <vector>

#include <mpg123.h>

#include "audio/openreader.h"
#include "audio/soundonlystream.h"

namespace
{

juce::InputStream& streamOf (void* pointer) { return *static_cast<juce::InputStream*> (pointer); }

// The cap keeps the count within an int, which is what the stream's read() takes.
ssize_t readStream (void* stream, void* data, size_t bytes)
{
    return streamOf (stream).read (data, static_cast<int> (std::min<size_t> (bytes, 1 << 30)));
}

// Turns each origin into a position from the start: -128 from SEEK_END in 1000 bytes is 872.
// mpg123 expects the new position back, or -1.
off_t seekInStream (void* pointer, off_t offset, int origin)
{
    auto& stream = streamOf (pointer);
    if (origin == SEEK_CUR)
        offset += stream.getPosition();
    else if (origin == SEEK_END)
        offset += stream.getTotalLength();

    return offset >= 0 && stream.setPosition (offset) ? offset : -1;
}

// The callbacks have to be set before the handle is opened. MPG123_FORCE_FLOAT yields the floats
// that decode() counts on, and without a cleanup function mpg123 leaves the stream to its owner.
bool openStream (mpg123_handle* decoder, juce::InputStream& stream, long flags)
{
    mpg123_param (decoder, MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_FORCE_FLOAT | flags, 0);
    return mpg123_replace_reader_handle (decoder, readStream, seekInStream, nullptr) == MPG123_OK &&
           mpg123_open_handle (decoder, &stream) == MPG123_OK;
}

/** Decodes until the samples are full, the sound ends, or something else follows, which it returns. */
int decode (mpg123_handle* decoder, std::vector<float>& samples)
{
    auto* const bytes = reinterpret_cast<unsigned char*> (samples.data());
    const size_t wanted = samples.size() * sizeof (float);
    size_t filled = 0, done = 0;
    int result = MPG123_OK;

    // The first frame is announced by MPG123_NEW_FORMAT, so that must not end the loop. Where
    // decoding stops early, the rest of the samples keep their old values.
    while (filled < wanted && (result == MPG123_OK || result == MPG123_NEW_FORMAT))
    {
        result = mpg123_read (decoder, bytes + filled, wanted - filled, &done);
        filled += done;
    }

    return result;
}

/** Any other sound has places that look like a frame, and would be played as noise. Here one frame follows the other,
    and a WAV file says that it holds them. */
bool isMp3 (juce::InputStream& stream)
{
    constexpr int mp3InWav = 0x55;
    const auto start = stream.getPosition();
    const SoundOnlyStream file (stream);
    stream.setPosition (start);
    if (file.isWavOrAiff() && file.getCoding() != mp3InWav)
        return false;

    auto* const decoder = mpg123_new (nullptr, nullptr);
    std::vector<float> someFrames (5 * 2 * 1152);
    // With MPG123_NO_RESYNC junk is an error instead of something to skip. A stream that ends
    // before the buffer is full gives MPG123_DONE and still passes.
    const bool hasFrames = openStream (decoder, stream, MPG123_NO_RESYNC) && decode (decoder, someFrames) != MPG123_ERR;
    mpg123_delete (decoder);
    stream.setPosition (start);
    return hasFrames;
}

class Mp3Reader : public juce::AudioFormatReader
{
public:
    Mp3Reader (juce::InputStream* stream, const juce::String& name) : AudioFormatReader (stream, name)
    {
        long rate = 0;
        int channels = 0, encoding = 0;

        // A failure leaves the sample rate, the channels and the length at 0.
        if (!openStream (decoder, *stream, 0) || mpg123_getformat (decoder, &rate, &channels, &encoding) != MPG123_OK ||
            mpg123_scan (decoder) != MPG123_OK)
            return;

        // Whatever the frames behind the first one say, the recording stays as it begins.
        mpg123_format_none (decoder);
        mpg123_format (decoder, rate, channels, encoding);

        sampleRate = static_cast<double> (rate);
        bitsPerSample = 32;
        usesFloatingPointData = true;
        numChannels = static_cast<unsigned int> (channels);
        lengthInSamples = mpg123_length (decoder);
    }

    ~Mp3Reader() override { mpg123_delete (decoder); }

    bool readSamples (int* const* destinations, int numDestinations, int offset, juce::int64 start, int count) override
    {
        // Behind the end, and behind frames that can't be decoded, there is silence.
        interleaved.assign (static_cast<std::size_t> (count) * numChannels, 0.0f);
        // Reading on from the last position needs no seek. If a seek lands elsewhere, the zeros
        // stay.
        if (mpg123_tell (decoder) == start || mpg123_seek (decoder, start, SEEK_SET) == start)
            decode (decoder, interleaved);

        // Of two channels, sample i of the second is at 2 * i + 1. Destinations beyond the
        // recording's channels get zeros.
        for (int channel = 0; channel < numDestinations; ++channel)
            if (destinations[channel] != nullptr)
                for (int i = 0; i < count; ++i)
                    reinterpret_cast<float*> (destinations[channel])[offset + i] =
                        channel < static_cast<int> (numChannels)
                            ? interleaved[static_cast<std::size_t> (i) * numChannels +
                                          static_cast<std::size_t> (channel)]
                            : 0.0f;

        return true;
    }

private:
    // Made before the constructor's body runs and freed in the destructor, even if opening failed.
    mpg123_handle* const decoder = mpg123_new (nullptr, nullptr);
    std::vector<float> interleaved;
};

} // namespace

juce::AudioFormatReader* SafeMp3Format::createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails)
{
    if (!isMp3 (*stream))
    {
        if (deleteStreamIfOpeningFails)
            delete stream;
        return nullptr;
    }

    return openReader<Mp3Reader> (stream, getFormatName(), deleteStreamIfOpeningFails);
}
