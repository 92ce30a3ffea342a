/*
 * Measures pitch-shifting pedals: whether notes land on their interval, whether splices and
 * changes of setting click, and when dry sound and echoes arrive. Sines go in because their pitch,
 * level and smoothness are known beforehand; anything sharper than such a sine points to a click.
 * Most checks look at the end of the output, after the pedal has settled. Where a test calls set
 * and play repeatedly on one player, the order matters, since the change has to meet a sound that
 * is already running.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

namespace
{
constexpr double rate = 44100;

// Returns the samples, so that a test can mute or add to them before they are played. The
// amplitude of 0.5 gives the RMS of about 0.3535 that levels are compared with.
std::vector<float> playSine (double hz, double seconds)
{
    std::vector<float> note ((size_t) (seconds * rate));
    for (size_t i = 0; i < note.size(); ++i)
        note[i] = 0.5f * (float) std::sin (6.283185307 * hz * (double) i / rate);
    return note;
}

/** When the loudest sample comes after a click. */
size_t findClick (FxPlayer& player, double seconds)
{
    // A second of silence is played first and dropped, so that earlier sounds and changed settings
    // don't get mistaken for the click.
    player.play (std::vector<float> ((size_t) rate));
    std::vector<float> click ((size_t) (seconds * rate));
    click[0] = 1;
    const auto out = player.play (click);
    // The comparison is signed, so this finds the highest positive sample, and the first one if
    // several are equal. A silent output gives 0.
    return (size_t) (std::max_element (out.begin(), out.end()) - out.begin());
}
} // namespace

TEST (ShiftedEchoes, MoveNotesByTheirInterval)
{
    struct Case
    {
        FxPlayer::Register registerTypes;
        const char* type;
        int mode;
        double semitones, cents;
    };
    std::vector<Case> cases;
    int mode = 0;
    // The mode counts along with the list. The last entry is mode 10, one past the ten intervals,
    // and must sound like mode 0. Shifts of more than an octave down may miss by 20 cents instead
    // of 5.
    for (const int semitones : { 24, 12, 7, 5, -2, -5, -7, -12, -24, -36, 24 })
        cases.push_back ({ registerChordWhammycircuit, "ChordWhammycircuit", mode++, (double) semitones,
                           semitones < -12 ? 20.0 : 5.0 });
    // Mode 0 is 13 semitones up, 13 is no shift and 26 is 13 down. Mode 27 lies past the end and
    // gives 13 up again.
    for (mode = 0; mode < 28; ++mode)
        cases.push_back ({ registerPitchDelaycircuit, "PitchDelaycircuit", mode, mode < 27 ? 13.0 - mode : 13.0, 5 });

    for (const auto& [registerTypes, type, choice, semitones, cents] : cases)
    {
        SCOPED_TRACE (juce::String (type) + " " + juce::String (choice));
        FxPlayer player (registerTypes, type, rate);
        player.set ("iMode", choice).set ("fMix", 1).set ("fFdbk", 0);
        if (registerTypes == registerPitchDelaycircuit)
            player.set ("fPitch", 0.5);
        const auto out = player.playSine (220, 2.5);
        const auto end = getEnd (out, 0.4);
        // The search spans 10 % either way, which is more than a semitone. For 440 Hz it covers
        // 396 to 484 Hz, so a note that is a semitone off is still found and then fails by its
        // cents.
        const double expected = 220 * std::exp2 (semitones / 12),
                     hz = measurePitch (end, rate, expected * 0.9, expected * 1.1);
        EXPECT_NEAR (getCents (hz, expected), 0, cents);
        // The level is taken at the measured pitch and not at the expected one, so a few cents of
        // error don't count as a loss of level.
        EXPECT_NEAR (measurePeakAt (end, hz, rate), 0.49, 0.03);
        // The bend of a sine grows with the square of its frequency, and so does the limit: 0.0024
        // at 440 Hz. Below 220 Hz it stays at 0.0006.
        EXPECT_LT (measureKink (end), 0.0006 * std::max (1.0, std::pow (hz / 220, 2))) << "a splice clicks";
    }
}

TEST (ShiftedEchoes, DontClickWhenASoftNoteIsStruckOverALoudOne)
{
    auto sound = playSine (82.4, 6);
    // From one second on, a note of about 1318 Hz at a tenth of the loud one's amplitude is added
    // every 0.31 s. It rises over 20 samples, so that the input itself has no step, and fades by a
    // factor of e in 3000.
    for (size_t start = 44100; start + 12000 < sound.size(); start += 13671)
        for (size_t i = 0; i < 12000; ++i)
            sound[start + i] += 0.05f * (float) (std::min (1.0, (double) i / 20) * std::exp ((double) i / -3000) *
                                                 std::sin (0.18779 * (double) i));
    // The struck notes are sharp themselves, so the limit comes from the input and not from a
    // fixed number.
    const double sharpest = measureKink (sound);
    for (const int mode : { 2, 4, 7 })
    {
        FxPlayer player (registerChordWhammycircuit, "ChordWhammycircuit", rate);
        player.set ("iMode", mode);
        EXPECT_LT (measureKink (getEnd (player.play (sound), 0.8)), 1.5 * sharpest) << mode;
    }
}

