/*
 * Impulses, constants and sines go through single modulation circuits, and the expected samples
 * follow from the delay, fade or tempo that was set. Wired supplies a prepared circuit, by default
 * at 48 kHz, which the tests feed sample by sample. Settings in its constructor are there from the
 * start, while set() changes a circuit that already runs, so glides and fades begin there. Many
 * tests go on with the same circuit, so the order of their steps matters.
 */
#include "circuit/wiredcircuit.h"
#include "effects/modulation/chorus.h"
#include "effects/modulation/delay.h"
#include "effects/modulation/frequencymodulator.h"
#include "effects/modulation/superpan.h"
#include "effects/modulation/truebypass.h"
#include "effects/modulation/wah.h"

namespace
{
/** Where an impulse comes back, in samples, and how loud it is there. */
template <class Wired>
std::pair<int, float> findEcho (Wired& effect, int settling, int longest)
{
    // Silence lets glides end and older sound leave the line before the impulse.
    for (int i = 0; i < settling; ++i)
        effect.stereo (0, 0);
    std::pair<int, float> echo;
    // Only a louder sample replaces the echo, so the first of equals counts, and pure silence
    // returns sample 0 with level 0.
    for (int i = 0; i <= longest; ++i)
        if (const float y = effect.stereo (i == 0 ? 1.0f : 0.0f, 0).left; std::abs (y) > std::abs (echo.second))
            echo = { i, y };
    return echo;
}

using Echo = std::pair<int, float>;
} // namespace

TEST (Delay, ComesBackAloneAndOneSampleLateFromTheStart)
{
    Wired<delay_circuit> delay ({ { "fDelayLineCurrentMS", 50.0 } });
    // 50 ms are 2400 samples at 48 kHz, and one more passes on the way through.
    for (int i = 0; i < 4800; ++i)
        ASSERT_EQ (delay.mono (i == 0 ? 1.0f : 0.0f), i == 2401 ? 1.0f : 0.0f) << i;

    delay.set ("iPhaseInvert", 1);
    EXPECT_EQ (findEcho (delay, 0, 4800), Echo (2401, -1));
    // 200 ms would be 9600 samples, but the echo comes at 4800, where the line ends. Once the line
    // is allocated for 300 ms, the same request gives 9600 + 1 without being set again.
    delay.set ("fDelayLineCurrentMS", 200.0);
    EXPECT_EQ (findEcho (delay, 20000, 6000), Echo (4800, -1)) << "as long as the line is";
    delay.set ("fDelayLineAllocateMS", 300.0);
    EXPECT_EQ (findEcho (delay, 0, 12000), Echo (9601, -1)) << "a longer line takes the time that was asked for";
}

TEST (Delay, RightSideKnowsItsEchoesWhenMonoTurnsToStereo)
{
    Wired<delay_circuit> delay ({ { "fDelayLineCurrentMS", 5.0 } });
    // The delay is 240 + 1 samples and the ones begin at sample 1900. The first stereo sample,
    // number 2000, therefore hears sample 1759, a zero. Number 2150 hears sample 1909, a one that
    // came in while only mono ran.
    for (int i = 0; i < 2000; ++i)
        delay.mono (i < 1900 ? 0.0f : 1.0f);
    EXPECT_EQ (delay.stereo (0, 0).right, 0);
    for (int i = 0; i < 150; ++i)
        delay.stereo (0, 0);
    EXPECT_EQ (delay.output().right, 1);
}

TEST (Delay, FollowsTheTempoOnceItKnowsIt)
{
    Wired<delay_circuit, double> delay (
        { { "fDelayLineCurrentMS", 10.0 }, { "iSync", 1 }, { "iSyncIndex", -3 }, { "fDelayLineAllocateMS", 500.0 } });
    EXPECT_EQ (findEcho (delay, 0, 1000), Echo (481, 1));
    delay.set ("fTempo", 120.0);
    // A beat at 120 BPM lasts 24000 samples, and a 32nd of it 750. Index 5 below gives a quarter,
    // 6000 samples. Until the tempo is known, the 10 ms count.
    EXPECT_EQ (findEcho (delay, 0, 8000), Echo (751, 1)) << "a 1/32 beat, from the first note on";
    delay.set ("iSyncIndex", 5);
    EXPECT_EQ (findEcho (delay, 0, 8000), Echo (6001, 1));
    delay.set ("iSync", 0);
    EXPECT_EQ (findEcho (delay, 8000, 8000), Echo (481, 1));
}

