/*
 * Feeds noise, a tone and a sine to two denoisers sample by sample and checks how late and how
 * loud the result is. findDelay runs a fresh denoiser over a whole signal, and the first two tests
 * compare the delay and gain it finds with the settings. The third test tells tone from noise by
 * the tone's period. The last one drives a circuit inside a module by writing to the pin that
 * feeds it.
 */
#include "circuit/basic/irdenoiser.h"
#include "circuit/basic/spectraldenoiser.h"
#include "circuit/testmodule.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace
{
constexpr int frameLength = 256;

std::vector<double> makeNoise (int length, double amplitude)
{
    // The fixed seed gives the same samples for the same arguments, so a failure can be repeated.
    std::mt19937 random (1);
    std::uniform_real_distribution<double> noise (-amplitude, amplitude);
    std::vector<double> result (static_cast<size_t> (length));
    for (auto& x : result)
        x = noise (random);
    return result;
}

/** The best match of output against delayed input behind the first frames: how late, and how loud. */
std::pair<int, double> findDelay (const DenoiserSettings& settings, const std::vector<double>& input)
{
    SpectralDenoiser<double> denoiser (settings);
    std::vector<double> output;
    for (const double x : input)
        output.push_back (denoiser.process (x));

    // If the output is silent, the delay stays -1, because a gain of 0 doesn't beat the starting
    // 0.
    std::pair<int, double> best{ -1, 0 };
    for (int delay = 0; delay <= frameLength + 2; ++delay)
    {
        double product = 0, power = 0;
        // Starting at 1024 leaves out the first four frames and keeps i - delay at 766 or more, as
        // delay ends at 258.
        for (size_t i = 4 * frameLength; i < input.size(); ++i)
        {
            const double x = input[i - size_t (delay)];
            product += x * output[i];
            power += x * x;
        }
        // The quotient is the gain that fits best by least squares; with noise as input it is
        // close to 0 at a wrong delay.
        if (std::abs (product / power) > std::abs (best.second))
            best = { delay, product / power };
    }
    return best;
}
} // namespace

TEST (SpectralDenoiser, WithoutANoiseFloorTheSignalPasses)
{
    const auto input = makeNoise (20 * frameLength, 0.5);
    DenoiserSettings settings{ .frameLength = frameLength, .noiseFloor = 0, .smallestGain = 0.02 };
    const auto [delay, gain] = findDelay (settings, input);
    EXPECT_EQ (delay, 0);
    EXPECT_NEAR (gain, 1, 0.01);

    settings.realTime = false;
    EXPECT_EQ (findDelay (settings, input).first, frameLength - 1) << "the sample that leaves the frame";
}

TEST (SpectralDenoiser, WhatLiesBelowTheFloorIsTurnedDownToTheLimit)
{
    // Noise of at most 0.001 lies far below a floor of 10, so the gain has to stop at
    // smallestGain.
    const DenoiserSettings settings{ .frameLength = frameLength, .noiseFloor = 10, .smallestGain = 0.025 };
    const auto [delay, gain] = findDelay (settings, makeNoise (20 * frameLength, 0.001));
    EXPECT_EQ (delay, 0);
    EXPECT_NEAR (gain, 0.025, 0.0005);
}

TEST (SpectralDenoiser, TonesStayWhileTheNoiseAroundThemGoes)
{
    auto signal = makeNoise (40 * frameLength, 0.01);
    DenoiserSettings settings{
        .frameLength = frameLength, .noiseFloor = 0.5, .smallestGain = 0.01, .recoverSpectrum = false
    };
    SpectralDenoiser<float> denoiser (settings);
    double tonePower = 0, restPower = 0, previous[16] = {};
    for (size_t i = 0; i < signal.size(); ++i)
    {
        // A period is 256 / 16 = 16 samples long, so a frame holds exactly 16 periods.
        const double tone = 0.5 * std::sin (double (i) * 2 * 3.14159265358979 * 16 / frameLength);
        const double y = denoiser.process (float (tone + signal[i]));
        // What repeats with the tone's period of 16 samples is tone, the rest is noise.
        if (i >= 10 * frameLength)
        {
            tonePower += y * y;
            // The difference of two independent noise samples has twice the power of one, hence
            // the half.
            restPower += (y - previous[i % 16]) * (y - previous[i % 16]) / 2;
        }
        previous[i % 16] = y;
    }
    // Uniform noise within ±a has the power a² / 3, here about 3.3e-5, and the tone has 0.5² / 2 =
    // 0.125. Of the 40 frames, 30 are measured.
    const double noiseBefore = 0.01 * 0.01 / 3, samples = 30 * frameLength;
    EXPECT_NEAR (tonePower / samples, 0.125, 0.01);
    EXPECT_LT (restPower / samples, noiseBefore / 5);
}

TEST (IrDenoiser, StartsAgainWithEveryNewSetting)
{
    TestModule module;
    auto& source = module.add<Adder<float>>();
    auto& circuit = module.add<ir_denoiser<float>>();
    module.connect (source, "Out", circuit, "In");
    circuit.declareParameter ("iFFTchunk", 100, true);
    module.prepareAll (48000);

    // Counts the samples until the left output is no longer zero, and gives up at 10000.
    const auto firstSound = [&]
    {
        int i = 0;
        do
        {
            source.getOutputPin (0).sample.left = float (std::sin (0.3 * i));
            circuit.monoRoutine();
        } while (circuit.getOutputPin (0).sample.left == 0 && ++i < 10000);
        return i;
    };
    EXPECT_NEAR (firstSound(), 128, 2) << "a length that is no power of two counts as the next one";
    // The count starts at 0 again, so a result near 512 shows that no sound is left over from the
    // old setting.
    circuit.setParameter ("IFFTCHUNK", 512, true);
    circuit.setParameter ("iFFTchunk", 512, true);
    EXPECT_NEAR (firstSound(), 512, 2);

    source.getOutputPin (0).sample = { 0.5f, -0.25f };
    circuit.stereoRoutine();
    EXPECT_EQ (circuit.getOutputPin (0).sample.right, -0.25f);
}
