/*
 * Times two convolution engines with the same length of noise as impulse, one block per iteration.
 * The first also records the time of each block to show how evenly the work is spread, while the
 * second serves as the reference. Their input comes from the noise itself, which holds 8192 / 64 =
 * 128 blocks and then repeats.
 */
#include "audio/irconvolutionengine.h"
#include "blocktimes.h"
#include "common/smallrandom.h"

#include <benchmark/benchmark.h>
#include <zita-convolver.h>

#include <thread>

// One channel through a mono impulse of 8192 samples, in blocks of 64. "slowest / mean" says how evenly the work is
// spread over the blocks.

namespace
{

constexpr int blockSize = 64;
constexpr int impulseLength = 8192;

std::vector<float> makeNoise (int length)
{
    std::vector<float> noise (static_cast<std::size_t> (length));
    SmallRandom random;

    for (auto& value : noise)
        value = static_cast<float> (random.next()) / SmallRandom::largest - 0.5f;

    return noise;
}

void convolutionWithoutDelay (benchmark::State& state)
{
    const auto noise = makeNoise (impulseLength);
    alignedbuffer<float> impulse;
    impulse.copyFrom (noise.data(), impulseLength);
    irConvolutionEngine engine;
    engine.setImpulse (&impulse, nullptr, 48000, true, 1024, false, true);

    BlockTimes times;
    std::size_t block = 0;
    auto samples = makeNoise (blockSize);

    for (auto _ : state)
    {
        // BlockTimes has 128 slots and the input repeats after 128 blocks, so a slot meets the
        // same piece of noise in every round. If the two lengths differed, a slot's minimum would
        // mix different blocks.
        times.measure ([&] { engine.processBlock (samples.data(), blockSize, 0); });
        std::copy_n (noise.begin() + static_cast<int> (++block % 128) * blockSize, blockSize, samples.begin());
    }

    // 1 would be perfectly even; a slowest block of 30 µs against a mean of 20 µs gives 1.5.
    state.counters["slowest / mean"] = times.getSlowest() / times.getMean();
    state.SetItemsProcessed (state.iterations() * blockSize);
}
BENCHMARK (convolutionWithoutDelay);

/** In its fastest setting for this impulse: equal partitions, vector code and measured transforms. */
void zitaConvolver (benchmark::State& state)
{
    auto noise = makeNoise (impulseLength);
    Convproc convolver;
    // The options must come before configure(), which already plans the transforms.
    convolver.set_options (Convproc::OPT_FFTW_MEASURE | Convproc::OPT_VECTOR_MODE);
    convolver.configure (1, 1, impulseLength, blockSize, blockSize, blockSize, 0);
    convolver.impdata_create (0, 0, 1, noise.data(), 0, impulseLength);
    convolver.start_process (0, 0);
    std::size_t block = 0;

    for (auto _ : state)
    {
        std::copy_n (noise.begin() + static_cast<int> (block++ % 128) * blockSize, blockSize, convolver.inpdata (0));
        convolver.process (true);
        benchmark::DoNotOptimize (convolver.outdata (0));
    }

    convolver.stop_process();

    // stop_process() only asks for the end, so this waits until the convolver has stopped before
    // its memory is released.
    while (!convolver.check_stop())
        std::this_thread::sleep_for (std::chrono::milliseconds (1));

    convolver.cleanup();
    state.SetItemsProcessed (state.iterations() * blockSize);
}
BENCHMARK (zitaConvolver);

} // namespace
