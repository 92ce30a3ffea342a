#pragma once

#include "dsp/alut.h"

#include <cmath>

/** Gives the treble that a MeanCurve takes, in front of it: flat to the second order. */
template <typename T>
T liftTreble (T& last, T x)
{
    const T lifted = x + T (0.20710678) * (x - last);
    last = x;
    return lifted;
}

/** A curve as its mean on the way from one sample to the next. Between two samples it makes overtones that no sample can
    hold; in the mean they are weak before they fold back into what is heard. */
template <typename T, bool blends>
class MeanCurve
{
public:
    MeanCurve (const alut<T, 256>& curve, T start) : table (curve), x (start), area (areaAt (start)) {}

    T next (T to, T weight)
    {
        const auto before = area;
        const double way = double (to) - double (x);
        const T middle = (x + to) / 2;
        x = to;
        area = areaAt (to);
        if (std::abs (way) < 1e-4) // too short for a difference
            return blends ? table.evaluateBlend (middle, weight) : table.evaluate (middle);
        const T mean = T ((area.nominal - before.nominal) / way);
        return blends ? weight * mean + (1 - weight) * T ((area.sagged - before.sagged) / way) : mean;
    }

private:
    struct Area
    {
        double nominal = 0, sagged = 0;
    };

    Area areaAt (T to) const
    {
        const int segment = table.findSegment (to);
        return { table.areaUnder (0, segment, to), blends ? table.areaUnder (1, segment, to) : 0 };
    }

    const alut<T, 256>& table;
    T x;
    Area area;
};

/** What a curve remembers of one channel. */
template <typename T>
struct BentSignal
{
    T input = 0, dryInput = 0; ///< in front of the treble's lift
    T x = 0, dry = 0;          ///< behind it
};
