/*
 * Times twenty gains chained through pins and called routine by routine for every sample, then the
 * same multiplications in one plain loop, and last a spectral denoiser on its own. Both gain
 * benchmarks count samples times gains as items, so their rates can be compared directly.
 */
#include "circuit/basic/gains.h"
#include "circuit/basic/irdenoiser.h"
#include "circuit/circuitregistry.h"

#include <array>
#include <benchmark/benchmark.h>

// A module runs its circuits sample by sample through a table of routines. How much does that cost, against the same
// work in one loop?

static constexpr int networkSize = 20, blockSize = 512;

static void gainsInANetwork (benchmark::State& state)
{
    std::vector<std::unique_ptr<II_circuit>> circuits;
    std::vector<processRoutine> routines;
    for (int i = 0; i < networkSize; ++i)
    {
        auto circuit = createCircuitOf<simplegain<float>> ({ .instanceIndex = i });
        circuit->declareParameters();
        circuit->initFromParameters();
        // Each later circuit reads the output pin of the one before it, so the routines must be
        // called in the order of the vector.
        if (i > 0)
        {
            circuit->setPinNetName ("In", "net");
            circuit->connectInput (circuits.back()->getOutputPin (0), "net");
        }
        // True asks for the mono routine, so the argument 1 is mono and 2 is stereo.
        routines.push_back (circuit->getProcessRoutine (state.range (0) == 1));
        circuits.push_back (std::move (circuit));
    }

    for (auto _ : state)
        for (int i = 0; i < blockSize; ++i)
            for (const auto& routine : routines)
                routine();
    state.SetItemsProcessed (state.iterations() * blockSize * networkSize);
}
BENCHMARK (gainsInANetwork)->ArgName ("channels")->Arg (1)->Arg (2);

static void gainsInALoop (benchmark::State& state)
{
    std::array<glide<float>, networkSize> gains;
    std::array<SamplePair, networkSize + 1> samples;
    for (auto& gain : gains)
        gain.jumpTo (1);

    for (auto _ : state)
        for (int i = 0; i < blockSize; ++i)
        {
            for (size_t g = 0; g < networkSize; ++g)
                samples[g + 1].set (samples[g].left * gains[g].next());
            benchmark::DoNotOptimize (samples);
        }
    state.SetItemsProcessed (state.iterations() * blockSize * networkSize);
}
BENCHMARK (gainsInALoop);

static void irDenoiser (benchmark::State& state)
{
    SpectralDenoiser<float> denoiser ({ .frameLength = static_cast<int> (state.range (0)) });
    float x = 0;
    // Each output makes the next input, so no call can start before the last has its result.
    for (auto _ : state)
        benchmark::DoNotOptimize (x = 0.5f - denoiser.process (x));
    state.SetItemsProcessed (state.iterations());
}
BENCHMARK (irDenoiser)->ArgName ("frame")->Arg (1024);
