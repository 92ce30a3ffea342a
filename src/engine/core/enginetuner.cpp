/*
 * Finds the pitch of a note in two stages. The sound is mixed to mono, low-passed and thinned out
 * towards 48 kHz; whole windows of it then give a rough pitch by autocorrelation, which picks a
 * harmonic and tunes two band-pass filters to it. The time between zero crossings behind those
 * filters gives the fine pitch, from which note, cents and steadiness follow. Call prepare before
 * runTuner, since it sets the rates and filters.
 */
#include "engine/core/enginetuner.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr double lowestHz = 25.0, highestHz = 800.0;
constexpr double nearby = 0.03; // half a semitone
} // namespace

EngineTuner::EngineTuner()
    : hann ((size_t) windowLength), window ((size_t) windowLength), spectrum ((size_t) windowLength)
{
    for (int i = 0; i < windowLength; ++i)
        hann[(size_t) i] = (float) (0.5 * (1.0 - std::cos (juce::MathConstants<double>::twoPi * i / windowLength)));
    setReference (440.0);
}

void EngineTuner::setReference (double newReferenceHz)
{
    referenceHz = newReferenceHz;
    // Entry n is the reference / 32 * 2^((n + 3) / 12): with 440 Hz, entry 0 is 16.35 Hz and entry
    // 57, "A 4", is 13.75 * 32 = 440 Hz. These 96 must rise, as findNote searches them by halving;
    // the two hum frequencies stay out of that search.
    for (int n = 0; n < 96; ++n)
        noteFrequencies[(size_t) n] = newReferenceHz / 32.0 * std::pow (1.0594630943592953, n + 3);
    noteFrequencies[96] = 50.0;
    noteFrequencies[97] = 60.0;
}

juce::String EngineTuner::getNoteName (int index)
{
    static const char* const names[] = { "C ", "C# ", "D ", "D# ", "E ", "F ", "F# ", "G ", "G# ", "A ", "A# ", "B " };
    if (index < 0)
        return "...";
    if (index >= 96)
        return index == 96 ? "50Hz" : "60Hz";
    return names[index % 12] + juce::String (index / 12);
}

void EngineTuner::prepare (double newSampleRate)
{
    // One sample in step is kept: 96000 Hz gives 2, 44100 Hz gives 1. The member sampleRate is the
    // reduced rate, at which everything behind the low-pass runs.
    step = std::max (1, (int) std::lround (newSampleRate / 48000.0));
    untilNext = 0;
    sampleRate = newSampleRate / step;
    lowPass.setup (4, newSampleRate, 900.0, 0.25);
    highPass.setup (4, sampleRate, lowestHz, 0.25);
    lowPass.clear();
    highPass.clear();
    harmonic = 0;
    tuneBandPass (80.0);
    for (auto& filter : bandPass)
        filter.clearHistory();

    windowFill = 0;
    frequency = 0.0;
    sampleCount = 0;
    lastCrossing = 0.0;
    previous = 0.0;
    steadinessCount = 0;

    shownFrequency = 80.0;
    cents = lock = 0.0;
    note = -1;
}

void EngineTuner::tuneBandPass (double hz)
{
    for (auto& filter : bandPass)
    {
        if (filter.type != "bp")
            filter.setType ("bp");
        filter.sampleRate = sampleRate;
        filter.frequency = hz;
        filter.q = 5.0;
        filter.updateCoefficients();
    }
    // The filters need time to settle, so crossed only notes the time of the next eight crossings.
    unsettledCrossings = 8;
}

/** Whether the filter is tuned to that frequency, or so. */
bool EngineTuner::isNear (double hz, double tolerance) const
{
    return std::abs (hz / bandPass[0].frequency - 1.0) < tolerance;
}

void EngineTuner::runTuner (const float* left, const float* right, int count)
{
    if (!active || left == nullptr)
        return;

    std::array<float, 256> block;
    for (int start = 0; start < count;)
    {
        const int n = std::min (count - start, (int) block.size());
        for (int i = 0; i < n; ++i)
            block[(size_t) i] = left[start + i] + (right != nullptr ? right[start + i] : 0.0f);
        // Must come before samples are left out, or what lies above half the reduced rate would
        // fold down among the notes.
        lowPass.processChannel (n, block.data());

        int taken = 0;
        // untilNext carries the place of the next kept sample into the next block: with a step of
        // 3 and 256 samples, 255 is the last one kept, and 258 - 256 = 2 comes next.
        for (; untilNext < n; untilNext += step)
            block[(size_t) taken++] = block[(size_t) untilNext];
        untilNext -= n;
        highPass.processChannel (taken, block.data());
        for (int i = 0; i < taken; ++i)
            listen (block[(size_t) i]);
        start += n;
    }

    float sum = 0.0f;
    for (int i = 0; i < steadinessCount; ++i)
        sum += steadiness[(size_t) i];
    lock = steadinessCount > 0 ? std::min (sum / (float) steadinessCount, 1.0f) : 0.0f;
}

void EngineTuner::listen (float x)
{
    const double e = bandPass[1].processSample (bandPass[0].processSample (x, 0), 0);
    // Interpolates between two samples: from -1 to 3 the crossing lies a quarter of the way. The
    // result is one sample late throughout, which cancels out, as only differences are used.
    if (harmonic > 0 && e > 0.0 && previous < 0.0)
        crossed ((double) sampleCount - previous / (e - previous));
    previous = e;

    if (sampleCount++ % windowStep == 0)
        window[(size_t) windowFill++] = x;
    if (windowFill == windowLength)
    {
        estimateTunerPitch();
        windowFill = 0;
    }
}

