/*
 * Plays signals of known loudness through the pedals that set their gain by level, and through the
 * volume pedal, and compares the output with expected numbers. Square waves serve two of the
 * compressors, because their size stays constant; sines serve where frequency matters as well. A
 * player keeps its gain and envelopes between calls, so several tests first play something loud or
 * long to bring the pedal into the state they want to measure.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

// Changes sign every 50 samples, so the absolute value stays at peak and the last sample of the
// output shows the settled gain directly. The pitch follows the rate: 480 Hz at 48000, 240 Hz at
// 24000.
static std::vector<float> makeSquare (double peak, double seconds, double rate)
{
    std::vector<float> samples ((size_t) (seconds * rate));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = (float) (i / 50 % 2 == 0 ? peak : -peak);
    return samples;
}

TEST (DynCompressor, PressesByItsCurve)
{
    struct Case
    {
        std::vector<std::pair<const char*, double>> knobs;
        double peak, decibels;
    };
    // An example for the expected numbers: 0.501 is -6 dB, which is 14 dB above a threshold of
    // -20. A ratio of 2 without a knee leaves half of that, so the gain is -7 dB. A peak of 0.099
    // stays just below the threshold and passes unchanged.
    for (const double rate : { 24000.0, 48000.0, 192000.0 })
        for (const auto& [knobs, peak, decibels] : {
                 Case{ {}, 0.03, 0 },
                 { {}, 0.1, -2.07 },
                 { {}, 0.501, -11.7 },
                 { { { "fGain", 6 } }, 0.501, -5.7 },
                 { { { "fRatio", 1 } }, 0.501, 0 },
                 { { { "fRatio", 2 }, { "fKnee", 0 }, { "fThreshold", -20 } }, 0.501, -7 },
                 { { { "fKnee", 0 }, { "fThreshold", -20 } }, 0.099, 0 },
             })
        {
            juce::String trace (rate);
            FxPlayer player (registerDynIIICOMPCircuit, "DynIIICOMP_circuit", rate);
            for (const auto& [name, value] : knobs)
            {
                player.set (name, value);
                trace << ", " << name << " " << value;
            }
            SCOPED_TRACE (trace);
            const auto samples = player.play (makeSquare (peak, 2, rate));
            EXPECT_NEAR (toDecibels (std::abs (samples.back()) / peak), decibels, 0.05);
        }
}

TEST (DynCompressor, SurvivesARatioOfNothing)
{
    FxPlayer player (registerDynIIICOMPCircuit, "DynIIICOMP_circuit", 48000);
    player.set ("fRatio", 0).play (makeSquare (0.1, 0.5, 48000));
    // 0.0788 is 0.1 less 2.07 dB, the same as in the table above. A NaN left behind by the ratio
    // of 0 would fail this comparison.
    EXPECT_NEAR (std::abs (player.set ("fRatio", 4).play (makeSquare (0.1, 4, 48000)).back()), 0.0788, 0.001);
}

TEST (SideChainCompressor, TheRightSidePressesTheLeftOne)
{
    FxPlayer player (registerSideCompCircuit, "SideComp_circuit", 48000);
    const auto loud = makeSquare (0.501, 2, 48000), quiet = makeSquare (0.01, 2, 48000);
    const auto expectPeaks = [&] (const auto& left, const auto& right, double expectedLeft, double expectedRight)
    {
        const auto out = player.play (left, right);
        EXPECT_NEAR (std::abs (out.left.back()), expectedLeft, 0.002);
        EXPECT_NEAR (std::abs (out.right.back()), expectedRight, 0.002);
    };
    expectPeaks (loud, quiet, 0.501, 0.01);
    expectPeaks (loud, loud, 0.1303, 0.501);
    player.set ("iSwitchIndex", 0);
    // With index 0 the left side is the key and both sides get its gain of 0.26, so the quiet
    // right one falls from 0.01 to 0.0026.
    expectPeaks (loud, quiet, 0.1303, 0.0026);
}

TEST (SideChainCompressor, SwitchesItsKeyWithoutAClick)
{
    FxPlayer player (registerSideCompCircuit, "SideComp_circuit", 48000);
    player.set ("fThreshold", -40).set ("fRatio", 10).playSine (220, 1, 0.1);
    for (const int key : { 0, 1 })
        EXPECT_LT (measureKink (player.set ("iSwitchIndex", key).playSine (220, 0.5, 0.1)), 0.0003);
}

TEST (RossCompressor, HoldsEveryNoteAtOneLoudness)
{
    for (const double rate : { 44100.0, 48000.0, 88200.0, 96000.0, 176400.0, 192000.0 })
    {
        SCOPED_TRACE (rate);
        FxPlayer player (registerRossCompCircuit, "RossComp_circuit", rate);
        const auto getLevel = [&] (double hz, double peak)
        { return toDecibels (measureRms (getEnd (player.playSine (hz, 4, peak), 0.1))); };
        EXPECT_NEAR (getLevel (220, 0.1), -29.8, 0.5);
        EXPECT_NEAR (getLevel (1000, 0.1), -29.7, 0.5);
        EXPECT_NEAR (getLevel (220, 0.01) - getLevel (220, 0.5), 0, 3) << "34 dB apart";
    }
}

TEST (Gate, ClosesAfterTheLastLoudSample)
{
    for (const double rate : { 24000.0, 44100.0, 96000.0 })
    {
        SCOPED_TRACE (rate);
        FxPlayer player (registerGateCircuit, "Gate_circuit", rate);
        player.playSine (500, 0.5, 0.5);
        auto samples = player.playSine (500, 0.2, 0.0001);
        // Two milliseconds are one period of 500 Hz, and 0.0000707 is the RMS of a sine of 0.0001,
        // so 0 dB means an open gate.
        const auto levelAt = [&] (double ms)
        {
            const auto part = std::span (samples).subspan ((size_t) (ms * 0.001 * rate), (size_t) (0.002 * rate));
            return toDecibels (measureRms (part) / 0.0000707);
        };
        EXPECT_NEAR (levelAt (47), 0, 0.5);
        // The gate holds for about 49 ms after the loud tone, then falls by some 1.8 dB per ms: 20
        // dB after 11 ms, 60 dB after 33.
        EXPECT_NEAR (levelAt (49 + 11), -20, 2.5);
        EXPECT_NEAR (levelAt (49 + 33), -60, 6) << "and darker";
        EXPECT_NEAR (levelAt (150), -102, 3);

        // It opens above the threshold, and stays open down to 6 dB below it.
        EXPECT_LT (measureRms (player.playSine (500, 0.2, 0.00071)), 0.00001);
        // This burst of 10 ms opens the gate, so the same quiet tone that was silent above now
        // passes, at an RMS of 0.0005.
        player.playSine (500, 0.01, 0.5);
        EXPECT_GT (measureRms (player.playSine (500, 0.2, 0.00071)), 0.0004);
    }
}

TEST (Gate, LetsNoMoreTrebleThroughThanYouPlay)
{
    const auto getHiss = [] (double treble)
    {
        FxPlayer player (registerGateCircuit, "Gate_circuit", 48000);
        player.set ("fFilterThreshold", -40);
        std::vector<float> samples (48000);
        // Three tones at about 110, 4966 and 11994 Hz. The result is the gain of the highest and
        // faintest one, while only the middle one changes from call to call.
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = (float) (0.3 * std::sin (0.0144 * (double) i) + treble * std::sin (0.65 * (double) i) +
                                  0.001 * std::sin (1.57 * (double) i));
        const auto out = player.play (samples);
        return toDecibels (measurePeakAt (getEnd (out), 1.57 * 48000 / 6.283185, 48000) / 0.001);
    };
    EXPECT_LT (getHiss (0), -20);
    EXPECT_NEAR (getHiss (0.015), -4.5, 2);
    EXPECT_NEAR (getHiss (0.1), 0, 0.5);
}

TEST (NoiseFilter, CleansWhatIsQuiet)
{
    FxPlayer player (registerNoiseFilterCircuit, "NoiseFilter_circuit", 48000);
    const auto getGain = [&] (double hz, double peak)
    {
        const auto samples = player.playSine (hz, 2, peak);
        return toDecibels (measurePeakAt (getEnd (samples, 0.25), hz, 48000) / peak);
    };
    for (const double hz : { 50.0, 60.0, 180.0 })
    {
        EXPECT_GT (getGain (hz, 0.1), -0.5) << hz;
        EXPECT_LT (getGain (hz, 0.0003), -30) << hz;
    }
    EXPECT_GT (getGain (6000, 0.1), -1.5);
    EXPECT_LT (getGain (6000, 0.0003), -40);
    EXPECT_GT (getGain (330, 0.0003), -4) << "a note stays";

    // What one side plays opens both.
    std::vector<float> loud (96000), quiet (96000);
    for (size_t i = 0; i < loud.size(); ++i)
    {
        loud[i] = 0.2f * (float) std::sin (0.05 * (double) i);
        quiet[i] = 0.0003f * (float) std::sin (0.785398 * (double) i);
    }
    EXPECT_GT (measurePeakAt (getEnd (player.play (loud, quiet).right), 6000, 48000), 0.00025);
}

TEST (VolumePedal, FollowsItsTaper)
{
    struct Case
    {
        double treadle, lowest, linear, gain;
    };
    // Both 1 and -1 make the taper straight, and a treadle of 1.2 is not held at 1.
    for (const auto& [treadle, lowest, linear, gain] : { Case{ 1, 0, 0, 1 },
                                                         { 0.5, 0, 0, 0.03444 },
                                                         { 0.9, 0, 0, 0.77696 },
                                                         { 0, 0, 0, 0 },
                                                         { 0, 0.2, 0, 0.01159 },
                                                         { 0, 0.2, 1, 0.2 },
                                                         { 0.5, 0, -1, 0.5 },
                                                         { 1.2, 0, 0, 1.2 } })
    {
        FxPlayer player (registerVolumeCircuit, "Volume_circuit", 48000);
        player.set ("fVolume", treadle).set ("fMinVolume", lowest).set ("iLinear", linear);
        // The input is 1 throughout, so each output sample is the gain itself. The first one must
        // already be right: knobs set before the first sound do not glide.
        const auto samples = player.play (std::vector<float> (10, 1.0f));
        EXPECT_NEAR (samples.front(), gain, 1e-5) << treadle << " " << lowest;

        // Whatever moves the gain, it glides for an eighth of a second.
        const auto moved =
            player.set ("fVolume", 0.7).set ("fMinVolume", 0).set ("iLinear", 1).play (std::vector<float> (6010, 1.0f));
        EXPECT_NEAR (moved[0], gain, 0.002);
        // 0.632 is 1 - 1/e, so the glide has a time constant of about 955 samples, or 20 ms. From
        // 1 to 0.7 the value here is 0.81.
        EXPECT_NEAR (moved[955], gain + (0.7 - gain) * 0.632, 0.002);
        // An exponential glide only comes near its goal, so the exact value shows that it is
        // brought to an end within these 6010 samples.
        EXPECT_EQ (moved.back(), 0.7f);
    }
}
