#include "circuit/basic/spectraldenoiser.h"

#include "common/numbers.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

/** The samples weighted with two rows at once. */
template <typename T>
static std::pair<T, T> sumOfProducts (const T* row1, const T* row2, const T* samples, int length)
{
    using Lanes [[gnu::vector_size (16)]] = T;
    constexpr int width = sizeof (Lanes) / sizeof (T), step = 2 * width;
    const auto load = [] (const T* from)
    {
        Lanes lanes;
        std::memcpy (&lanes, from, sizeof (lanes));
        return lanes;
    };

    // Two sums for each row: an addition needn't wait for the one before.
    Lanes sum1a{}, sum1b{}, sum2a{}, sum2b{};
    for (int i = 0; i < length; i += step)
    {
        const Lanes a = load (samples + i), b = load (samples + i + width);
        sum1a += load (row1 + i) * a;
        sum1b += load (row1 + i + width) * b;
        sum2a += load (row2 + i) * a;
        sum2b += load (row2 + i + width) * b;
    }

    const Lanes sum1 = sum1a + sum1b, sum2 = sum2a + sum2b;
    std::pair<T, T> result{ 0, 0 };
    for (int lane = 0; lane < width; ++lane)
    {
        result.first += sum1[lane];
        result.second += sum2[lane];
    }
    return result;
}

template <typename T>
SpectralDenoiser<T>::SpectralDenoiser (const DenoiserSettings& settings)
    : length (nextPowerOfTwo (std::clamp (settings.frameLength, 8, 65536))),
      noiseFloor (static_cast<T> (settings.noiseFloor)),
      // A gain of 0 has no logarithm; -120 dB is as silent.
      smallestGain (std::max (static_cast<T> (settings.smallestGain), T (1e-6))),
      recoverSpectrum (settings.recoverSpectrum), realTime (settings.realTime),
      fft (std::make_unique<ffft::FFTReal<T>> (length)), window (length), frame (length), scratch (length),
      spectrum (length), gains (length / 2), newFilter (length), filterChange (length), history (2 * length)
{
    for (int i = 0; i < length; ++i)
        window[i] = T (0.5f - 0.5f * std::cos (float (i) * 6.283185f / float (length)));
}

template <typename T>
void SpectralDenoiser<T>::reset()
{
    for (auto* buffer : { &frame, &newFilter, &filterChange, &history })
        buffer->fill (0);
    framePosition = historyPosition = 0;
}

template <typename T>
T SpectralDenoiser<T>::process (T x)
{
    frame[framePosition] = x;
    if (++framePosition == length)
    {
        framePosition = 0;
        analyseFrame();
        designFilter();
        previousShare = 1;
    }

    history[historyPosition] = history[historyPosition + length] = realTime ? x : frame[framePosition];
    if (++historyPosition == length)
        historyPosition = 0;

    const T* samples = history.data() + (historyPosition == 0 ? length : historyPosition);
    const auto [filtered, change] = sumOfProducts (newFilter.data(), filterChange.data(), samples, length);
    const T y = filtered + previousShare * change;

    previousShare -= T (1) / T (length);
    return y;
}

/** Finds the gain of every bin that takes the noise floor off it. */
template <typename T>
void SpectralDenoiser<T>::analyseFrame()
{
    const int bins = length / 2;

    for (int i = 0; i < length; ++i)
        scratch[i] = frame[i] * window[i];
    fft->doFft (spectrum.data(), scratch.data());

    gains[0] = std::abs (spectrum[0]);
    for (int k = 1; k < bins; ++k)
        gains[k] = std::sqrt (spectrum[k] * spectrum[k] + spectrum[bins + k] * spectrum[bins + k]);

    if (recoverSpectrum)
        for (int k = bins - 1; k >= 1; --k)
            gains[k] += T (0.5) * gains[k / 2];

    for (auto& bin : gains)
    {
        const T gain = bin > 0 ? std::max (bin - noiseFloor, T (0)) / bin : T (0);
        bin = std::clamp (gain, smallestGain, T (1));
    }
}

/** Makes the minimum-phase filter with the gains of the bins. Its phase follows from the logarithm of the gains: fold
    their cepstrum over and transform it back. */
template <typename T>
void SpectralDenoiser<T>::designFilter()
{
    const int bins = length / 2;
    const T scale = T (1) / T (length);

    spectrum.fill (0);
    for (int k = 0; k < bins; ++k)
        spectrum[k] = std::log (gains[k]);
    fft->doIfft (spectrum.data(), scratch.data());

    for (int i = 0; i < length; ++i)
        scratch[i] *= i < bins ? scale : -scale;
    fft->doFft (spectrum.data(), scratch.data());

    // The first and the last bin are real: no phase at 0 Hz, nothing at half the rate.
    spectrum[0] = gains[0];
    spectrum[bins] = 0;
    for (int k = 1; k < bins; ++k)
    {
        const T phase = spectrum[bins + k];
        spectrum[k] = gains[k] * std::cos (phase);
        spectrum[bins + k] = gains[k] * std::sin (phase);
    }
    fft->doIfft (spectrum.data(), scratch.data());

    for (int i = 0; i < length; ++i)
    {
        const T tap = scratch[length - 1 - i] * scale;
        filterChange[i] = newFilter[i] - tap;
        newFilter[i] = tap;
    }
}

template class SpectralDenoiser<float>;
template class SpectralDenoiser<double>;
