#pragma once

#include "circuit/testsignal.h"

#include <juce_core/juce_core.h>

#include <vector>

class II_circuit;
struct inputPin;

/** What travels between circuits: one sample of the left and the right channel, single precision everywhere. */
struct samplePair
{
    float left = 0, right = 0;

    template <typename T>
    void set (T newLeft, T newRight)
    {
        left = static_cast<float> (newLeft);
        right = static_cast<float> (newRight);
    }

    template <typename T>
    void set (T both)
    {
        left = right = static_cast<float> (both);
    }
};

/** A socket that a circuit offers its result on. Any number of inputs may listen. */
struct outputPin
{
    samplePair sample;
    juce::String name; ///< empty for a pin that the circuit doesn't have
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
