/*
 * Feeds synthetic strings, hum and silence to a pedal that answers a note with a sustained tone,
 * and checks which pitch it sings, when it starts and when it stops. The tests get a player from
 * makeSinger, send it a sound and mostly judge the end of what comes back with getError. A player
 * remembers what it heard, so the order of the calls within a test is part of what is tested.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

static FxPlayer makeSinger (double rate)
{
    FxPlayer player (registerFeedbackGenCircuit, "FeedbackGen_circuit", rate);
    // With fMix at 1 the input itself is not heard, which is why the tests can take silence at the
    // output to mean that nothing is sung, even while hum comes in. Tests that need other times
    // set them afterwards.
    player.set ("fMix", 1).set ("fAttack", 500).set ("fRelease", 500);
    return player;
}

/** A string that rings for a while. */
static std::vector<float> pluck (FxPlayer& player, double hz, double seconds, double decibelsPerSecond = 10)
{
    std::vector<float> samples ((size_t) (seconds * player.rate));
    for (size_t i = 0; i < samples.size(); ++i)
    {
        const double t = (double) i / player.rate;
        // Seven partials, the k-th with a peak of 0.3 / k, fade together. At the default of 10 dB
        // per second, a note of 1.4 seconds ends 14 dB down, at a fifth of its first level.
        for (int k = 1; k < 8; ++k)
            samples[i] += (float) (0.3 / k * std::pow (10, -decibelsPerSecond * t / 20) *
                                   std::sin (6.283185307179586 * k * hz * t));
    }
    return player.play (samples);
}

/** How far the tone is off at the end, in cents; an octave when it sings something else. */
static double getError (const std::vector<float>& samples, double rate, double expected)
{
    // Judges the last quarter of a second, so the samples must be at least that long.
    const auto end = std::span (samples).last ((size_t) (rate / 4));
    // The search reaches about 454 cents to either side, so a tone an octave off can't be found as
    // such. It shows up as too weak a level at the pitch that was found, and the 1200 returned
    // then fails any of the tolerances used here.
    const double found = measurePitch (end, rate, expected / 1.3, expected * 1.3);
    return measurePeakAt (end, found, rate) > 0.03 ? getCents (found, expected) : 1200;
}

TEST (FeedbackGenerator, SingsTheNoteItsFourthFifthOrOctave)
{
    struct Case
    {
        int mode;
        double hz, sung;
    };
    // Mode 1 turns 220 Hz into 293.7, five semitones up, and mode 2 into 330, a fifth. Mode 4 must
    // sing the note itself, as mode 0 does. 41.2 Hz needs two octaves to reach 164.8, while 60 Hz
    // needs one.
    for (const double rate : { 44100.0, 48000.0, 96000.0, 192000.0 })
        for (const auto& [mode, hz, sung] : { Case{ 0, 220, 220 },
                                              { 1, 220, 293.7 },
                                              { 2, 220, 330 },
                                              { 3, 220, 440 },
                                              { 4, 220, 220 },
                                              { 0, 60, 120 }, // low notes are raised by octaves
                                              { 0, 41.2, 164.8 },
                                              { 3, 987.8, 1975.5 } })
        {
            SCOPED_TRACE (juce::String (rate) + ": " + juce::String (hz) + " Hz, interval " + juce::String (mode));
            auto player = makeSinger (rate);
            player.set ("iMode", mode);
            EXPECT_NEAR (getError (pluck (player, hz, 1.4), rate, sung), 0, 10);
        }
}

/** A pickup near a transformer. */
static std::vector<float> addHum (std::vector<float> samples, double rate)
{
    for (size_t i = 0; i < samples.size(); ++i)
        for (const int k : { 1, 2, 3, 5, 9 })
            samples[i] += (float) (0.005 / k * std::sin (6.283185307179586 * 50 * k * (double) i / rate));
    return samples;
}

TEST (FeedbackGenerator, SingsOnlyWhatWasStruck)
{
    for (const double rate : { 44100.0, 96000.0 })
    {
        auto player = makeSinger (rate);
        const auto rest = addHum (std::vector<float> ((size_t) (3 * rate)), rate);
        EXPECT_LT (measureRms (player.play (rest)), 1e-6) << "nobody plays yet";
        // The pluck starts the singing. The first rest after it gives the tone three seconds to
        // fade and isn't measured; the second one must be silent although the hum goes on.
        pluck (player, 220, 1.4);
        player.play (rest);
        EXPECT_LT (measureRms (player.play (rest)), 1e-6) << "the strings are damped";
    }
}

