/*
 * Plays steady levels and tones into followers, gates, a compander, a limiter and optical
 * compressors, and compares the output with simple sums. Input 0 carries the sound and, where an
 * effect has one, input 1 the control that its gain follows. Settings given to Wired hold from the
 * start, while set changes a running circuit, so that tests can tell what jumps, glides, starts
 * afresh or waits for the next preparation.
 */
#include "circuit/wiredcircuit.h"
#include "common/decibels.h"
#include "effects/dynamics/compander.h"
#include "effects/dynamics/envelopefollowers.h"
#include "effects/dynamics/limiter.h"
#include "effects/dynamics/noisegates.h"
#include "effects/dynamics/opticalcompressors.h"
#include "effects/dynamics/optocompressioncircuit.h"

namespace
{
/** Plays a square wave of the highest pitch, whose level is the same at every sample. */
template <class Wired>
float playLevel (Wired& effect, float level, int samples)
{
    for (int i = 0; i < samples; ++i)
        effect.mono (i % 2 == 0 ? level : -level);
    return effect.output().left;
}
} // namespace

TEST (Followers, SettleAtTheLevel)
{
    Wired<envelope_follower> steep;
    EXPECT_NEAR (playLevel (steep, 0.5f, 9600), 0.5, 1e-4);
    steep.set ("f4thOrderLowpassHz", 5.0);
    EXPECT_NEAR (steep.mono (0.5f), 0.5, 1e-3) << "another cutoff goes on from the level";
    Wired<envelope_follower4> gentle;
    EXPECT_NEAR (playLevel (gentle, 0.5f, 9600), 0.5, 1e-4);
    gentle.set ("fLowpassHz", 20.0);
    EXPECT_LT (gentle.mono (0.5f), 0.01) << "a new cutoff starts from silence";

    Wired<envelope_follower2> snapping;
    EXPECT_NEAR (snapping.stereo (1, -0.25f).left, 1, 1e-3) << "at once";
    EXPECT_NEAR (snapping.output().right, 0.25, 1e-3);
    // It rises at once but falls slowly: after 100 samples more than half is left, after 9600 more
    // almost nothing.
    EXPECT_GT (playLevel (snapping, 0, 100), 0.5);
    EXPECT_LT (playLevel (snapping, 0, 9600), 1e-3);
}

TEST (Followers, HalveTheirDistanceInTheirTimes)
{
    for (const double speed : { 1.0, 2.0 })
    {
        Wired<envelope_follower_3> follower ({ { "fSpeedCoeff", speed } });
        // 240 samples are 5 ms, 4800 are 100 ms, and speed stretches both. The rises halve the
        // distance to 1, from 0 to 0.5 and 0.75; the fall then halves 0.75 to 0.375.
        EXPECT_NEAR (playLevel (follower, 1, int (240 * speed)), 0.5, 0.002);
        EXPECT_NEAR (playLevel (follower, 1, int (240 * speed)), 0.75, 0.002);
        EXPECT_NEAR (playLevel (follower, 0, int (4800 * speed)), 0.375, 0.002);
    }
}

TEST (NoiseGates, FollowTheLevelThatTheyAreTold)
{
    Wired<noisegate_1> gate ({ { "fThresoldDB", -20.0 } });
    const auto threshold = float (decibels::toGain (-20));
    const auto play = [&] (float left, float right, int samples)
    {
        for (int i = 0; i < samples; ++i)
        {
            gate.input (1) = { left, right };
            gate.stereo (1, 1);
        }
        return gate.output();
    };
    const auto closed = [&] { return double (gate.circuit.getParameterRaw ("FOUTGATELIN01")); };

    EXPECT_EQ (play (0, 0, 10).left, 0);
    EXPECT_EQ (play (threshold * 1.001f, 0, 1).left, 1) << "opens at once";
    EXPECT_EQ (gate.output().right, 0);
    // One side is open at 1 and the other shut at 0, so the reading is their mean.
    EXPECT_EQ (closed(), 0.5);
    // Half the threshold settles at half the gain rather than at 0, and silence afterwards keeps
    // it there.
    EXPECT_NEAR (play (threshold / 2, 0, 100).left, 0.5, 1e-3);
    EXPECT_NEAR (play (0, 0, 100).left, 0.5, 1e-3) << "holds";
    gate.set ("bLink", 1);
    EXPECT_NEAR (play (threshold, 0, 100).right, 0.5, 1e-3);
    gate.set ("fThresoldDB", decibels::silence);
    EXPECT_EQ (play (1e-20f, 0, 100).left, 0.5f) << "any level opens it";
}

