#include "amps/simulation/campsimprocessasrtas.h"

#include <gtest/gtest.h>
#include <memory>
#include <numbers>

namespace
{
constexpr std::array allControls{ AmpControl::inputGain,  AmpControl::modelSelect,  AmpControl::presence,
                                  AmpControl::master,     AmpControl::tremoloRate,  AmpControl::outputLevel,
                                  AmpControl::gain1,      AmpControl::gain2,        AmpControl::treble,
                                  AmpControl::middle,     AmpControl::bass,         AmpControl::midFrequency,
                                  AmpControl::bright,     AmpControl::tremoloDepth, AmpControl::tremoloOn,
                                  AmpControl::outputLevel };

/** An engine with its knobs in the middle. */
struct Amp : CAmpSimProcessASRTAS
{
    Amp (int model, int rateToUse) : rate (rateToUse)
    {
        modelNumber = model;
        inputGain = 0.5;
        prepare (rate, 1);
        for (const auto control : allControls)
            setControl (control);
        reset();
        updateControls();
    }

    /** Plays a sine, then silence for zero volume. */
    std::vector<float> play (double seconds, double hz, double peak)
    {
        std::vector<float> samples ((size_t) (seconds * rate));
        for (size_t i = 0; i < samples.size(); ++i)
        {
            samples[i] = (float) (peak * std::sin (2 * std::numbers::pi * hz * (double) i / rate));
            processBlock (&samples[i], &samples[i]);
        }
        return samples;
    }

    int rate;
};

double getPeak (std::span<const float> samples)
{
    double peak = 0;
    for (const float sample : samples)
        peak = std::max (peak, std::abs ((double) sample));
    return peak;
}
} // namespace

TEST (AmpSimulation, EveryModelPlaysAndFallsSilentAtEveryRate)
{
    for (const int rate : { 44100, 96000, 192000, 384000 })
        for (int model = 0; model < ampModelCount; ++model)
        {
            Amp amp (model, rate);
            const auto tone = amp.play (0.1, 200, 0.1);
            const double peak = getPeak (std::span (tone).last (tone.size() / 2));
            EXPECT_TRUE (std::isfinite (peak) && peak > 0.001) << "model " << model << " at " << rate;
            amp.play (0.9, 200, 0);
            const auto rest = amp.play (0.1, 200, 0);
            EXPECT_LT (getPeak (rest), peak / 1000) << "model " << model << " at " << rate;
        }
}