TEST (FeedbackGenerator, DoesNotBeginToSingWhenTheStringsWereStopped)
{
    auto player = makeSinger (48000);
    player.set ("fAttack", 1500).set ("fRelease", 2000);
    // Each note lasts 0.3 seconds, a fraction of the attack of 1500, and the next one follows at
    // once. None of them may go on to swell during the four seconds of silence.
    for (const double hz : { 82.4, 110.0, 98.0, 220.0 })
        pluck (player, hz, 0.3);
    EXPECT_LT (measureRms (player.play (std::vector<float> (4 * 48000))), 1e-3);
}

TEST (FeedbackGenerator, SingsNotesThatSwell)
{
    for (const double hz : { 82.4, 220.0, 440.0 })
    {
        SCOPED_TRACE (hz);
        auto player = makeSinger (48000);
        std::vector<float> samples (2 * 48000);
        // The sine grows from nothing to a peak of 0.1 within a second and then holds, so there is
        // no pick to mark the start. Of the three notes only 82.4 Hz is expected an octave up.
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = (float) (0.1 * std::min (1.0, (double) i / 48000) *
                                  std::sin (6.283185307179586 * hz * (double) i / 48000));
        EXPECT_NEAR (getError (player.play (samples), 48000, hz < 192.7 ? 2 * hz : hz), 0, 10);
    }
}

TEST (FeedbackGenerator, SingsOnWhenNobodyPausesForMinutes)
{
    auto player = makeSinger (44100);
    // Twenty notes of ten seconds make 200 seconds without a gap. The last of them is 330 Hz, so
    // the final 220 Hz is a change of note as well.
    for (int i = 0; i < 20; ++i)
        player.playSine (i % 2 == 0 ? 220 : 330, 10);
    EXPECT_NEAR (getError (player.playSine (220, 2), 44100, 220), 0, 10);
}

TEST (FeedbackGenerator, DoesNotWhistleOverLowNotesWithFewOvertones)
{
    for (const double hz : { 30.87, 41.2, 55.0 })
        for (const int overtones : { 1, 2, 3 })
        {
            SCOPED_TRACE (juce::String (hz) + " Hz, overtones: " + juce::String (overtones));
            auto player = makeSinger (48000);
            std::vector<float> samples (72000);
            for (size_t i = 0; i < samples.size(); ++i)
                for (int k = 1; k <= 1 + overtones; ++k)
                    samples[i] += (float) (0.2 / k * std::sin (6.283185307179586 * k * hz * (double) i / 48000));
            const auto sung = player.play (samples);
            // The level comes first, since the pitch of near silence would mean nothing. A whistle
            // would be a pitch of 200 Hz or more.
            EXPECT_GT (measureRms (getEnd (sung, 0.2)), 0.03);
            EXPECT_LT (measurePitch (getEnd (sung, 0.2), 48000, 60, 2000), 200);
        }
}

TEST (FeedbackGenerator, FollowsABendAndTheNextNote)
{
    for (const double rate : { 44100.0, 48000.0, 96000.0 })
    {
        SCOPED_TRACE (rate);
        auto player = makeSinger (rate);
        double hz = 220;
        EXPECT_NEAR (getError (player.playSine (hz, 1.4), rate, hz), 0, 5);
        // Steps of 0.25 Hz are exact in binary, so the loop ends at 228 Hz precisely after 32
        // steps, or 1.28 seconds. That is 62 cents above the start: a tone that stayed at 220 Hz
        // would miss the tolerance of 10.
        for (; hz < 228; hz += 0.25)
            player.playSine (hz, 0.04);
        EXPECT_NEAR (getError (player.playSine (hz, 0.3), rate, hz), 0, 10) << "the string was bent";
        EXPECT_NEAR (getError (pluck (player, 330, 2), rate, 330), 0, 10);
    }
}

TEST (FeedbackGenerator, SwellsAndFadesInTheTimesThatAreSet)
{
    auto player = makeSinger (48000);
    // The string loses 30 dB per second here. It is 45 dB down at 1.5 seconds, where the tone must
    // still be at full level, and 135 dB down at 4.5, where the tone must be gone.
    const auto note = pluck (player, 220, 5, 30);
    const auto getLevel = [&note] (double seconds)
    { return toDecibels (measureRms (std::span (note).subspan ((size_t) (seconds * 48000), 2400)) / 0.0617); };
    // The swell begins when the pick's noise is over; a level is the square of its ramp.
    EXPECT_LT (getLevel (0.2), -60);
    EXPECT_NEAR (getLevel (0.6), -9, 3);
    EXPECT_NEAR (getLevel (1), 0, 0.5);
    EXPECT_NEAR (getLevel (1.5), 0, 0.5) << "the string still rings";
    EXPECT_LT (getLevel (4.5), -60);

    player.set ("fVolume", 0.2);
    // This short pluck isn't measured; it gives the new volume time to take hold.
    pluck (player, 220, 0.2);
    EXPECT_LT (measureRms (pluck (player, 220, 1)), 1e-6);
}
