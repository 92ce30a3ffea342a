/*
 * Plays tones through two transistor amplifiers and a chorus pedal and checks gains, the reach of
 * the knobs, the overload lamps, the sway of the chorus and how smoothly switches act. An FxPlayer
 * holds one circuit, and its settings and sound carry on from call to call. Tests that compare
 * knobs therefore build a new player for each case, while others count on that memory, for
 * instance to hear a switch in the middle of a tone.
 */
#include "amps/amps.h"
#include "fx/fxtests.h"

namespace
{
FxPlayer makeBassAmp (double rate = 44100) { return { registerGk400rbCircuit, "gk400rb_circuit", rate }; }
FxPlayer makeCombo (double rate = 48000) { return { registerJc120hCircuit, "jc120h_circuit", rate }; }

/** In dB, for a soft tone. */
double measureGain (FxPlayer& player, double hz, double peak = 0.001)
{
    // Dividing by the peak that went in turns the level into a gain. The peak is small by default,
    // so that the amplifier stays clear of its limits.
    return toDecibels (measurePeakAt (getEnd (player.playSine (hz, 0.6, peak)), hz, player.rate) / peak);
}

std::vector<float> makeSine (double hz, double rate, double seconds, double peak)
{
    std::vector<float> samples ((size_t) (seconds * rate));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = (float) (peak * std::sin (6.283185307179586 * hz * (double) i / rate));
    return samples;
}
} // namespace

TEST (GK400RB, GivesWaySoonerOnOneSide)
{
    auto amp = makeBassAmp();
    const auto tone = amp.playSine (100, 2, 1);
    // The last 4410 samples are ten periods of 100 Hz, so both extremes are surely among them. The
    // tone is loud enough to be limited, and the two sides stop at different levels.
    const auto [low, high] = std::minmax_element (tone.end() - 4410, tone.end());
    EXPECT_NEAR (*low, -0.875, 0.005);
    EXPECT_NEAR (*high, 0.836, 0.005);
}

TEST (GK400RB, KnobsMoveTheirBand)
{
    struct Case
    {
        const char* knob;
        // The value is what the knob is set to, not a step from where it was: fInputGain_dB at -26
        // lowers the level by 20 dB, and fLoMidGain_dB at 0 raises it by 8.
        double value, hz, change; // dB against the amplifier as it comes
    };
    for (const auto& c : { Case{ "iPreampGain", 2, 1000, -20 },
                           { "fInputGain_dB", -26, 1000, -20 },
                           { "iEnableLowCut", 1, 60, -11 },
                           { "iEnableMidContour", 1, 580, -9.5 },
                           { "fBassGain_dB", 2.5, 45, 8.5 },
                           { "fLoMidGain_dB", 0, 245, 8 },
                           { "fHiMidGain_dB", 0, 1180, 8.5 },
                           { "fTrebleGain_dB", 10, 8000, 9.6 },
                           { "fMasterOutput_dB", -20, 1000, -20 },
                           { "fBoostLevel", 10, 1000, 17.1 } })
    {
        auto amp = makeBassAmp();
        // Softer than the default peak, so that a boost of 17 dB still meets no limit and the
        // change is that of the knob alone.
        const double before = measureGain (amp, c.hz, 0.0001);
        amp.set (c.knob, c.value);
        EXPECT_NEAR (measureGain (amp, c.hz, 0.0001) - before, c.change, 1) << c.knob;
    }
}

TEST (GK400RB, LampsTellOfOverload)
{
    auto amp = makeBassAmp();
    const auto read = [&] (const char* lamp) { return double (amp.getCircuit().getParameterRaw (lamp)); };
    // The soft tone comes first, before anything could have lit the lamps. The second one is a
    // thousand times as strong, 60 dB more.
    amp.playSine (200, 0.5, 0.0005);
    EXPECT_EQ (read ("fPreampOverload"), 0);
    amp.playSine (200, 0.5, 0.5);
    EXPECT_GE (read ("fPreampOverload"), 0.95);
    EXPECT_GE (read ("fEQOverload"), 0.95);
}

TEST (JC120H, HasItsGainAndItsTone)
{
    auto combo = makeCombo();
    // A plain factor and not dB: 6.67 is about 16.5 dB.
    EXPECT_NEAR (measurePeakAt (getEnd (combo.playSine (1000, 0.5, 0.01)), 1000, 48000) / 0.01, 6.67, 0.05);

    struct Case
    {
        const char* knob;
        double hz, range; // dB from one end to the other
    };
    for (const auto& c : { Case{ "fBassEQ", 40, 20 }, { "fMidEQ", 510, 11.5 }, { "fTrebleEQ", 8000, 19 } })
    {
        auto amp = makeCombo();
        // The two measurements run in the order written, so the knob is at 0 for the first and at
        // 1 for the second.
        const double down = measureGain (amp.set (c.knob, 0), c.hz), up = measureGain (amp.set (c.knob, 1), c.hz);
        EXPECT_NEAR (up - down, c.range, 2) << c.knob;
    }
    // Exactly 0 is asked for: a closed volume must leave no rest, such as a reverb tail or noise,
    // in the last tenth of a second.
    EXPECT_EQ (measureRms (getEnd (makeCombo().set ("fVolume", 0).playSine (1000, 1, 0.1), 0.1)), 0);
}

