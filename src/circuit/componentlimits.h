#pragma once

#include "circuit/circuitinterface.h"
#include "common/numbers.h"

/** What the value of a component can be, and the settings that lie beside it on the schematic. Presets may hold any
    number; circuits play with the nearest one that makes sense, and the circuit editor takes no other. */
struct ComponentLimits
{
    double low, high;
    const char* unit;

    static ComponentLimits of (const II_circuit& circuit, const juce::String& parameter);

    /** What is no number counts as the lower limit. */
    double hold (double value) const { return withinLimits (value, low, high); }
    bool contain (double value) const { return value >= low && value <= high; }
    /** "between 0.001 and 1000000 ohms" */
    juce::String describe() const;
};
