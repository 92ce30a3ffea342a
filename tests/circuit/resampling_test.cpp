/*
 * Measures sine waves behind circuits that are oversampled, followed by a low-pass, or both.
 * WrappedCircuit holds a source whose output pin is written by hand and the circuit under test; a
 * test connects them, and gainAt then prepares the module and runs it for a little over a second.
 * The same setup shows which inputs go through the resampling and what an unconnected circuit
 * reads.
 */
#include "circuit/testmodule.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace
{
/** The level of a sine behind a wrapped adder, against the level before it. */
struct WrappedCircuit
{
    explicit WrappedCircuit (bool oversampled, int postLowPassKHz)
        : source (module.add<Adder<float>>()), circuit (module.add<Adder<double>>())
    {
        // Both settings have to be made before gainAt, where prepareAll chooses the rate and the
        // routines by them.
        circuit.oversampled = oversampled;
        circuit.postLowPassKHz = postLowPassKHz;
    }

    double gainAt (double hz, bool mono)
    {
        // The first tenth of a second is skipped while the filters settle. Measuring a full second
        // covers whole periods of a whole-numbered frequency.
        constexpr int rate = 48000, settle = 4800, measured = 48000;
        module.prepareAll (rate);
        double sumLeft = 0, sumRight = 0;
        for (int i = 0; i < settle + measured; ++i)
        {
            const auto s = float (std::sin (2 * std::numbers::pi * hz * i / rate));
            source.getOutputPin (0).sample = { s, -0.5f * s };
            (mono ? circuit.monoRoutine : circuit.stereoRoutine)();
            if (i >= settle)
            {
                const auto& out = circuit.getOutputPin (0).sample;
                sumLeft += double (out.left) * out.left;
                sumRight += double (out.right) * out.right;
            }
        }
        if (!mono)
        {
            // The right side has half the amplitude and so a quarter of the power; sound leaking
            // across would shift the ratio.
            EXPECT_NEAR (sumRight / sumLeft, 0.25, 0.001) << "channels keep apart";
        }
        // A sine has a mean square of half its squared amplitude, so this is the amplitude, and
        // with an input of 1 also the gain.
        return std::sqrt (2 * sumLeft / measured);
    }

    // Declared first because the two references are initialised from it.
    TestModule module;
    Adder<float>& source;
    Adder<double>& circuit;
};
} // namespace

TEST (Resampling, OversampledCircuitsRunTwiceForEachSample)
{
    for (const bool mono : { true, false })
    {
        WrappedCircuit wrapped (true, 0);
        wrapped.module.connect (wrapped.source, "Out", wrapped.circuit, "InA");
        EXPECT_NEAR (wrapped.gainAt (1000, mono), 1, 0.02);
        // 4800 + 48000 samples, twice each. The count goes on in later runs, so it has to be
        // checked after the first.
        EXPECT_EQ (wrapped.circuit.calls, 2 * 52800);
        EXPECT_EQ (wrapped.circuit.sampleRate, 96000);
        EXPECT_NEAR (wrapped.gainAt (18000, mono), 1, 0.02);
        EXPECT_LT (wrapped.gainAt (23500, mono), 0.2) << "the cutoff is 20 kHz";
    }
}

TEST (Resampling, PostLowPassCutsTheOutput)
{
    for (const bool oversampled : { false, true })
        for (const bool mono : { true, false })
        {
            WrappedCircuit wrapped (oversampled, 8);
            wrapped.module.connect (wrapped.source, "Out", wrapped.circuit, "InA");
            EXPECT_NEAR (wrapped.gainAt (6000, mono), 1, 0.03);
            EXPECT_LT (wrapped.gainAt (12000, mono), 0.02);
        }
}

TEST (Resampling, AllWrappedInputsReadThePairConnectedLast)
{
    WrappedCircuit wrapped (false, 8);
    auto& silent = wrapped.module.add<Adder<float>>();
    wrapped.module.connect (silent, "Out", wrapped.circuit, "InB");
    // InA comes after InB, so both read the source and the sum has a gain of 2. "Side" is
    // connected later still but doesn't count; its pin points straight at the other circuit's
    // output.
    wrapped.module.connect (wrapped.source, "Out", wrapped.circuit, "InA");
    wrapped.module.connect (silent, "Out", wrapped.circuit, "Side");
    EXPECT_NEAR (wrapped.gainAt (100, true), 2, 0.02);
    EXPECT_EQ (wrapped.circuit.getInputPin (2).source, &silent.getOutputPin (0).sample) << "only In... is wrapped";
}

TEST (Resampling, WithoutACableACircuitReadsSilence)
{
    WrappedCircuit wrapped (true, 0);
    EXPECT_EQ (wrapped.gainAt (1000, true), 0);
}