TEST (NoiseGates, CloseFromTheTrebleDown)
{
    const auto gainAt = [] (double hz, float level, Settings settings)
    {
        Wired<noisegate_lp, double> gate (settings);
        gate.input (1) = { level, level };
        return gate.peakAt (hz, 0.5) / 0.5;
    };
    EXPECT_GT (gainAt (5000, 1, {}), 0.9);
    EXPECT_LT (gainAt (5000, 0, {}), 0.25);
    // The two cutoffs may be given in either order: a swapped pair gives the same gain.
    EXPECT_NEAR (gainAt (1000, 0, {}), gainAt (1000, 0, { { "fFreqLow", 15000.0 }, { "fFreqHigh", 1000.0 } }), 1e-9);
    EXPECT_LT (gainAt (15000, 1, { { "iSteps", 1 } }), 0.35) << "the higher one of two steps lies in the middle";

    Wired<noisegate_lp, double> used, fresh ({}, 96000);
    // used was first built for the default rate; a new preparation must leave it equal to a gate
    // that has known 96000 alone.
    used.module.prepareAll (96000);
    EXPECT_EQ (used.peakAt (5000, 0.5), fresh.peakAt (5000, 0.5)) << "nothing is left of the old rate";
}

TEST (NoiseGates, NineHearsItsControlMove)
{
    for (const bool stereo : { false, true })
    {
        Wired<noisegate_nine> gate;
        const auto play = [&] (int samples)
        {
            for (int i = 0; i < samples; ++i)
            {
                gate.input (1) = { 0.5f, 0 };
                stereo ? gate.circuit.stereoRoutine() : gate.circuit.monoRoutine();
            }
            return gate.output (1);
        };
        // The step of the control onto 0.5 shows as more than 10, over 20 times its size, and has
        // sunk to the level itself a second later.
        EXPECT_GT (play (100).right, 10);
        EXPECT_NEAR (play (48000).right, 0.5, 1e-3);
    }
}

TEST (Compander, ScalesDecibelsAboveTheThreshold)
{
    Wired<compander, double> expander ({ { "fThresholdDB", -20.0 }, { "fRatio", 0.5 } });
    const auto play = [&] (double controlDb)
    {
        expander.input (1).set (decibels::toGain (controlDb));
        return decibels::fromGain (expander.mono (0.01f) / 0.01f);
    };
    // The gain is the excess over the threshold times 1 / ratio - 1: 10 dB * (2 - 1) = 10 dB.
    // Below the threshold, at -21 dB, it is 0.
    EXPECT_NEAR (play (-10), 10, 1e-4);
    EXPECT_NEAR (play (-21), 0, 1e-4);
    EXPECT_NEAR (double (expander.circuit.getParameterRaw ("fcurrentcompansiondb")), 10, 1e-4) << "the last change";
    expander.input (1).set (float (decibels::toGain (-21)), float (decibels::toGain (-10)));
    const auto [left, right] = expander.stereo (0.01f, 0.01f);
    EXPECT_NEAR (decibels::fromGain (right / left), 10, 1e-4) << "each side listens to its own control";
    const auto turnRatio = [&] (double ratio)
    {
        expander.set ("fRatio", ratio);
        EXPECT_EQ (double (expander.circuit.getParameterRaw ("fCurrentCompansionDb")), 0);
        // The excess is 20 dB now. The ratio glides, so the first sample after the change to 2
        // still gives 20 * (2 - 1) = 20; after 1024 more it is 20 * (0.5 - 1) = -10. A ratio of 0
        // would give infinity, and the gain stops at 200.
        const double first = play (0);
        for (int i = 0; i < 1024; ++i)
            play (0);
        return std::pair (first, play (0));
    };
    const auto [first, last] = turnRatio (2);
    EXPECT_NEAR (first, 20, 0.1) << "it jumps";
    EXPECT_NEAR (last, -10, 1e-4);
    EXPECT_NEAR (turnRatio (0).second, 200, 1e-3) << "as far as it goes";
}

TEST (Limiter, HoldsPeaksNearTheThreshold)
{
    Wired<limiter> loud ({}, 44100);
    const auto isLimiting = [&] { return int (loud.circuit.getParameterRaw ("iislimiting")); };
    for (int i = 0; i < 44100; ++i)
        loud.mono (1);
    EXPECT_NEAR (loud.output().left, 0.1015, 5e-5);
    EXPECT_EQ (isLimiting(), 1);
    loud.set ("iEnable", 2);
    EXPECT_EQ (loud.mono (1), 1);
    EXPECT_EQ (isLimiting(), 0);
    loud.set ("iEnable", 1);
    loud.set ("fAttackHz", -50.0);
    // The level is -1 because the last of 1000 samples has an odd index and flips the sign: the
    // output is then 1.
    EXPECT_EQ (playLevel (loud, -1, 1000), 1) << "an envelope that never rises";
}

