// What holds for every pedal, whatever it does to the sound.

#include "fx/fxtests.h"
#include "pedals/pedals.h"

// Needs no members: the parameter is the function that registers a pedal, and the tests below run
// once for each entry of allPedals.
class EveryPedal : public testing::TestWithParam<FxPlayer::Register>
{
};

TEST_P (EveryPedal, SoundsAtEveryRate)
{
    // Two takes of one note may cancel each other.
    expectSoundEverywhere (GetParam(), GetParam() == registerStDoublerCircuit ? 30 : 6);
}

TEST_P (EveryPedal, ComesBackFromWildSettings) { expectRecovery (GetParam()); }

INSTANTIATE_TEST_SUITE_P (Pedals, EveryPedal, testing::ValuesIn (allPedals),
                          [] (const auto& pedal)
                          {
                              // The test is named after the first type that the pedal registers,
                              // so a register function must add at least one. GoogleTest wants
                              // these names unique and made of letters, digits and underscores.
                              circuitTypeRegistry registry;
                              pedal.param (registry);
                              return registry.getEntries().front().typeName.toStdString();
                          });

/** One preset, one sound, whatever rate the sound card runs at. */
TEST (Pedals, KeepTheirToneAtHigherRates)
{
    const struct
    {
        FxPlayer::Register registerTypes;
        const char* type;
    } pedals[] = { { registerAcousticSimulatorCircuit, "AcousticSimulator_circuit" },
                   { registerDcDistortionCircuit, "DcDistortion_circuit" },
                   { registerUnivibePhaserSESPCircuit, "univibe_phaser_SESP_circuit" } };
    for (const auto& [registerTypes, type] : pedals)
        for (const double hz : { 92.0, 205.0, 440.0, 1000.0, 2500.0, 6000.0 })
        {
            // Half a second is played and thrown away before the 0.2 seconds that count. The level
            // isn't divided by the input's peak, since only the difference between two rates
            // matters and the peak is the same for both.
            const auto measure = [&] (double rate)
            {
                FxPlayer player (registerTypes, type, rate);
                player.set ("fDepth", 0).playSine (hz, 0.5, 0.1);
                return toDecibels (measurePeakAt (player.playSine (hz, 0.2, 0.1), hz, rate));
            };
            const double expected = measure (48000);
            for (const double rate : { 96000.0, 192000.0 })
                EXPECT_NEAR (measure (rate), expected, 1) << type << ", " << hz << " Hz at " << rate;
        }
}
