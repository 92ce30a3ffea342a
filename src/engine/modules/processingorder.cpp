#include "engine/modules/processingorder.h"

#include <thread>

void processingorder::setCircuits (const std::vector<std::unique_ptr<II_circuit>>& circuitsInOrderOfCreation)
{
    circuits.clear();
    outputs.clear();
    inputs.clear();
    for (auto& circuit : circuitsInOrderOfCreation)
        circuits.push_back (circuit.get());

    for (auto* circuit : circuits)
        if (circuit->getTypeName().contains ("moduleoutput") && !circuit->getTypeName().contains ("secondary"))
            outputs.push_back (circuit);

    // The last circuit of a role plays it.
    static const juce::StringArray roles[] = { { "moduleinput fifth" },
                                               { "moduleinput fourth" },
                                               { "moduleinput third" },
                                               { "moduleinput secondary", "moduleinput chaininput" },
                                               { "moduleinput" } };
    for (auto& typeNames : roles)
    {
        const auto last =
            std::find_if (circuits.rbegin(), circuits.rend(),
                          [&] (II_circuit* circuit) { return typeNames.contains (circuit->getTypeName(), true); });
        if (last != circuits.rend())
            inputs.push_back (*last);
    }

    routineTable.clear();
    routineTable.reserve (circuits.size());
    walk.clear();
    walk.reserve (circuits.size());
    snapshot = std::make_unique<std::atomic<II_circuit*>[]> (circuits.size());
    snapshotSize = 0;
}

static void fetchProcessRoutines (II_circuit& circuit)
{
    const bool isWrapped = circuit.oversampled || circuit.postLowPassKHz > 0;
    circuit.monoRoutine = isWrapped ? circuit.getWrappedProcessRoutine (true) : circuit.getProcessRoutine (true);
    circuit.stereoRoutine = isWrapped ? circuit.getWrappedProcessRoutine (false) : circuit.getProcessRoutine (false);
}

void processingorder::fetchRoutines()
{
    for (auto* circuit : circuits)
        fetchProcessRoutines (*circuit);
}

void processingorder::refresh (II_circuit& circuit)
{
    fetchProcessRoutines (circuit);
    for (auto& entry : routineTable)
        if (entry.circuit == &circuit)
            entry = { circuit.monoRoutine, circuit.stereoRoutine, &circuit };
}

void processingorder::rebuild()
{
    for (auto* circuit : circuits)
        circuit->orderMark = false;

    // What the walk has found is also its queue.
    walk.assign (outputs.begin(), outputs.end());
    for (auto* output : outputs)
        output->orderMark = true;
    for (size_t i = 0; i < walk.size(); ++i)
        walk[i]->collectUpstreamCircuits (walk);
    walk.insert (walk.end(), inputs.begin(), inputs.end());

    routineTable.clear();
    for (auto* circuit : walk)
        routineTable.push_back ({ circuit->monoRoutine, circuit->stereoRoutine, circuit });

    ++snapshotVersion;
    snapshotSize = std::min (walk.size(), circuits.size());
    std::copy_n (walk.begin(), snapshotSize.load(), snapshot.get());
    ++snapshotVersion;
}

std::vector<II_circuit*> processingorder::getSnapshot() const
{
    std::vector<II_circuit*> copy (circuits.size());
    for (;; std::this_thread::yield())
    {
        const auto version = snapshotVersion.load();
        const auto size = snapshotSize.load();
        std::copy_n (snapshot.get(), size, copy.begin());
        if (version % 2 == 0 && version == snapshotVersion)
        {
            copy.resize (size);
            return copy;
        }
    }
}