TEST (OpticalCompressors, TurnDownWhatIsLoud)
{
    // Without compression the peaks would stand 1 to 1000, and the factor 1000 makes that 0 dB.
    const auto compressionOf = [] (auto&& compressor) // how much softer a loud tone is than a quiet one, in dB
    { return decibels::fromGain (compressor.peakAt (1000, 0.001) / compressor.peakAt (1000, 1) * 1000); };
    EXPECT_GT (compressionOf (Wired<simplified_optical_compressor>()), 6);
    EXPECT_GT (compressionOf (Wired<simplified_optical_compressor2> ({ { "fThresholdLin01", 0.3 } })), 3);
    EXPECT_GT (compressionOf (Wired<simplified_optical_compressor3>()), 6);

    Wired<simplified_optical_compressor> knobs;
    const double before = knobs.peakAt (1000, 0.001);
    knobs.circuit.declareParameter ("fGainDb", 10.0, true);
    // The name is matched by its beginning and without case. The tone gains 6 dB, far less than 99
    // would bring, in line with the declared 10.
    knobs.circuit.parameterChanged ("FGAINDB_any", 99.0);
    EXPECT_NEAR (decibels::fromGain (knobs.peakAt (1000, 0.001) / before), 6, 0.1);
}

TEST (OpticalCompressors, FourthListensToItsControl)
{
    Wired<simplified_optical_compressor4> clean;
    // A dark cell gives 5.43 times the input, as flatOptoCompressor does in its own test.
    EXPECT_NEAR (clean.mono (0.1f), 0.543, 0.001);
    clean.set ("fOpampGainOhm", 0.0);
    EXPECT_NEAR (clean.mono (0.1f), 0.543, 0.001) << "waits for the next preparation";
    clean.input (1) = { 10, 10 };
    for (int i = 0; i < 9600; ++i)
        clean.mono (0.1f);
    EXPECT_LT (clean.output().left, 0.15);
}

TEST (OpticalCompressors, StayNumbersWithoutAnyResistance)
{
    Wired<simplified_optical_compressor4> dead ({ { "fLDRSpeedCoeff", 0 }, { "fGainLin01", 0 } });
    dead.input (1) = { 1e6f, 1e6f };
    // Checked at each sample, since a value that is not a number tends to stay in a filter's
    // state, and the assertion then names the first.
    for (int i = 0; i < 48000; ++i)
        ASSERT_TRUE (std::isfinite (dead.mono (0.1f))) << i;
}

TEST (OpticalCompressors, FallSilentAfterANote)
{
    Wired<simplified_optical_compressor2> amber ({}, 192000);
    amber.peakAt (200, 0.25);
    for (int i = 0; i < 2 * 192000; ++i)
        amber.mono (0);
    EXPECT_LT (std::abs (amber.output().left), 1e-6f);
}

TEST (OptoCompressionCircuit, HasPotsAndAModeForEachChannel)
{
    Wired<opto_compression_circuit, double> opto (
        { { "POSITION_RPOT_REDUCE_LEFT", 1.0 }, { "POSITION_RPOT_GAIN_LEFT", 1.0 }, { "iIsCompressor_right", 0 } });
    const auto play = [&] (float light, int samples)
    {
        for (int i = 0; i < samples; ++i)
        {
            opto.input (1) = { light, light };
            opto.stereo (1, 1);
        }
    };
    play (0, 1);
    const float dark = opto.output (0).left;
    EXPECT_NEAR (dark, 1, 0.02);
    EXPECT_NEAR (opto.output (0).right, dark / 51, 1e-4) << "a gain pot at 0 lets a little through";
    // The right reduction pot is still at 0, so nothing reaches the second output on that side.
    EXPECT_EQ (opto.output (1).right, 0);

    play (10, 48000);
    EXPECT_LT (opto.output (0).left, 0.2);
    opto.set ("POSITION_RPOT_REDUCE_RIGHT", 1.0);
    // A single sample shows that the reduction pot acts at once, whereas the gain pot below has
    // hardly moved after one.
    play (10, 1);
    EXPECT_FLOAT_EQ (opto.output (1).left, opto.output (0).left);
    EXPECT_GT (opto.output (1).right, 1.5 * opto.output (1).left) << "a limiter hears more of what it takes away";

    opto.set ("POSITION_RPOT_GAIN_LEFT", 0.0);
    play (10, 1);
    EXPECT_GT (opto.output (0).left, 0.9 * opto.output (1).left) << "the gain glides";
}
