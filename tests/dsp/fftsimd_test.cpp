/*
 * Checks an FFT that leaves its spectrum in an order of its own. A setup is made for a size and a
 * kind, real or complex, and then serves fftTransform in both directions and the multiplication of
 * spectra. Neither direction scales, so a round trip multiplies by the size. The tests with a
 * parameter run once for each set of steps the processor supports, and compare with plain sums,
 * since the order of the bins is not to be relied on.
 */
#include "dsp/fftsimd.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdint>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>
#include <juce_core/juce_core.h>

#include "dsp/fftbuffer.h"
#include "dsp/fftsteps.h"

namespace
{
// Different seeds give different signals, which the convolution needs for its two inputs; the same
// seed always repeats its signal.
FftBuffer makeNoise (int length, unsigned seed)
{
    FftBuffer noise (static_cast<std::size_t> (length));

    for (auto& value : noise)
    {
        seed = seed * 1664525u + 1013904223u;
        value = static_cast<float> (static_cast<double> (seed) / 2147483648.0 - 1.0);
    }

    return noise;
}

// Transforms from one buffer to another without a work buffer. The length comes from the setup, so
// the input must hold size floats for a real setup and twice as many for a complex one.
FftBuffer transform (const fftSetup* setup, const FftBuffer& input, int direction)
{
    FftBuffer output (input.size());
    fftTransform (setup, input.data(), output.data(), nullptr, direction);
    return output;
}

/** Every set of steps that this machine can run. */
class SimdFftSteps : public testing::TestWithParam<const FftSteps*>
{
protected:
    // Goes past the choice of steps in fftNewSetup and uses those of the test's parameter.
    FftSetupPointer makeSetup (int size, int kind)
    {
        return FftSetupPointer (fftNewSetupWith (*GetParam(), size, kind));
    }
};

std::vector<const FftSteps*> findSteps()
{
    // Both features are asked for before the AVX2 steps are listed, as running instructions that
    // the processor lacks would end the whole test program.
    if (juce::SystemStats::hasAVX2() && juce::SystemStats::hasFMA3())
        return { &fftStepsForAll, &fftStepsForAvx2 };

    return { &fftStepsForAll };
}

INSTANTIATE_TEST_SUITE_P (Processors, SimdFftSteps, testing::ValuesIn (findSteps()));
} // namespace

TEST (SimdFft, AcceptsOnlySizesOfItsPrimes)
{
    for (int size : { 32, 64, 96, 160, 480, 4096 })
        EXPECT_TRUE (FftSetupPointer (fftNewSetup (size, fftReal))) << size;

    // For real input, 16 is too small, 48 is no multiple of 32, and 224 = 32 * 7 contains a prime
    // other than 2, 3 and 5. Complex input, below, gets by with multiples of 16.
    for (int size : { 0, -32, 16, 48, 224 })
        EXPECT_FALSE (FftSetupPointer (fftNewSetup (size, fftReal))) << size;

    EXPECT_TRUE (FftSetupPointer (fftNewSetup (16, fftComplex)));
    EXPECT_TRUE (FftSetupPointer (fftNewSetup (48, fftComplex)));
    EXPECT_FALSE (FftSetupPointer (fftNewSetup (8, fftComplex)));
    EXPECT_FALSE (FftSetupPointer (fftNewSetup (40, fftComplex)));
    EXPECT_FALSE (FftSetupPointer (fftNewSetup (64, 7)));
    EXPECT_EQ (fftMinimumSize (fftReal), 32);
    EXPECT_EQ (fftMinimumSize (fftComplex), 16);
}

TEST_P (SimdFftSteps, HoldsEveryBinOnceWithDcAndNyquistInTheirPlaces)
{
    for (int size : { 32, 64, 96, 160, 256, 288, 480 })
    {
        const auto setup = makeSetup (size, fftReal);
        const auto signal = makeNoise (size, 7);
        const auto spectrum = transform (setup.get(), signal, fftForward);
        std::vector<std::complex<double>> expected;

        for (int bin = 0; bin <= size / 2; ++bin)
        {
            std::complex<double> sum;

            for (int n = 0; n < size; ++n)
                sum += static_cast<double> (signal[n]) * std::polar (1.0, -2 * std::numbers::pi * bin * n / size);

            expected.push_back (sum);
        }

        // Bins 0 and size / 2 are purely real, so they share slot 0: one in its real place, the
        // other in its imaginary place. Both are taken off the list before the search.
        EXPECT_NEAR (spectrum[0], expected.front().real(), 2e-5);
        EXPECT_NEAR (spectrum[4], expected.back().real(), 2e-5);
        expected.pop_back();
        expected.erase (expected.begin());

        for (int slot = 1; slot < size / 2; ++slot)
        {
            // Four real parts are followed by their four imaginary parts. Slot 5, for example, has
            // its real part at 1 * 8 + 1 = 9 and its imaginary part at 13.
            const int i = slot / 4 * 8 + slot % 4;
            const std::complex<double> value (spectrum[i], spectrum[i + 4]);
            // A bin may stand in any slot and may be conjugated, so both forms are accepted.
            const auto found = std::find_if (
                expected.begin(), expected.end(),
                [&] (auto bin) { return std::abs (bin - value) < 5e-5 || std::abs (std::conj (bin) - value) < 5e-5; });
            ASSERT_NE (found, expected.end()) << size << " slot " << slot;
            // Removing the match keeps a bin from counting twice; with the list empty at the end,
            // each was there once.
            expected.erase (found);
        }

        EXPECT_TRUE (expected.empty());
    }
}

