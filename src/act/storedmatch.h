#pragma once

#include "engine/matching/frequencymatcher.h"

class II_circuit;

/** The correction that a preset keeps for a circuit: its impulse as the circuit's state, and how to play it among the
    parameters. */
class StoredMatch
{
public:
    explicit StoredMatch (II_circuit& owner) : circuit (owner) {}

    /** A preset reads the parameters first, and the impulse after them: call it for each new correction. */
    void declareParameters (const matchingfilter& filter);
    void write (const matchingfilter& filter, juce::MemoryBlock& destination);

    /** Damaged ones are left out. */
    void read (const juce::MemoryBlock& source);
    /** What was read plays from now on; what played already goes on, at the circuit's present sample rate. */
    void handOver (frequencymatcher& matcher);

private:
    II_circuit& circuit;
    juce::MemoryBlock impulse; ///< until the sample rate is known
    double sampleRate = 0.0, amount = 1.0;
    bool isFullLevel = false;
};
