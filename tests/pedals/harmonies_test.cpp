/*
 * Checks the pitch of pedals that shift notes or add voices to them. Most tests play a sine or a
 * synthetic string, find the pitch at the end of the output and compare it with the input in
 * semitones, so measureShift and getWay carry most of the file. Voices that would confuse the
 * pitch search are muted first. The harmonizer's tests also cover its scales, the change from one
 * note to the next and how it stores and learns its key.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

namespace
{
// The rate for tests that don't run at several; those that do call theirs sampleRate.
constexpr double rate = 44100;

/** Semitones from one pitch to another one. */
double getWay (double from, double to) { return 12 * std::log2 (to / from); }

/** How far a pedal moves a note. */
double measureShift (FxPlayer& player, double hz)
{
    // The search covers 80 to 900 Hz, so a note and its shifted copy must both stay inside. 220 Hz
    // moved by an octave lands on 110 or 440.
    return getWay (hz, measurePitch (getEnd (player.playSine (hz, 0.8)), player.rate, 80, 900));
}

/** A string without a pick's noise: overtones that die away sooner than the note. */
void addNote (std::vector<float>& sound, double start, double hz, double sampleRate)
{
    // Adds to what is already there, so notes can be placed one after another in the same sound. A
    // start beyond the end adds nothing.
    const auto first = (size_t) (start * sampleRate);
    for (size_t i = first; i < sound.size(); ++i)
        for (int k = 1; k < 8; ++k)
        {
            const double time = (double) (i - first) / sampleRate;
            // The ramp reaches 1 after 2 ms, which avoids a click. After one second the first
            // partial has fallen to exp (-2), or 0.14 of its level, and the seventh to exp (-14).
            sound[i] += (float) (0.2 / k * std::min (1.0, time * 500) * std::exp (-2 * k * time) *
                                 std::sin (6.283185307 * k * hz * time));
        }
}
} // namespace

TEST (Harmonist, GoesFromOneIntervalToAnother)
{
    struct Case
    {
        int mode;
        double treadle, offset, semitones;
    };
    // In mode 0 the treadle goes from -12 semitones in the middle to 12 at the end. In mode 8 both
    // ends give the same interval.
    for (const auto& [mode, treadle, offset, semitones] : { Case{ 1, 0, 0.5, -7 },
                                                            { 0, 0.5, 0.5, -12 },
                                                            { 0, 0.75, 0.5, 0 },
                                                            { 0, 1, 0.5, 12 },
                                                            { 3, 1, 0, 10 },
                                                            { 8, 0, 1, 2 },
                                                            { 8, 1, 1, 2 } })
    {
        FxPlayer player (registerHarmonyCircuit, "Harmony_circuit", rate);
        player.set ("iMode", mode).set ("fPitch", treadle).set ("fOffset", offset);
        EXPECT_NEAR (measureShift (player, 220), semitones, 0.02) << mode << " at " << treadle;
        player.set ("iMode", 9);
        EXPECT_NEAR (measureShift (player, 220), semitones, 0.02) << "an unknown choice changes nothing";
    }

    // Samples are compared for equality, so a mix of 0 must pass the input on bit by bit, without
    // delay or rounding.
    const auto noise = makeNoise (4410);
    EXPECT_EQ (FxPlayer (registerHarmonyCircuit, "Harmony_circuit", rate).set ("fMix", 0).play (noise), noise);
}

TEST (Octaves, AddTheirVoices)
{
    struct Case
    {
        FxPlayer::Register registerTypes;
        const char *type, *near, *far;
        double ratio;
    };
    // A ratio of 2 puts the voices at 440 and 880 Hz, one of 0.5 at 110 and 55 Hz.
    for (const auto& [registerTypes, type, near, far, ratio] :
         { Case{ registerOctavesUpCircuit, "OctavesUp_circuit", "fOctaveA", "fOctaveB", 2 },
           { registerOctavesCircuit, "Octaves_circuit", "fOct1", "fOct2", 0.5 } })
    {
        FxPlayer player (registerTypes, type, rate);
        player.set (near, 0.5).set (far, 0.25);
        const auto out = player.playSine (220, 2);
        // This is 0.354, the peak expected for the note itself. The near voice at 0.5 must then
        // reach 0.177 and the far one at 0.25 must reach 0.088.
        const double half = std::sqrt (0.5) / 2;
        EXPECT_NEAR (measurePeakAt (getEnd (out), 220, rate), half, 0.01) << type;
        EXPECT_NEAR (measurePeakAt (getEnd (out), 220 * ratio, rate), half / 2, 0.01) << type;
        EXPECT_NEAR (measurePeakAt (getEnd (out), 220 * ratio * ratio, rate), half / 4, 0.01) << type;
        EXPECT_LT (measureKink (getEnd (out)), 0.01) << type << " clicks";
    }
}

