#pragma once

#include "circuit/circuitregistry.h"

/** Cabinets from single impulse responses and from the library, and plain convolution. */
void registerConvolutionCircuits (circuitTypeRegistry& registry);