TEST (ShiftedEchoes, TakeAnotherIntervalWithoutAClick)
{
    const struct
    {
        FxPlayer::Register registerTypes;
        const char *type, *knob;
    } pedals[] = { { registerChordWhammycircuit, "ChordWhammycircuit", "iMode" },
                   { registerPitchDelaycircuit, "PitchDelaycircuit", "iMode" },
                   { registerCapoDropTuneWhammySESPCircuits, "capoSESP_circuit", "iCapoKind" },
                   { registerCapoDropTuneWhammySESPCircuits, "dropTuneSESP_circuit", "iDropTuneKind" } };
    for (const auto& [registerTypes, type, knob] : pedals)
    {
        FxPlayer player (registerTypes, type, rate);
        player.set ("fMix", 1).set ("fFdbk", 0).set ("fLevel", 0.909).set (knob, 4).playSine (220, 1);
        // The choices follow each other on one player, from 4 to 7, 5, 3 and 6, so each change
        // cuts into the sound of the previous one.
        for (const int choice : { 7, 5, 3, 6 })
            EXPECT_LT (measureKink (player.set (knob, choice).playSine (220, 0.5)), 0.01) << type << " " << choice;
    }
}

TEST (ShiftedEchoes, NeverRunAway)
{
    const std::pair<FxPlayer::Register, const char*> pedals[] = { { registerChordWhammycircuit, "ChordWhammycircuit" },
                                                                  { registerPitchDelaycircuit, "PitchDelaycircuit" } };
    for (const auto& [registerTypes, type] : pedals)
    {
        FxPlayer player (registerTypes, type, rate);
        player.set ("iMode", 13).set ("fPitch", 0.5).set ("fOffset", 0.5); // where they don't shift
        // Full feedback is the hardest case for the loop. After ten seconds at 110 Hz have filled
        // it, another note is piled on top, and the peak must stay below 6, twelve times an input
        // amplitude of 0.5.
        player.set ("fDelay", 1).set ("fFdbk", 1).set ("fMix", 1).playSine (110, 10);
        const auto out = player.playSine (165, 10);
        EXPECT_LT (*std::max_element (out.begin(), out.end()), 6) << type;
    }
}

TEST (ChordWhammy, BendsWithItsTreadle)
{
    FxPlayer player (registerChordWhammycircuit, "ChordWhammycircuit", rate);
    player.set ("iMode", 7);
    // Turns the measured pitch into semitones from the played 220 Hz: 110 Hz gives -12.
    const auto getSemitones = [&]
    { return 12 * std::log2 (measurePitch (getEnd (player.playSine (220, 2)), rate, 90, 300) / 220); };
    EXPECT_NEAR (getSemitones(), -12, 0.05);
    // 0.6 lies halfway between the offset 0.2 and the end 1, so half of the 12 semitones is
    // expected.
    player.set ("fPitch", 0.6).set ("fOffset", 0.2);
    EXPECT_NEAR (getSemitones(), -6, 0.05);

    // With the heel down, a new note is heard at once and as it is.
    player.set ("fPitch", 0.2);
    auto note = playSine (220, 1);
    std::fill_n (note.begin(), 22050, 0.0f);
    const auto out = player.play (note);
    double difference = 0;
    // The note begins at 22050 and is compared from 0.1 s later. The output lags two samples,
    // hence i - 2.
    for (size_t i = 26460; i < note.size(); ++i)
        difference = std::max (difference, std::abs ((double) out[i] - note[i - 2]));
    EXPECT_LT (difference, 0.05);
}

TEST (ChordWhammy, AddsNoTrebleThreeOctavesDown)
{
    FxPlayer player (registerChordWhammycircuit, "ChordWhammycircuit", rate);
    const auto out = player.set ("iMode", 9).playSine (4000, 2);
    // Three octaves down 4000 Hz would be 500 Hz. What comes out must be less than a tenth of the
    // input's level, about 0.035.
    EXPECT_LT (toDecibels (measureRms (getEnd (out)) / 0.3535), -20);
}

TEST (ChordWhammy, KeepsItsVoicesTogetherWhileTheTreadleRests)
{
    for (const double sampleRate : { 44100.0, 96000.0 })
    {
        FxPlayer player (registerChordWhammycircuit, "ChordWhammycircuit", sampleRate);
        player.set ("fPitch", 0).set ("fMix", 0.5);
        for (const double hz : { 85, 440, 2000, 8000 })
        {
            // A short silence separates the notes, so that the former one isn't measured with the
            // next.
            player.playSine (hz, 0.1, 0);
            // Two equal voices would add up to 6 dB when in step and could cancel when not. The
            // sum must stay between 1.5 and 4.5 dB above one note at each of these pitches.
            EXPECT_NEAR (toDecibels (measureRms (getEnd (player.playSine (hz, 0.5))) / 0.3535), 3, 1.5)
                << hz << " Hz at " << sampleRate;
        }

        player.playSine (220, 0.5);
        for (const double pedal : { 1, 0 })
            EXPECT_LT (measureKink (player.set ("fPitch", pedal).playSine (220, 0.5)), 0.01) << pedal;
    }
}

