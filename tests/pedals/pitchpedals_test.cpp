#include "fx/fxtests.h"
#include "pedals/pedals.h"

static constexpr auto pitchPedals = registerCapoDropTuneWhammySESPCircuits;

TEST (PitchPedals, SoundAtEveryRate) { expectSoundEverywhere (pitchPedals); }

TEST (Whammy, BendsTheNoteByTheChosenInterval)
{
    struct Case
    {
        int kind;
        double treadle, offset, semitones;
    };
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
        const double expected = 220 * std::exp2 (semitones / 12);
        const double hz = measurePitch (end, 44100, 20, 1000);
        EXPECT_NEAR (getCents (hz, expected), 0, semitones > 0 ? 10 : 5);
        EXPECT_NEAR (measurePeakAt (end, hz, 44100), 0.49, 0.01);
        if (semitones != 0)
        {
            EXPECT_LT (measurePeakAt (end, 220, 44100), 0.01);
        }
        EXPECT_LT (measureKink (end), 0.003) << "a splice clicks";
    }
}
