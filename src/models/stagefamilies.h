#pragma once

#include "circuit/circuitregistry.h"

// The families of netlist circuits. Each function adds its types in the order in which lists show them; the circuits
// themselves stand in the stage sheets of this folder.

void registerTsPedalCircuits (circuitTypeRegistry& registry);
void registerToneStackCircuits (circuitTypeRegistry& registry);
void registerTubeStageCircuits (circuitTypeRegistry& registry);
void registerPowerStageCircuits (circuitTypeRegistry& registry);
void registerPowerSupplyCircuits (circuitTypeRegistry& registry);
void registerGuvPedalCircuits (circuitTypeRegistry& registry);
void registerChorusPedalStageCircuits (circuitTypeRegistry& registry);
void registerVcl2DriverCircuit (circuitTypeRegistry& registry);
void registerWahAndBbdPedalStageCircuits (circuitTypeRegistry& registry);
void registerPedalStageCircuits (circuitTypeRegistry& registry);
void registerNoiseGateAndPhaserCircuits (circuitTypeRegistry& registry);
