#pragma once

#include "circuit/circuitregistry.h"
#include "drawings/symbols.h"

/** A part of a circuit between its nets. */
struct Part
{
    const Symbol* symbol = nullptr;
    juce::String name;       ///< of the parameter that holds its value; empty when it has none
    std::vector<int> nets{}; ///< one for each pin
};

/** Where a circuit meets its neighbours. */
struct Port
{
    juce::String name;
    int net = 0;
    bool isInput = true;
};

/** A number or text that isn't the value of a part. */
struct ExposedValue
{
    juce::String word; ///< its symbol in drawing files
    juce::String name;
};

/** What the drawing of a circuit type shows, not yet where. */
struct CircuitPlan
{
    static constexpr int groundNet = 0;

    juce::String typeName, title;
    std::vector<Part> parts;
    std::vector<Port> ports;
    std::vector<ExposedValue> exposed;
    std::vector<int> supplies; ///< nets that are drawn above the others
    int netCount = 1;
    juce::String text; ///< two plans with the same text are the same
};

/** Netlist circuits show the parts of their stage sheet, all others a box with pins. */
CircuitPlan planCircuit (const circuitTypeEntry& type);