TEST (Delay, GlidesToANewTimeUnderASound)
{
    Wired<delay_circuit> delay ({ { "fDelayLineCurrentMS", 5.0 } });
    float last = 0, largestStep = 0;
    for (int i = 0; i < 20000; ++i)
    {
        // The time changes every 5000 samples, between 240 and 590.4 samples. Jumping there at
        // once would shift this sine by 3.5 radians, a step of almost 2.
        if (i % 5000 == 0)
            delay.set ("fDelayLineCurrentMS", i % 10000 == 0 ? 5.0 : 12.3);
        const float y = delay.mono (std::sin (0.01f * (float) i));
        // The sine itself moves by at most 0.01 per sample, so 15 % more speed gives 0.0115.
        largestStep = std::max (largestStep, std::abs (std::exchange (last, y) - y));
    }
    EXPECT_LT (largestStep, 0.0116f) << "15 % faster at most";
}

TEST (Chorus, SwingsAroundItsCentre)
{
    Wired<chorus_circuit> chorus;
    // The raw parameter holds the current delay in seconds.
    const auto delay = [&] { return 48000 * double (chorus.circuit.getParameterRaw ("FACTUALDELAYCOEFF")); };
    // The depth of 0.5 stands for 0.495 s, or 23760 samples. The swing of 117.6 samples lies on
    // top of that, which puts the centre at 23877.6.
    EXPECT_NEAR (delay(), 23877.6, 0.1);

    double lowest = 1e9, highest = 0;
    int turns = 0;
    for (int i = 0; i < 192000; ++i)
    {
        const double before = delay();
        chorus.mono (0);
        lowest = std::min (lowest, delay());
        highest = std::max (highest, delay());
        // Only upward crossings of the centre count, one for each full swing.
        turns += before < 23877.6 && delay() >= 23877.6;
    }
    EXPECT_NEAR (highest - lowest, 2 * 117.6, 0.1);
    EXPECT_NEAR (turns, 7, 1) << "half of 3.5 Hz for four seconds";

    chorus.set ("fChorusDepth", 0.0);
    chorus.set ("iSync", 1);
    chorus.set ("fTempo", 120.0);
    EXPECT_NEAR (findEcho (chorus, 48000, 10000).first, 6001, 1) << "a quarter of a beat";
}

TEST (Chorus, SecondInputMovesTheSpeed)
{
    // Each case holds a mode, the level at the second input, and whether the delay moves. At zero,
    // mode 1 stands still while modes 0 and 2 run; mode 2 stops at 5.
    for (const auto& [mode, control, moves] :
         { std::tuple (0, 0.0f, true), { 1, 0.0f, false }, { 1, -1.0f, true }, { 2, 0.0f, true }, { 2, 5.0f, false } })
    {
        Wired<chorus_circuit> chorus;
        chorus.set ("iModulationMode", mode);
        chorus.input (1) = { control, control };
        const auto start = chorus.circuit.getParameterRaw ("fActualDelayCoeff");
        for (int i = 0; i < 1000; ++i)
            chorus.mono (0);
        EXPECT_EQ (chorus.circuit.getParameterRaw ("fActualDelayCoeff") != start, moves) << mode << " " << control;
    }
}

TEST (Chorus, TakesItsCentreFromFourTaps)
{
    Wired<chorus_circuit> chorus;
    const auto depth = [&] { return double (chorus.circuit.getParameter ("fDelayDepth")); };
    // Three taps change nothing yet. The fourth completes intervals of 500 ms, and 0.5 / 0.99 is
    // 0.50505.
    for (const double ms : { 1000, 1500, 2000 })
        chorus.circuit.tap (ms);
    EXPECT_EQ (depth(), 0.5);
    chorus.circuit.tap (2500);
    EXPECT_NEAR (depth(), 0.50505, 1e-5);
    // The two seconds since the last tap start the count anew, so three taps are again too few.
    // The one at 5100 makes it 0.2 / 0.99, or 0.20202.
    for (const double ms : { 4500, 4700, 4900 })
        chorus.circuit.tap (ms);
    EXPECT_NEAR (depth(), 0.50505, 1e-5) << "a pause begins a new series";
    EXPECT_TRUE (chorus.module.notifications.isEmpty());
    // With a transformation on the parameter, the next tap also brings a notification, where the
    // earlier ones brought none.
    chorus.circuit.setParameterTransformation ("fDelayDepth", "x*1", true);
    chorus.circuit.tap (5100);
    EXPECT_NEAR (depth(), 0.20202, 1e-5);
    EXPECT_EQ (chorus.module.notifications.size(), 1);
}

