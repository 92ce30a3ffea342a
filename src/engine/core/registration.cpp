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

// Every family of circuits has one row. The order is that of the lists that people choose circuits from, and of two
// types with one name the first is found, so a new family goes where its kin stand.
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
    registerCapoDropTuneWhammySESPCircuits,
    registerSpringReverbSESPCircuit,
    registerBbdDelaySESPCircuit,
    registerOctaviaSESPCircuit,
    registerDarkDistSESPCircuit,
    registerDOD250SESPCircuit,
    registerBossSD1Circuit,
    registerBossDS1Circuit,
    registerHarmonyCircuit,
    registerRossCompCircuit,
    registerBassEQCircuit,
    registerKlonCentaurCircuit,
    registerStonePhaserSESPCircuit,
    registerNimbusReverbSESPCircuit,
    registerMorleyWahCircuit,
    registerFeedbackGenCircuit,
    registerChordWhammycircuit,
    registerPitchDelaycircuit,
    registerMutronPhaserSESPCircuit,
    registerUnivibePhaserSESPCircuit,
    registerNimbusModfilterSESPCircuit,
    registerNimbusAutowahSESPCircuit,
    registerRotarySESPCircuit,
    registerMXRDistPlusCircuit,
    registerWhiteBoostCircuit,
    registerDcDistortionCircuit,
    registerTriFuzzCircuit,
    registerRoundFuzzCircuit,
    registerAutoSwellCircuit,
    registerVoxWahCircuit,
    registerShimmerSESPCircuit,
    registerReverseSESPCircuit,
    registerGonkRingmodCircuit,
    registerWarpDelaySESPCircuit,
    registerOctavesUpCircuit,
    registerVibratoSESPCircuit,
    registerGateCircuit,
    registerVolumeCircuit,
    registerStDoublerCircuit,
    registerGraphicEQCircuit,
    registerPannerSESPCircuit,
    registerAcousticSimulatorCircuit,
    registerNimbusVibratoSESPCircuit,
    registerNimbusFlangerSESPCircuit,
    registerOctavesCircuit,
    registerFulltoneOCDCircuit,
    registerFulltoneOCDV2Circuit,
    registerFlangerSESPCircuit,
    registerDynIIICOMPCircuit,
    registerReverb11SESPCircuit,
    registerDynDelaySESPCircuit,
    registerMultiChorusSESPCircuit,
    registerNimbusDelaySESPCircuit,
    registerSmartHarmSESPCircuit,
    registerParaEQSESPCircuit,
    registerNoiseFilterCircuit,
    registerTapeDelaySESPCircuit,
    registerSideCompCircuit,
    registerDODEnvFilterCircuit,
    registerCrybabyWahCircuit,
    registerDetuneSESPCircuit,
    registerVexmoorAmpModels,
    registerGK400RBCircuit,
    registerJC120HCircuit,
    registerJC120ChorusCircuit,
};

void registerCircuitFamilies (circuitTypeRegistry& registry)
{
    for (auto* registerFamily : families)
        registerFamily (registry);
}

void registerAllCircuitTypes()
{
    static std::once_flag done;
    std::call_once (done, [] { registerCircuitFamilies (circuitTypeRegistry::getInstance()); });
}
