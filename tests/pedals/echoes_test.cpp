/*
 * Tests five echo pedals with clicks and tones: when the echoes come, on which side, how fast they
 * die away, and whether a knob turned during play leaves a click. Pedal::create makes a player
 * with its knobs set, playClick lets it settle and sends one click, and findFirst or getLevel
 * reads the result. The helpers work at 44100 Hz unless a test hands on another rate, but getLevel
 * takes no rate and suits only sounds made at 44100.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

namespace
{
constexpr double rate = 44100;

using Knobs = std::vector<std::pair<const char*, double>>;

struct Pedal
{
    FxPlayer::Register registerTypes;
    const char* type;

    FxPlayer create (const Knobs& knobs, double sampleRate = rate) const
    {
        FxPlayer player (registerTypes, type, sampleRate);
        for (const auto& [name, value] : knobs)
            player.set (name, value);
        return player;
    }
};
constexpr Pedal tape{ registerTapeDelaySESPCircuit, "TapeDelaySESP_circuit" };
constexpr Pedal nimbus{ registerNimbusDelaySESPCircuit, "NimbusDelaySESP_circuit" };
constexpr Pedal dynamic{ registerDynDelaySESPCircuit, "DynDelaySESP_circuit" };
constexpr Pedal warp{ registerWarpDelaySESPCircuit, "warpDelaySESP_circuit" };
constexpr Pedal backwards{ registerReverseSESPCircuit, "reverseSESP_circuit" };

std::vector<float> makeClick (double seconds, double sampleRate = rate)
{
    std::vector<float> click ((size_t) (seconds * sampleRate));
    click[0] = 0.5f;
    return click;
}

/** Where a sound first reaches half of its loudest sample. */
int findFirst (std::span<const float> samples)
{
    // Half of the peak is the mark, so fainter ripples ahead of the echo do not count. For silence
    // the peak is 0 and the first sample already meets it, which gives 0.
    float peak = 0;
    for (const float sample : samples)
        peak = std::max (peak, std::abs (sample));
    return (int) (std::find_if (samples.begin(), samples.end(), [&] (float x) { return std::abs (x) >= peak / 2; }) -
                  samples.begin());
}

/** The echoes of one click, after all fades have ended. */
FxPlayer::Stereo playClick (FxPlayer& player, double seconds)
{
    const std::vector<float> silence (22050);
    player.play (silence, silence);
    const auto click = makeClick (seconds);
    return player.play (click, click);
}

double getLevel (std::span<const float> samples, double from, double to)
{
    return toDecibels (measureRms (samples.subspan ((size_t) (from * rate), (size_t) ((to - from) * rate))));
}
} // namespace

TEST (EchoPedals, EchoInTheirTime)
{
    // Places are in samples at 44100 Hz. With sync, 22050 is a beat at 120 per minute and 11025
    // one at 240. The indices 100 and -1 must give the same 88200 as index 16. A beat at 10 per
    // minute would last 6 s, but the tape row expects 2.4 s. In mode 1 of the dynamic delay a
    // ratio of 0 halves the left time, 6615 against 13230.
    const struct
    {
        Pedal pedal;
        Knobs knobs;
        int left, right, tolerance;
    } cases[] = {
        { dynamic, { { "iSync", 1 }, { "iSyncIndex", 0 } }, 689, 689, 0 },
        { dynamic, { { "iSync", 1 } }, 22050, 22050, 0 },
        { dynamic, { { "iSync", 1 }, { "iSyncIndex", 16 } }, 88200, 88200, 0 },
        { dynamic, { { "iSync", 1 }, { "iSyncIndex", 100 } }, 88200, 88200, 0 },
        { dynamic, { { "iSync", 1 }, { "iSyncIndex", -1 } }, 88200, 88200, 0 },
        { dynamic, { { "fRatio", 0 }, { "iMode", 1 } }, 6615, 13230, 0 },
        { nimbus, { { "fRatio", 0.25 } }, 9955, 13230, 1 },
        { nimbus, { { "fRatio", 0.75 } }, 13230, 9955, 1 },
        { nimbus, { { "fRatio", 0.5 }, { "iSync", 1 }, { "fTempo", 240 } }, 11025, 11025, 1 },
        { tape, { { "fWow", 0 } }, 13230, 13230, 5 },
        { tape, { { "fWow", 0 }, { "iSync", 1 }, { "fTempo", 10 } }, 105840, 105840, 5 },
    };
    for (const auto& [pedal, knobs, left, right, tolerance] : cases)
    {
        auto player = pedal.create ({ { "fMix", 1 }, { "fHighCut", 20000 }, { "fLowCut", 20 } });
        // Set after the shared knobs, so a row may replace one of them.
        for (const auto& [name, value] : knobs)
            player.set (name, value);
        const auto out = playClick (player, 2.5);
        EXPECT_NEAR (findFirst (out.left), left, tolerance) << pedal.type << " " << knobs[0].first;
        EXPECT_NEAR (findFirst (out.right), right, tolerance) << pedal.type << " " << knobs[0].first;
    }
}

