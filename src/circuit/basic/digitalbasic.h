#pragma once

#include "circuit/circuitregistry.h"

/** The small blocks between a module's stages: gains, switches, splitters, a meter, generators and compensators. */
void registerDigitalBasicCircuits (circuitTypeRegistry& registry);