TEST (ChordWhammy, WhatWasSetInMonoHoldsInStereo)
{
    FxPlayer player (registerChordWhammycircuit, "ChordWhammycircuit", rate);
    player.playSine (220, 0.1);
    // The interval changes while only one channel is running. Both sides must then play an octave
    // down: 220 becomes 110 Hz and 330 becomes 165 Hz.
    player.set ("iMode", 7).playSine (220, 0.5);
    const auto out = player.play (playSine (220, 2), playSine (330, 2));
    EXPECT_NEAR (getCents (measurePitch (getEnd (out.left), rate, 90, 400), 110), 0, 5);
    EXPECT_NEAR (getCents (measurePitch (getEnd (out.right), rate, 90, 400), 165), 0, 5);
}

TEST (PitchDelay, KeepsTheDrySoundInTimeWithItsEcho)
{
    // With delays of 18 ms and more the dry click comes after one sample. At 17 ms and less it is
    // held back 749 samples, about 17 ms.
    for (const auto& [ms, samples] : { std::pair<double, size_t> (300, 1), { 18, 1 }, { 17, 749 }, { 10, 749 } })
    {
        FxPlayer player (registerPitchDelaycircuit, "PitchDelaycircuit", rate);
        player.set ("iMode", 13).set ("fMix", 0).set ("fDelay", ms);
        EXPECT_EQ (findClick (player, 0.1), samples) << ms;
    }

    // In time with the tempo: a beat, then the time that was set by hand.
    FxPlayer player (registerPitchDelaycircuit, "PitchDelaycircuit", rate);
    // While iSync is on, the 200 ms are ignored and the echo comes after 0.5 s, a beat at 120 per
    // minute.
    player.set ("iMode", 13).set ("fPitch", 0.5).set ("fMix", 1).set ("fFdbk", 0).set ("iSync", 1).set ("fDelay", 200);
    EXPECT_NEAR ((double) findClick (player, 1) / rate, 0.5, 0.01);
    player.set ("iSync", 0);
    EXPECT_NEAR ((double) findClick (player, 1) / rate, 0.2, 0.01);
}

TEST (PitchDelay, ClimbsWithEachRepeat)
{
    FxPlayer player (registerPitchDelaycircuit, "PitchDelaycircuit", rate);
    // Mode 6 is 7 semitones up, and each trip round the loop adds another 7: 110 Hz becomes about
    // 165, 247 and 370 Hz. The levels shrink by 0.8 each time, from 0.353 to 0.282 and 0.226.
    player.set ("iMode", 6).set ("fPitch", 0.5).set ("fMix", 1).set ("fFdbk", 0.8).set ("fDelay", 1000);
    auto note = playSine (110, 4.5);
    // The note stops after 0.9 s, before its first repeat at 1 s, so repeats don't overlap.
    std::fill (note.begin() + 39690, note.end(), 0.0f);
    const auto out = player.play (note);
    for (int repeat = 1; repeat <= 3; ++repeat)
    {
        // Listens from 0.2 to 0.8 s within each repeat, clear of its start and end.
        const auto heard = std::span (out).subspan ((size_t) ((repeat + 0.2) * rate), (size_t) (0.6 * rate));
        EXPECT_NEAR (12 * std::log2 (measurePitch (heard, rate, 80, 600) / 110), 7 * repeat, 0.1) << repeat;
        EXPECT_NEAR (measureRms (heard), std::pow (0.8, repeat - 1) * 0.353, 0.05) << repeat;
    }
}

TEST (PitchDelay, MixesItsSidesAsWideAsItIsSet)
{
    // The share that stays on its own side is (1 + width) / 2: all at 1, half at 0 and none at -1,
    // where the sides are swapped.
    for (const auto& [width, own] : { std::pair (1.0, 1.0), { 0.0, 0.5 }, { -1.0, 0.0 } })
    {
        FxPlayer player (registerPitchDelaycircuit, "PitchDelaycircuit", rate);
        player.set ("iMode", 13).set ("fPitch", 0.5).set ("fMix", 1).set ("fFdbk", 0).set ("fWidth", width);
        const auto out = player.play (playSine (220, 2), std::vector<float> ((size_t) (2 * rate)));
        EXPECT_NEAR (measureRms (getEnd (out.left)), 0.3535 * own, 0.01) << width;
        EXPECT_NEAR (measureRms (getEnd (out.right)), 0.3535 * (1 - own), 0.01) << width;
    }
}
