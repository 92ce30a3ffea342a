#pragma once

#include "fx/fxlookuptable.h"

#include <cmath>
#include <utility>

/** A curve that bends each sample by its mean on the way from the one before. Bent by the curve alone, loud signals
    have overtones that no sample can hold; in the mean they are weak before they fold back into what is heard. The
    sound comes half a sample late. */
template <typename T>
class FxMeanCurve
{
public:
    void setCurve (const FxLookupTable<T>& newCurve)
    {
        curve = newCurve;
        for (std::size_t i = 0; i < FxLookupTable<T>::capacity; ++i)
            areas[i + 1] = areas[i] + ((double) curve.getPoint (i) + (double) curve.getPoint (i + 1)) / 2;
        reset();
    }

    /** Takes one of the drive pedals' curves. */
    void update (const FxShaperSettings& settings) { setCurve (makeTable (settings)); }

    /** Bends what comes out once more, by one of them. */
    void append (const FxShaperSettings& settings)
    {
        curve.append (makeTable (settings));
        setCurve (curve);
    }

    /** The curve itself. */
    T evaluate (T x) const { return curve.evaluate (x); }

    T process (T x)
    {
        const T from = std::exchange (place, curve.getPlace (x));
        const auto [low, high] = std::minmax (from, place);
        // Next to each other and beyond the ends, the curve is straight.
        if (high - low < 2 || low >= curve.getLastPlace() || high <= 0)
            return curve.evaluateAt ((low + high) / 2);
        return T ((getArea (high) - getArea (low)) / ((double) high - low));
    }

    /** It was always there. */
    void reset (T x = 0) { place = curve.getPlace (x); }

private:
    static FxLookupTable<T> makeTable (const FxShaperSettings& settings)
    {
        FxLookupTable<T> table;
        table.update (settings);
        return table;
    }

    /** Under the curve, from its first point to a place. */
    double getArea (double end) const
    {
        const double t = end >= 0 ? std::min (end, (double) curve.getLastPlace()) : 0.0; // also for what is no number
        const auto i = (std::size_t) (int) t;
        const double f = t - (double) i, y = curve.getPoint (i), slope = curve.getPoint (i + 1) - y;
        return areas[i] + f * (y + f / 2 * slope) + (end - t) * (y + f * slope);
    }

    FxLookupTable<T> curve;
    double areas[FxLookupTable<T>::capacity + 1] = {}; ///< under the curve, up to each point
    T place = 0;
};

/** The mean of max (0, x) on the way from one x to another. Every curve of straight lines is a sum of these. */
template <typename T>
T getMeanRamp (T from, T to)
{
    const T a = std::max (from, T (0)), b = std::max (to, T (0)), middle = (a + b) / 2;
    return (a > 0) == (b > 0) ? middle : middle * (a + b) / std::abs (to - from);
}
