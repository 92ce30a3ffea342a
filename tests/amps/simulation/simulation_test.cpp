/*
 * Plays sines through the whole amplifier engine, for every model number below ampModelCount, and
 * judges what comes out. Amp sets an engine up for one model and rate and feeds it sample by
 * sample; measureTone() then reads the tone and its overtones from the end of the sound. On this
 * rest three checks: each model sounds and falls silent, its overtones are the same at other
 * rates, and its colour differs from that of the other models.
 */
#include "amps/simulation/campsimprocessasrtas.h"

#include <complex>
#include <gtest/gtest.h>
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
    // The model and the input gain are set before prepare(), then the listed controls are passed
    // on, and the engine is cleared before the last update. Only the input gain gets a value here;
    // the other knobs stay as the engine has them.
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
        // The sine starts at phase 0 in each call, but the engine keeps its state. That is why a
        // call with zero volume plays the tail of the one before.
        std::vector<float> samples ((size_t) (seconds * rate));
        for (size_t i = 0; i < samples.size(); ++i)
        {
            samples[i] = (float) (peak * std::sin (2 * std::numbers::pi * hz * (double) i / rate));
            // One sample per call, replaced in place.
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

/** A tone and its first overtones, in dB. */
std::array<double, 5> measureTone (Amp& amp, double hz, double peak)
{
    const auto samples = amp.play (0.2, hz, peak);
    // The last 0.05 s, so the frequency must be a multiple of 20 Hz. At 44100 Hz these are 2205
    // samples, 50 periods of 1 kHz.
    const auto end = std::span (samples).last (samples.size() / 4); // whole periods
    std::array<double, 5> dB;
    for (size_t k = 0; k < dB.size(); ++k)
    {
        // Entry k is the tone at (k + 1) times the frequency, so entry 0 is the played tone
        // itself. The absolute value of the sum makes its phase irrelevant.
        std::complex<double> sum;
        for (size_t i = 0; i < end.size(); ++i)
            sum += (double) end[i] *
                   std::polar (1.0, 2 * std::numbers::pi * hz * (double) ((k + 1) * i) / (double) amp.rate);
        dB[k] = 20 * std::log10 (2 * std::abs (sum) / (double) end.size() + 1e-9);
    }
    return dB;
}
} // namespace

TEST (AmpSimulation, EveryModelPlaysAndFallsSilentAtEveryRate)
{
    for (const int rate : { 44100, 96000, 192000, 384000 })
        for (int model = 0; model < ampModelCount; ++model)
        {
            Amp amp (model, rate);
            const auto tone = amp.play (0.1, 200, 0.1);
            // The first half is left out, as the engine may still be settling.
            const double peak = getPeak (std::span (tone).last (tone.size() / 2));
            EXPECT_TRUE (std::isfinite (peak) && peak > 0.001) << "model " << model << " at " << rate;
            // Gives the model 0.9 s to die away. The tenth of a second after that has to be 60 dB
            // below the model's own peak, so loud and soft models are judged alike.
            amp.play (0.9, 200, 0);
            const auto rest = amp.play (0.1, 200, 0);
            EXPECT_LT (getPeak (rest), peak / 1000) << "model " << model << " at " << rate;
        }
}

TEST (AmpSimulation, OvertonesDontDependOnTheRate)
{
    // Overtones weaker than this at 48 kHz are not compared. The tone itself always is, since its
    // distance to itself is 0, so the level must agree between rates too.
    constexpr double inaudible = -45; // against the tone
    for (int model = 0; model < ampModelCount; ++model)
    {
        Amp usual (model, 48000);
        // The fifth tone is at 5 kHz, well below half of the lowest rate, so none of the five is
        // lost at any of them.
        const auto expected = measureTone (usual, 1000, 0.1);
        for (const int rate : { 44100, 96000, 192000, 384000 })
        {
            Amp amp (model, rate);
            const auto found = measureTone (amp, 1000, 0.1);
            for (size_t k = 0; k < found.size(); ++k)
                if (expected[k] - expected[0] > inaudible)
                {
                    EXPECT_NEAR (found[k], expected[k], 1.5)
                        << "model " << model << " at " << rate << ", tone " << k + 1;
                }
        }
    }
}

TEST (AmpSimulation, NoTwoModelsSoundAlike)
{
    std::vector<std::vector<double>> colours; // of a soft sound, as the amplifier comes
    for (int model = 0; model < ampModelCount; ++model)
    {
        Amp amp (model, 48000);
        auto& colour = colours.emplace_back();
        // 14 frequencies from 80 Hz to about 15.6 kHz, each moved to the next multiple of 20 Hz as
        // measureTone() needs it: 607.5 becomes 600. The peak of 0.0005 keeps the distortion
        // small.
        for (double hz = 80; hz < 16000; hz *= 1.5)
            colour.push_back (measureTone (amp, 20 * std::round (hz / 20), 0.0005)[0]); // whole periods
    }
    // Takes each pair of models once and none with itself.
    for (size_t a = 0; a < colours.size(); ++a)
        for (size_t b = 0; b < a; ++b)
        {
            std::vector<double> difference (colours[a].size());
            std::transform (colours[a].begin(), colours[a].end(), colours[b].begin(), difference.begin(),
                            std::minus<>());
            const auto [least, most] = std::minmax_element (difference.begin(), difference.end());
            // Half the spread of the differences, so models that differ only in loudness count as
            // equal: differences from -1 to 3 dB give 2, a constant 5 dB gives 0.
            EXPECT_GT ((*most - *least) / 2, 1) << "models " << a << " and " << b;
        }
}
