/*
 * Plays clicks, sines, noise and ramps through modulation effects and checks level, delay, swing
 * and frequency content against numbers. A test builds an FxPlayer from a register function, a
 * type name and a sample rate, turns knobs with set, and hands what play or playSine returns to a
 * measuring function. A player keeps its circuit's state between calls, so several runs whose
 * result is dropped are there to let knobs settle or rotors gain speed, and moving a call changes
 * what later ones measure. The table of SwingingPedal serves two tests with one sine that repeats
 * in step with the sweep.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

namespace
{
constexpr double rate = 44100;

/** How late each sample comes out of a pedal that only delays and fades: a rising voltage tells the time. */
std::vector<double> measureDelays (FxPlayer& player, double seconds, bool rightSide = false)
{
    const auto length = (size_t) (seconds * player.rate);
    std::vector<float> level (length, 1), time (length);
    for (size_t i = 0; i < length; ++i)
        time[i] = (float) i * 1e-5f;

    const auto play = [&] (const std::vector<float>& samples)
    {
        // Both runs must meet the sweep at the same phase, or the gains would not belong to the
        // delays, so the circuit starts over before each.
        player.getCircuit().reset();
        auto out = player.play (samples, samples);
        return rightSide ? out.right : out.left;
    };
    // A sample delayed by d and faded by g reads g * (i - d) * 1e-5 in the ramp and g in the
    // constant, so their quotient leaves i - d. At i = 1000, a delay of 80 and a gain of 0.5 give
    // 0.0046 / 0.5 * 1e5 = 920, and 1000 - 920 = 80.
    const auto late = play (time), gains = play (level);
    std::vector<double> delays;
    // The first eighth is left out: until the delay has filled, both outputs can be zero and their
    // quotient means nothing.
    for (size_t i = length / 8; i < length; ++i)
        delays.push_back ((double) i - (double) late[i] / gains[i] * 1e5);
    return delays;
}

// The values must not be empty, since both iterators are dereferenced.
std::pair<double, double> getRange (std::span<const double> values)
{
    const auto [lowest, highest] = std::minmax_element (values.begin(), values.end());
    return { *lowest, *highest };
}

/** The strength of a swing of some speed in how loud a sound is. */
double measureSwing (const std::vector<float>& samples, double hz)
{
    // 441 samples are 10 ms, so the loudness becomes a signal of 100 values a second that can show
    // swings below 50 Hz. A rest shorter than a step is dropped.
    constexpr size_t step = 441;
    std::vector<float> loudness;
    for (size_t i = 0; i + step <= samples.size(); i += step)
        loudness.push_back ((float) measureRms (std::span (samples).subspan (i, step)));
    double mean = 0;
    for (const auto value : loudness)
        mean += value / (double) loudness.size();
    // Without its mean the curve holds the swing alone; a constant part would leak into the
    // reading at a low speed. Dividing by the mean afterwards makes the result relative, so a
    // louder sound does not count as a stronger swing.
    for (auto& value : loudness)
        value -= (float) mean;
    return measurePeakAt (loudness, hz, rate / step) / mean;
}
} // namespace

// A tolerance of 0 demands the very same samples, so even a rounding error in the dry path fails.
TEST (ModulationPedals, AreWiresWithoutTheEffect)
{
    const struct
    {
        FxPlayer::Register registerTypes;
        const char *type, *knob;
        float tolerance;
    } pedals[] = { { registerStonePhaserSESPCircuit, "stone_phaser_SESP_circuit", "fMix", 0 },
                   { registerMutronPhaserSESPCircuit, "mutron_phaser_SESP_circuit", "fMix", 0 },
                   { registerRotarySESPCircuit, "rotary_SESP_circuit", "fMix", 0 },
                   { registerNimbusFlangerSESPCircuit, "nimbusFlangerSESP_circuit", "fMix", 0 },
                   { registerStDoublerCircuit, "StDoubler_circuit", "fWidth", 0 },
                   { registerMultiChorusSESPCircuit, "MultiChorusSESP_circuit", "fMix", 1e-6f } };
    const auto noise = makeNoise (20000);
    for (const auto& [registerTypes, type, knob, tolerance] : pedals)
    {
        FxPlayer player (registerTypes, type, rate);
        player.set (knob, 0);
        // The mono run comes first on the same player, so the stereo run also shows that nothing
        // it left behind gets into the dry sound.
        const auto mono = player.play (noise);
        const auto stereo = player.play (noise, noise);
        for (const auto& out : { mono, stereo.left, stereo.right })
            for (size_t i = 0; i < noise.size(); ++i)
                ASSERT_NEAR (out[i], noise[i], tolerance) << type << " " << i;
    }
}

