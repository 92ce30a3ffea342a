/*
 * Works on spectra given as linear gains from 0 Hz upwards: smoothing, conversion to another rate
 * and length, and a loudness figure. Smoothing and loudness average in decibels, with a floor
 * under the gains so that a zero doesn't reach the logarithm. Frequencies become bin numbers
 * through findBin(), whose result is at least 1.
 */
#include "engine/matching/spectrumtools.h"

#include "audio/simpleresample.h"
#include "common/decibels.h"
#include <algorithm>
#include <cmath>
#include <vector>

int spectrumtools::findBin (double hz, int fftSize, double sampleRate)
{
    return sampleRate > 0.0 ? (int) std::clamp (hz * fftSize / sampleRate, 1.0, std::max (1.0, fftSize / 2.0)) : 1;
}

void spectrumtools::smooth (alignedbuffer<double>& spectrum, double halfWidth, int low, double atLow, int high,
                            double atHigh)
{
    const int length = spectrum.length();
    // Running totals make each mean one subtraction, however wide the range: sums[to] - sums[from]
    // covers the bins from `from` to `to` - 1.
    std::vector<double> sums{ 0.0 };
    for (const double value : spectrum)
        sums.push_back (sums.back() + decibels::fromGain (std::max (value, floorGain)));

    // Roots spread the growth over the bins: for 20 times at bin 100, each step is about 1.03.
    // Above `high` the width stays.
    const double growthToLow = std::pow (atLow, 1.0 / std::max (low, 1));
    const double growthToHigh = std::pow (atHigh, 1.0 / std::max (high - low, 1));
    for (int i = 0; i < length; ++i)
    {
        const int from = (int) std::max (0.0, i - halfWidth);
        const int to = std::max ((int) std::min ((double) length, i + halfWidth), from + 1);
        spectrum[i] = decibels::toGain ((sums[(size_t) to] - sums[(size_t) from]) / (to - from));

        if (i <= high)
            halfWidth *= i <= low ? growthToLow : growthToHigh;
    }
}

alignedbuffer<double> spectrumtools::resample (const alignedbuffer<double>& spectrum, double sampleRate, int newLength,
                                               double newSampleRate)
{
    const double binWidth = sampleRate / spectrum.length(), newBinWidth = newSampleRate / newLength;
    auto result = spectrum;
    result.resize ((int) std::min ((double) spectrum.length(), newLength * newBinWidth / binWidth + 4.0));
    jsimpleresample<double> ((float) newBinWidth, (float) binWidth).resample (result);

    // Beside a sharp peak the spline swings below zero.
    if (newBinWidth != binWidth)
        for (int i = 0; i < result.length(); ++i)
        {
            // At half the old bin width, bin 5 lies between the old bins 2 and 3, and the result
            // may not fall under the smaller of them.
            const int below = std::min ((int) (i * newBinWidth / binWidth), spectrum.length() - 1);
            const int above = std::min (below + 1, spectrum.length() - 1);
            result[i] = std::max (result[i], std::min (spectrum[below], spectrum[above]));
        }

    const int known = result.length();
    result.resize (newLength);
    if (known < newLength)
    {
        // The old spectrum ends here, so the mean of its top tenth fills the rest.
        const int top = (int) (spectrum.length() * 0.9);
        double sum = 0.0;
        for (int i = top; i < spectrum.length(); ++i)
            sum += spectrum[i];
        result.fill (sum / (spectrum.length() - top), known);
    }
    return result;
}

double spectrumtools::findLoudnessDb (const alignedbuffer<double>& spectrum, double sampleRate)
{
    const int fftSize = 2 * spectrum.length();
    const int from = findBin (30.0, fftSize, sampleRate), to = findBin (1000.0, fftSize, sampleRate);

    double sum = 0.0, weights = 0.0;
    for (int i = from; i < to; ++i)
    {
        // Falls from 1 at bin 1 towards 0.1 at bin `to`, so low bins count more. The loop runs
        // only when `to` is above `from`, which is at least 1, so the divisor isn't zero.
        const double weight = std::pow (0.1, (i - 1.0) / (to - 1.0));
        sum += weight * decibels::fromGain (std::max (spectrum[i], floorGain));
        weights += weight;
    }
    return weights > 0.0 ? sum / weights : 0.0;
}
