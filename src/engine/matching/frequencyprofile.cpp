/*
 * Turns sound into a mean magnitude spectrum with half as many bins as the transform is long.
 * Samples fill one chunk behind the accepted ones, and each full chunk is kept or overwritten
 * depending on its mean level. The later analysis windows and transforms the kept chunks, averages
 * their magnitudes and smooths the result. A recording from a file takes the same sample-by-sample
 * path as live sound, while a saved profile supplies its spectrum and rate directly. Loading holds
 * the lock throughout and calls methods that take it again, which works because
 * juce::CriticalSection is re-entrant.
 */
#include "engine/matching/frequencyprofile.h"

#include "audio/audiofile.h"
#include "common/decibels.h"
#include "common/safepaths.h"
#include "common/userdoor.h"
#include "dsp/breakpoints.h"
#include "dsp/fftreal.h"
#include "engine/matching/actprofile.h"
#include "engine/matching/actsettings.h"
#include "engine/matching/spectrumtools.h"
#include "storage/archivefilestream.h"
#include "storage/sharedfolder.h"
#include <cmath>
#include <numbers>

namespace
{
constexpr double sourceThresholdDb = -36.0;
constexpr double silenceDb = -90.0, pauseDb = 20.0; ///< below the loudest moment
constexpr int longestRecordingMs = 60000;
constexpr double twoPi = 2.0 * std::numbers::pi;

// Doubling comes before the limits, so that a chunk lasts about as long at high rates: 16384 stays
// at 96000 Hz and becomes 32768 at 192000 Hz. Between the limits, a size that is no power of two,
// such as 3000, gives 16384.
int chooseFftSize (int wanted, double sampleRate)
{
    if (sampleRate > 97000.0)
        wanted *= 2;
    if (sampleRate > 193000.0)
        wanted *= 2;

    if (wanted < 128)
        return 128;
    if (wanted >= 131072)
        return 131072;
    return juce::isPowerOfTwo (wanted) ? wanted : 16384;
}

double hann (int i, int length) { return 0.5 - 0.5 * std::cos (i * twoPi / length); }

/** Reads the levels of peaks exactly, at the price of their width. */
double flatTop (int i, int length)
{
    const double t = i * twoPi / (length - 1);
    return 1.0 - 1.93 * std::cos (t) + 1.29 * std::cos (2 * t) - 0.388 * std::cos (3 * t) + 0.028 * std::cos (4 * t);
}
} // namespace

int nextInstanceNumber()
{
    static std::atomic<int> last{ 0 };
    return ++last;
}

frequencyprofile::frequencyprofile (const juce::String& name, double rate, double seconds, double thresholdDb)
    : sampleRate (rate), requiredSeconds (seconds)
{
    setThresholdDb (thresholdDb);
    loadSettings (name);
    // Must follow loadSettings(), which picks chunkSize. Ten seconds at 44100 Hz are 26.9 chunks,
    // so 28 are reserved: 27 to reach the length and one for the samples that follow.
    const auto chunks = (size_t) (std::max (0.0, seconds * rate) / chunkSize) + 2;
    samples.resize (chunks * (size_t) chunkSize);
    spectrum.allocate (chunkSize / 2);
}

frequencyprofile::frequencyprofile (const juce::String& name, double rate, const juce::String& file)
    : frequencyprofile (name, rate, 0.0, sourceThresholdDb)
{
    path = file;
}

// The sample buffer stays empty, which makes addSample() do nothing.
frequencyprofile::frequencyprofile (double rate, alignedbuffer<double> given, const juce::String& file)
    : sampleRate (rate), path (file), complete (true), spectrum (std::move (given))
{
}

void frequencyprofile::loadSettings (const juce::String& name)
{
    const auto entry = readActSettings (name);
    if (entry == nullptr)
    {
        // Every change of a match makes new profiles, but once is enough to know.
        static std::atomic<bool> isKnown{ false };
        if (!isKnown.exchange (true))
            notifyUserLater ("Corvane",
                             "The settings of ACT could not be read. It works with its defaults.");
        return;
    }

    const auto getInt = [&] (const char* key, int standard, int least, int most)
    { return juce::jlimit (least, most, entry->getIntAttribute (key, standard)); };
    // A missing attribute reads as 0, and a 0 in one of the three turns off that whole smoothing
    // stage in computeSpectrum().
    const auto getSmoothing = [&] (const char* key)
    { return juce::jlimit (0.0, 10000.0, entry->getDoubleAttribute (key)); };

    settings.perChunkSmoothing = entry->getBoolAttribute ("PerChunkSmoothing");
    settings.smoothingWidth = getInt ("SmoothingParameter", 20, 2, 200);
    settings.upperSmoothingWidth = getInt ("SmoothingParameterUpper", settings.smoothingWidth, 2, 200);
    settings.smoothingDcHz = getInt ("SmoothingDcHz", 30, 2, 200);
    settings.lowerSmoothingHz = getInt ("LowerSmoothingHz", 2000, 100, 15000);
    settings.upperSmoothingHz = getInt ("upperSmoothingHz", 5000, 100, 15000);
    settings.smoothing5Hz = getSmoothing ("m_fSmoothing5Hz");
    settings.smoothing100Hz = getSmoothing ("m_fSmoothing100Hz");
    settings.smoothing5kHz = getSmoothing ("m_fSmoothing5kHz");
    settings.flatTopWindow = entry->getStringAttribute ("m_cWindowingFunction").equalsIgnoreCase ("flat_top");
    chunkSize = chooseFftSize (getInt ("AnalyzisChunkSize", 16384, 0, 131072), sampleRate);
}

