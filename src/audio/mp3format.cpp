#include "audio/mp3format.h"

#include <vector>

#include <mpg123.h>

namespace
{

juce::InputStream& streamOf (void* pointer) { return *static_cast<juce::InputStream*> (pointer); }

ssize_t readStream (void* stream, void* data, size_t bytes)
{
    return streamOf (stream).read (data, static_cast<int> (std::min<size_t> (bytes, 1 << 30)));
}

off_t seekInStream (void* pointer, off_t offset, int origin)
{
    auto& stream = streamOf (pointer);
    if (origin == SEEK_CUR)
        offset += stream.getPosition();
    else if (origin == SEEK_END)
        offset += stream.getTotalLength();

    return offset >= 0 && stream.setPosition (offset) ? offset : -1;
}

class Mp3Reader : public juce::AudioFormatReader
{
public:
    Mp3Reader (juce::InputStream* stream, const juce::String& name) : AudioFormatReader (stream, name)
    {
        long rate = 0;
        int channels = 0, encoding = 0;

        mpg123_param (decoder, MPG123_ADD_FLAGS, MPG123_QUIET | MPG123_FORCE_FLOAT, 0);
        if (mpg123_replace_reader_handle (decoder, readStream, seekInStream, nullptr) != MPG123_OK ||
            mpg123_open_handle (decoder, stream) != MPG123_OK ||
            mpg123_getformat (decoder, &rate, &channels, &encoding) != MPG123_OK || mpg123_scan (decoder) != MPG123_OK)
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
        if (mpg123_tell (decoder) == start || mpg123_seek (decoder, start, SEEK_SET) == start)
        {
            auto* const bytes = reinterpret_cast<unsigned char*> (interleaved.data());
            const size_t wanted = interleaved.size() * sizeof (float);
            size_t filled = 0, done = 0;
            int result = MPG123_OK;

            while (filled < wanted && (result == MPG123_OK || result == MPG123_NEW_FORMAT))
            {
                result = mpg123_read (decoder, bytes + filled, wanted - filled, &done);
                filled += done;
            }
        }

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
    mpg123_handle* const decoder = mpg123_new (nullptr, nullptr);
    std::vector<float> interleaved;
};

} // namespace

juce::AudioFormatReader* SafeMp3Format::createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails)
{
    auto reader = std::make_unique<Mp3Reader> (stream, getFormatName());

    if (reader->sampleRate > 0)
        return reader.release();

    if (!deleteStreamIfOpeningFails)
        reader->input = nullptr;

    return nullptr;
}
