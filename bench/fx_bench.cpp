#include "circuit/circuitregistry.h"
#include "engine/core/registration.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cmath>
#include <numeric>

// What each digital pedal, effect and amplifier costs at 48 kHz, in percent of one core, and its slowest block of 64
// samples against the mean one: a plucked note, mono, and what is delivered at 0 turned up.
//
//     corvane_bench --benchmark_filter=fx/

static void playNote (benchmark::State& state, const circuitTypeEntry& type)
{
    constexpr int rate = 48000;
    const auto circuit = type.createFloat ({ .typeName = type.typeName });
    circuit->initModel();
    circuit->declareParameters();
    const auto knobs = circuit->getParameterTree().createCopy();
    for (int i = 0; i < knobs.getNumProperties(); ++i)
        if (const auto knob = knobs.getPropertyName (i); !knobs[knob].isString() && (double) knobs[knob] == 0)
            circuit->declareParameter (knob.toString(), knob.toString().startsWithChar ('i') ? 1 : 1.0 / (i + 1), true);
    circuit->sampleRate = rate;
    circuit->applyParameters();
    circuit->initFromParameters();
    circuit->reapplyStoredParameters();
    SamplePair input;
    circuit->getInputPin (0).source = &input;

    std::vector<float> note (rate);
    for (size_t i = 0; i < note.size(); ++i)
        for (int k = 1; k < 8; ++k)
            note[i] += (float) (0.3 / k * std::exp (-3.0 * (double) i / rate) * std::sin (0.0144 * k * (double) i));

    // Every round plays the same, so each block is taken at its fastest and what else the machine does stays out.
    constexpr size_t blockSize = 64;
    std::vector<double> fastest (note.size() / blockSize, 1.0);
    const auto routine = circuit->getProcessRoutine (true);
    for (auto _ : state)
    {
        circuit->reset();
        for (size_t block = 0; block < fastest.size(); ++block)
        {
            const auto start = std::chrono::steady_clock::now();
            for (size_t i = 0; i < blockSize; ++i)
            {
                input.set (note[block * blockSize + i]);
                routine();
            }
            const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
            fastest[block] = std::min (fastest[block], time.count());
        }
    }
    const double total = std::accumulate (fastest.begin(), fastest.end(), 0.0);
    state.counters["percent"] = 100 * total;
    state.counters["slowest/mean"] =
        *std::max_element (fastest.begin(), fastest.end()) / total * (double) fastest.size();
}

static const bool registered = []
{
    static circuitTypeRegistry registry;
    registerCircuitFamilies (registry);
    for (const auto& type : registry.getEntries())
        if (type.createFloat ({ .typeName = type.typeName })->isDigital())
            benchmark::RegisterBenchmark (("fx/" + type.typeName).toRawUTF8(),
                                          [&type] (benchmark::State& state) { playNote (state, type); });
    return true;
}();