// Recording

void frequencyprofile::setThresholdDb (double dB) { threshold = dB > -192.0 ? decibels::toGain (dB) : 0.0; }

void frequencyprofile::addSample (float x)
{
    if (samples.empty())
        return;
    // With 3 accepted chunks of 16384 and position 5, this writes to 49157. The lock is left to
    // finishChunk(), so it is taken once per chunk.
    samples[(size_t) accepted * (size_t) chunkSize + (size_t) position] = x;
    if (++position >= chunkSize)
        finishChunk();
}

void frequencyprofile::finishChunk()
{
    const juce::ScopedLock sl (lock);
    const auto size = (size_t) chunkSize, start = (size_t) accepted * size;
    double level = 0.0;
    for (size_t i = start; i < start + size; ++i)
        level += std::abs (samples[i]);
    level /= (double) size;
    if (std::isfinite (level))
        loudestDb = std::max (loudestDb, decibels::fromGain (level));

    // A chunk that doesn't count is written over by the next.
    position = 0;
    // The negated comparison also rejects a NaN, which fails every comparison. With a threshold of
    // 0, digital silence counts.
    tooQuiet = !(level >= threshold && std::isfinite (level));
    if (tooQuiet)
        return;

    // Keeps room for one whole chunk after this one, since addSample() writes without checking the
    // size.
    if (start + 2 * size > samples.size())
        samples.resize (2 * samples.size());
    levelTotal = levelTotal + level;
    ++accepted;
}

void frequencyprofile::clearChunks()
{
    const juce::ScopedLock sl (lock);
    accepted = 0;
    levelTotal = 0.0;
    tooQuiet = false;
}

double frequencyprofile::getProgress() const
{
    // The unfinished chunk counts too, so the value drops back when that chunk is rejected. 13
    // chunks of 16384 and 8000 samples out of 441000 give 0.50. A length below one chunk is
    // measured as a whole chunk.
    const double required = std::floor (requiredSeconds * sampleRate);
    return required > 0.0 ? ((double) chunkSize * accepted + position) / std::max (required, (double) chunkSize) : 0.0;
}

// Analysis

void frequencyprofile::setSpectrum (alignedbuffer<double> newSpectrum)
{
    const juce::ScopedLock sl (lock);
    spectrum = std::move (newSpectrum);
    changeNumber = nextInstanceNumber();
}

alignedbuffer<double> frequencyprofile::getSpectrum() const
{
    const juce::ScopedLock sl (lock);
    return spectrum;
}

int frequencyprofile::getFftSize() const
{
    const juce::ScopedLock sl (lock);
    return 2 * spectrum.length();
}

juce::String frequencyprofile::getPath() const
{
    const juce::ScopedLock sl (lock);
    return path;
}

void frequencyprofile::computeSpectrum()
{
    const juce::ScopedLock sl (lock);
    const int size = chunkSize, bins = size / 2, chunks = accepted;
    alignedbuffer<double> window (size), chunk (size), transform (size), average (bins);
    for (int i = 0; i < size; ++i)
        window[i] = settings.flatTopWindow ? flatTop (i, size) : hann (i, size);

    ffft::FFTReal<double> fft (size);
    for (int c = 0; c < chunks; ++c)
    {
        const float* const recorded = samples.data() + (size_t) c * (size_t) size;
        for (int i = 0; i < size; ++i)
            chunk[i] = recorded[i] * window[i];
        fft.doFft (transform.data(), chunk.data());

        // FFTReal puts the real parts in 0 to bins and the imaginary parts behind them. Bin 0 has
        // no imaginary part: transform[bins] is the value at half the sample rate, which the
        // spectrum leaves out.
        average[0] += std::abs (transform[0]);
        for (int i = 1; i < bins; ++i)
            average[i] += std::hypot (transform[i], transform[bins + i]);
    }
    for (auto& value : average)
        value = chunks > 0 ? value / chunks : 1.0;

    // Smoothing the mean of the chunks is the same as smoothing every chunk.
    if (settings.perChunkSmoothing)
        smoothChunk (average);

    // The first value is a half width in bins at 44100 Hz, the others give the growth: 2, 20 and
    // 200 mean ten times wider at 100 Hz and again at 5 kHz. All three must be positive because
    // two of them divide.
    if (settings.smoothing5Hz > 0.0 && settings.smoothing100Hz > 0.0 && settings.smoothing5kHz > 0.0)
        spectrumtools::smooth (
            average, settings.smoothing5Hz / sampleRate * 44100.0, spectrumtools::findBin (100.0, size, sampleRate),
            settings.smoothing100Hz / settings.smoothing5Hz, spectrumtools::findBin (5000.0, size, sampleRate),
            settings.smoothing5kHz / settings.smoothing100Hz);
    setSpectrum (std::move (average));
}

