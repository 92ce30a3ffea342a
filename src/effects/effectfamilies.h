#pragma once

#include "circuit/circuitregistry.h"

// The families of hand-written effects, each with its circuit types in the order of the lists.

void registerPitchShifterCircuits (circuitTypeRegistry& registry);
void registerAmbienceCircuits (circuitTypeRegistry& registry);
void registerModulationCircuits (circuitTypeRegistry& registry);
void registerOptoCompressionCircuit (circuitTypeRegistry& registry);
void registerDynamicsCircuits (circuitTypeRegistry& registry);