TEST (EchoPedals, NeverRunAway)
{
    for (const auto& pedal : { tape, nimbus, dynamic, warp, backwards })
    {
        auto player = pedal.create (
            { { "fMix", 1 }, { "fFeedback", 1 }, { "fRecordLevel", 1 }, { "fFdbkFilterReso", 1 }, { "fWarp", 0.9 } });
        // The tones climb from 110 to 383 Hz, so that a loop which grows only at certain pitches
        // has a chance to show it.
        for (int i = 0; i < 40; ++i)
            player.playSine (110 + 7 * i, 1);
        const auto out = player.playSine (200, 5);
        EXPECT_LT (*std::max_element (out.begin(), out.end()), 9) << pedal.type;
    }
}

TEST (DynamicDelay, KeepsQuietWhileSomebodyPlays)
{
    for (const double amount : { -1.0, 1.0 })
    {
        auto player = dynamic.create ({ { "fMix", 1 }, { "fEnvMix", amount }, { "fEnvFbk", 0 }, { "fEnvRate", 0 } });
        const double playing = toDecibels (measureRms (getEnd (player.playSine (300, 2))));
        // The echo lags by 300 ms, so through the first 0.2 s of the pause it still repeats the
        // tone. What changes its level there is the envelope.
        const auto pause = player.play (std::vector<float> (11025));
        const double resting = getLevel (pause, 0.1, 0.2);
        if (amount < 0)
            EXPECT_LT (playing, resting - 60);
        else
            EXPECT_LT (resting, playing - 60);
    }
}

TEST (DynamicDelay, HasThreeWaysThroughItsSides)
{
    const std::vector<float> silence (22050);
    const auto play = [&] (int mode, const Knobs& knobs = {})
    {
        auto player = dynamic.create ({ { "fMix", 1 }, { "fEnvFbk", 0 }, { "fEnvMix", 0 }, { "iMode", mode } });
        for (const auto& [name, value] : knobs)
            player.set (name, value);
        player.play (silence, silence);
        return player.play (makeClick (3), std::vector<float> ((size_t) (3 * rate)));
    };
    // The click enters on the left only. Mode 0 gives both sides the same echoes, mode 1 keeps
    // them on the left, and mode 2 sends exactly the same samples out on the right.
    const auto together = play (0), apart = play (1), crossed = play (2);
    EXPECT_EQ (together.left, together.right);
    EXPECT_GT (measureRms (apart.left), 0);
    EXPECT_EQ (measureRms (apart.right), 0);
    EXPECT_EQ (measureRms (crossed.left), 0);
    EXPECT_EQ (crossed.right, apart.left);

    // The shorter side repeats twice as often, and each time loses half as much.
    auto player = dynamic.create ({ { "fMix", 1 },
                                    { "fEnvFbk", 0 },
                                    { "fEnvMix", 0 },
                                    { "iMode", 1 },
                                    { "fRatio", 0 },
                                    { "fFeedback", 0.8 },
                                    { "fHighCut", 20000 },
                                    { "fLowCut", 5 } });
    const auto out = playClick (player, 3);
    // The two windows lie 2.1 s apart, which is 14 rounds of 150 ms on the left and 7 rounds of
    // 300 ms on the right. Equal losses thus mean that a left round loses half the decibels. Each
    // window holds whole rounds, four echoes on the left and two on the right.
    const auto getLoss = [] (const std::vector<float>& side)
    { return getLevel (side, 0.25, 0.85) - getLevel (side, 2.35, 2.95); };
    EXPECT_NEAR (getLoss (out.left), getLoss (out.right), 1.5);
}

