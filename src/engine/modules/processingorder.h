#pragma once

#include "circuit/circuitinterface.h"
#include <atomic>
#include <memory>

/** What a module runs for one circuit, once a sample. */
struct circuitRoutineEntry
{
    processRoutine mono, stereo;
    II_circuit* circuit = nullptr;
};

/** The order in which a module runs its circuits: found backwards from its outputs, breadth first, and run from the
   end.

    This is no topological sort, and must not become one. Where branches of different length meet, and where a loop
    closes, a circuit reads what another one gave it on the previous sample, and that delay belongs to the sound.

    A circuit that reads only what ran before it works through a block on its own. From one that reads a later circuit
    up to that circuit, all run together, sample by sample. */
class ProcessingOrder
{
public:
    /** Finds the module's inputs and outputs and makes room for everything, so that a rebuild needs no memory. */
    void setCircuits (const std::vector<std::unique_ptr<II_circuit>>& circuitsInOrderOfCreation);

    /** Asks all circuits for their routines, also those that a switch leaves out at the moment. Some allocate. */
    void fetchRoutines();

    /** Asks one circuit again. */
    void refresh (II_circuit& circuit);

    /** Walks the wiring anew. The audio thread's job: it only follows pointers. */
    void rebuildProcessingOrder();

    /** Plays a block, whose buffers the inputs and outputs know. */
    void run (bool mono, int sampleCount) const;

    /** False when the order doesn't lead from an output to an input; such a module can't play. */
    bool isComplete() const { return !outputs.empty() && !inputs.empty(); }

    /** Outputs first, inputs last: fifth, fourth, third, second, main. To be run from the end. */
    const std::vector<circuitRoutineEntry>& getRoutines() const { return routineTable; }

    const std::vector<II_circuit*>& getInputs() const { return inputs; }
    const std::vector<II_circuit*>& getOutputs() const { return outputs; }

    /** The circuits in order, for any thread. */
    std::vector<II_circuit*> getSnapshot() const;

private:
    /** Circuits that run together: one with a block to itself, or a feedback loop sample by sample. */
    struct Group
    {
        std::span<const circuitRoutineEntry> entries;
        BlockWires wires;
        bool isLoop = false;
    };

    void buildGroups();
    size_t findEndOfGroup (size_t first) const;

    std::vector<II_circuit*> circuits, inputs, outputs;
    std::vector<circuitRoutineEntry> routineTable;

    std::vector<circuitRoutineEntry> running; ///< those that have something to do, the first one first
    std::vector<Group> groups;
    std::vector<BlockWire> wires;

    std::vector<II_circuit*> walk;

    /** The walk for other threads. Who reads it while it is written reads it again: the audio thread never waits. */
    std::unique_ptr<std::atomic<II_circuit*>[]> snapshot;
    std::atomic<size_t> snapshotSize{ 0 };
    std::atomic<juce::uint32> snapshotVersion{ 0 }; ///< odd while it is written
};