/** Those that swing at a speed, and the way to hear them do it: a sine, whose periods fit into each turn. */
struct SwingingPedal
{
    // At 48000 Hz a turn of 19200 samples lasts 0.4 s, which makes 2.5 turns a second. The player
    // has to run at that rate, because play derives the speed from it.
    static constexpr size_t turn = 19200;

    std::vector<float> play (FxPlayer& player, size_t turns) const
    {
        player.set (speed, 48000.0 / turn).set (depth, 0.5).set ("fFrequency", 1000);
        std::vector<float> sine (turns * turn);
        // A period of 80 samples is 600 Hz. A turn holds 240 periods and half a turn 120, so the
        // sine itself is the same after either, and a difference must come from the pedal.
        for (size_t i = 0; i < sine.size(); ++i)
            sine[i] = (float) (0.5 * std::sin (6.283185307179586 * (double) (i % 80) / 80));
        return player.play (sine, sine).left; // together both sides may sway twice as often
    }

    FxPlayer::Register registerTypes;
    const char *type, *speed, *depth;
};
static const SwingingPedal swingingPedals[] = {
    { registerFlangerSESPCircuit, "flangerSESP_circuit", "fLFORate", "fLFODepth" },
    { registerNimbusFlangerSESPCircuit, "nimbusFlangerSESP_circuit", "fLFORate", "fLFODepth" },
    { registerMultiChorusSESPCircuit, "MultiChorusSESP_circuit", "fLFORate", "fLFODepth" },
    { registerVibratoSESPCircuit, "vibratoSESP_circuit", "fLFORate", "fLFODepth" },
    { registerNimbusVibratoSESPCircuit, "nimbusVibratoSESP_circuit", "fRate", "fDepth" },
    { registerUnivibePhaserSESPCircuit, "univibe_phaser_SESP_circuit", "fLFORate", "fDepth" },
    { registerStonePhaserSESPCircuit, "stone_phaser_SESP_circuit", "fLFORate", "fDepth" },
    { registerMutronPhaserSESPCircuit, "mutron_phaser_SESP_circuit", "fLFORate", "fDepth" },
    { registerPannerSESPCircuit, "pannerSESP_circuit", "fRate", "fDepth" },
    { registerNimbusModfilterSESPCircuit, "nimbus_modfilter_SESP_circuit", "fLFORate", "fLFODepth" }
};

TEST (ModulationPedals, AreBackAfterOneTurnOfTheirSpeedAndNotBefore)
{
    for (const auto& pedal : swingingPedals)
    {
        FxPlayer player (pedal.registerTypes, pedal.type, 48000);
        const auto out = pedal.play (player, 12);
        // A quarter of twelve turns leaves the last three, well after the start. The check at a
        // whole turn alone would also pass a pedal that stands still or turns twice as fast; the
        // one at half a turn rules both out.
        const auto end = getEnd (out, 0.25);
        EXPECT_LT (measureChange (end, pedal.turn), 0.02) << pedal.type;
        EXPECT_GT (measureChange (end, pedal.turn / 2), 0.15) << pedal.type;
    }
}

TEST (ModulationPedals, StayWithTheBeatToTheEndOfTheSong)
{
    for (const auto& pedal : swingingPedals)
    {
        FxPlayer player (pedal.registerTypes, pedal.type, 48000);
        const auto out = pedal.play (player, 160);
        // The first nine turns are skipped and the tenth is compared with the last, 150 turns or
        // one minute later. Small errors add up over that span: a turn that is one sample too long
        // would shift the sweep by 150 samples.
        EXPECT_LT (measureChange (std::span (out).subspan (9 * pedal.turn), 150 * pedal.turn), 0.02) << pedal.type;
    }
}