TEST (NimbusDelay, SingsInItsVoice)
{
    auto player = nimbus.create ({ { "fMix", 1 }, { "fFeedback", 0.9 }, { "fFdbkResFreq", 1200 } });
    playClick (player, 20);
    // The click is 20 s past, so what sounds into this silence is what the loop sustains by
    // itself. It must ring within 5 % of fFdbkResFreq and stay above -35 dB.
    const auto tail = player.play (std::vector<float> (44100));
    EXPECT_NEAR (measurePitch (tail, rate, 300, 3000), 1200, 60);
    EXPECT_GT (toDecibels (measureRms (tail)), -35);
}

TEST (TapeDelay, WobblesAsItsKnobSays)
{
    const auto getSwing = [] (double wow, double sampleRate, bool isPreparedAgain)
    {
        auto player =
            tape.create ({ { "fMix", 1 }, { "fWow", wow }, { "fFeedback", 0 }, { "fRecordLevel", 0.1 } }, sampleRate);
        if (isPreparedAgain)
            player.prepare (sampleRate);
        player.playSine (500, 1, 0.1);
        const auto out = player.playSine (500, 2, 0.1);
        // The time from one rise through zero to the next tells the pitch.
        double last = 0, longest = 0, shortest = 1;
        for (size_t i = 1; i < out.size(); ++i)
            if (out[i - 1] < 0 && out[i] >= 0)
            {
                // A straight line between the samples finds the crossing: with -0.01 before and
                // 0.03 at i, it lies 0.75 of a sample before i. Whole samples would be too coarse,
                // since one is more than 1 % of the 88 in a period.
                const double place = ((double) i - out[i] / (out[i] - out[i - 1])) / sampleRate;
                if (last > 0)
                {
                    longest = std::max (longest, place - last);
                    shortest = std::min (shortest, place - last);
                }
                last = place;
            }
        return getCents (longest, shortest);
    };
    EXPECT_LT (getSwing (0, rate, false), 1);
    const double swing = getSwing (1, rate, false);
    // 84 cents are a ratio of about 1.05 between the longest and the shortest period.
    EXPECT_NEAR (swing, 84, 3);
    EXPECT_NEAR (getSwing (1, rate, true), swing, 0.1);
    EXPECT_NEAR (getSwing (1, 96000, false), swing, 10);
    EXPECT_NEAR (getSwing (0.5, rate, false), swing / 2, 4);
}

TEST (TapeDelay, DullsAndBendsTheSound)
{
    const auto play = [] (double tilt, double hz, double peak)
    {
        auto player = tape.create ({ { "fMix", 1 }, { "fWow", 0 }, { "fFeedback", 0 }, { "fHeadTilt", tilt } });
        player.playSine (hz, 1, peak);
        return player.playSine (hz, 1, peak);
    };
    const auto getGain = [&] (double tilt, double hz)
    { return toDecibels (measurePeakAt (play (tilt, hz, 0.01), hz, rate) / 0.01); };
    EXPECT_GT (getGain (0.5, 500) - getGain (0.5, 8000), 6);
    EXPECT_GT (getGain (0.5, 8000) - getGain (0, 8000), 3) << "the head stands straight in the middle";

    const auto loud = play (0.5, 300, 0.5);
    // 900 Hz is the third harmonic of 300. A loud tone must bend enough to raise it above 5 %,
    // while a quiet one must keep it below 0.5 %.
    EXPECT_GT (measurePeakAt (loud, 900, rate), 0.05 * measurePeakAt (loud, 300, rate));
    const auto soft = play (0.5, 300, 0.01);
    EXPECT_LT (measurePeakAt (soft, 900, rate), 0.005 * measurePeakAt (soft, 300, rate));
}

TEST (TapeDelay, HissesOnlyWhenAskedTo)
{
    auto player = tape.create ({ { "fMix", 1 } });
    const std::vector<float> silence (44100);
    EXPECT_LT (toDecibels (measureRms (player.play (silence))), -120);
    player.set ("iHiss", 1);
    EXPECT_NEAR (toDecibels (measureRms (player.play (silence))), -80, 10);
}

TEST (TapeDelay, ArrivesAtItsNewTimeWithoutAClick)
{
    // One time is longer than the 300 ms that the tape starts with, the other shorter, so the
    // change is tested in both directions.
    for (const double ms : { 1400.0, 20.0 })
    {
        auto player = tape.create ({ { "fMix", 1 }, { "fWow", 0 }, { "fFeedback", 0 }, { "fRecordLevel", 0.2 } });
        player.playSine (220, 2, 0.1);
        player.set ("fDelay", ms).playSine (220, 0.36, 0.1);
        const auto arriving = player.playSine (220, 0.3, 0.1);
        EXPECT_LT (measureKink (arriving), 1.2 * measureKink (player.playSine (220, 0.3, 0.1))) << ms;
    }
}

