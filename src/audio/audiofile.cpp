/*
 * Loads sound files into float buffers at the rate the caller wants. loadAudioFileToBuffers opens
 * the path, finds a reader, limits the length, reads block by block and then changes the rate, by
 * default with a filter before and after. Failures give 0 and a message through reportLater, which
 * the caller can turn off for a file that can't be opened. isRecording shares the choice of the
 * reader and the check of its rate, but reads no samples.
 */
#include "audio/audiofile.h"

#include <algorithm>

#include "audio/formatmanager.h"
#include "audio/simpleresample.h"
#include "common/readfile.h"
#include "common/userdoor.h"
#include "storage/archivefilestream.h"

namespace
{

constexpr int blockLength = 1024;
constexpr double lowestRate = 1000.0, highestRate = 1000000.0;
constexpr float highestAudibleHz = 20000.0f;

// A damaged header may promise any length. This is three quarters of an hour at 48 kHz.
constexpr int longestFile = 1 << 27;

/** Files are also read while the engine is locked. */
void reportLater (const juce::String& text) { notifyUserLater ("Notification message", text); }

/** Asks the format that the file's extension names, then all. */
std::unique_ptr<juce::AudioFormatReader> createReader (const juce::String& path,
                                                       std::unique_ptr<juce::InputStream> stream)
{
    auto& formats = jAudioFormatManager::getInstance();

    if (auto* format = formats.findFormatForFileExtension (path.fromLastOccurrenceOf (".", true, false)))
    {
        // With false, a format that can't read the stream leaves it to us, so the others can still
        // try it.
        if (std::unique_ptr<juce::AudioFormatReader> reader{ format->createReaderFor (stream.get(), false) })
        {
            stream.release(); // now the reader's
            return reader;
        }
    }

    // The first format may have read some of it already.
    stream->setPosition (0);
    return std::unique_ptr<juce::AudioFormatReader> (formats.createReaderFor (std::move (stream)));
}

// The rate is what the file claims. 0 or something that isn't a number fails the comparisons, so
// nothing later divides by it.
bool hasPlayableRate (const juce::AudioFormatReader& reader)
{
    return reader.sampleRate >= lowestRate && reader.sampleRate <= highestRate;
}

/** Fills the buffers from the reader's first samples. `right` is null where only one channel is wanted. */
bool readSamples (juce::AudioFormatReader& reader, alignedbuffer<float>& left, alignedbuffer<float>* right,
                  bool mixToMono)
{
    const int channels = reader.numChannels == 2 ? 2 : 1;
    float first[blockLength], second[blockLength];
    float* const destinations[] = { first, second };

    for (int start = 0; start < left.length(); start += blockLength)
    {
        const int count = std::min (blockLength, left.length() - start);

        if (!readPlayable (reader, destinations, channels, start, count))
            return false;

        if (mixToMono && reader.numChannels != 1)
            for (int i = 0; i < count; ++i)
                first[i] = 0.5f * (channels == 2 ? first[i] + second[i] : first[i]);

        std::copy_n (first, count, left.data() + start);

        // Nothing is read into second unless the reader has two channels, so the caller may pass
        // right only then. It must be as long as left.
        if (right != nullptr)
            std::copy_n (second, count, right->data() + start);
    }

    return true;
}

} // namespace

bool isRecording (const juce::File& file)
{
    auto stream = openForReading (file);
    const auto reader = stream != nullptr ? createReader (file.getFullPathName(), std::move (stream)) : nullptr;
    return reader != nullptr && hasPlayableRate (*reader) && reader->lengthInSamples > 0;
}

// A failure before the reading leaves both buffers empty, but a read error leaves them allocated,
// so callers have to go by the result.
int loadAudioFileToBuffers (const juce::String& path, alignedbuffer<float>& left, alignedbuffer<float>& right,
                            double targetRate, const AudioFileOptions& options)
{
    left.allocate (0);
    right.allocate (0);
    archiveFileStream file;

    if (!file.open (path))
    {
        if (options.reportMissing)
            reportLater ("Could not load file " + path + "\n\nPlease check file permissions or path.");

        return 0;
    }

    const auto reader = createReader (path, std::move (file.stream));

    if (reader == nullptr || !hasPlayableRate (*reader))
    {
        reportLater ("Unknown file format " + path);
        return 0;
    }

    // Also at the new rate, which may be a hundred times as high.
    const auto longest = static_cast<juce::int64> (longestFile * std::min (1.0, reader->sampleRate / targetRate));
    // A file without samples passes through all that follows and gives 0 without a message.
    auto length = std::max<juce::int64> (0, reader->lengthInSamples);

    // This comes before the limit below, so a short excerpt of a huge file causes no message. 500
    // ms at 44.1 kHz are 22050 samples.
    if (options.maxMs > 0)
        length = std::min (length, static_cast<juce::int64> (options.maxMs * 0.001 * reader->sampleRate));

    if (length > longest)
    {
        length = longest;
        // For a 48 kHz file wanted at 96 kHz, longest is 67108864 samples, so this says 23
        // minutes.
        reportLater ("Only the first " + juce::String (static_cast<int> (longest / reader->sampleRate / 60)) +
                     " minutes of " + path + " can be read.");
    }

    const bool isStereo = reader->numChannels == 2 && !options.mono;
    left.allocate (static_cast<int> (length));

    if (isStereo)
        right.allocate (static_cast<int> (length));

    if (!readSamples (*reader, left, isStereo ? &right : nullptr, options.mono))
    {
        reportLater ("Read error: " + path);
        return 0;
    }

    const jsimpleresample<float> resampler (static_cast<float> (reader->sampleRate), static_cast<float> (targetRate));

    for (auto* buffer : { &left, &right })
    {
        if (buffer->length() == 0)
            continue;

        // Has to come before the change: from 96 to 48 kHz, a tone at 30 kHz would fold down to 18
        // kHz, where no later filter could tell it from the music.
        if (options.antiAlias)
            resampler.antiAliasFilter (*buffer, true, highestAudibleHz);

        resampler.resample (*buffer);

        if (options.antiAlias)
            resampler.antiAliasFilter (*buffer, false, highestAudibleHz);
    }

    return left.length();
}

// With options.mono off, a stereo file gives its left channel alone.
alignedbuffer<float> loadMonoAudioFile (const juce::String& path, double targetRate, const AudioFileOptions& options)
{
    alignedbuffer<float> samples, right;

    if (loadAudioFileToBuffers (path, samples, right, targetRate, options) == 0)
        samples.allocate (0); // it may have been read in part

    return samples;
}
