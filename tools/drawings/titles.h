#pragma once

#include "drawings/circuitplan.h"

/** What stands above the drawing of a circuit. */
juce::String getTitle (const CircuitPlan& plan);
