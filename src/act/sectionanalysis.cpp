#include "act/sectionanalysis.h"

#include "common/numbers.h"
#include "dsp/fftreal.h"
#include <numbers>
#include <vector>

namespace
{
/** Each value becomes the mean of its neighbourhood, which ends where the curve does. */
std::vector<float> smooth (const std::vector<float>& curve, int halfWidth)
{
    std::vector<double> sums (curve.size() + 1);
    for (size_t i = 0; i < curve.size(); ++i)
        sums[i + 1] = sums[i] + curve[i];

    std::vector<float> result (curve.size());
    for (int i = 0, count = (int) curve.size(); i < count; ++i)
    {
        const int first = std::max (0, i - halfWidth), end = std::min (count, i + halfWidth + 1);
        result[(size_t) i] = (float) ((sums[(size_t) end] - sums[(size_t) first]) / (end - first));
    }
    return result;
}

/** The lowest third is left out: there the pick and the room are heard more than the amplifier. */
float getUpperMean (const std::vector<float>& curve)
{
    const auto first = (size_t) (0.3 * (double) curve.size());
    double sum = 0.0;
    for (size_t i = first; i < curve.size(); ++i)
        sum += curve[i];
    return curve.size() > first ? (float) (sum / (double) (curve.size() - first)) : 0.0f;
}
} // namespace

sectionanalysis::sectionanalysis (const alignedbuffer<float>& recording, double sampleRate)
{
    constexpr double topHz = 1000.0;
    const int size = nextPowerOfTwo (std::max (2, (int) std::floor (sampleRate * 5.0 / 63.0) - 1));
    const int bins = std::min ((int) (size * topHz / sampleRate), size / 2);
    const float peak = recording.findPeak();
    if (!(peak > 0.0f) || bins < 1)
        return;

    std::vector<std::vector<float>> frames;
    std::vector<double> mean ((size_t) bins);
    alignedbuffer<float> frame (size), transform (size);
    ffft::FFTReal<float> fft (size);
    for (int start = 0; start < recording.length() - size; start += size)
    {
        if (recording.findPeak (start, start + size) < 0.25f * peak)
            continue;
        for (int i = 0; i < size; ++i)
            frame[i] = recording[start + i] / peak * (float) (0.5 - 0.5 * std::cos (2.0 * std::numbers::pi * i / size));
        fft.doFft (transform.data(), frame.data());

        auto& magnitudes = frames.emplace_back ((size_t) bins);
        for (int i = 0; i < bins; ++i)
        {
            // Digital silence has a level too, or one frame of it would outweigh all others.
            magnitudes[(size_t) i] =
                std::max (1e-9f, std::hypot (transform[i], i > 0 ? transform[size / 2 + i] : 0.0f));
            mean[(size_t) i] += magnitudes[(size_t) i];
        }
    }
    if (frames.empty())
        return;

    std::vector<float> dips ((size_t) bins);
    for (size_t i = 0; i < (size_t) bins; ++i)
    {
        mean[i] /= (double) frames.size();
        double dipSum = 0.0;
        int dipCount = 0;
        for (const auto& magnitudes : frames)
        {
            const double ratio = mean[i] / magnitudes[i];
            if (ratio >= 1.0 && ratio < 10.0)
            {
                dipSum += ratio;
                ++dipCount;
            }
        }
        dips[i] = dipCount > 0 ? (float) (dipSum / dipCount) : 0.0f;
    }

    meanDipRatio = getUpperMean (smooth (dips, (int) std::ceil (0.05 * bins)));
}
