#include "engine/core/registration.h"
#include "amps/amps.h"

#include "circuit/basic/digitalbasic.h"
#include "circuit/basic/summation.h"
#include "circuit/filters/iirfiltercircuits.h"
#include "circuit/moduleio.h"
#include "effects/effectfamilies.h"
#include "models/cabinet/convolutioncircuits.h"
#include "models/stagefamilies.h"
#include "pedals/pedals.h"

#include <mutex>

// Every family of circuits has one row; pedals and amplifiers follow, each from a table of its own. The order is that
// of the lists that people choose circuits from, and of two types with one name the first is found, so a new family
// goes where its kin stand.
static constexpr void (*families[]) (circuitTypeRegistry&) = {
    registerIoCircuits,
    registerDigitalBasicCircuits,
    registerIirFilterCircuits,
    registerTsPedalCircuits,
    registerConvolutionCircuits,
    registerSummationCircuits,
    registerToneStackCircuits,
    registerTubeStageCircuits,
    registerPowerStageCircuits,
    registerPowerSupplyCircuits,
    registerGuvPedalCircuits,
    registerPitchShifterCircuits,
    registerAmbienceCircuits,
    registerChorusPedalStageCircuits,
    registerModulationCircuits,
    registerOptoCompressionCircuit,
    registerVcl2DriverCircuit,
    registerDynamicsCircuits,
    registerWahAndBbdPedalStageCircuits,
    registerPedalStageCircuits,
    registerNoiseGateAndPhaserCircuits,
};

void registerCircuitFamilies (circuitTypeRegistry& registry)
{
    const auto add = [&] (const auto& list)
    {
        for (auto* registerTypes : list)
            registerTypes (registry);
    };
    add (families);
    add (allPedals);
    add (allAmplifiers);
}

void registerAllCircuitTypes()
{
    static std::once_flag done;
    std::call_once (done, [] { registerCircuitFamilies (circuitTypeRegistry::getInstance()); });
}
