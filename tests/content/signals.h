#pragma once

#include "dsp/loudness.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <juce_audio_basics/juce_audio_basics.h>
#include <span>
#include <vector>

/** A string picked near the bridge and heard through a pickup, at the level of a guitar: what the pick set in motion
    runs around in a loop as long as the string and loses its top on every round. The pick is heard up to so many Hz. */
inline std::vector<float> pluckString (double hz, double seconds, double rate, float peak, double pickHz = 3000)
{
    std::vector<float> loop ((size_t) (rate / hz));
    const size_t picked = loop.size() / 7;
    for (size_t i = 0; i < loop.size(); ++i)
        loop[i] = i < picked ? 1 / (float) picked : -1 / (float) (loop.size() - picked);

    const float dullness = (float) std::exp (-juce::MathConstants<double>::twoPi * pickHz / rate);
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

/** What is played on an instrument, note by note. */
struct Take
{
    double rate, stopping; ///< seconds that a hand needs to end a note
    double pickHz = 3000;
    std::vector<float> sound;

    Take (double sampleRate, double seconds, double stop = 0.005)
        : rate (sampleRate), stopping (stop), sound ((size_t) (seconds * rate))
    {
    }

    void play (double start, double hz, double seconds, float force)
    {
        const auto first = (size_t) (start * rate), stop = (size_t) (stopping * rate);
        const auto string = pluckString (hz, seconds, rate, force, pickHz);
        for (size_t i = 0; i < string.size() && first + i < sound.size(); ++i)
            sound[first + i] +=
                string[i] * (i + stop < string.size() ? 1.0f : (float) (string.size() - i) / (float) stop);
    }
    /** As loud as an interface is usually set to: with peaks of -12 dBFS. */
    std::vector<float> finish()
    {
        const auto [low, high] = std::minmax_element (sound.begin(), sound.end());
        const float factor = 0.25f / std::max (-*low, *high);
        for (auto& sample : sound)
            sample *= factor;
        return std::move (sound);
    }
};

/** A chord struck hard and a few softer notes, which end as they are. */
inline std::vector<float> playPhrase (double rate)
{
    Take take (rate, 2.5, 0);
    double start = 0;
    for (const double hz : { 82.4, 123.5, 164.8, 207.7, 246.9, 329.6 })
        take.play (start += 0.012, hz, 1.5, 1.0f);
    start = 1.5;
    for (const double hz : { 164.8, 196.0, 246.9, 329.6 })
        take.play (std::exchange (start, start + 0.25), hz, 0.25, 1.0f);
    return take.finish();
}

/** A minute on the guitar: chords that ring, a riff of short low notes, and a melody. It is as bright as recorded guitars
    are: at 3 kHz, 18 dB below its loudest third of an octave. */
inline std::vector<float> playSong (double rate)
{
    Take take (rate, 60);
    take.pickHz = 8000;
    const auto note = [] (int semitones) { return 82.41 * std::exp2 (semitones / 12.0); }; // from the lowest string on
    constexpr int chords[][6] = {
        { 0, 7, 12, 16, 19, 24 }, { 3, 7, 10, 15, 19, 27 }, { 5, 12, 17, 21, 24, 24 }, { 10, 17, 22, 26, 26, 26 }
    };
    for (int i = 0; i < 12; ++i)
    {
        const float force = i % 3 == 0 ? 0.6f : i % 3 == 1 ? 0.3f : 0.45f; // on each of six strings
        for (int string = 0; string < 6; ++string)
            take.play (1.7 * i + 0.012 * string, note (chords[i % 4][string]), 1.65, force);
    }
    for (int i = 0; i < 96; ++i) // eighths: muted, and every fourth a fifth that rings
    {
        const int root = i / 16 % 3 == 2 ? 3 : i / 16 % 3 == 1 ? 5 : 0;
        const bool rings = i % 4 == 3;
        for (const int interval : { 0, 7, 12 })
            if (rings || interval == 0)
                take.play (20.5 + 0.2 * i, note (root + interval), rings ? 0.2 : 0.12, rings ? 0.8f : 1.0f);
    }
    constexpr int melody[] = { 24, 27, 29, 31, 34, 31, 29, 27, 36, 34, 31, 29, 24, 22, 19, 24, 31, 36, 39, 36 };
    for (int i = 0; i < 20; ++i)
        take.play (40 + i, note (melody[i]), i % 4 == 3 ? 1.0 : 0.9, i % 2 == 0 ? 1.0f : 0.55f);
    return take.finish();
}

/** A minute on the bass: long notes, a quick line on the low strings, and some high ones. */
inline std::vector<float> playBassSong (double rate)
{
    Take take (rate, 60);
    constexpr int line[] = { 0, 12, 7, 10, 5, 17, 12, 3, 15, 10, 7, 0, 5, 8, 10, 24 };
    double start = 0;
    for (int i = 0; start < 60; ++i)
    {
        const double seconds = i % 48 < 8 ? 1.2 : i % 48 < 40 ? 0.25 : 0.6;
        take.play (start, 41.2 * std::exp2 (line[i * 5 % 16] / 12.0), 0.95 * seconds, i % 3 == 1 ? 0.6f : 1.0f);
        start += seconds;
    }
    return take.finish();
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
