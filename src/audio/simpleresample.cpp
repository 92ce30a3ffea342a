/*
 * Converts sound from one sample rate to another by laying a quintic curve through six
 * neighbouring values for each new one. Resampling does no filtering itself: the caller runs
 * antiAliasFilter on the buffer before the change, at the source rate, and again after it, at the
 * target rate. With equal rates the sound stays as it is.
 */
#include "audio/simpleresample.h"

#include <algorithm>

#include "dsp/filterdesign.h"

namespace
{

/** The value at t (0 to 1) between y0 and y1: the quintic spline through six neighbours. */
template <typename T>
T interpolate (T t, T before2, T before1, T y0, T y1, T after1, T after2)
{
    // The weights of each sum cancel out for six equal values, so a constant signal stays
    // constant.
    const T fifth = 50 * (y1 - y0) + 25 * (before1 - after1) + 5 * (after2 - before2);
    const T fourth = 126 * y0 - 124 * y1 + 61 * after1 - 64 * before1 - 12 * after2 + 13 * before2;
    const T third = 66 * y1 - 70 * y0 - 33 * after1 + 39 * before1 + 7 * after2 - 9 * before2;
    const T second = 16 * (y1 + before1) - before2 - 30 * y0 - after1;
    const T first = 2 * (before2 - after1) + 16 * (y1 - before1);
    // The factor is 1/24. At t = 0 the result is y0, and at t = 1 the weights add up to y1, so
    // neighbouring pieces join.
    return y0 + t * T (0.04166666666) * (first + t * (second + t * (third + t * (fourth + t * fifth))));
}

} // namespace

template <typename T>
std::vector<T> jsimpleresample<T>::resample (const T* values, int count, int channels) const
{
    const auto copy = [&] { return std::vector<T> (values, values + static_cast<std::ptrdiff_t> (count) * channels); };

    if (sourceRate == targetRate || count <= 0)
        return copy();

    const float ratio = targetRate / sourceRate;

    // Written this way round, the test also catches a ratio that is not a number.
    if (!(ratio > 0))
        return {};

    constexpr float longest = 1 << 28;
    // 1000 frames from 44100 to 48000 Hz give 1088.4, thus 1088. The limit keeps the product
    // within the range of int.
    const auto newCount = static_cast<int> (std::min (static_cast<float> (count) * ratio, longest));
    std::vector<T> result (static_cast<std::size_t> (newCount) * static_cast<std::size_t> (channels));

    for (int i = 0; i < newCount; ++i)
    {
        // A float would lose the fraction after some seconds of sound.
        const double position = i / static_cast<double> (ratio);
        // In that example the new frame 1 lies at 0.91875 of the old ones: index 0, t = 0.91875.
        const auto index = static_cast<int> (position);
        const auto t = static_cast<T> (position - index);

        for (int channel = 0; channel < channels; ++channel)
        {
            const auto at = [&] (int offset)
            {
                // Beyond either end the first or last frame is repeated, so the six points never
                // reach outside the input.
                const auto held = static_cast<std::ptrdiff_t> (std::clamp (index + offset, 0, count - 1));
                return values[held * channels + channel];
            };

            result[static_cast<std::size_t> (i) * static_cast<std::size_t> (channels) +
                   static_cast<std::size_t> (channel)] =
                interpolate (t, at (-2), at (-1), at (0), at (1), at (2), at (3));
        }
    }

    return result;
}

template <typename T>
void jsimpleresample<T>::resample (alignedbuffer<T>& buffer) const
{
    if (sourceRate == targetRate)
        return;

    const auto result = resample (buffer.data(), buffer.length());
    buffer.allocate (static_cast<int> (result.size()));
    std::copy (result.begin(), result.end(), buffer.data());
}

template <typename T>
void jsimpleresample<T>::antiAliasFilter (alignedbuffer<T>& buffer, bool beforeChange, float cutoffHz) const
{
    if (sourceRate == targetRate)
        return;

    const float rate = beforeChange ? sourceRate : targetRate;

    // On the way down nothing may remain above half the new rate: from 96000 to 44100 Hz the
    // cutoff is at most 22050 Hz.
    if (beforeChange && sourceRate > targetRate)
        cutoffHz = std::min (cutoffHz, 0.5f * targetRate);

    if (cutoffHz >= 0.5f * rate)
        return;

    monoEllipticLowPassFilter filter;
    filter.setup (16, rate, cutoffHz, 0.05, 0.0);
    filter.processChannel (buffer.length(), buffer.data());
}

// The templates are defined here and not in the header, so another type needs a line of its own
// here and there.
template class jsimpleresample<float>;
template class jsimpleresample<double>;
