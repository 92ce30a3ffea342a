/*
 * Measures a Player with sines and reads single frequencies out of the end of what it plays, when
 * the start has died down. measureResponse plays many soft tones at once, playTone a single one
 * with its overtones. measureDistortion repeats playTone at rising levels, and findDistortion
 * looks between two of its results for a wanted distortion.
 */
#include "ampmodels/comparison.h"

#include <cmath>
#include <complex>
#include <numbers>

namespace
{
constexpr double twoPi = 2 * std::numbers::pi;

// One term of a Fourier transform: turn runs backwards at the wanted frequency, so only that tone
// adds up. The factor 2 / size makes the magnitude the amplitude of the sine, provided that the
// samples hold whole periods.
std::complex<double> measureTone (std::span<const float> samples, double hz, double rate)
{
    std::complex<double> sum, turn = 1;
    const auto step = std::polar (1.0, -twoPi * hz / rate);
    for (const float sample : samples)
    {
        sum += turn * (double) sample;
        turn *= step;
    }
    return 2.0 * sum / (double) samples.size();
}

// The tiny addend keeps silence at -240 dB instead of minus infinity.
double toDb (double gain) { return 20 * std::log10 (gain + 1e-12); }

/** Whole periods of every tone. */
size_t getWindow (const Player& player) { return (size_t) player.rate / 10; }

// Multiples of 10 Hz, because a window lasts a tenth of a second: 80 Hz fits 8 times, 8000 Hz 800
// times. Other tones would leak into each other.
constexpr std::array<double, 21> tones{ 80,   100,  130,  160,  200,  250,  320,  400,  500,  630, 800,
                                        1000, 1250, 1600, 2000, 2500, 3200, 4000, 5000, 6300, 8000 };
} // namespace

std::span<const double> getResponseTones() { return tones; }

std::vector<double> measureResponse (Player& player, double levelDb)
{
    // Divided by the root of the number of tones, so that all together have the power of one sine
    // at levelDb.
    const float level = (float) (std::pow (10.0, levelDb / 20) / std::sqrt (tones.size()));
    std::vector<float> samples (6 * getWindow (player));
    for (size_t i = 0; i < samples.size(); ++i)
        for (size_t k = 0; k < tones.size(); ++k)
            samples[i] +=
                level * (float) std::sin (twoPi * tones[k] * (double) i / player.rate + (double) (k * k) * 1.7);
    player.play (samples);

    // Five windows, half a second, have gone by to let the player settle.
    const auto end = std::span (samples).last (getWindow (player));
    std::vector<double> dB;
    for (const double hz : tones)
        dB.push_back (toDb (std::abs (measureTone (end, hz, player.rate)) / level));
    return dB;
}

ToneResult playTone (Player& player, double inputDb)
{
    constexpr double hz = 1000;
    const double peak = std::pow (10.0, inputDb / 20);
    std::vector<float> samples (3 * getWindow (player));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = (float) (peak * std::sin (twoPi * hz * (double) i / player.rate));
    player.play (samples);

    const auto end = std::span (samples).last (getWindow (player));
    const double tone = std::abs (measureTone (end, hz, player.rate));
    ToneResult result;
    result.inputDb = inputDb;
    result.outputDb = toDb (tone);
    double power = 0;
    for (int harmonic = 2; harmonic <= 8; ++harmonic)
    {
        // Relative to the tone, and added as powers: parts of 0.03 and 0.04 make 0.05, or -26 dB.
        const double part = std::abs (measureTone (end, harmonic * hz, player.rate)) / (tone + 1e-12);
        power += part * part;
        if (harmonic <= 5)
            result.harmonicsDb[(size_t) harmonic - 2] = toDb (part);
    }
    result.distortionDb = toDb (std::sqrt (power));
    return result;
}

std::vector<ToneResult> measureDistortion (Player& player)
{
    std::vector<ToneResult> results;
    // The level only rises and the loop ends at the first result of -20 dB or more. A player that
    // stays cleaner yields all 36 steps.
    for (double inputDb = -75; inputDb <= 30; inputDb += 3)
    {
        results.push_back (playTone (player, inputDb));
        if (results.back().distortionDb >= -20)
            break;
    }
    return results;
}

ToneResult findDistortion (std::span<const ToneResult> results, double distortionDb)
{
    for (size_t i = 1; i < results.size(); ++i)
    {
        const auto &a = results[i - 1], &b = results[i];
        // Only a rise through the wanted value counts. With -46 dB at an input of -30 and -38 dB
        // at -27, a search for -40 gives t = 0.75 and an input of -27.75.
        if (a.distortionDb >= distortionDb || b.distortionDb < distortionDb)
            continue;
        const double t = (distortionDb - a.distortionDb) / (b.distortionDb - a.distortionDb);
        const auto mix = [t] (double from, double to) { return from + t * (to - from); };
        ToneResult result{ mix (a.inputDb, b.inputDb), mix (a.outputDb, b.outputDb), distortionDb, {} };
        for (size_t k = 0; k < 4; ++k)
            result.harmonicsDb[k] = mix (a.harmonicsDb[k], b.harmonicsDb[k]);
        return result;
    }
    // Without such a rise the last result stands in, with its own distortion rather than the
    // wanted one. The list must not be empty.
    return results.back();
}
