#pragma once

#include "circuit/circuitregistry.h"

void registerFilterChains (circuitTypeRegistry& registry);
void registerCrossovers (circuitTypeRegistry& registry);

/** Adds the filter chains and the crossovers. */
inline void registerIirFilterCircuits (circuitTypeRegistry& registry)
{
    registerFilterChains (registry);
    registerCrossovers (registry);
}
