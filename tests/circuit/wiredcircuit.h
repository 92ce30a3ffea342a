/*
 * Puts a single circuit on a bench: each named input pin gets an Adder as its source, so a test
 * writes samples into that source, runs one routine and reads the output pin. Settings are
 * declared before the module is prepared; later changes go through set().
 */
#pragma once

#include "circuit/testmodule.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

using Settings = std::initializer_list<std::pair<const char*, juce::var>>;

/** One circuit between sources that a test sets and the output that it reads. */
template <template <typename> class Circuit, typename T = float>
struct Wired
{
    explicit Wired (Settings settings = {}, double rate = 48000) : circuit (module.add<Circuit<T>>())
    {
        for (const auto& [name, value] : settings)
            circuit.declareParameter (name, value, true);
        for (int i = 0; i < II_circuit::numPins; ++i)
            if (circuit.getInputPinName (i).isNotEmpty())
                module.connect (module.add<Adder<float>>(), "Out", circuit, circuit.getInputPinName (i).toRawUTF8());
        module.prepareAll (rate);
    }

    /* Only a named pin has an Adder behind it, so i must belong to one. */
    SamplePair& input (int i) { return circuit.getInputPin (i).sourcePin->sample; }
    const SamplePair& output (int i = 0) { return circuit.getOutputPin (i).sample; }

    SamplePair stereo (float left, float right)
    {
        input (0) = { left, right };
        circuit.stereoRoutine();
        return output();
    }

    float mono (float x)
    {
        /* The 99 would show in the result if a mono routine read the right side. */
        input (0) = { x, 99 };
        circuit.monoRoutine();
        EXPECT_EQ (output().left, output().right);
        return output().left;
    }

    /** Peak of a sine behind the circuit, after half a second. */
    double peakAt (double hz, double amplitude)
    {
        double peak = 0;
        for (int i = 0; i < 48000; ++i)
        {
            const auto x = float (amplitude * std::sin (2 * std::numbers::pi * hz * i / circuit.sampleRate));
            /* The first 24000 samples run but don't count, so the onset stays out of the peak. */
            peak = std::max (i < 24000 ? 0 : peak, std::abs (double (mono (x))));
        }
        return peak;
    }

    void set (const char* name, const juce::var& value) { circuit.setParameter (name, value, true); }

    /* Declared before circuit, because the constructor takes circuit from module.add(). */
    TestModule module;
    Circuit<T>& circuit;
};
