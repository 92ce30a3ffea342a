/*
 * Helpers that load, cut, align, join and save mono recordings held in buffers. Most return a new
 * buffer and leave their source alone, while append and normaliseToRms change the one they are
 * given. Empty buffers stand for failure or silence and can be passed on to cut, append or
 * normaliseToRms, which then add or change nothing.
 */
#include "act/cliptools.h"

#include "audio/audiofile.h"
#include "common/atomicfile.h"
#include "common/decibels.h"
#include "common/numbers.h"
#include "common/startfolder.h"
#include "dsp/fftreal.h"
#include "storage/sharedfolder.h"
#include <complex>
#include <juce_audio_formats/juce_audio_formats.h>

namespace cliptools
{
alignedbuffer<float> loadClipMono (const juce::String& path, double sampleRate, bool reportFailure)
{
    if (!reportFailure && !isRecording (path)) // the loader always reports what is no recording
        return {};
    return loadMonoAudioFile (path, sampleRate, { .reportMissing = reportFailure });
}

juce::File getTemplateFile (const juce::String& name) { return getSharedFile ("profiles/coract_templates/" + name); }

alignedbuffer<float> loadTemplate (const juce::String& name, double sampleRate)
{
    const auto file = getTemplateFile (name);
    // Checked here because loadClipMono, called with its default, would report a missing file to
    // the player.
    if (!file.existsAsFile())
        return {};
    auto samples = loadClipMono (file.getFullPathName(), sampleRate);
    samples.normaliseToPeak (1.0f);
    return samples;
}

alignedbuffer<float> cut (const alignedbuffer<float>& source, int start, int length)
{
    // The start is clamped first, so that the room left behind it can't be negative. From 100
    // samples, start 90 and length 50 give 10 samples. A negative start moves to 0 and doesn't
    // shorten the length.
    start = std::clamp (start, 0, source.length());
    alignedbuffer<float> part (std::clamp (length, 0, source.length() - start));
    std::copy_n (source.begin() + start, part.length(), part.begin());
    return part;
}

alignedbuffer<float> trimSilence (const alignedbuffer<float>& source, int margin)
{
    const int count = source.length();
    const auto isSound = [&] (int i) { return std::abs (source[i]) > silenceLevel; };
    int first = 0, last = count - 1;
    while (first < count && !isSound (first))
        ++first;
    while (last > first && !isSound (last))
        --last;
    if (first == count)
        return {};

    // With sound from 200 to 700 in 1000 samples and a margin of 50, this cuts 601 samples from
    // 150 on.
    first = std::max (0, first - margin);
    return cut (source, first, std::min (count - 1, last + margin) - first + 1);
}

int findPlaying (const alignedbuffer<float>& played, const alignedbuffer<float>& recording)
{
    // Room for both lengths together, or the correlation would wrap round and mix early delays
    // with late ones.
    const int size = nextPowerOfTwo (played.length() + recording.length()), half = size / 2;
    ffft::FFTReal<float> fft (size);
    alignedbuffer<float> padded (size), a (size), b (size);
    std::copy (played.begin(), played.end(), padded.begin());
    fft.doFft (a.data(), padded.data());
    // The recording may be the shorter one, and what was played would then still stand behind it.
    padded.fill (0.0f);
    std::copy (recording.begin(), recording.end(), padded.begin());
    fft.doFft (b.data(), padded.data());

    // The correlation of both for every delay
    b[0] *= a[0];
    // The first and the middle value are purely real, so they are multiplied outside the loop of
    // complex pairs.
    b[half] *= a[half];
    for (int i = 1; i < half; ++i)
    {
        const std::complex<float> product =
            std::complex (b[i], b[half + i]) * std::conj (std::complex (a[i], a[half + i]));
        b[i] = product.real();
        b[half + i] = product.imag();
    }
    fft.doIfft (b.data(), padded.data());

    // Absolute values find an inverted answer too. Only the place of the peak counts, so the
    // inverse transform needs no scaling.
    const auto best =
        std::max_element (padded.begin(), padded.end(), [] (float x, float y) { return std::abs (x) < std::abs (y); });
    const int delay = (int) (best - padded.begin());
    // Negative delays stand at the end of the buffer: with a size of 8 and a recording of 4
    // samples, index 7 means -1, a recording that began one sample late.
    return delay < recording.length() ? delay : delay - size;
}

void append (alignedbuffer<float>& destination, const alignedbuffer<float>& source, int fadeIn, int fadeOut)
{
    const int start = destination.length(), count = source.length();
    destination.resize (start + count);
    for (int i = 0; i < count; ++i)
    {
        // The first sample gets 0 and sample fadeIn is the first at full level. Where a short
        // source lets both fades overlap, their gains multiply.
        const float in = fadeIn > 0 ? std::min (1.0f, (float) i / (float) fadeIn) : 1.0f;
        const float out = fadeOut > 0 ? std::min (1.0f, (float) (count - 1 - i) / (float) fadeOut) : 1.0f;
        destination[start + i] = source[i] * in * out;
    }
}

void normaliseToRms (alignedbuffer<float>& buffer, double rms)
{
    double squares = 0.0;
    for (const double x : buffer)
        squares += x * x;
    if (squares > 0.0)
        for (auto& x : buffer)
            x *= (float) (rms / std::sqrt (squares / buffer.length()));
}

juce::File readLastFolder (const juce::String& option)
{
    const auto stored = readOptionString (option, {});
    return juce::File::isAbsolutePath (stored) ? findExistingFolder (juce::File (stored)) : getDocumentsFolder();
}

juce::Result writeWav (const juce::File& file, const alignedbuffer<float>& buffer, double sampleRate, int bits)
{
    // The WAV is built in memory, so a format that fails leaves the file untouched. The inner
    // block destroys the writer, which completes the header and the stream, before the data is
    // used.
    juce::MemoryBlock wave;
    {
        const std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (
            new juce::MemoryOutputStream (wave, false), sampleRate, 1, bits, {}, 0));
        const float* const channel = buffer.data();
        if (writer == nullptr || !writer->writeFromFloatArrays (&channel, 1, buffer.length()))
            return juce::Result::fail ("A WAV file can't hold this recording.");
    }
    return writeFileAtomically (file, wave);
}
} // namespace cliptools
