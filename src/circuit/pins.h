#pragma once

#include "circuit/samplepair.h"
#include "circuit/testsignal.h"

#include <juce_core/juce_core.h>

#include <vector>

class II_circuit;
struct InputPin;

/** A socket that a circuit offers its result on. Any number of inputs may listen. */
struct OutputPin
{
    SamplePair sample;             ///< the present one
    std::vector<SamplePair> block; ///< those of a whole block, for circuits that don't run sample by sample
    juce::String name;             ///< empty for a pin that the circuit doesn't have
    juce::String netName;
    std::vector<InputPin*> consumers;
    II_circuit* owner = nullptr;
    int index = 0;
    TestSignal test;
};

/** A socket that a circuit reads from. Without a cable it reads silence. */
struct InputPin
{
    InputPin() = default;
    InputPin (const InputPin&) = delete;
    InputPin& operator= (const InputPin&) = delete;

    SamplePair silence;
    const SamplePair* source = &silence;
    juce::String name; ///< empty for a pin that the circuit doesn't have
    juce::String netName;
    OutputPin* sourcePin = nullptr;
    II_circuit* owner = nullptr;
    int index = 0;
};