TEST (ModulationPedals, HoldTheirFeedbackWithinItsTurn)
{
    const struct
    {
        FxPlayer::Register registerTypes;
        const char* type;
    } pedals[] = { { registerStonePhaserSESPCircuit, "stone_phaser_SESP_circuit" },
                   { registerMutronPhaserSESPCircuit, "mutron_phaser_SESP_circuit" },
                   { registerNimbusFlangerSESPCircuit, "nimbusFlangerSESP_circuit" },
                   { registerFlangerSESPCircuit, "flangerSESP_circuit" } };
    const auto noise = makeNoise (96000);
    for (const auto& [registerTypes, type] : pedals)
        for (const double feedback : { -0.5, 1.5, 20.0 })
        {
            FxPlayer player (registerTypes, type, 48000);
            player.set ("fFeedback", feedback);
            // Feedback that is taken as it comes would grow from echo to echo until it passes 20.
            // A NaN fails as well, since it is not less than anything.
            for (const float sample : player.play (noise))
                ASSERT_LT (std::abs (sample), 20) << type << " " << feedback;
        }
}

/** The dry sound goes the way of the chopped one, so it comes as late. */
TEST (RingModulator, ChangesNoTreblesWithoutTheEffect)
{
    FxPlayer player (registerGonkRingmodCircuit, "GonkRingmod_circuit", rate);
    player.set ("fMix", 0);
    // With 0.7 dB to spare, a sine of 0.5 may come out between about 0.46 and 0.54.
    for (const double hz : { 100, 1000, 5000, 10000, 14000 })
        EXPECT_NEAR (toDecibels (measurePeakAt (getEnd (player.playSine (hz, 0.5)), hz, rate) / 0.5), 0, 0.7) << hz;
}

TEST (SmallStone, HasItsNotchesWhereTheyBelong)
{
    FxPlayer player (registerStonePhaserSESPCircuit, "stone_phaser_SESP_circuit", rate);
    // Without depth the sweep stands still, so the notches keep their place while the sines are
    // measured.
    player.set ("fDepth", 0);
    const auto getGain = [&] (double hz)
    { return toDecibels (measurePeakAt (getEnd (player.playSine (hz, 1)), hz, rate) / 0.5); };
    // At -40 dB less than a hundredth of the sine is left. The 3 dB between the notches are a
    // factor of 1.41, so there 0.5 comes out as about 0.707.
    EXPECT_LT (getGain (205), -40);
    EXPECT_LT (getGain (1193), -40);
    EXPECT_NEAR (getGain (495), 3, 0.1);
}

TEST (Phasers, SweepTheirSidesTogetherOrApart)
{
    const auto noise = makeNoise (44100);
    for (const auto registerTypes : { registerStonePhaserSESPCircuit, registerMutronPhaserSESPCircuit })
    {
        // The name must fit the function that registers it. This choice knows two phasers, so a
        // third one in the list needs a case of its own.
        const auto* type = registerTypes == registerStonePhaserSESPCircuit ? "stone_phaser_SESP_circuit"
                                                                           : "mutron_phaser_SESP_circuit";
        FxPlayer player (registerTypes, type, rate);
        const auto together = player.play (noise, noise);
        EXPECT_EQ (together.left, together.right);

        // A second of noise puts the change of the switch behind before the sides are compared.
        player.set ("iStereo", 1).play (noise);
        auto apart = player.play (noise, noise);
        // The left side becomes the difference of both, while the right one is kept as the measure
        // for it.
        for (size_t i = 0; i < noise.size(); ++i)
            apart.left[i] -= apart.right[i];
        EXPECT_GT (measureRms (apart.left), 0.4 * measureRms (apart.right));
    }
}

