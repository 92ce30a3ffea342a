#include "ampmodels/comparison.h"

#include <cmath>
#include <complex>
#include <numbers>

namespace
{
constexpr double twoPi = 2 * std::numbers::pi;
constexpr int window = (int) comparisonRate / 10; // whole periods of every tone

std::complex<double> measureTone (std::span<const float> samples, double hz)
{
    std::complex<double> sum, turn = 1;
    const auto step = std::polar (1.0, -twoPi * hz / comparisonRate);
    for (const float sample : samples)
    {
        sum += turn * (double) sample;
        turn *= step;
    }
    return 2.0 * sum / (double) samples.size();
}

double toDb (double gain) { return 20 * std::log10 (gain + 1e-12); }

constexpr std::array<double, 21> tones{ 80,   100,      130,  160,  200,  250,  320,  400,  500,  630, 800,
                                        1000, 1250 - 0, 1600, 2000, 2500, 3200, 4000, 5000, 6300, 8000 };
} // namespace

std::span<const double> getResponseTones() { return tones; }

std::vector<double> measureResponse (const Player& play)
{
    constexpr float level = 2e-5f;
    std::vector<float> samples (6 * window);
    for (size_t i = 0; i < samples.size(); ++i)
        for (size_t k = 0; k < tones.size(); ++k)
            samples[i] +=
                level * (float) std::sin (twoPi * tones[k] * (double) i / comparisonRate + (double) (k * k) * 1.7);
    play (samples);

    std::vector<double> dB;
    for (const double hz : tones)
        dB.push_back (toDb (std::abs (measureTone (std::span (samples).last (window), hz)) / level));
    return dB;
}

Distortion measureDistortion (const Player& play, double fromDb)
{
    constexpr double hz = 1000, step = 3;
    Distortion result;
    double lastDistortion = 0;
    Distortion::Point last;
    for (double inputDb = fromDb; inputDb <= 30; inputDb += step)
    {
        const double peak = std::pow (10.0, inputDb / 20);
        std::vector<float> samples (3 * window);
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = (float) (peak * std::sin (twoPi * hz * (double) i / comparisonRate));
        play (samples);

        const auto end = std::span (samples).last (window);
        const double tone = std::abs (measureTone (end, hz));
        Distortion::Point point;
        point.inputDb = inputDb;
        point.outputDb = toDb (tone);
        double power = 0;
        for (int harmonic = 2; harmonic <= 8; ++harmonic)
        {
            const double part = std::abs (measureTone (end, harmonic * hz)) / tone;
            power += part * part;
            if (harmonic <= 5)
                point.harmonicsDb[(size_t) harmonic - 2] = toDb (part);
        }

        const double distortion = std::sqrt (power);
        const auto reach = [&] (double limit, Distortion::Point& found)
        {
            if (distortion < limit || lastDistortion >= limit)
                return;
            const double t =
                lastDistortion > 0 ? std::log (limit / lastDistortion) / std::log (distortion / lastDistortion) : 1;
            found.inputDb = last.inputDb + t * step;
            found.outputDb = last.outputDb + t * (point.outputDb - last.outputDb);
            for (size_t i = 0; i < 4; ++i)
                found.harmonicsDb[i] = last.harmonicsDb[i] + t * (point.harmonicsDb[i] - last.harmonicsDb[i]);
        };
        reach (0.01, result.onePercent);
        reach (0.1, result.tenPercent);
        if (distortion >= 0.1)
            break;
        lastDistortion = distortion;
        last = point;
    }
    return result;
}
