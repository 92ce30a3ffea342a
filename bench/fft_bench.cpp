/*
 * Times a forward and a backward transform of real samples in each iteration, for three
 * implementations. Setups, plans and buffers are made before the loop, so only the transforms
 * count. All three start from the same makeSignal() values, which stay unchanged because the
 * results go to a buffer of their own.
 */
#include "dsp/fftbuffer.h"
#include "dsp/fftreal.h"

#include <benchmark/benchmark.h>
#include <fftw3.h>

// A transform there and back. Compare "fourLaneTransform" with "fftwTransform" of the same size.

namespace
{

// A ramp from -3 to 3 that repeats every 7 samples. As 7 doesn't divide a power of two, the signal
// never fits the transform a whole number of times and its energy spreads over many bins.
FftBuffer makeSignal (int size)
{
    FftBuffer signal (static_cast<std::size_t> (size));

    for (std::size_t i = 0; i < signal.size(); ++i)
        signal[i] = static_cast<float> (i % 7) - 3.0f;

    return signal;
}

void fourLaneTransform (benchmark::State& state)
{
    const auto size = static_cast<int> (state.range (0));
    const FftSetupPointer setup (fftNewSetup (size, fftReal));
    const auto signal = makeSignal (size);
    FftBuffer spectrum (signal.size()), result (signal.size()), work (signal.size());

    for (auto _ : state)
    {
        fftTransform (setup.get(), signal.data(), spectrum.data(), work.data(), fftForward);
        fftTransform (setup.get(), spectrum.data(), result.data(), work.data(), fftBackward);
        benchmark::DoNotOptimize (result.data());
    }
}
// The sizes are 512, 1024, 2048, 4096 and 8192. main.cpp looks these names up together with
// "fftwTransform" of the same size, so a renamed or dropped one loses its ratio there.
BENCHMARK (fourLaneTransform)->RangeMultiplier (2)->Range (512, 8192);

void fftwTransform (benchmark::State& state)
{
    const auto size = static_cast<int> (state.range (0));
    auto* const signal = fftwf_alloc_real (static_cast<std::size_t> (size));
    auto* result = fftwf_alloc_real (static_cast<std::size_t> (size));
    // Real input needs only half the spectrum and one bin more: 257 for 512 samples.
    auto* const spectrum = fftwf_alloc_complex (static_cast<std::size_t> (size / 2 + 1));
    const auto forward = fftwf_plan_dft_r2c_1d (size, signal, spectrum, FFTW_MEASURE);
    const auto backward = fftwf_plan_dft_c2r_1d (size, spectrum, result, FFTW_MEASURE);
    const auto values = makeSignal (size);
    // Planning with FFTW_MEASURE overwrites the arrays, so the signal may only be filled in after
    // it.
    std::copy (values.begin(), values.end(), signal);

    for (auto _ : state)
    {
        fftwf_execute (forward);
        // This destroys the spectrum, which does no harm because the forward transform writes it
        // anew in each round.
        fftwf_execute (backward);
        benchmark::DoNotOptimize (result);
    }

    fftwf_destroy_plan (forward);
    fftwf_destroy_plan (backward);
    fftwf_free (signal);
    fftwf_free (result);
    fftwf_free (spectrum);
}
BENCHMARK (fftwTransform)->RangeMultiplier (2)->Range (512, 8192);

void analysisTransform (benchmark::State& state)
{
    const auto size = static_cast<int> (state.range (0));
    ffft::FFTReal<float> fft (size);
    const auto signal = makeSignal (size);
    FftBuffer spectrum (signal.size()), result (signal.size());

    for (auto _ : state)
    {
        fft.doFft (spectrum.data(), signal.data());
        fft.doIfft (spectrum.data(), result.data());
        benchmark::DoNotOptimize (result.data());
    }
}
BENCHMARK (analysisTransform)->RangeMultiplier (4)->Range (512, 8192);

} // namespace