TEST (Harmonizer, KnowsItsScale)
{
    // The pairs are the thirds of a major scale, by semitones above the key. The note 2 above the
    // key has its third at 5, so it moves by 3. Key, scale and interval are left at their
    // defaults: 164.814 Hz is an E, the default key.
    for (const double sampleRate : { 44100.0, 48000.0, 96000.0 })
        for (const auto& [fromKey, semitones] : std::initializer_list<std::pair<int, int>>{
                 { 0, 4 }, { 2, 3 }, { 4, 3 }, { 5, 4 }, { 7, 4 }, { 9, 3 }, { 11, 3 } })
        {
            FxPlayer player (registerSmartHarmSESPCircuit, "SmartHarmSESP_circuit", sampleRate);
            // At -200 the second voice is out of the way, so there is one pitch to find.
            player.set ("fMix", 1).set ("fPitch2Vol", -200);
            EXPECT_NEAR (measureShift (player, 164.814 * std::exp2 (fromKey / 12.0)), semitones, 0.02)
                << fromKey << " at " << sampleRate;
        }
}

TEST (Harmonizer, PlaysEveryIntervalAsTheScaleHasIt)
{
    struct Case
    {
        int scale, interval;
        double fromKey, semitones;
    };
    // Semitones follow from the scale: above the note at 2, a seventh is the 12 of the next
    // octave, so 10, and the lower version is 10 - 12 = -2. The fourth above 5 would be 11 within
    // the scale, 6 semitones away, yet 5 is expected. Choices of 200 must act like the last entry.
    for (const auto& [scale, interval, fromKey, semitones] : { Case{ 0, 0, 4, 1 },    // major: a second above its third
                                                               { 0, 5, 0, 11 },       // a major seventh
                                                               { 0, 5, 2, 10 },       // a minor one
                                                               { 0, 7, 2, -2 },       // the same, an octave lower
                                                               { 0, 11, 0, -8 },      // a third, an octave lower
                                                               { 0, 2, 5, 5 },        // fourths are always perfect
                                                               { 0, 6, 3, 12 },       //
                                                               { 0, 13, 3, -12 },     //
                                                               { 0, 1, 1, 4 },        // what isn't in the scale
                                                               { 1, 1, 0, 3 },        // minor
                                                               { 14, 1, 7, 4 },       // no third among five notes
                                                               { 200, 200, 0, -12 } } // the last of each list
    )
    {
        FxPlayer player (registerSmartHarmSESPCircuit, "SmartHarmSESP_circuit", rate);
        // Keys count up in semitones from E at 0, so 5 is A and 220 Hz is the key note itself.
        player.set ("fMix", 1).set ("fPitch2Vol", -200).set ("iScale", scale).set ("iPitch1", interval).set ("iKey", 5);
        EXPECT_NEAR (measureShift (player, 220 * std::exp2 (fromKey / 12)), semitones, 0.02)
            << scale << " " << interval << " " << fromKey;
    }
}

