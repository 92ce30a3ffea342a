/*
 * Decodes Ogg Opus with opusfile on top of a JUCE stream. The constructor scans the pages, rewinds
 * and lets the library open the same stream through the callbacks; sampleRate and lengthInSamples
 * stay zero unless all of that succeeds, and openReader goes by them. From then on decodeBlock
 * delivers the sound block by block, with nextStart as the place where the next one begins.
 */
#include "audio/opusformat.h"

#include <algorithm>
#include <vector>

#include <opusfile.h>

#include "audio/forwardreader.h"
#include "audio/oggpages.h"
#include "audio/openreader.h"

namespace
{

juce::InputStream& streamOf (void* pointer) { return *static_cast<juce::InputStream*> (pointer); }

const OpusFileCallbacks streamCallbacks{
    [] (void* stream, unsigned char* data, int bytes) { return streamOf (stream).read (data, bytes); },
    [] (void* stream, opus_int64 offset, int origin)
    {
        // SEEK_SET needs no change. With SEEK_END in a file of 1000 bytes, an offset of -100
        // becomes 900.
        if (origin == SEEK_CUR)
            offset += streamOf (stream).getPosition();
        else if (origin == SEEK_END)
            offset += streamOf (stream).getTotalLength();

        return offset >= 0 && streamOf (stream).setPosition (offset) ? 0 : -1;
    },
    [] (void* stream) -> opus_int64 { return streamOf (stream).getPosition(); },
    nullptr // the reader deletes the stream
};

/** The library compares the beginnings of all streams that stand side by side with each other. A film has a few, but a
    small file can hold hundreds of thousands. */
bool hasFewStreams (juce::InputStream& file)
{
    constexpr int mostStreams = 100;
    OggPages pages (file);
    int beginnings = 0;

    // Counts beginnings in an unbroken row: any other page sets the number back to 0, so
    // recordings that follow one another don't add up. The 101st in a row ends the scan.
    for (ogg_page page; beginnings <= mostStreams && pages.read (page);)
        beginnings = ogg_page_bos (&page) != 0 ? beginnings + 1 : 0;

    // The scan has moved the stream, and the library has to open it from the beginning.
    file.setPosition (0);
    return beginnings <= mostStreams;
}

class OpusReader : public ForwardReader
{
public:
    OpusReader (juce::InputStream* stream, const juce::String& name) : ForwardReader (stream, name)
    {
        if (!hasFewStreams (*stream))
            return;

        file = op_open_callbacks (stream, &streamCallbacks, nullptr, 0, nullptr);

        if (file == nullptr)
            return;

        const auto total = op_pcm_total (file, -1);

        if (total < 0)
            return;

        sampleRate = 48000;
        bitsPerSample = 16;
        usesFloatingPointData = true;
        numChannels = static_cast<unsigned int> (op_head (file, -1)->channel_count);
        lengthInSamples = total;
        // 4096 frames, or fewer for a short file: 1000 in all make a block of 1000.
        block.setSize (static_cast<int> (numChannels), static_cast<int> (std::min<juce::int64> (4096, total)));
    }

    // The file is null after a failed opening, which op_free accepts.
    ~OpusReader() override { op_free (file); }

private:
    void restart() override { nextStart = 0; }

    int decodeBlock() override
    {
        if (nextStart >= lengthInSamples)
            return 0;

        const auto start = nextStart;
        const int length = block.getNumSamples();
        // Moves on before decoding, so that a damaged place costs silence but can't hold up the
        // reader.
        nextStart += length;
        block.clear(); // what can't be decoded is silent, and the next block comes in its time

        // Seeks when the decoder isn't where this block begins, as after restart() or after a
        // block that broke off.
        if (op_pcm_tell (file) != start && op_pcm_seek (file, start) != 0)
            return length;

        for (int filled = 0; filled < length;)
        {
            // The decoder counts the floats of all channels together, but returns frames.
            interleaved.resize (static_cast<std::size_t> (length - filled) * numChannels);
            int link = 0;
            const int frames = op_read_float (file, interleaved.data(), static_cast<int> (interleaved.size()), &link);

            // 0 is the end, a negative number a gap or damage. Either way the rest of the block
            // stays silent.
            if (frames <= 0)
                break;

            const int channels = op_channel_count (file, link);

            for (int channel = 0; channel < std::min (channels, block.getNumChannels()); ++channel)
                for (int i = 0; i < frames; ++i)
                    block.setSample (channel, filled + i,
                                     interleaved[static_cast<std::size_t> (i * channels + channel)]);

            filled += frames;
        }

        return length;
    }

    const int* getBlock (int channel) const override
    {
        // With usesFloatingPointData set, JUCE takes the bits behind these int pointers as floats.
        return reinterpret_cast<const int*> (block.getReadPointer (channel));
    }

    OggOpusFile* file = nullptr;
    juce::AudioBuffer<float> block;
    juce::int64 nextStart = 0;
    std::vector<float> interleaved;
};

} // namespace

juce::Array<int> OggOpusAudioFormat::getPossibleSampleRates()
{
    return { 8000, 11025, 12000, 16000, 22050, 32000, 44100, 48000, 88200, 96000, 176400, 192000 };
}

juce::StringArray OggOpusAudioFormat::getQualityOptions()
{
    return { "64 kbps",  "80 kbps",  "96 kbps",  "112 kbps", "128 kbps", "160 kbps",
             "192 kbps", "224 kbps", "256 kbps", "320 kbps", "500 kbps" };
}

juce::AudioFormatReader* OggOpusAudioFormat::createReaderFor (juce::InputStream* stream,
                                                              bool deleteStreamIfOpeningFails)
{
    return openReader<OpusReader> (stream, getFormatName(), deleteStreamIfOpeningFails);
}
