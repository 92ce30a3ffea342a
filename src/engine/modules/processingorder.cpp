/*
 * Turns a module's wiring into an order of circuits and plays blocks through it. setCircuits()
 * comes first, then fetchRoutines(), then rebuildProcessingOrder(), which copies the fetched
 * routines into a table; buildGroups() turns that round, drops idle circuits and cuts the rest
 * into groups for run(). The groups point into running, wires and the pins' blocks, so none of
 * these may move while the groups are in use. Other threads get the order from getSnapshot(),
 * guarded by a version counter instead of a lock.
 */
#include "engine/modules/processingorder.h"

#include <algorithm>
#include <thread>

void ProcessingOrder::setCircuits (const std::vector<std::unique_ptr<II_circuit>>& circuitsInOrderOfCreation)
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
    // Names must match as a whole, so the plain "moduleinput" doesn't pick up "moduleinput third".
    // The main input comes last in the table and, as that is run from the end, plays first.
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
    // Room for the whole module, but with size 0: a snapshot taken before the next rebuild is
    // empty.
    snapshot = std::make_unique<std::atomic<II_circuit*>[]> (circuits.size());
    snapshotSize = 0;

    groups.clear();
    running.clear();
    running.reserve (circuits.size());
    groups.reserve (circuits.size());
    // The groups hold spans into this vector, so it must not grow while they are built. A circuit
    // adds at most numPins wires for what it reads and numPins for what it gives.
    wires.reserve (2 * II_circuit::numPins * circuits.size());
    // Wires keep the address of a pin's block, so the blocks get their full length here. The
    // circuits must be connected by now, since pins without consumers get none.
    for (auto* circuit : circuits)
        for (int i = 0; i < II_circuit::numPins; ++i)
            if (auto& pin = circuit->getOutputPin (i); !pin.consumers.empty())
                pin.block.resize (BlockWires::longest);
}

static void fetchProcessRoutines (II_circuit& circuit)
{
    // Both routines are fetched whatever the module plays at the moment, so run() can change
    // between mono and stereo without asking again.
    const bool isWrapped = circuit.oversampled || circuit.postLowPassKHz > 0;
    circuit.monoRoutine = isWrapped ? circuit.getWrappedProcessRoutine (true) : circuit.getProcessRoutine (true);
    circuit.stereoRoutine = isWrapped ? circuit.getWrappedProcessRoutine (false) : circuit.getProcessRoutine (false);
}

void ProcessingOrder::fetchRoutines()
{
    // The results stay with the circuits; the table takes them over at the next rebuild.
    for (auto* circuit : circuits)
        fetchProcessRoutines (*circuit);
}

void ProcessingOrder::refresh (II_circuit& circuit)
{
    // The order stays, so the entry is replaced where it stands. The groups must be built anew
    // because running holds copies of the entries, and the circuit may have become idle or busy.
    fetchProcessRoutines (circuit);
    for (auto& entry : routineTable)
        if (entry.circuit == &circuit)
            entry = { circuit.monoRoutine, circuit.stereoRoutine, &circuit };
    buildGroups();
}

void ProcessingOrder::rebuildProcessingOrder()
{
    for (auto* circuit : circuits)
        circuit->orderMark = false;

    // What the walk has found is also its queue.
    walk.assign (outputs.begin(), outputs.end());
    for (auto* output : outputs)
        output->orderMark = true;
    // The walk grows inside this loop, so it is indexed and its size read anew each time.
    for (size_t i = 0; i < walk.size(); ++i)
        walk[i]->collectUpstreamCircuits (walk);
    walk.insert (walk.end(), inputs.begin(), inputs.end());

    routineTable.clear();
    for (auto* circuit : walk)
        routineTable.push_back ({ circuit->monoRoutine, circuit->stereoRoutine, circuit });
    buildGroups();

    // An odd version tells readers that the copy is under way; the second increment makes it even
    // again, and different from before.
    ++snapshotVersion;
    snapshotSize = std::min (walk.size(), circuits.size());
    std::copy_n (walk.begin(), snapshotSize.load(), snapshot.get());
    ++snapshotVersion;
}

/** Visits what the circuit really reads: of a relay, only what is behind its position. */
template <typename Visitor>
static void forEachSource (II_circuit& circuit, Visitor visit)
{
    // A negative number lets all pins count; 2 would follow pin 2 alone.
    const int only = circuit.getUpstreamInputFilter();
    for (int i = 0; i < II_circuit::numPins; ++i)
        if (const auto* source = circuit.getInputPin (i).sourcePin; source != nullptr && (only < 0 || i == only))
            visit (*source->owner);
}

