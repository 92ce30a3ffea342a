/*
 * Plays notes into the swell pedal and reads the envelope of what comes out. One test follows the
 * rise of two notes in turn, the other checks whether a step of 6 dB counts as a new pick.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

TEST (AutoSwell, MutesThePickAndLetsTheNoteRise)
{
    for (const double rate : { 22050.0, 48000.0, 96000.0 })
        for (const double rise : { 200.0, 400.0 })
        {
            SCOPED_TRACE (juce::String (rate) + " Hz, " + juce::String (rise) + " ms");
            FxPlayer player (registerAutoSwellCircuit, "AutoSwell_circuit", rate);
            player.set ("fAttack", rise);
            for (int note = 0; note < 2; ++note)
            {
                const auto samples = player.playSine (440, 1.5);
                // RMS over 10 ms from the given time on, divided by that of a sine of 0.5 (0.5 /
                // 1.4142 = 0.35355), so 1 means that the note passes unchanged.
                const auto levelAt = [&, all = std::span (samples)] (double ms)
                { return measureRms (all.subspan ((size_t) (ms * 0.001 * rate), (size_t) (0.01 * rate))) / 0.35355; };
                double start = 0; // of the rise
                while (levelAt (start) < 0.02)
                    start += 1;
                EXPECT_GT (start, 35);
                EXPECT_LT (start, 150);
                EXPECT_NEAR (levelAt (start + 0.25 * rise) - levelAt (start), 0.25, 0.02);
                EXPECT_NEAR (levelAt (start + 0.75 * rise) - levelAt (start), 0.75, 0.02);
                EXPECT_NEAR (levelAt (start + rise + 5), 1, 0.02);
                EXPECT_NEAR (levelAt (1400), 1, 0.02) << "it is the same note";
                // The pause lets the pedal take the next sine as a new note, which must be muted
                // again.
                player.play (std::vector<float> ((size_t) (0.3 * rate)));
            }
        }
}

TEST (AutoSwell, SoftHandsNeedSensitivity)
{
    for (const double sensitivity : { 0.0, 1.0 })
    {
        FxPlayer player (registerAutoSwellCircuit, "AutoSwell_circuit", 48000);
        player.set ("fThreshold", sensitivity);
        player.playSine (440, 3, 0.1);
        const auto louder = player.playSine (440, 0.08, 0.2); // 6 dB more
        // With sensitivity the step is muted, so 0 is expected. Without it the tone runs on at 0.2
        // / 1.4142 = 0.1414, which gives 1.
        EXPECT_NEAR (measureRms (getEnd (louder, 0.1)) / 0.1414, sensitivity > 0 ? 0 : 1, 0.12);
    }
}
