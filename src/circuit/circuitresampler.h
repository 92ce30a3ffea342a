#pragma once

#include "circuit/pins.h"
#include "circuit/processroutine.h"
#include "dsp/filterdesign.h"

/** Runs a circuit at twice its module's rate, or low-passes its output, or both. It stands between the module and the
    circuit's own routine, and feeds all of the circuit's "In..." pins with one and the same pair. */
class CircuitResampler
{
public:
    explicit CircuitResampler (SamplePair& circuitOutput) : output (circuitOutput) {}
    CircuitResampler (const CircuitResampler&) = delete;
    CircuitResampler& operator= (const CircuitResampler&) = delete;

    /** Takes over the pair that feeds an input, and returns the one that the input is to read instead. The pair
        connected last feeds them all. */
    const SamplePair* connect (const SamplePair& upstream)
    {
        source = &upstream;
        return &input;
    }

    bool isConnected() const { return source != &silence; }
    void design (double sampleRate, double cutoffHz);

    /** The routine that runs the given one with the resampling around it. */
    processRoutine wrap (processRoutine ownRoutine, bool mono, bool oversampled);

private:
    template <int factor, size_t channels>
    processRoutine routineFor();

    template <int factor, size_t channels>
    void run (const BlockWires& wires, int count);

    SamplePair silence;
    SamplePair input;
    const SamplePair* source = &silence;
    SamplePair& output;
    processRoutine innerMono, innerStereo;

    ellipticLowPassFilter inputLowPass, outputLowPass;
};