TEST (SuperPan, MakesOneSideSofterLaterOrDarker)
{
    Wired<super_pan> pan ({ { "fPanHaas", 0.5 } });
    // Half of the range delays the left side by 180 samples, or 3.75 ms, beyond the single sample
    // that remains at -7.
    EXPECT_EQ (findEcho (pan, 15000, 1000).first, 181);
    pan.set ("fPanHaas", -7.0);
    EXPECT_EQ (findEcho (pan, 15000, 1000).first, 1);

    const auto settle = [&]
    {
        // 2.5 seconds of opposite constants let each gain settle, and the signs show which side
        // was inverted.
        for (int i = 0; i < 120000; ++i)
            pan.stereo (1, -1);
        return pan.output();
    };
    EXPECT_NEAR (settle().left, 0.5, 1e-3);
    EXPECT_NEAR (pan.output().right, -0.5, 1e-3);
    // Full volume panning silences the left side and gives the right its whole level, which the
    // inversion turns from -1 to 1. Mono passes unchanged in spite of both.
    pan.set ("fPanVolume", 1.0);
    pan.set ("iPhaseInvert", 1);
    EXPECT_EQ (settle().left, 0);
    EXPECT_NEAR (pan.output().right, 1, 1e-3);
    EXPECT_EQ (pan.mono (0.3f), 0.3f);

    const auto trebleOf = [] (double filter)
    {
        // A new circuit for each setting keeps one filter from colouring the next measurement.
        Wired<super_pan> tone ({ { "fPanFilter", filter } });
        SamplePair peak;
        for (int i = 0; i < 4800; ++i)
        {
            const auto x = float (std::sin (i)); // 7.6 kHz
            const auto y = tone.stereo (x, x);
            peak = { std::max (peak.left, y.left), std::max (peak.right, y.right) };
        }
        return peak;
    };
    EXPECT_LT (trebleOf (1).left, 0.1 * trebleOf (1).right);
    EXPECT_LT (trebleOf (-1).right, 0.1 * trebleOf (-1).left);
}

TEST (TrueBypass, FadesAndTurnsAroundOnTheWay)
{
    Wired<true_bypass> bypass ({ { "iMode", 7 }, { "fWetGain", 0.5 } });
    const auto play = [&] (int samples)
    {
        for (int i = 0; i < samples; ++i)
        {
            bypass.input (1) = { -1, -1 };
            bypass.mono (1);
        }
        return bypass.output().left;
    };
    // The second input is -1 and the wet gain 0.5, so the effect gives -0.5, and the bypassed
    // sound is 1.
    EXPECT_EQ (play (1), -0.5f) << "no fade after a preparation";
    // The toggle is spelt in two ways in this test, and both reach it. It turns the mode of 7 into
    // 0, as what is not zero counts as on.
    bypass.set ("itruebypasstoggle", 1);
    EXPECT_EQ (int (bypass.circuit.getParameter ("iMode")), 0);
    // The fade takes 2400 samples, so after 1200 the output is halfway between -0.5 and 1.
    EXPECT_NEAR (play (1200), 0.25, 1e-4);
    EXPECT_NEAR (play (1201), 1, 1e-6);
    bypass.set ("iTrueBypassToggle", 1);
    EXPECT_NEAR (play (1200), 0.25, 1e-4);
    bypass.set ("iMode", 0);
    // The fade turns around at 0.25 and again takes its full time. A quarter of the way to 1 is
    // 0.25 + 0.75 / 4 = 0.4375.
    EXPECT_NEAR (play (600), 0.4375, 1e-3) << "50 ms from wherever it stood";
}

