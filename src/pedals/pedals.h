#pragma once

class circuitTypeRegistry;

// The pedals, each in the file of its name. src/engine/core/registration.cpp calls them in the order of its list.

void registerCapoDropTuneWhammySESPCircuits (circuitTypeRegistry&);
void registerSpringReverbSESPCircuit (circuitTypeRegistry&);
void registerBbdDelaySESPCircuit (circuitTypeRegistry&);
void registerOctaviaSESPCircuit (circuitTypeRegistry&);
void registerDarkDistSESPCircuit (circuitTypeRegistry&);
void registerDOD250SESPCircuit (circuitTypeRegistry&);
void registerBossSD1Circuit (circuitTypeRegistry&);
void registerBossDS1Circuit (circuitTypeRegistry&);
void registerRossCompCircuit (circuitTypeRegistry&);
void registerBassEQCircuit (circuitTypeRegistry&);
void registerKlonCentaurCircuit (circuitTypeRegistry&);
void registerStonePhaserSESPCircuit (circuitTypeRegistry&);
void registerMorleyWahCircuit (circuitTypeRegistry&);
void registerFeedbackGenCircuit (circuitTypeRegistry&);
void registerMutronPhaserSESPCircuit (circuitTypeRegistry&);
void registerUnivibePhaserSESPCircuit (circuitTypeRegistry&);
void registerNimbusModfilterSESPCircuit (circuitTypeRegistry&);
void registerNimbusAutowahSESPCircuit (circuitTypeRegistry&);
void registerRotarySESPCircuit (circuitTypeRegistry&);
void registerMXRDistPlusCircuit (circuitTypeRegistry&);
void registerWhiteBoostCircuit (circuitTypeRegistry&);
void registerDcDistortionCircuit (circuitTypeRegistry&);
void registerTriFuzzCircuit (circuitTypeRegistry&);
void registerRoundFuzzCircuit (circuitTypeRegistry&);
void registerAutoSwellCircuit (circuitTypeRegistry&);
void registerVoxWahCircuit (circuitTypeRegistry&);
void registerGonkRingmodCircuit (circuitTypeRegistry&);
void registerVibratoSESPCircuit (circuitTypeRegistry&);
void registerGateCircuit (circuitTypeRegistry&);
void registerVolumeCircuit (circuitTypeRegistry&);
void registerStDoublerCircuit (circuitTypeRegistry&);
void registerGraphicEQCircuit (circuitTypeRegistry&);
void registerPannerSESPCircuit (circuitTypeRegistry&);
void registerAcousticSimulatorCircuit (circuitTypeRegistry&);
void registerNimbusVibratoSESPCircuit (circuitTypeRegistry&);
void registerNimbusFlangerSESPCircuit (circuitTypeRegistry&);
void registerFulltoneOCDCircuit (circuitTypeRegistry&);
void registerFulltoneOCDV2Circuit (circuitTypeRegistry&);
void registerFlangerSESPCircuit (circuitTypeRegistry&);
void registerDynIIICOMPCircuit (circuitTypeRegistry&);
void registerMultiChorusSESPCircuit (circuitTypeRegistry&);
void registerParaEQSESPCircuit (circuitTypeRegistry&);
void registerNoiseFilterCircuit (circuitTypeRegistry&);
void registerSideCompCircuit (circuitTypeRegistry&);
void registerDODEnvFilterCircuit (circuitTypeRegistry&);
void registerCrybabyWahCircuit (circuitTypeRegistry&);