TEST (WarpDelay, RunsBackwardsAndFindsItsWayBack)
{
    for (const double sampleRate : { 44100.0, 96000.0 })
    {
        auto player = warp.create ({ { "fWarp", 1 }, { "fDelay", 1000 } }, sampleRate);
        player.playSine (440, 3);

        // A tone that rises comes out falling.
        std::vector<float> rising ((size_t) sampleRate);
        for (size_t i = 0; i < rising.size(); ++i)
        {
            const double t = (double) i / sampleRate;
            // The phase 300 * t + 150 * t * t has the slope 300 + 300 * t, so the tone climbs from
            // 300 to 600 Hz within the second.
            rising[i] = (float) (0.3 * std::sin (6.2831853 * (300 * t + 150 * t * t)));
        }
        player.play (rising);
        const auto out = player.play (std::vector<float> (rising.size()));
        // Backwards the high end comes first, so the second eighth must lie more than 10 % above
        // the sixth.
        const size_t part = out.size() / 8;
        EXPECT_GT (measurePitch (std::span (out).subspan (part, part), sampleRate),
                   1.1 * measurePitch (std::span (out).subspan (5 * part, part), sampleRate))
            << sampleRate;

        player.set ("fWarp", 0).playSine (440, 2);
        const auto now = player.playSine (440, 0.5);
        // A sine of 0.5 has an RMS of 0.354; with the gain of 0.7 * 2.1 = 1.47 that makes 0.52.
        EXPECT_NEAR (measureRms (now), 0.7 * 2.1 * 0.5 * std::sqrt (0.5), 0.01) << "nothing is late any more";
        EXPECT_LT (measureKink (player.playSine (440, 0.5)), 0.004);
    }
}

TEST (WarpDelay, StandsStillWithoutASteadyVoltage)
{
    auto player = warp.create ({ { "fWarp", 0.5 }, { "fFeedback", 1 } });
    player.playSine (220, 3);
    EXPECT_LT (measureRms (player.playSine (220, 1)), 0.01);
}

TEST (Reverse, PlaysEveryWindowBackwards)
{
    auto player = backwards.create ({ { "fMix", 1 }, { "fFeedback", 0 }, { "fDelay", 500 } });
    player.playSine (440, 2);
    EXPECT_LT (measureKink (player.playSine (440, 3)), 0.01) << "no click from window to window";

    // A note that dies away comes back swelling.
    player.getCircuit().reset();
    std::vector<float> note (44100);
    for (size_t i = 0; i < 22050; ++i)
        note[i] = (float) (0.5 * std::exp (-8 * (double) i / rate) * std::sin (0.05 * (double) i));
    const auto out = player.play (note);
    // The reset starts a window at the first sample of the note, so its half second comes back
    // reversed from 0.5 to 1 s: what sounds at t was played at 1 - t. The two stretches thus hear
    // the note at about 0.07 and 0.35 s, between which it falls by some 20 dB.
    EXPECT_GT (getLevel (out, 0.9, 0.97), getLevel (out, 0.6, 0.7) + 10);
}

TEST (Reverse, ClipsWhatItsMemoryCannotHold)
{
    auto player = backwards.create ({ { "fMix", 1 }, { "fFeedback", 1 }, { "fDelay", 70 } });
    const auto out = player.playSine (110, 20);
    double steepest = 0;
    // A number that wraps around jumps from one end of its range to the other in a single sample,
    // while a clipped one stays at the end. The largest step tells them apart.
    for (size_t i = 1; i < out.size(); ++i)
        steepest = std::max (steepest, std::abs ((double) out[i] - out[i - 1]));
    EXPECT_LT (steepest, 1) << "nothing wraps around";
}

TEST (Reverse, EndsALongWindowSoonAfterItsKnobWasTurnedDown)
{
    auto player = backwards.create ({ { "fMix", 1 }, { "fFeedback", 0 }, { "fDelay", 4000 } });
    // Nine seconds end one second into the third window of 4 s, so the knob turns while a long
    // window is playing.
    player.playSine (330, 9);
    EXPECT_LT (measureKink (player.set ("fDelay", 100).playSine (330, 2)), 0.01);
}