void EngineTuner::crossed (double time)
{
    // The first is the frequency of the harmonic, the second that of the fundamental: 300 samples
    // at 48000 Hz are 160 Hz, or 80 Hz if the harmonic is 2.
    const double passed = sampleRate / std::max (time - lastCrossing, 1.0), measured = passed / harmonic;
    lastCrossing = time;
    if (unsettledCrossings > 0)
    {
        --unsettledCrossings;
        return;
    }

    const double smoothed = 0.9 * frequency + 0.1 * measured;
    if (!isNear (passed, 0.2) || smoothed < lowestHz || smoothed > highestHz)
    {
        steadinessCount = 0;
        return;
    }

    // Remember a fifth of a second.
    const int kept = std::min ((int) (0.2 * smoothed), (int) steadiness.size() - 1);
    if (steadinessCount > kept)
    {
        const int surplus = steadinessCount - kept;
        std::copy (steadiness.begin() + surplus, steadiness.begin() + steadinessCount, steadiness.begin());
        steadinessCount = kept;
    }
    // Needs the frequency from before the update below. The power makes small deviations count: 1
    // % off gives 0.82, 5 % off 0.36.
    const double steady = 1.0 - std::abs (measured - frequency) / std::max (frequency, measured);
    steadiness[(size_t) steadinessCount++] = (float) std::pow (steady, 20.0);

    frequency = smoothed;
    shownFrequency = smoothed;
    findNote();
}

void EngineTuner::findNote()
{
    for (int hum : { 96, 97 })
        if (std::abs (frequency - noteFrequencies[(size_t) hum]) <= 0.3)
        {
            note = hum;
            cents = 0.0;
            return;
        }

    const auto notes = noteFrequencies.begin();
    auto nearest = std::lower_bound (notes, notes + 95, frequency);
    if (nearest != notes && frequency - nearest[-1] <= *nearest - frequency)
        --nearest;

    note = (int) (nearest - notes);
    cents = 1200.0 * std::log2 (frequency / *nearest);
}

/** How long the sound takes to repeat itself, in samples of the window; 0 if it doesn't. The distance between harmonics
    tells it, too, where the pickup hardly hears the fundamental. Leaves the powers in the spectrum. */
double EngineTuner::findPeriod()
{
    for (int i = 0; i < windowLength; ++i)
        window[(size_t) i] *= hann[(size_t) i];
    fft.doFft (spectrum.data(), window.data());
    constexpr size_t half = windowLength / 2;
    for (size_t i = 0; i < half; ++i)
    {
        // The inverse transform of the powers is the autocorrelation. Bin 0 is left out so that a
        // constant offset doesn't lift it.
        spectrum[i] = i > 0 ? spectrum[i] * spectrum[i] + spectrum[half + i] * spectrum[half + i] : 0.0f;
        spectrum[half + i] = 0.0f;
    }

    // From here on each value says how much the sound is like itself that many samples later.
    auto& likeness = window;
    fft.doIfft (spectrum.data(), likeness.data());
    const auto end = likeness.begin() + (int) (sampleRate / windowStep / lowestHz) + 2;
    // Starts at the first negative value, since the peak at no delay would win otherwise. In
    // silence there is none, and the period comes out as 0.
    const auto first = std::find_if (likeness.begin(), end, [] (float x) { return x < 0.0f; });
    const float most = first != end ? *std::max_element (first, end) : 0.0f;
    if (most < 0.3f * likeness[0])
        return 0.0;

    // It is like itself after two periods, too, and more so after many while the string that was tuned before rings on.
    const auto peak =
        std::find_if (first, end, [&] (const float& x) { return x > 0.7f * most && x >= (&x)[-1] && x > (&x)[1]; });
    if (peak == end)
        return 0.0;
    // A parabola through the peak and its neighbours gives the fraction: 0.8, 1 and 0.9 around 100
    // yield 100 + 0.05 / 0.3 = 100.17.
    return (double) (peak - likeness.begin()) + 0.5 * (peak[1] - peak[-1]) / (2.0f * peak[0] - peak[-1] - peak[1]);
}

/** One that stands out enough for its zero crossings to be heard: the present one if it will do, or the lowest. */
int EngineTuner::findClearHarmonic (double hz) const
{
    std::array<float, 4> powers{};
    for (size_t i = 1; i < powers.size(); ++i)
    {
        const double number = (double) i * hz * windowLength * windowStep / sampleRate; // a whistle's are far above
        const auto bin = spectrum.begin() + (int) std::lround (std::min (number, windowLength / 2.0));
        powers[i] = std::max ({ bin[-1], bin[0], bin[1] });
    }
    // With powers of 0.005, 1 and 0.4 the limit is 0.01, so the second harmonic is taken. Keeping
    // the present one while it qualifies spares the filters a retuning.
    const float enough = 0.01f * *std::max_element (powers.begin(), powers.end());
    if (isNear (harmonic * hz, nearby) && powers[(size_t) harmonic] >= enough)
        return harmonic;
    return (int) (std::find_if (powers.begin() + 1, powers.end(), [=] (float x) { return x >= enough; }) -
                  powers.begin());
}

void EngineTuner::estimateTunerPitch()
{
    const double period = findPeriod();
    if (period == 0.0)
        return;
    const double hz = sampleRate / windowStep / period;
    const int clear = findClearHarmonic (hz);
    if (clear == harmonic && isNear (clear * hz, nearby))
        return;
    harmonic = clear; // another string may have its fundamental where this one's overtone was
    tuneBandPass (clear * hz);
    // When only the harmonic changed, the smoothed value goes on. From the initial 0 it jumps to
    // the estimate.
    if (std::abs (frequency / hz - 1.0) > nearby) // another string, not one that is being tuned
        frequency = hz;
}
