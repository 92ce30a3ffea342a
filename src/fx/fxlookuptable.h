#pragma once

#include "dsp/monotonecurve.h"
#include "fx/fxshapers.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <span>

struct FxShaperSettings
{
    int kind = 0;
    double bias = 0;       ///< added to the scaled input
    bool isCentred = true; ///< shifts the curve so that silence stays silence
    double inputScale = 1;
    double outputGain = 1;
};

/** A curve that bends each sample, read between its points. Beyond its ends it stays level. */
template <typename T>
class FxLookupTable
{
public:
    /** Takes one of the drive pedals' curves. */
    void update (const FxShaperSettings& settings)
    {
        const auto& source = getShaperSource (settings.kind);
        build<double> (source.entries, -source.edge, source.edge, settings);
    }

    /** Takes every step-th point of a curve that runs from lowest to highest; the kind isn't used. */
    template <typename Number>
    void build (std::span<const Number> source, double lowest, double highest, const FxShaperSettings& settings,
                std::size_t step = 1)
    {
        const std::size_t count = std::min (source.size() / step, capacity);
        for (std::size_t i = 0; i < count; ++i)
            values[i] = T (source[i * step]);
        values[count] = values[count - 1];

        last = T (count - 1);
        scale = last / T (highest - lowest);
        offset = T (lowest - settings.bias);
        const T centre = settings.isCentred ? evaluate (0) : T (0);
        for (std::size_t i = 0; i <= count; ++i)
            values[i] = (values[i] - centre) * T (settings.outputGain);
        scale *= T (settings.inputScale);
        offset /= T (settings.inputScale);
    }

    /** Bends what comes out once more. */
    void append (const FxLookupTable& next)
    {
        for (auto& value : values)
            value = next.evaluate (value);
    }

    /** Counted in points from the first one, also beyond both ends. */
    T getPlace (T x) const { return (x - offset) * scale; }
    T getLastPlace() const { return last; }
    T getPoint (std::size_t i) const { return values[i]; }

    T evaluate (T x) const { return evaluateAt (getPlace (x)); }
    T evaluateAt (T place) const
    {
        const T t = place >= 0 ? std::min (place, last) : T (0);
        const auto i = (std::size_t) (int) t;
        const T f = t - T (i);
        return (1 - f) * values[i] + f * values[i + 1];
    }

    static constexpr std::size_t capacity = 1024;

private:
    T values[capacity + 1] = {};
    T last = 0, scale = 0, offset = 0;
};

/** A smooth curve through some points, as FxLookupTable::build() takes it. */
inline std::array<double, 1024> sampleMonotone (std::span<const Breakpoint> points)
{
    std::array<double, 1024> result;
    const double first = points.front().x, step = (points.back().x - first) / (double) (result.size() - 1);
    for (std::size_t i = 0; i < result.size(); ++i)
        result[i] = interpolateMonotone (points, first + (double) i * step);
    return result;
}
