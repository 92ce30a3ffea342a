#pragma once

#include "circuit/circuitinterface.h"
#include "common/numbers.h"

// Presets may hold anything, and a number far beyond its range would silence a circuit for good: whatever these read is
// within limits.

inline double numericSetting (II_circuit& circuit, const char* name, double low = -1e6, double high = 1e6)
{
    return withinLimits (double (circuit.getParameter (name)), low, high);
}

inline int wholeSetting (II_circuit& circuit, const char* name, int low = -1000000, int high = 1000000)
{
    return int (numericSetting (circuit, name, low, high));
}

/** Only 1 is on. */
inline bool isSwitchedOn (II_circuit& circuit, const char* name) { return wholeSetting (circuit, name) == 1; }
