/*
 * Compares a real FFT with sums of cosines and sines written out in full, for float and double.
 * The forward transform is tested first for the place and sign of each bin, then the inverse for
 * giving the input back, multiplied by the length. Both read repeatable noise, so a failure comes
 * back on the next run.
 */
#include "dsp/fftreal.h"

#include <cmath>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

namespace
{
template <typename T>
std::vector<T> makeNoise (int length)
{
    std::vector<T> noise (static_cast<std::size_t> (length));
    unsigned state = 1;

    for (auto& value : noise)
    {
        // The unsigned state wraps at 2^32, which is intended; divided by 2^31 and less 1, it
        // covers -1 to 1.
        state = state * 1664525u + 1013904223u;
        value = static_cast<T> (static_cast<double> (state) / 2147483648.0 - 1.0);
    }

    return noise;
}

template <typename T>
class RealFft : public testing::Test
{
};

using SampleTypes = testing::Types<float, double>;
TYPED_TEST_SUITE (RealFft, SampleTypes);
} // namespace

TYPED_TEST (RealFft, GivesTheBinsInTheirOrderWithPositiveSines)
{
    for (int length : { 1, 2, 4, 8, 16, 64, 256 })
    {
        const auto signal = makeNoise<TypeParam> (length);
        std::vector<TypeParam> spectrum (signal.size());
        ffft::FFTReal<TypeParam> (length).doFft (spectrum.data(), signal.data());

        for (int bin = 0; bin <= length / 2; ++bin)
        {
            double re = 0, im = 0;

            for (int n = 0; n < length; ++n)
            {
                re += signal[n] * std::cos (2 * std::numbers::pi * bin * n / length);
                // The sine is added, so this part has the opposite sign to the usual transform
                // with exp (-i...).
                im += signal[n] * std::sin (2 * std::numbers::pi * bin * n / length);
            }

            EXPECT_NEAR (spectrum[bin], re, 2e-5) << length << " bin " << bin;

            // The first and the last bin have no sine part. For a length of 8, places 0 to 4 hold
            // the cosines and 5 to 7 the sines of bins 1 to 3.
            if (bin > 0 && bin < length / 2)
            {
                EXPECT_NEAR (spectrum[length / 2 + bin], im, 2e-5) << length << " bin " << bin;
            }
        }
    }
}

TYPED_TEST (RealFft, InverseGivesTheSignalTimesItsLengthAndKeepsTheSpectrum)
{
    for (int length : { 1, 2, 4, 8, 16, 4096, 32768 })
    {
        const auto signal = makeNoise<TypeParam> (length);
        std::vector<TypeParam> spectrum (signal.size()), result (signal.size());
        ffft::FFTReal<TypeParam> fft (length);
        fft.doFft (spectrum.data(), signal.data());
        // Shows that the inverse does not use the spectrum as its workspace.
        const auto before = spectrum;
        fft.doIfft (spectrum.data(), result.data());

        EXPECT_EQ (spectrum, before);

        for (int n = 0; n < length; ++n)
            ASSERT_NEAR (result[n] / static_cast<TypeParam> (length), signal[n], 2e-6) << length << " sample " << n;
    }
}

TEST (RealFftLength, NeverWritesMoreValuesThanAskedFor)
{
    // Other lengths are rounded down to a power of two, and 0 becomes 1, so buffers of the
    // requested length are not overrun.
    EXPECT_EQ (ffft::FFTReal<float> (1000).getLength(), 512);
    EXPECT_EQ (ffft::FFTReal<float> (1024).getLength(), 1024);
    EXPECT_EQ (ffft::FFTReal<float> (0).getLength(), 1);
}