TEST (UniVibe, ThrobsInItsTime)
{
    FxPlayer player (registerUnivibePhaserSESPCircuit, "univibe_phaser_SESP_circuit", rate);
    player.set ("fDepth", 1).set ("fLFORate", 2);
    EXPECT_GT (measureSwing (player.playSine (200, 10), 2), 0.15);
    // 240 beats a minute are 4 a second, so the throb has to leave the 2 Hz of the knob and follow
    // the tempo.
    player.set ("iSync", 1).set ("fTempo", 240);
    EXPECT_GT (measureSwing (player.playSine (200, 10), 4), 0.15);
    // The knob already stands at 2, and the tempo set afterwards is already 240, so being set is
    // what counts here, even to the same value.
    player.set ("fLFORate", 2);
    EXPECT_GT (measureSwing (player.playSine (200, 10), 2), 0.15) << "the knob takes over until the tempo changes";
    player.set ("fTempo", 240);
    EXPECT_GT (measureSwing (player.playSine (200, 10), 4), 0.15);

    const auto getSoftest = [&]
    {
        const auto out = player.playSine (200, 2);
        double softest = 1;
        // Pieces of 10 ms hold two periods of 200 Hz, so they are equally loud unless the pedal
        // changes them. A sine of 0.5 has an RMS of 0.354, so a softest piece below 0.08 is a dip
        // to less than a quarter.
        for (size_t i = 0; i + 441 < out.size(); i += 441)
            softest = std::min (softest, measureRms (std::span (out).subspan (i, 441)));
        return softest;
    };
    EXPECT_LT (getSoftest(), 0.08);
    player.set ("iMode", 1).playSine (200, 1);
    EXPECT_GT (getSoftest(), 0.15) << "alone, the shifted sound has no notches";
}

TEST (Rotary, TurnsAsItsSwitchesSay)
{
    FxPlayer player (registerRotarySESPCircuit, "rotary_SESP_circuit", rate);
    const auto getTexts = [&]
    {
        auto& circuit = player.getCircuit();
        return circuit.getParameterRaw ("iSpeedList_0").toString() +
               circuit.getParameterRaw ("iSpeedList_1").toString();
    };
    const auto getSwing = [&] (double hz)
    {
        player.playSine (100, 8); // the drum takes its time
        // A step of measureSwing holds one whole period of 100 Hz, so the tone adds no swing of
        // its own.
        return measureSwing (player.playSine (100, 10), hz);
    };
    EXPECT_EQ (getTexts(), "SlowFast");
    EXPECT_GT (getSwing (0.5), 0.3);
    player.set ("iSpeedKind", 1);
    EXPECT_GT (getSwing (6.1), 0.3);
    EXPECT_LT (getSwing (0.5), 0.05);

    const auto getSteadyShare = [&]
    {
        const auto out = player.playSine (3000, 2);
        // A steady sine with a peak of A has an RMS of A / sqrt (2), which makes the share 1.
        // Bending its pitch spreads the sound over other frequencies, so the peak at 3000 Hz sinks
        // against the RMS.
        return measurePeakAt (out, 3000, rate) / measureRms (out) / std::sqrt (2);
    };
    EXPECT_LT (getSteadyShare(), 0.7) << "the horn bends high notes";

    player.set ("iMove", 0);
    EXPECT_EQ (getTexts(), "ThruBrake");
    EXPECT_LT (getSwing (6.1), 0.01);
    // The rotors are first brought up to speed again. Only then can the 0.05 s after the switch
    // tell a dead stop from a slow one.
    player.set ("iMove", 1).playSine (100, 8);
    player.set ("iMove", 0).set ("iSpeedKind", 0).playSine (100, 0.05);
    EXPECT_GT (getSteadyShare(), 0.99) << "the rotors stop dead";
}

TEST (Rotary, BalancesTheDrumAgainstTheHorn)
{
    FxPlayer player (registerRotarySESPCircuit, "rotary_SESP_circuit", rate);
    const auto getLevel = [&] (double balance, double hz)
    {
        // The first second lets the new balance settle and is not measured.
        player.set ("fBalance", balance).playSine (hz, 1);
        return toDecibels (measureRms (player.playSine (hz, 2)));
    };
    // 20 dB less is a tenth of the level.
    EXPECT_LT (getLevel (100, 80), getLevel (-100, 80) - 20) << "the horn alone";
    EXPECT_LT (getLevel (-100, 5000), getLevel (100, 5000) - 20) << "the drum alone";
}

