#include "engine/jcengine/jcengine.h"

#include <benchmark/benchmark.h>

/** An engine without modules, in blocks of 64 samples: what every rig pays before it plays anything. */
static void emptyEngine (benchmark::State& state)
{
    jcEngine engine (nullptr);
    engine.setSampleRate (48000.0f);
    engine.prepare();
    engine.setTunerActive (state.range (0) == 1);

    std::vector<float> left (64, 0.1f), right (64, -0.1f);
    float* const channels[] = { left.data(), right.data() };
    for (auto _ : state)
        engine.processBlock (channels, channels, 64);
    state.counters["times real time"] =
        benchmark::Counter ((double) state.iterations() * 64.0 / 48000.0, benchmark::Counter::kIsRate);
}
BENCHMARK (emptyEngine)->ArgName ("tuner")->Arg (0)->Arg (1);