/** A weighted mean over a range that grows in proportion to the frequency. */
void frequencyprofile::smoothChunk (alignedbuffer<double>& magnitudes) const
{
    const int size = chunkSize, bins = magnitudes.length();
    const double widthAtDc = spectrumtools::findBin (settings.smoothingDcHz, size, sampleRate);
    const Breakpoint widths[] = { { settings.lowerSmoothingHz * size / sampleRate, (double) settings.smoothingWidth },
                                  { settings.upperSmoothingHz * size / sampleRate,
                                    (double) settings.upperSmoothingWidth } };
    alignedbuffer<double> kernel (size);
    for (int i = 0; i < size; ++i)
        kernel[i] = hann (i, size);

    const auto original = magnitudes;
    for (int i = 0; i < bins; ++i)
    {
        // The widths are divisors, so a larger one smooths less. With both at 20, 16384 samples at
        // 44100 Hz and 30 Hz at DC, bin 743 gets 743 / 20 + 11 = 48, so bins 719 to 767 are
        // averaged.
        const int length = std::max (2, (int) (i / interpolateBreakpoints (widths, i) + widthAtDc));
        const double step = (size - 1.0) / length;
        const int first = i - length / 2;

        double sum = 0.0, weights = 0.0;
        // Bins outside the spectrum are skipped; dividing by the weights actually used keeps the
        // level right at both ends.
        for (int tap = std::max (0, -first); tap <= length && first + tap < bins; ++tap)
        {
            const double weight = kernel[std::min ((int) (tap * step), size - 1)];
            sum += weight * original[first + tap];
            weights += weight;
        }
        if (weights > 0.0)
            magnitudes[i] = sum / weights;
    }
}

// Files

void frequencyprofile::loadFromFile (double fallbackLevel, bool showMessages)
{
    const juce::ScopedLock sl (lock); // two may ask at once
    if (complete)
        return;

    bool isDone = accepted > 0;
    if (isDone)
        computeSpectrum();
    if (path.isNotEmpty())
        isDone = loadPath (showMessages);

    // Clearing the path keeps a later call from trying the file again. The profile stays
    // incomplete, so chunks recorded since can still complete it.
    if (!isDone)
    {
        alignedbuffer<double> fallback (chunkSize / 2);
        fallback.fill (fallbackLevel);
        setSpectrum (std::move (fallback));
        path.clear();
    }
    // Set last, so that whoever asks isComplete() without the lock finds the spectrum in place.
    complete = isDone;
}

bool frequencyprofile::loadPath (bool showMessages)
{
    const auto wanted = path;
    const auto shared = resolveInSharedFolder (getSharedFolder(), wanted).getFullPathName();
    archiveFileStream file;
    // A saved profile goes before a recording, and the shared folder before the path as given. A
    // profile that opens but can't be read ends the search.
    if ((shared.isNotEmpty() && file.open (getActProfilePath (shared))) || file.open (getActProfilePath (wanted)))
    {
        double rate = 0.0;
        alignedbuffer<double> saved;
        if (!readActProfile (*file.stream, rate, saved, showMessages, wanted))
        {
            notifyUserLater ("Notification message", "Error while loading target profile. File may be corrupt.");
            return false;
        }
        sampleRate = rate;
        setSpectrum (std::move (saved));
        return true;
    }
    // A missing shared recording isn't reported, as the path itself is still to be tried.
    // loadRecording() returns true for a silent file, hence the extra look at accepted.
    return ((shared.isNotEmpty() && loadRecording (shared, false)) || loadRecording (wanted, showMessages)) &&
           accepted > 0;
}

/** False when it can't be read. */
bool frequencyprofile::loadRecording (const juce::String& file, bool showMessages)
{
    const auto sound =
        loadMonoAudioFile (file, sampleRate, { .maxMs = longestRecordingMs, .reportMissing = showMessages });
    if (sound.length() == 0)
        return false;

    const auto listen = [&]
    {
        position = 0;
        for (const float x : sound)
            addSample (x);
        return accepted > 0;
    };
    // The second pass has a threshold 20 dB below the loudest chunk: -50 gives -70, while -80
    // gives -90, the lowest allowed. It reuses the start of the buffer because the first accepted
    // nothing.
    if (!listen())
    {
        // As quiet as it is, it has its louder moments.
        setThresholdDb (std::max (silenceDb, loudestDb - pauseDb));
        listen();
    }
    if (accepted > 0)
        computeSpectrum();
    else
        notifyUserLater ("Notification message", juce::File (file).getFileName() +
                                                     " is silent or very short, so there is no tone to learn from it.");
    return true;
}

// The copy counts as complete even when this profile isn't, so that is for the caller to check.
std::shared_ptr<frequencyprofile> frequencyprofile::resampledCopy (double newSampleRate, int newFftSize) const
{
    return std::make_shared<frequencyprofile> (
        newSampleRate, spectrumtools::resample (getSpectrum(), sampleRate, newFftSize / 2, newSampleRate), getPath());
}