TEST (Wah, SweepsItsResonanceWithThePedal)
{
    double gains[2][2]; // pedal at heel and middle, for the notes that they lift
    for (const int pedal : { 0, 1 })
        for (const int note : { 0, 1 })
        {
            Wired<wah_circuit> wah ({ { "POT_POSITION", pedal * 0.87 }, { "POT_CURVE", 0.0 } });
            // Dividing by the input level turns the peak into a gain. Each pedal position must
            // favour its own note.
            gains[pedal][note] = wah.peakAt (note == 0 ? 458 : 1500, 0.01) / 0.01;
        }
    EXPECT_GT (gains[0][0], 4 * gains[0][1]);
    EXPECT_GT (gains[1][1], 2 * gains[1][0]);

    Wired<wah_circuit> moved ({ { "POT_CURVE", 0.0 } });
    moved.set ("POT_POSITION", 0.87);
    EXPECT_NEAR (moved.peakAt (1500, 0.01) / 0.01, gains[1][1], 1e-3) << "the glide ends on the design";
}

TEST (Wah, StepsOnTheTrueBypassAtTheToe)
{
    Wired<wah_circuit> wah;
    // The counter starts at zero for each list, but the pedal stays where the last list left it.
    // The lists that begin at 0.5 thus leave the toe first.
    const auto togglesAfter = [&] (std::initializer_list<double> positions)
    {
        wah.module.bypassToggles = 0;
        for (const double position : positions)
            wah.set ("POT_POSITION", position);
        return wah.module.bypassToggles;
    };
    // Going back to 0.97 is not far enough to arm the switch again, so the second 0.99 does
    // nothing.
    EXPECT_EQ (togglesAfter ({ 0.5, 0.99, 0.995, 0.97, 0.99 }), 1);
    EXPECT_EQ (togglesAfter ({ 0.5, 121.0 / 127 }), 1) << "some pedals reach no more";
    // The pedal trembles between neighbouring steps of 127. An end that lies too low may give no
    // toggle at all, hence at most one.
    for (const int end : { 118, 119, 120, 121, 125, 127 })
        EXPECT_LE (togglesAfter ({ 0.5, end / 127.0, (end - 1) / 127.0, end / 127.0, (end - 1) / 127.0, end / 127.0 }),
                   1)
            << "it trembles at " << end;
    wah.module.prepareAll (48000);
    EXPECT_EQ (togglesAfter ({ 0.97, 0.99 }), 0) << "prepared at the toe, it first has to leave it";
    EXPECT_EQ (togglesAfter ({ 0.9, 0.99 }), 1);
    wah.set ("iToeOnOff", 0);
    EXPECT_EQ (togglesAfter ({ 0.5, 1 }), 0);
}

TEST (FrequencyModulator, IsATremoloOrARingModulator)
{
    Wired<frequencymodulator> ring;
    EXPECT_EQ (ring.mono (1), 0);
    // The phase starts at zero and advances after each sample, here by 10 Hz at 48 kHz.
    EXPECT_NEAR (ring.mono (1), std::sin (0.0013089958), 1e-8);

    Wired<frequencymodulator> tremolo ({ { "fOffset", 1.0 }, { "fAmplitude", 0.5 } });
    tremolo.set ("fAmplitude", 0.0);
    // The amplitude glides to zero for 2400 samples. After that only the offset of 1 is left, and
    // the input passes exactly.
    for (int i = 0; i < 2401; ++i)
        tremolo.mono (1);
    EXPECT_EQ (tremolo.mono (0.3f), 0.3f);
}

TEST (FrequencyModulator, KeepsTheTempoThroughPreparations)
{
    Wired<frequencymodulator, double> tremolo ({ { "iSync", 1 }, { "iSyncIndex", 10 }, { "fTempo", 120.0 } });
    const auto countSwings = [&]
    {
        int count = 0;
        for (int i = 0; i < 240000; ++i)
        {
            const float before = tremolo.output().left;
            // The effect runs here only if the last output was negative, and below only if it was
            // not, so each turn plays exactly one sample.
            count += before < 0 && tremolo.mono (1) >= 0 ? 1 : 0;
            if (before >= 0)
                tremolo.mono (1);
        }
        return count;
    };
    EXPECT_NEAR (countSwings(), 10, 1) << "five seconds at 2 Hz";
    tremolo.set ("iSyncIndex", 40);
    EXPECT_NEAR (countSwings(), 2.5, 1);
}