TEST (Rotary, StopsBothSidesInSilence)
{
    FxPlayer player (registerRotarySESPCircuit, "rotary_SESP_circuit", rate);
    // This twin gets the same sound but no switching, so it shows what the other would have
    // played.
    FxPlayer undisturbed (registerRotarySESPCircuit, "rotary_SESP_circuit", rate);
    const auto noise = makeNoise (4000);
    // The pieces follow each other without a gap, 200 + 4 + 3796 samples, so the twin hears the
    // noise unbroken. The stop is taken back after the first 200, about 4.5 ms, while the sound is
    // still fading.
    const std::span all (noise), start = all.first (200), next = all.subspan (200, 4), rest = all.subspan (204);
    for (auto* one : { &player, &undisturbed })
        one->playSine (300, 1);

    player.set ("iMove", 0);
    EXPECT_NE (player.play (start, start).right, undisturbed.play (start, start).right) << "it fades out";
    player.set ("iMove", 1).play (next, next);
    undisturbed.play (next, next);
    const auto expected = undisturbed.play (rest, rest), back = player.play (rest, rest);
    EXPECT_LT (std::abs (back.left[0]), 0.8 * std::abs (expected.left[0])) << "it comes back gradually";
    // The ends must agree exactly, which they would not if the rotors had lost their place during
    // the short stop.
    EXPECT_TRUE (std::ranges::equal (getEnd (back.left), getEnd (expected.left))) << "it was switched back in time";
    EXPECT_TRUE (std::ranges::equal (getEnd (back.right), getEnd (expected.right)));

    player.set ("iMove", 0);
    const auto stopping = player.play (noise, noise);
    EXPECT_EQ (stopping.left, stopping.right);
    // About 12 ms after the switch the sound must be all but gone, under 2 percent of the noise.
    // The next check makes sure that it returns afterwards.
    EXPECT_LT (measureRms (std::span (stopping.left).subspan (545, 12)), 0.02 * measureRms (noise));
    EXPECT_GT (measureRms (getEnd (stopping.left)), 0.2 * measureRms (noise));
}

TEST (Vibratos, SwingBetweenTheirDelays)
{
    const struct
    {
        FxPlayer::Register registerTypes;
        const char* type;
        // An empty list leaves the knobs as the pedal starts.
        std::vector<std::pair<const char*, double>> knobs;
        double shortest, longest; ///< samples
    } cases[] = {
        { registerVibratoSESPCircuit, "vibratoSESP_circuit", {}, 78.2, 114.9 },
        { registerVibratoSESPCircuit, "vibratoSESP_circuit", { { "fLFODepth", 1 }, { "fLFORate", 4 } }, 78.2, 262 },
        { registerVibratoSESPCircuit, "vibratoSESP_circuit", { { "fLFODepth", 0 } }, 78.2, 78.2 },
        { registerNimbusVibratoSESPCircuit, "nimbusVibratoSESP_circuit", {}, 89, 377 },
        { registerNimbusVibratoSESPCircuit,
          "nimbusVibratoSESP_circuit",
          { { "fDepth", 1 }, { "fOffset", 0.5 } },
          89,
          663 }
    };
    for (const auto& [registerTypes, type, knobs, shortest, longest] : cases)
    {
        FxPlayer player (registerTypes, type, rate);
        for (const auto& [name, value] : knobs)
            player.set (name, value);
        for (const bool rightSide : { false, true })
        {
            // Of the 3 s about 2.6 remain after the skipped start, so the sweep must reach both of
            // its ends within that time.
            const auto [lowest, highest] = getRange (measureDelays (player, 3, rightSide));
            // For 89 to 663 samples this is 0.02 * 574 + 0.3 = 11.78. Where both ends are the same
            // only 0.3 is left, which holds a still delay tightly.
            const double corner = 0.02 * (longest - shortest) + 0.3; // they are round
            EXPECT_NEAR (lowest, shortest, corner) << type;
            EXPECT_NEAR (highest, longest, corner) << type;
        }
    }
}

TEST (Flangers, EchoOnceWithoutFeedbackAndNeverRunAway)
{
    FxPlayer flanger (registerFlangerSESPCircuit, "flangerSESP_circuit", rate);
    // A sine with a level of 0 is silence: it lets the knobs settle and brings no sound into the
    // delay. With fFeedback at 0.5 a single echo is expected, so that is where the feedback is
    // off.
    flanger.set ("fLFODepth", 0).set ("fFeedback", 0.5).set ("fPreDelay", 0.5).playSine (100, 1, 0);
    std::vector<float> click (2000);
    click[0] = 0.5f;
    const auto out = flanger.play (click);
    EXPECT_NEAR (out[0], 0.375, 1e-4);
    // 3 ms are 132.3 samples, so the echo falls between two samples and is spread over its
    // neighbours. Their sum gives back its whole strength.
    EXPECT_NEAR (out[132] + out[133] + out[134] + out[135], 0.375, 1e-3) << "3 ms later";
    EXPECT_LT (measureRms (std::span (out).subspan (136)), 1e-5);

    const std::pair<FxPlayer::Register, const char*> both[] = { { registerFlangerSESPCircuit, "flangerSESP_circuit" },
                                                                { registerNimbusFlangerSESPCircuit,
                                                                  "nimbusFlangerSESP_circuit" } };
    for (const auto& [registerTypes, type] : both)
        for (const double feedback : { 0.0, 1.0 })
        {
            FxPlayer player (registerTypes, type, rate);
            player.set ("fFeedback", feedback).set ("fMix", 1).set ("fLFODepth", 0.1).set ("fLFORate", 0.1);
            player.play (makeNoise (88200));
            // Ten seconds are one turn at 0.1 Hz, so the feedback is tried along the whole sweep
            // before the last second is measured.
            const auto tail = player.play (std::vector<float> (441000));
            EXPECT_LT (measureRms (getEnd (tail, 0.1)), 0.05) << type << " " << feedback;
        }
}

