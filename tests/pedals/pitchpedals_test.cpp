/*
 * Plays sines and noise through pitch shifting pedals and checks that notes land on the expected
 * pitch, keep their level and hold no splices. Expected pitches come from 2 to the power of
 * semitones / 12 and are compared with the measured ones in cents. The later tests look at the
 * undelayed dry sound, a high sample rate, and knobs set before the second side is in use.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

// One function registers the three pedals, so the type name given to the player picks the one to
// test.
static constexpr auto pitchPedals = registerCapoDropTuneWhammySESPCircuits;

TEST (Whammy, BendsTheNoteByTheChosenInterval)
{
    struct Case
    {
        int kind;
        double treadle, offset, semitones;
    };
    // The first entry names its type so that the loop can deduce what the list holds; the others
    // follow it.
    for (const auto& [kind, treadle, offset, semitones] : { Case{ 7, 0, 0, 0 },
                                                            { 7, 1, 0, -12 },
                                                            { 0, 0.5, 0, 12 },
                                                            { 1, 0.6, 0.2, 6 },
                                                            { 9, 1, 0, -36 },
                                                            { 12, 0.5, 0, 12 } })
    {
        SCOPED_TRACE (juce::String (kind) + " at " + juce::String (treadle));
        FxPlayer player (pitchPedals, "whammySESP_circuit", 44100);
        player.set ("iWhammyKind", kind).set ("fPitchShift", treadle).set ("fOffset", offset);
        const auto samples = player.playSine (220, 1.5);
        const auto end = getEnd (samples);
        // For -36 semitones this is 27.5 Hz and for 12 it is 440, both inside the 20 to 1000 Hz
        // that are searched below.
        const double expected = 220 * std::exp2 (semitones / 12);
        const double hz = measurePitch (end, 44100, 20, 1000);
        EXPECT_NEAR (getCents (hz, expected), 0, semitones > 0 ? 10 : 5);
        // The level is read at the measured pitch, so a few cents of error do not lower it.
        EXPECT_NEAR (measurePeakAt (end, hz, 44100), 0.49, 0.01);
        // Without a shift the note itself is at 220 Hz and would fail this check.
        if (semitones != 0)
        {
            EXPECT_LT (measurePeakAt (end, 220, 44100), 0.01);
        }
        EXPECT_LT (measureKink (end), 0.003) << "a splice clicks";
    }
}

TEST (TuningPedals, MoveNotesByTheirInterval)
{
    struct Case
    {
        const char *type, *knob;
        int kind;
        double semitones;
    };
    std::vector<Case> cases;
    for (int kind = 0; kind < 8; ++kind)
        cases.push_back ({ "dropTuneSESP_circuit", "iDropTuneKind", kind, -1.0 - kind });
    for (int kind = 0; kind < 12; ++kind)
        cases.push_back ({ "capoSESP_circuit", "iCapoKind", kind, 1.0 + kind });
    // Kinds past either end: 8 must sound like 0, and -1 like 11.
    cases.push_back ({ "dropTuneSESP_circuit", "iDropTuneKind", 8, -1 });
    cases.push_back ({ "capoSESP_circuit", "iCapoKind", -1, 12 });

    for (const double rate : { 44100.0, 96000.0 })
        for (const auto& [type, knob, kind, semitones] : cases)
        {
            SCOPED_TRACE (juce::String (type) + " " + juce::String (kind) + " " + juce::String (rate));
            FxPlayer player (pitchPedals, type, rate);
            // A level of 0.90909 is 1 / 1.1, the setting at which the sound keeps its strength.
            player.set (knob, kind).set ("fMix", 1).set ("fLevel", 0.90909);
            const auto samples = player.playSine (220, 2.5);
            const auto end = getEnd (samples, 0.4);
            // The search reaches about 180 cents down and 165 up, so a note that is a semitone off
            // is still found and then fails below.
            const double expected = 220 * std::exp2 (semitones / 12),
                         hz = measurePitch (end, rate, expected * 0.9, expected * 1.1);
            EXPECT_NEAR (getCents (hz, expected), 0, 5);
            EXPECT_NEAR (measurePeakAt (end, hz, rate), 0.49, 0.01);
            EXPECT_LT (measurePeakAt (end, 220, rate), 0.01);
            // A sine bends from sample to sample by the square of its step, so the limit shrinks
            // with the rate: at 96000 Hz to about 0.0006.
            EXPECT_LT (measureKink (end), 0.003 * std::pow (44100 / rate, 2)) << "a splice clicks";
        }
}

TEST (TuningPedals, TheFirstNoteIsHeardAsItIsPlayed)
{
    const struct
    {
        FxPlayer::Register registerTypes;
        const char* type;
    } pedals[] = { { pitchPedals, "dropTuneSESP_circuit" },
                   { pitchPedals, "capoSESP_circuit" },
                   { registerFeedbackGenCircuit, "FeedbackGen_circuit" } };
    const auto note = makeNoise (4410);
    for (const auto& [registerTypes, type] : pedals)
    {
        const auto heard = FxPlayer (registerTypes, type, 44100).set ("fMix", 0).set ("fLevel", 1 / 1.1).play (note);
        // Comparing from the first sample on leaves no room for a delay in the dry sound.
        for (size_t i = 0; i < note.size(); ++i)
            ASSERT_NEAR (heard[i], note[i], 1e-5f) << type << " at " << i;
    }
}

TEST (TuningPedals, StayInTuneAtTheHighestRate)
{
    FxPlayer player (pitchPedals, "capoSESP_circuit", 192000);
    const auto out = player.set ("iCapoKind", 4).set ("fMix", 1).playSine (440, 1);
    const double expected = 440 * std::exp2 (5.0 / 12);
    EXPECT_NEAR (getCents (measurePitch (getEnd (out), 192000, 0.9 * expected, 1.1 * expected), expected), 0, 5);
}

TEST (TuningPedals, WhatWasSetInMonoHoldsInStereo)
{
    const struct
    {
        const char *type, *knob;
        int kind;
        double semitones;
    } pedals[] = { { "dropTuneSESP_circuit", "iDropTuneKind", 2, -3 },
                   { "whammySESP_circuit", "iWhammyKind", 7, -12 } };
    for (const auto& [type, knob, kind, semitones] : pedals)
    {
        FxPlayer player (pitchPedals, type, 44100);
        player.playSine (220, 0.1);
        // The knobs are turned while only mono is played, so the side that joins later must have
        // them too.
        player.set (knob, kind).set ("fMix", 1).set ("fPitchShift", 1).playSine (220, 0.5);

        std::vector<float> left (88200), right (88200);
        for (size_t i = 0; i < left.size(); ++i)
        {
            // These steps are 220 Hz on the left and 330 on the right. Different notes reveal a
            // side that plays the other's sound or stays unshifted; three semitones down they
            // become about 185 and 277.5 Hz.
            left[i] = 0.5f * (float) std::sin (0.031344 * (double) i);
            right[i] = 0.5f * (float) std::sin (0.047017 * (double) i);
        }
        const auto out = player.play (left, right);
        const double ratio = std::exp2 (semitones / 12);
        EXPECT_NEAR (getCents (measurePitch (getEnd (out.left), 44100, 90, 400), 220 * ratio), 0, 10) << type;
        EXPECT_NEAR (getCents (measurePitch (getEnd (out.right), 44100, 90, 400), 330 * ratio), 0, 10) << type;
    }
}