TEST (Harmonizer, FollowsFromNoteToNote)
{
    // Up the neck from the lowest string, in E major; thirds.
    constexpr int scale[] = { 0, 2, 4, 5, 7, 9, 11 }, thirds[] = { 4, 3, 3, 4, 4, 3, 3 };
    for (const double sampleRate : { 44100.0, 48000.0 })
        for (int i = 0; i + 1 < 21; ++i)
        {
            // Steps count notes of the scale, seven to an octave; the division by 7 is meant to
            // drop the rest. Step 20 is the last one: 11 semitones plus two octaves above 82.407
            // Hz, about 622 Hz.
            const auto getHz = [&] (int step) { return 82.407 * std::exp2 (scale[step % 7] / 12.0 + step / 7); };
            std::vector<float> sound ((size_t) (0.6 * sampleRate));
            addNote (sound, 0, getHz (i), sampleRate);
            // The old note is cut off at 0.3 seconds, exactly where the next one is struck, so the
            // pedal has no pause in which to get ready.
            for (size_t k = sound.size() / 2; k < sound.size(); ++k)
                sound[k] = 0; // damped
            addNote (sound, 0.3, getHz (i + 1), sampleRate);

            FxPlayer player (registerSmartHarmSESPCircuit, "SmartHarmSESP_circuit", sampleRate);
            player.set ("fMix", 1).set ("fPitch2Vol", -200);
            const auto out = player.play (sound);
            // Listening starts 0.1 seconds after the new note, which is all the time the pedal has
            // to find it.
            const auto heard = std::span (out).subspan ((size_t) (0.4 * sampleRate));
            const double hz = getHz (i + 1) * std::exp2 (thirds[(i + 1) % 7] / 12.0);
            // The search spans about three semitones up and nearly four down. The previous note's
            // harmony can lie inside it, but it is at least a semitone off and fails the tolerance
            // of 0.2.
            EXPECT_NEAR (getWay (hz, measurePitch (heard, sampleRate, 0.8 * hz, 1.2 * hz)), 0, 0.2)
                << "step " << i + 1 << " at " << sampleRate;
        }
}

TEST (Harmonizer, TellsAndLearnsItsKey)
{
    FxPlayer player (registerSmartHarmSESPCircuit, "SmartHarmSESP_circuit", rate);
    const auto read = [&] (const char* name) { return player.getCircuit().getParameterRaw (name).toString(); };
    EXPECT_EQ (read ("sKey") + read ("sScale") + read ("sPitch1") + read ("sPitch2"), "EMaj3rd5th");
    // Preparing again stands for a restart of the audio: the choices must survive it.
    player.set ("iKey", 5).set ("iPitch2", 13).set ("fMix", 1).set ("fPitch2Vol", -200).prepare (rate);
    EXPECT_EQ (read ("sKey") + read ("sPitch2"), "AOct Down") << "as stored";

    player.set ("iLearn", 1);
    EXPECT_EQ (read ("sKey"), "A") << "nothing was played";
    player.playSine (155.563, 0.5);
    // Learning starts when the switch goes on and takes up the note heard before, here a D#. That
    // is 11 semitones above E, so iKey has to follow as well.
    player.set ("iLearn", 1).set ("iLearn", 0);
    EXPECT_EQ (read ("sKey") + read ("iKey"), "D#11");
    player.prepare (rate);
    EXPECT_EQ (read ("sKey"), "D#") << "it forgets";
    // This is an F, two semitones above D#, whose third in the major scale is 3 semitones up. Once
    // the key is set to F by hand, the same note is the root and its third is 4.
    EXPECT_NEAR (measureShift (player, 174.614), 3, 0.02) << "a second above the learned key";
    player.set ("iKey", 1);
    EXPECT_EQ (read ("sKey"), "F");
    EXPECT_NEAR (measureShift (player, 174.614), 4, 0.02);
}

TEST (Detune, SpreadsItsVoices)
{
    FxPlayer player (registerDetuneSESPCircuit, "DetuneSESP_circuit", rate);
    player.set ("fMix", 1).set ("fDetune1", 0).set ("fDetune2", 1);
    std::vector<float> note ((size_t) (3 * rate));
    // 440 Hz for three seconds makes 1320 whole periods, so the note can be played over and over
    // without a step at the joins.
    for (size_t i = 0; i < note.size(); ++i)
        note[i] = 0.5f * (float) std::sin (6.283185307 * 440 * (double) i / rate);
    const auto measure = [&]
    {
        const auto out = player.play (note, note);
        EXPECT_LT (measureKink (getEnd (out.left)), 0.0025) << "it clicks";
        return std::pair (measurePitch (getEnd (out.left), rate, 400, 480),
                          measurePitch (getEnd (out.right), rate, 400, 480));
    };
    // The ends of the detune knobs are half a semitone down and up: 440 Hz divided or multiplied
    // by 2^(1/24) gives 427.5 and 452.9.
    EXPECT_NEAR (measure().first, 427.5, 0.1);
    EXPECT_NEAR (measure().second, 452.9, 0.1);
    player.set ("fWidth", -1);
    EXPECT_NEAR (measure().first, 452.9, 0.1) << "the other way round";
    // Width is back at 1 here, so the right side would have the upper voice if there were still
    // two.
    player.set ("fWidth", 1).set ("iVoices", 0);
    EXPECT_NEAR (measure().second, 427.5, 0.1) << "one voice on both sides";
}
