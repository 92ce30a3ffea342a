/*
 * Decodes FLAC through libFLAC's callbacks into one block of integers per channel, which
 * ForwardReader then hands out. decodeBlock() drives the decoder, which calls back for bytes, for
 * the format, for damage and for finished samples. The constructor decodes up to the first sound
 * to prove that there is some, finds the length if the header gives none, and starts again.
 * Between callbacks soundEnd and damagedFrames tell real sound from frames that damage has
 * silenced.
 */
#include "audio/flacformat.h"

#include <algorithm>
#include <utility>
#include <vector>

#include <FLAC/stream_decoder.h>

#include "audio/forwardreader.h"
#include "audio/openreader.h"

namespace
{

class FlacReader : public ForwardReader
{
public:
    FlacReader (juce::InputStream* stream, const juce::String& name)
        : ForwardReader (stream, name), fileStart (stream->getPosition())
    {
        restart();
        FLAC__stream_decoder_process_until_end_of_metadata (decoder.get());

        // Without a sample rate no stream info has arrived, and there is no channel to decode
        // into.
        while (sampleRate > 0 && soundEnd == 0 && decodeBlock() > 0)
        {
        }
        // The numbering needn't begin at 0: a first frame of 4096 samples numbered from 48000
        // gives soundEnd 52096 and begin 48000, which has to come off the end that findEnd()
        // returns.
        if (soundEnd == 0)
            lengthInSamples = 0; // whatever it promises, nothing can be decoded
        else if (const auto begin = soundEnd - blockLength; lengthInSamples == 0)
            lengthInSamples = findEnd() - begin;
        restart();
    }

private:
    /** Not every encoder knows the length in time, but each frame says where it stands. Decoding them all would take
        seconds: a small file can hold hours of silence. */
    juce::int64 findEnd()
    {
        // Tries the last 1024 bytes, then 4096, 16384 and so on, until a good frame turns up or
        // the part reaches back to fileStart. Each part is decoded to its end, which leaves
        // soundEnd at the last good frame.
        const auto fileEnd = input->getTotalLength();
        auto begin = fileEnd;
        soundEnd = 0;
        for (juce::int64 part = 1024; soundEnd == 0 && begin > fileStart; part *= 4)
        {
            begin = std::max (fileStart, fileEnd - part);
            input->setPosition (begin);
            // Drops bytes buffered from the old position and lets the decoder look for a frame
            // again, even after it has reached the end.
            FLAC__stream_decoder_flush (decoder.get());
            while (decodeBlock() > 0)
            {
            }
        }
        return soundEnd;
    }

    void restart() override
    {
        damagedFrames = 0;
        input->setPosition (fileStart);
        decoder.reset (FLAC__stream_decoder_new());
        FLAC__stream_decoder_init_stream (decoder.get(), readStream, nullptr, nullptr, nullptr, nullptr, takeFrame,
                                          takeFormat, takeError, this);
    }

    int decodeBlock() override
    {
        blockLength = 0;
        isDamaged = false;

        // One step may read metadata and yield no samples, hence the loop. The states from
        // END_OF_STREAM on are the end and the errors.
        while (blockLength == 0 && FLAC__stream_decoder_get_state (decoder.get()) < FLAC__STREAM_DECODER_END_OF_STREAM)
            if (!FLAC__stream_decoder_process_single (decoder.get()))
                break;

        return blockLength;
    }

    const int* getBlock (int channel) const override { return block[static_cast<std::size_t> (channel)].data(); }

    static FLAC__StreamDecoderReadStatus readStream (const FLAC__StreamDecoder*, FLAC__byte* data, size_t* size,
                                                     void* reader)
    {
        auto& self = *static_cast<FlacReader*> (reader);
        // After too many damaged frames in a row the file is taken to end here, which also ends
        // decodeBlock().
        const int count =
            self.damagedFrames < mostDamagedFrames ? self.input->read (data, static_cast<int> (*size)) : 0;
        *size = static_cast<size_t> (std::max (0, count));
        return *size > 0 ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    }

    static void takeFormat (const FLAC__StreamDecoder*, const FLAC__StreamMetadata* data, void* reader)
    {
        auto& self = *static_cast<FlacReader*> (reader);

        // A restart brings the stream info once more, and that stops here too.
        if (self.sampleRate > 0) // what comes later doesn't change the recording
            return;

        const auto& info = data->data.stream_info;
        self.sampleRate = info.sample_rate;
        self.bitsPerSample = info.bits_per_sample;
        self.numChannels = info.channels;
        self.lengthInSamples = static_cast<juce::int64> (info.total_samples);
        self.block.resize (info.channels);
    }

    static FLAC__StreamDecoderWriteStatus takeFrame (const FLAC__StreamDecoder*, const FLAC__Frame* frame,
                                                     const FLAC__int32* const* samples, void* reader)
    {
        auto& self = *static_cast<FlacReader*> (reader);
        const auto& header = frame->header;
        const int start = self.blockLength; // behind damaged frames come several at once: silence in their place
        bool isSilent = true;

        for (std::size_t channel = 0; channel < self.block.size(); ++channel)
        {
            // A frame with fewer channels than the file lends its last one to the rest: a mono
            // frame fills both sides of a stereo recording.
            const auto* const source = samples[std::min<std::size_t> (channel, header.channels - 1)];
            auto& block = self.block[channel];
            isSilent &= std::all_of (source, source + header.blocksize, [] (FLAC__int32 x) { return x == 0; });
            block.resize (static_cast<std::size_t> (start) + header.blocksize);
            // Moves the highest bit to bit 31, so that a 16-bit 1 becomes 65536. The unsigned cast
            // keeps the shift defined for negative samples.
            std::transform (
                source, source + header.blocksize, block.begin() + start,
                [&header] (FLAC__int32 x)
                { return static_cast<int> (static_cast<juce::uint32> (x) << (32 - header.bits_per_sample)); });
        }

        self.blockLength = start + static_cast<int> (header.blocksize);
        // A silent frame right after a checksum error is a damaged one: it keeps its place in the
        // block, but neither moves soundEnd nor ends the run. exchange() clears the mark either
        // way, so it counts for one frame.
        if (!std::exchange (self.isDamaged, false) || !isSilent)
        {
            self.soundEnd = static_cast<juce::int64> (header.number.sample_number) + header.blocksize;
            self.damagedFrames = 0;
        }
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
    }

    static void takeError (const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus error, void* reader)
    {
        auto& self = *static_cast<FlacReader*> (reader);
        // Other errors, such as lost sync, mark no frame and don't count towards the limit.
        if (error != FLAC__STREAM_DECODER_ERROR_STATUS_FRAME_CRC_MISMATCH)
            return;
        self.isDamaged = true;
        ++self.damagedFrames;
    }

    struct Deleter
    {
        void operator() (FLAC__StreamDecoder* decoder) const { FLAC__stream_decoder_delete (decoder); }
    };

    /** Each may take as long as a second of sound, and a small file can hold any number of them. */
    static constexpr int mostDamagedFrames = 5000;

    const juce::int64 fileStart;
    std::unique_ptr<FLAC__StreamDecoder, Deleter> decoder;
    std::vector<std::vector<int>> block; ///< of each channel, with the highest bit in its place
    int blockLength = 0;
    bool isDamaged = false;   ///< the frame that comes next
    int damagedFrames = 0;    ///< one after the other
    juce::int64 soundEnd = 0; ///< of the last whole frame, in samples
};

} // namespace

juce::AudioFormatReader* SafeFlacFormat::createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails)
{
    return openReader<FlacReader> (stream, getFormatName(), deleteStreamIfOpeningFails);
}