TEST (MultiChorus, IsAsLateAsItsKnobSays)
{
    FxPlayer player (registerMultiChorusSESPCircuit, "MultiChorusSESP_circuit", rate);
    player.set ("fPreDelay", 1).set ("fLFODepth", 0).set ("iVoices", 0).set ("fMix", 1).playSine (100, 1, 0);
    std::vector<float> click (2000);
    click[0] = 1;
    const auto out = player.play (click);
    // The place of the peak is the delay: 0.024 * 44100 = 1058.4 samples, well inside the 2000
    // played.
    EXPECT_NEAR (std::max_element (out.begin(), out.end()) - out.begin(), 0.024 * rate, 2);
}

TEST (MultiChorus, KeepsTheLevelAndTheBass)
{
    const auto noise = makeNoise (88200);
    for (const int voices : { 0, 1, 2 })
        for (const int shape : { 0, 1 })
        {
            SCOPED_TRACE (juce::String (voices) + " " + juce::String (shape));
            FxPlayer player (registerMultiChorusSESPCircuit, "MultiChorusSESP_circuit", rate);
            player.set ("iVoices", voices).set ("iLFOShape", shape).set ("fMix", 1);
            const auto wide = player.play (noise, noise);
            EXPECT_NEAR (toDecibels (measureRms (wide.left) / measureRms (noise)), 0, 1);
            EXPECT_NEAR (toDecibels (measureRms (wide.right) / measureRms (noise)), 0, 1);
            EXPECT_NEAR (toDecibels (measurePeakAt (getEnd (player.playSine (50, 2)), 50, rate) / 0.5), 0, 1);

            // The first noise is played while the width closes; only the second is compared.
            player.set ("fWidth", 0).play (noise);
            const auto narrow = player.play (noise, noise);
            for (size_t i = 0; i < noise.size(); ++i)
                ASSERT_NEAR (narrow.left[i], narrow.right[i], 1e-5);
        }
}

TEST (MultiChorus, ChangesItsVoicesWithoutAClick)
{
    FxPlayer player (registerMultiChorusSESPCircuit, "MultiChorusSESP_circuit", rate);
    player.playSine (220, 1);
    // 220 periods fit into the first second and 22 into each 0.1 s, so the runs join without a
    // step and a kink comes from the switch.
    for (const auto& [knob, value] :
         { std::pair{ "iVoices", 0 }, { "iLFOShape", 1 }, { "iVoices", 2 }, { "iVoices", 1 } })
        EXPECT_LT (measureKink (player.set (knob, value).playSine (220, 0.1)), 0.004) << knob << value;
}

