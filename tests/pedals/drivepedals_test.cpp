/*
 * Holds the drive pedals to the loudness figures in one table, drivePedals, and checks that few
 * overtones fold back into the audible range. The table feeds both of these tests, so a new row is
 * tested for its loudness at up to six rates in two precisions, and for false tones at two rates.
 * The tone knobs of the WhiteBoost are tested apart from it, against the pedal's own level with
 * the knob in the middle.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

// One row for each pedal. The register function also serves as its identity when a test has to
// leave a pedal out.
struct DrivePedal
{
    FxPlayer::Register registerTypes;
    const char* type;
    double at220, at1000; ///< RMS in dB of a sine of 0.1 at default knobs
};
static constexpr DrivePedal drivePedals[] = {
    { registerDOD250SESPCircuit, "DOD250SESP_circuit", -29.3, -29.4 },
    { registerBossSD1Circuit, "BossSD1_circuit", -22.1, -23.7 },
    { registerBossDS1Circuit, "BossDS1_circuit", -30.0, -31.7 },
    { registerKlonCentaurCircuit, "KlonCentaur_circuit", -13.1, -15.3 },
    { registerOctaviaSESPCircuit, "octaviaSESP_circuit", -20.8, -20.3 },
    { registerDarkDistSESPCircuit, "darkDistSESP_circuit", -26.6, -21.2 },
    { registerMXRDistPlusCircuit, "MXRDistPlus_circuit", -22.4, -20.1 },
    { registerWhiteBoostCircuit, "WhiteBoost_circuit", -2.3, -2.3 },
    { registerTriFuzzCircuit, "TriFuzz_circuit", -28.9, -32.8 },
    { registerRoundFuzzCircuit, "RoundFuzz_circuit", -28.9, -29.1 },
    { registerFulltoneOCDCircuit, "FulltoneOCD_circuit", -15.3, -19.0 },
    { registerFulltoneOCDV2Circuit, "FulltoneOCDV2_circuit", -15.2, -18.9 },
    { registerDcDistortionCircuit, "DcDistortion_circuit", -27.2, -28.1 },
};

TEST (DrivePedals, AreAsLoudAsTheyWereMeasured)
{
    for (const auto& [registerTypes, type, at220, at1000] : drivePedals)
        for (const double rate : { 44100.0, 48000.0, 88200.0, 96000.0, 176400.0, 192000.0 })
            for (const auto precision : { FxPlayer::floats, FxPlayer::doubles })
            {
                if (registerTypes == registerDcDistortionCircuit && rate > 48000)
                    continue; // loses treble there
                SCOPED_TRACE (juce::String (type) + " at " + juce::String (rate));
                FxPlayer player (registerTypes, type, rate, precision);
                // Both tones run through the same player, low before high, so the second starts
                // from the state that the first one left. Only the settled end of each counts.
                const auto low = player.playSine (220, 1, 0.1), high = player.playSine (1000, 1, 0.1);
                EXPECT_NEAR (toDecibels (measureRms (getEnd (low))), at220, 0.5);
                EXPECT_NEAR (toDecibels (measureRms (getEnd (high))), at1000, 0.5);
            }
}

TEST (WhiteBoost, LiftsAndCutsBassAndTreble)
{
    const auto getLevel = [] (const char* knob, double value, double hz)
    {
        FxPlayer player (registerWhiteBoostCircuit, "WhiteBoost_circuit", 48000);
        const auto heard = player.set ("fGain", 0).set (knob, value).playSine (hz, 1, 0.001);
        return toDecibels (measurePeakAt (getEnd (heard), hz, 48000));
    };
    // Levels are relative to the middle, for knob values 0, 0.25, 0.5, 0.75 and 1. The middle one
    // is compared with itself and so is 0.
    for (const auto& [knob, hz, levels] : { std::tuple{ "fBass", 40, std::array{ -19.4, -10.7, 0.0, 7.1, 18.5 } },
                                            { "fTreble", 8000, std::array{ -16.3, -10.2, 0.0, 5.7, 14.8 } } })
        for (size_t i = 0; i < levels.size(); ++i)
            EXPECT_NEAR (getLevel (knob, 0.25 * (double) i, hz) - getLevel (knob, 0.5, hz), levels[i], 0.3)
                << knob << i;
}

/** The loudest tone that is no overtone, in decibels of the loudest one that is: overtones above half the rate fold
    back to where they don't belong. */
static double measureFalseTones (std::span<const float> samples, double hz, double rate)
{
    double tone = 0, wrong = 0;
    // std::remainder takes off the nearest multiple of the rate, which tells where a sampled
    // overtone lands. For 5020 Hz at 44100 the fifth is 25100; it is heard at 19000 and counts as
    // wrong, since it lies above 22050. The fourth, at 20080, is left out.
    for (int i = 1; i <= 110; ++i)
        if (const double heardAt = std::abs (std::remainder (i * hz, rate)); heardAt < 20000)
        {
            auto& loudest = i * hz < rate / 2 ? tone : wrong;
            loudest = std::max (loudest, measurePeakAt (samples, heardAt, rate));
        }
    return toDecibels (wrong / tone);
}

TEST (DrivePedals, HaveNoFalseTones)
{
    for (const auto& pedal : drivePedals)
        for (const double rate : { 44100.0, 48000.0 })
            for (const double hz : { 973.0, 2489.0, 5020.0 }) // overtones that fold back stay apart from the others
            {
                FxPlayer player (pedal.registerTypes, pedal.type, rate);
                const auto heard = player.playSine (hz, 0.6, 0.25);
                EXPECT_LT (measureFalseTones (getEnd (heard), hz, rate), -50)
                    << pedal.type << " at " << hz << " Hz, " << rate;
            }
}
