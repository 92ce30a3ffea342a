#pragma once

#include "circuit/samplepair.h"
#include "circuit/testsignal.h"

#include <juce_core/juce_core.h>

#include <vector>

class II_circuit;
struct inputPin;

/** A socket that a circuit offers its result on. Any number of inputs may listen. */
struct outputPin
{
    samplePair sample;             ///< the present one
    std::vector<samplePair> block; ///< those of a whole block, for circuits that don't run sample by sample
    juce::String name;             ///< empty for a pin that the circuit doesn't have
    juce::String netName;
    std::vector<inputPin*> consumers;
    II_circuit* owner = nullptr;
    int index = 0;
    testsignal test;
};

/** A socket that a circuit reads from. Without a cable it reads silence. */
struct inputPin
{
    inputPin() = default;
    inputPin (const inputPin&) = delete;
    inputPin& operator= (const inputPin&) = delete;

    samplePair silence;
    const samplePair* source = &silence;
    juce::String name; ///< empty for a pin that the circuit doesn't have
    juce::String netName;
    outputPin* sourcePin = nullptr;
    II_circuit* owner = nullptr;
    int index = 0;
};
