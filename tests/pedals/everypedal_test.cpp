// What holds for every pedal, whatever it does to the sound.

#include "fx/fxtests.h"
#include "pedals/pedals.h"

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
                              circuitTypeRegistry registry;
                              pedal.param (registry);
                              return registry.getEntries().front().typeName.toStdString();
                          });