TEST (Panner, PlacesMovesAndDelays)
{
    FxPlayer player (registerPannerSESPCircuit, "pannerSESP_circuit", rate);
    const std::vector<float> one (8820, 1);
    const auto getEnds = [&]
    {
        // This run lets the knobs arrive. Of the next one only the last samples count.
        player.play (one, one);
        const auto out = player.play (one, one);
        return std::pair (out.left.back(), out.right.back());
    };
    // In the middle each side gets 0.7071, whose squares add up to 1, the same power as on one
    // side alone.
    for (const auto& [pan, left, right] : { std::tuple{ 0, 0.7071, 0.7071 }, { -100, 1.0, 0.0 }, { 100, 0.0, 1.0 } })
    {
        player.set ("fPan", pan);
        const auto ends = getEnds();
        EXPECT_NEAR (ends.first, left, 1e-4);
        EXPECT_NEAR (ends.second, right, 1e-4);
    }

    player.set ("fPan", 0).set ("fDelay", 500);
    getEnds();
    std::vector<float> click (100);
    click[0] = 1;
    const auto late = player.play (click, click);
    EXPECT_NEAR (late.left[0], 0.7071, 1e-4);
    // The delay counts in microseconds: 500 are 22.05 samples, so the right click lands at 22
    // while the left one stays at 0.
    EXPECT_NEAR (late.right[22], 0.7071, 1e-4);

    player.set ("fDepth", 1).set ("fShape", 1).set ("fDelay", 0);
    getEnds();
    const std::vector<float> turn (44100, 1);
    const auto moving = player.play (turn, turn);
    for (const auto& side : { moving.left, moving.right })
    {
        const auto [softest, loudest] = std::minmax_element (side.begin(), side.end());
        EXPECT_NEAR (*softest, 0, 0.001);
        EXPECT_NEAR (*loudest, 0.7071, 0.001);
    }
    EXPECT_NEAR (moving.left[10000] + moving.right[10000], 0.7071, 0.001) << "what leaves the one side is on the other";
}

TEST (StereoDoubler, IsLateByAnotherTimeEachTime)
{
    const auto getLags = [] (FxPlayer& player)
    {
        // Preparing again starts the timings over, which the comparison of two runs of one player
        // relies on.
        player.prepare (rate);
        player.set ("fWidth", 1).set ("fIntensity", 1).set ("fSeparation", 30);
        std::vector<size_t> lags;
        for (int i = 0; i < 20; ++i)
        {
            std::vector<float> click (11025);
            click[0] = 1;
            const auto out = player.play (click);
            lags.push_back ((size_t) (std::max_element (out.begin(), out.end()) - out.begin()));
            EXPECT_GT (out[lags.back()], 0.3);
            // 30 ms are 1323 samples, so that is the last place where the click may sound.
            EXPECT_LT (measureRms (std::span (out).subspan (1324)), 1e-6) << "later than 30 ms";
        }
        return lags;
    };
    const auto make = [] (FxPlayer::Precision precision)
    { return FxPlayer (registerStDoublerCircuit, "StDoubler_circuit", rate, precision); };
    auto player = make (FxPlayer::floats), other = make (FxPlayer::floats), precise = make (FxPlayer::doubles);
    auto lags = getLags (player);
    EXPECT_EQ (lags, getLags (player)) << "an export sounds the same each time";
    EXPECT_NE (lags, getLags (other)) << "two in a rig have timings of their own";
    // Two players that have just differed must agree once they share this number.
    player.set ("iTiming", 12345678);
    EXPECT_EQ (getLags (player), getLags (other.set ("iTiming", 12345678))) << "a song brings the old ones along";
    // These lags are compared with nothing; the call is made for the checks inside getLags.
    getLags (precise);
    // Sorting brings equal lags together, which std::unique needs to leave one of each.
    std::sort (lags.begin(), lags.end());
    EXPECT_GT (std::unique (lags.begin(), lags.end()) - lags.begin(), 10);
    EXPECT_GT (lags.back(), 900u) << "up to the 30 ms that were asked for";
}

TEST (RingModulator, MovesNotesByItsCarrier)
{
    constexpr double carrier = 1000;
    for (const double hostRate : { 48000.0, 96000.0, 192000.0 })
        for (const auto precision : { FxPlayer::floats, FxPlayer::doubles })
        {
            FxPlayer player (registerGonkRingmodCircuit, "GonkRingmod_circuit", hostRate, precision);
            // The carrier runs at twice fRate, so 500 moves 3000 Hz to 2000 and 4000.
            const auto out = player.set ("fMix", 1).set ("fTone", 0).set ("fRate", 500).playSine (3000, 1);
            const auto end = getEnd (out);
            for (const double side : { -1.0, 1.0 })
                EXPECT_GT (measurePeakAt (end, 3000 + side * carrier, hostRate), 0.03) << hostRate;
            // A carrier of 500 Hz would show up here, at 3500.
            EXPECT_LT (measurePeakAt (end, 3000 + 0.5 * carrier, hostRate), 0.001);
        }
}
