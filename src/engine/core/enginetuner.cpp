#include "engine/core/enginetuner.h"

#include <algorithm>
#include <cmath>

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
    sampleRate = newSampleRate;
    lowPass.setup (4, sampleRate, 600.0, 0.25);
    highPass.setup (4, sampleRate, 30.0, 0.25);
    lowPass.clear();
    highPass.clear();
    tuneBandPass (80.0);
    bandPass.clearHistory();

    windowFill = 0;
    frequency = 80.0;
    sampleCount = lastCrossing = 0.0;
    previous = 0.0f;
    steadinessCount = 0;

    shownFrequency = 80.0;
    cents = lock = 0.0;
    note = -1;
}

void EngineTuner::tuneBandPass (double hz)
{
    if (bandPass.type != "bp")
        bandPass.setType ("bp");
    bandPass.sampleRate = sampleRate;
    bandPass.frequency = hz;
    bandPass.q = 5.0;
    bandPass.updateCoefficients();
}

void EngineTuner::process (const float* left, const float* right, int count)
{
    if (!active || left == nullptr)
        return;

    for (int start = 0; start < count;)
    {
        // Up to the end of the analysis window, which also serves as the working block.
        const int n = std::min (count - start, windowLength - windowFill);
        float* block = window.data() + windowFill;
        for (int i = 0; i < n; ++i)
            block[i] = left[start + i] + (right != nullptr ? right[start + i] : 0.0f);
        lowPass.processChannel (n, block);
        highPass.processChannel (n, block);

        for (int i = 0; i < n; ++i)
        {
            const float e = bandPass.processSample (block[i], 0);
            if (e > 0.0f && previous < 0.0f)
                crossed (sampleCount - previous / (e - previous));
            previous = e;
            sampleCount += 1.0;
        }

        start += n;
        windowFill += n;
        if (windowFill == windowLength)
        {
            estimatePitch();
            windowFill = 0;
        }
    }

    float sum = 0.0f;
    for (int i = 0; i < steadinessCount; ++i)
        sum += steadiness[(size_t) i];
    lock = steadinessCount > 0 ? std::min (sum / (float) steadinessCount, 1.0f) : 0.0f;
}

void EngineTuner::crossed (double time)
{
    const double measured = sampleRate / std::max (time - lastCrossing, 1.0);
    lastCrossing = time;

    const double smoothed = 0.9 * frequency + 0.1 * measured;
    if (smoothed < 35.0 || smoothed > 800.0)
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

/** Looks for the strongest bin, with high ones counting less. When there is no more than a trace of sound an octave
    below it, it is the fundamental; else the search goes on lower down, over what the last one left. */
void EngineTuner::estimatePitch()
{
    for (int i = 0; i < windowLength; ++i)
        window[(size_t) i] *= hann[(size_t) i];
    fft.doFft (spectrum.data(), window.data());

    float* const bins = spectrum.data();
    const float* const imaginary = bins + windowLength / 2;

    int firstPeak = 0, peak = 0;
    int limit = windowLength / 2;
    for (int search = 0; search < 4; ++search)
    {
        peak = 1;
        for (int j = 1; j < limit; ++j)
        {
            bins[j] = std::sqrt (bins[j] * bins[j] + imaginary[j] * imaginary[j]) / (float) j;
            if (bins[j] > bins[peak])
                peak = j;
        }
        if (search == 0)
            firstPeak = peak;
        if (bins[peak] > 16.0f * bins[peak / 2])
            break;
        limit = (int) (0.75 * peak);
        if (search == 3 || limit < 2)
        {
            peak = firstPeak;
            break;
        }
    }

    const double hz = peak * sampleRate / windowLength;
    if (hz > 35.0 && hz != bandPass.frequency)
        tuneBandPass (hz);
}