TEST (JC120H, KeepsItsSettingsWhenTheRateChanges)
{
    auto combo = makeCombo();
    combo.set ("fVolume", 1).set ("fBassEQ", 0).set ("fTrebleEQ", 1);
    const double expected = measureGain (combo, 100);
    // No knob is set again after this, so the circuit has to work its settings out anew for 96 kHz
    // by itself.
    combo.prepare (96000);
    EXPECT_NEAR (measureGain (combo, 100), expected, 0.1);
}

TEST (JC120H, ChorusSwaysInOneLoudspeaker)
{
    constexpr double rate = 48000;
    const auto sine = makeSine (440, rate, 3, 0.01);
    auto combo = makeCombo();
    // Measures the pitch in windows of 0.1 s that overlap by half, looking between 400 and 480 Hz,
    // and returns the distance of the extremes in cents.
    const auto measureSway = [&] (std::span<const float> heard) // between the softest and the loudest of short parts
    {
        double low = 1e9, high = 0;
        for (size_t i = 0; i + 4800 < heard.size(); i += 2400)
        {
            const double pitch = measurePitch (heard.subspan (i, 4800), rate, 400, 480);
            low = std::min (low, pitch);
            high = std::max (high, pitch);
        }
        return getCents (high, low);
    };
    for (const int mode : { 0, 1, 2 })
    {
        // The first pass is thrown away. It lets the change from the last mode fade, which would
        // otherwise count as a sway.
        combo.set ("iChorusMode", mode).play (sine, sine);
        const auto out = combo.play (sine, sine);
        EXPECT_LT (measureSway (out.left), 0.5) << mode;
        // In mode 1 both sides stand still. In the others the right side has to move by more than
        // 5 cents, about 1.3 Hz at 440 Hz.
        if (mode == 1)
            EXPECT_LT (measureSway (out.right), 0.5);
        else
            EXPECT_GT (measureSway (out.right), 5) << mode;
    }
}

TEST (JC120H, SwitchesFadeOver)
{
    for (const char* knob : { "iChorusMode", "fDistortion", "fVolume", "fReverb" })
    {
        auto combo = makeCombo();
        // Starts with a little distortion and mode 1, so that setting any of the four knobs to 0
        // can be a real change.
        combo.set ("fDistortion", 0.005).set ("iChorusMode", 1);
        // The knob is turned after the first tone has been played, so the switch falls at the
        // start of the second.
        const auto before = combo.playSine (110, 0.5, 0.01), during = combo.set (knob, 0).playSine (110, 0.3, 0.01);
        combo.playSine (110, 0.3, 0.01);
        const auto after = combo.playSine (110, 0.5, 0.01);
        // The steady sound before and after has kinks of its own, for example from distortion, so
        // the larger of the two sets the scale. A hard switch would stand out far above five times
        // that.
        EXPECT_LT (measureKink (during), 5 * std::max (measureKink (getEnd (before)), measureKink (after))) << knob;
    }
}

TEST (JC120Chorus, KeepsTheLeftSideStill)
{
    FxPlayer pedal (registerJc120ChorusCircuit, "jc120chorus_circuit", 48000);
    const auto sine = makeSine (440, 48000, 1, 0.1);
    const auto out = pedal.play (sine, sine);
    // Bit by bit the same, so the left side may not even be scaled or delayed here.
    EXPECT_EQ (out.left, sine);
    EXPECT_NE (out.right, sine);

    // In this mode the left side is no longer a mere copy: the highs around 5 kHz are raised and
    // the lows cut.
    pedal.set ("iJCVoicingMode", 1);
    const auto level = [&] (double hz)
    {
        const auto tone = makeSine (hz, 48000, 0.5, 0.1);
        return toDecibels (measurePeakAt (getEnd (pedal.play (tone, tone).left), hz, 48000) / 0.1);
    };
    EXPECT_NEAR (level (5235), 8.6, 0.5);
    EXPECT_LT (level (250), -2);
}

TEST (JC120Chorus, IsBackAfterOneTurnOfItsSpeedAndNotBefore)
{
    FxPlayer pedal (registerJc120ChorusCircuit, "jc120chorus_circuit", 48000);
    // 2.5 turns a second are 19200 samples a turn at 48 kHz, and 9600 are half a turn. 440 Hz has
    // whole periods in both, 176 and 88, so the sine repeats itself either way and only the chorus
    // can make a difference.
    pedal.set ("fChorusRate", 0.48745); // 2.5 Hz
    const auto sine = makeSine (440, 48000, 3, 0.1);
    const auto out = pedal.play (sine, sine).right;
    EXPECT_LT (measureChange (getEnd (out), 19200), 0.02);
    EXPECT_GT (measureChange (getEnd (out), 9600), 0.15);
}

TEST (TransistorAmps, SoundAtEveryRateAndWithEveryValue)
{
    // These helpers get the registration function and not a player, so no setting from the tests
    // above reaches them.
    expectSoundEverywhere (registerGk400rbCircuit);
    expectSoundEverywhere (registerJc120hCircuit);
    expectSoundEverywhere (registerJc120ChorusCircuit);
}

TEST (TransistorAmps, RecoverFromWildSettings)
{
    expectRecovery (registerGk400rbCircuit);
    expectRecovery (registerJc120hCircuit);
    expectRecovery (registerJc120ChorusCircuit);
}
