#pragma once

#include "dsp/loudness.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <juce_audio_basics/juce_audio_basics.h>
#include <span>
#include <vector>

/** A string picked near the bridge and heard through a pickup, at the level of a guitar: what the pick set in motion
    runs around in a loop as long as the string and loses its top on every round. */
inline std::vector<float> pluckString (double hz, double seconds, double rate, float peak)
{
    std::vector<float> loop ((size_t) (rate / hz));
    const size_t picked = loop.size() / 7;
    for (size_t i = 0; i < loop.size(); ++i)
        loop[i] = i < picked ? 1 / (float) picked : -1 / (float) (loop.size() - picked);

    const float dullness = (float) std::exp (-juce::MathConstants<double>::twoPi * 3000.0 / rate);
    for (int pass = 0; pass < 3; ++pass)
        for (float last = loop.back(); auto& sample : loop)
            sample = last += (1 - dullness) * (sample - last);

    std::vector<float> result ((size_t) (seconds * rate));
    const float loss = (float) std::pow (0.05, 1 / (3.0 * hz)); // a twentieth is left after 3 s
    float loudest = 0, last = 0;
    for (size_t i = 0; i < result.size(); ++i)
    {
        auto& sample = loop[i % loop.size()];
        result[i] = sample;
        loudest = std::max (loudest, std::abs (sample));
        sample = loss * 0.5f * (sample + std::exchange (last, sample));
    }
    for (auto& sample : result)
        sample *= peak / loudest;
    return result;
}

/** A chord struck hard and a few softer notes, with peaks of -12 dBFS: what an interface is usually set to. */
inline std::vector<float> playPhrase (double rate)
{
    std::vector<float> result ((size_t) (2.5 * rate));
    const auto add = [&] (double start, double hz, double seconds, float peak)
    {
        auto i = (size_t) (start * rate);
        for (const auto sample : pluckString (hz, seconds, rate, peak))
            if (i < result.size())
                result[i++] += sample;
    };
    double start = 0;
    for (const double hz : { 82.4, 123.5, 164.8, 207.7, 246.9, 329.6 })
        add (start += 0.012, hz, 1.5, 1.0f);
    start = 1.5;
    for (const double hz : { 164.8, 196.0, 246.9, 329.6 })
        add (std::exchange (start, start + 0.25), hz, 0.25, 1.0f);

    const auto [low, high] = std::minmax_element (result.begin(), result.end());
    const float factor = 0.25f / std::max (-*low, *high);
    for (auto& sample : result)
        sample *= factor;
    return result;
}

/** A bass that walks on its lowest strings, as loud as the guitar. */
inline std::vector<float> playBassLine (double rate)
{
    std::vector<float> result;
    for (const double hz : { 41.2, 55.0, 61.7, 82.4, 73.4 })
    {
        const auto note = pluckString (hz, 0.5, rate, 0.25f);
        result.insert (result.end(), note.begin(), note.end());
    }
    return result;
}

inline std::vector<float> playSine (double hz, double seconds, double rate, double peak)
{
    std::vector<float> result ((size_t) (seconds * rate));
    for (size_t i = 0; i < result.size(); ++i)
        result[i] = (float) (peak * std::sin (juce::MathConstants<double>::twoPi * hz * (double) i / rate));
    return result;
}

inline float measurePeak (std::span<const float> samples)
{
    const auto [low, high] = std::minmax_element (samples.begin(), samples.end());
    return std::max (-*low, *high);
}

/** The largest difference between two samples that follow each other. */
inline float measureStep (std::span<const float> samples)
{
    float largest = 0;
    for (size_t i = 1; i < samples.size(); ++i)
        largest = std::max (largest, std::abs (samples[i] - samples[i - 1]));
    return largest;
}

/** The amplitude of one frequency, whole periods of which fit in the samples. */
inline double measureTone (std::span<const float> samples, double hz, double rate)
{
    std::complex<double> sum;
    const auto step = std::polar (1.0, -juce::MathConstants<double>::twoPi * hz / rate);
    std::complex<double> turn = 1;
    for (const auto sample : samples)
    {
        sum += turn * (double) sample;
        turn *= step;
    }
    return 2 * std::abs (sum) / (double) samples.size();
}