TEST_P (SimdFftSteps, BackwardUndoesForwardInPlaceAndWithAWorkBuffer)
{
    for (int kind : { fftReal, fftComplex })
    {
        for (int size : { 32, 64, 96, 128, 160, 480, 512, 2048, 4096, 7680 })
        {
            const auto setup = makeSetup (size, kind);
            ASSERT_TRUE (setup) << size;
            // Complex values take two floats each.
            const auto signal = makeNoise (kind == fftReal ? size : 2 * size, 3);
            const auto apart = transform (setup.get(), transform (setup.get(), signal, fftForward), fftBackward);

            auto inPlace = signal;
            FftBuffer work (signal.size());
            fftTransform (setup.get(), inPlace.data(), inPlace.data(), work.data(), fftForward);
            // Compared exactly: neither working in place nor the work buffer may change a single
            // bit.
            EXPECT_EQ (inPlace, transform (setup.get(), signal, fftForward));
            fftTransform (setup.get(), inPlace.data(), inPlace.data(), work.data(), fftBackward);
            EXPECT_EQ (inPlace, apart);

            // The factor is the number of values, not of floats, so it is size for both kinds.
            for (std::size_t i = 0; i < signal.size(); ++i)
                ASSERT_NEAR (apart[i] / static_cast<float> (size), signal[i], 2e-6f) << kind << " " << size;
        }
    }
}

TEST_P (SimdFftSteps, ProductOfSpectraIsCircularConvolution)
{
    for (int kind : { fftReal, fftComplex })
    {
        for (int size : { 32, 96, 160, 4096 })
        {
            const auto setup = makeSetup (size, kind);
            const int step = kind == fftReal ? 1 : 2;
            const auto a = makeNoise (size * step, 1), b = makeNoise (size * step, 2);
            FftBuffer sum (a.size());
            const auto spectrumA = transform (setup.get(), a, fftForward);
            const auto spectrumB = transform (setup.get(), b, fftForward);
            // Two calls with 0.75 and 0.25 show that the products are added to what is there.
            // Together they make 1 / size, which cancels the factor of the round trip.
            fftZconvolveAccumulate (setup.get(), spectrumA.data(), spectrumB.data(), sum.data(), 0.75f / size);
            fftZconvolveAccumulate (setup.get(), spectrumA.data(), spectrumB.data(), sum.data(), 0.25f / size);
            const auto result = transform (setup.get(), sum, fftBackward);

            const auto at = [&] (const FftBuffer& x, int n)
            { return std::complex<double> (x[n * step], kind == fftReal ? 0 : x[n * step + 1]); };

            // Each expected value takes size products, so only about fifty places are checked: for
            // 4096 the step is 1 + 81 = 82.
            for (int n = 0; n < size; n += 1 + size / 50)
            {
                std::complex<double> expected;

                // The index wraps round, as the convolution is circular; adding size keeps the
                // remainder from being negative.
                for (int m = 0; m < size; ++m)
                    expected += at (a, m) * at (b, (n - m + size) % size);

                EXPECT_NEAR (result[n * step], expected.real(), 2e-4) << kind << " " << size << " at " << n;

                if (kind == fftComplex)
                {
                    EXPECT_NEAR (result[n * step + 1], expected.imag(), 2e-4) << size << " at " << n;
                }
            }
        }
    }
}

TEST (SimdFft, MemoryStartsOnACacheLine)
{
    for (std::size_t bytes : { 1, 100, 4096 })
    {
        void* const block = fftAlignedMalloc (bytes);
        EXPECT_EQ (reinterpret_cast<std::uintptr_t> (block) % 64, 0u);
        fftAlignedFree (block);
    }

    // Freeing a null pointer has to be allowed.
    fftAlignedFree (nullptr);
}
