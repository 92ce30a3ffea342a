#include "circuit/circuitregistry.h"
#include "engine/core/registration.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <ctime>

// What each digital pedal, effect and amplifier costs at 48 kHz, in percent of one core: a plucked note, mono, and what
// is delivered at 0 turned up.   corvane_bench --benchmark_filter=fx/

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
    samplePair input;
    circuit->getInputPin (0).source = &input;

    std::vector<float> note (rate);
    for (size_t i = 0; i < note.size(); ++i)
        for (int k = 1; k < 8; ++k)
            note[i] += (float) (0.3 / k * std::exp (-3.0 * (double) i / rate) * std::sin (0.0144 * k * (double) i));

    const auto routine = circuit->getProcessRoutine (true);
    const auto start = std::clock();
    for (auto _ : state)
        for (const float sample : note)
        {
            input.set (sample);
            routine();
        }
    state.counters["percent"] = 100.0 * (double) (std::clock() - start) / CLOCKS_PER_SEC / (double) state.iterations();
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