static bool readsItself (II_circuit& circuit)
{
    bool result = false;
    forEachSource (circuit, [&] (const II_circuit& source) { result = result || &source == &circuit; });
    return result;
}

void ProcessingOrder::buildGroups()
{
    // Circuits that are idle or outside the order keep -1, which leaves them out of wires and
    // groups.
    for (auto* circuit : circuits)
        circuit->runPlace = -1;
    running.clear();
    // Mono and stereo share the same groups, so a circuit drops out only when it is idle in both.
    for (auto entry = routineTable.rbegin(); entry != routineTable.rend(); ++entry)
        if (!entry->mono.isIdle() || !entry->stereo.isIdle())
        {
            entry->circuit->runPlace = (int) running.size();
            running.push_back (*entry);
        }

    groups.clear();
    wires.clear();
    for (size_t first = 0, end = 0; first < running.size(); first = end)
    {
        end = findEndOfGroup (first);
        const std::span entries (running.data() + first, end - first);
        // A wire pairs a pin's single sample with its block. New wires go to the end of the shared
        // vector, and the returned span covers what this call added.
        const auto addWires = [&] (const auto& isWire, auto getPin)
        {
            const auto start = wires.size();
            for (const auto& entry : entries)
                for (int i = 0; i < II_circuit::numPins; ++i)
                    if (OutputPin* pin = getPin (*entry.circuit, i); pin != nullptr && isWire (*pin))
                        wires.push_back ({ &pin->sample, pin->block.data() });
            return std::span<const BlockWire> (wires.data() + start, wires.size() - start);
        };

        // What comes from the groups before, and what goes to those behind.
        const auto inputWires = addWires (
            [&] (const OutputPin& pin) { return pin.owner->runPlace >= 0 && pin.owner->runPlace < (int) first; },
            [] (II_circuit& circuit, int i) { return circuit.getInputPin (i).sourcePin; });
        // An output that is read only inside its group needs no wire: its readers take the single
        // sample.
        const auto outputWires = addWires (
            [&] (const OutputPin& pin)
            {
                return std::any_of (pin.consumers.begin(), pin.consumers.end(),
                                    [&] (auto* consumer) { return consumer->owner->runPlace >= (int) end; });
            },
            [] (II_circuit& circuit, int i) { return &circuit.getOutputPin (i); });
        // A lone circuit that reads itself is a loop too, as it needs its own previous sample.
        groups.push_back (
            { entries, { inputWires, outputWires }, end - first > 1 || readsItself (*entries[0].circuit) });
    }
}

/** A group ends where none of its circuits reads a later one. */
size_t ProcessingOrder::findEndOfGroup (size_t first) const
{
    // The end moves on during the scan. If the circuit at 0 reads the one at 2, and the one at 1
    // reads the one at 3, it goes from 1 to 3 and then to 4. An idle source has place -1, which
    // gives 0 and changes nothing.
    size_t end = first + 1;
    for (size_t i = first; i < end; ++i)
        forEachSource (*running[i].circuit,
                       [&] (const II_circuit& source) { end = std::max (end, (size_t) (source.runPlace + 1)); });
    return end;
}

void ProcessingOrder::run (bool mono, int sampleCount) const
{
    const auto routine = mono ? &circuitRoutineEntry::mono : &circuitRoutineEntry::stereo;
    for (int done = 0; done < sampleCount; done += BlockWires::longest)
    {
        // The pins' blocks hold no more than this, so a longer block is played in pieces. Each
        // piece passes through all groups before the next one overwrites the blocks.
        const int count = std::min (BlockWires::longest, sampleCount - done);
        for (const auto& [entries, wiresOfGroup, isLoop] : groups)
            if (!isLoop)
                (entries[0].*routine).runBlock (wiresOfGroup, count);
            else
                wiresOfGroup.forEachSample (count,
                                            [&]
                                            {
                                                for (const auto& entry : entries)
                                                    (entry.*routine)();
                                            });
    }
}

std::vector<II_circuit*> ProcessingOrder::getSnapshot() const
{
    // The stored size is capped to this length, so even a copy caught halfway fits.
    std::vector<II_circuit*> copy (circuits.size());
    for (;; std::this_thread::yield())
    {
        const auto version = snapshotVersion.load();
        const auto size = snapshotSize.load();
        std::copy_n (snapshot.get(), size, copy.begin());
        // If the version was 4 and is 6 now, a rebuild came in between and the copy may mix two
        // orders, so it is made again.
        if (version % 2 == 0 && version == snapshotVersion)
        {
            copy.resize (size);
            return copy;
        }
    }
}
