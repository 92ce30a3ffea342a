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

/** The same for a feedback loop, where the half sample by which the mean comes late makes amplifiers howl: this also
   gives two thirds of that back. `before` is what it gave last. */
template <typename T>
T liftAhead (T before, T x)
{
    const T lifted = T (1.5) * x - T (0.5) * before;
    return std::isfinite (lifted) ? lifted : x; // what is no number is gone with the next sample
}

/** Where a signal stands on its way along a curve. */
template <typename T>
struct CurvePlace
{
    T x = 0;
    int segment = 0;          ///< of the table
    unsigned curveNumber = 0; ///< of the table that the segment belongs to
};

/** A curve as its mean on the way from one sample to the next. Between two samples it makes overtones that no sample
   can hold; in the mean they are weak before they fold back into what is heard. */
template <typename T, bool blends>
class MeanCurve
{
public:
    /** Goes on from the place where the signal was last, whatever its curve was. */
    [[gnu::always_inline]] MeanCurve (const alut<T, 256>& curve, const CurvePlace<T>& start)
        : table (curve), place (start)
    {
        if (place.curveNumber != table.getCurveNumber())
            place = { place.x, table.findSegment (place.x), table.getCurveNumber() };
    }

    [[gnu::always_inline]] T next (T x, T weight)
    {
        const auto before = place;
        place.x = x;
        place.segment = table.findSegment (x, before.segment);
        if (place.segment == before.segment)
            return blends ? table.blendMeanAt (before.x, x, weight, place.segment)
                          : table.meanAt (before.x, x, place.segment);

        const double way = (double) x - (double) before.x;
        if (!(std::abs (way) > 1e-4)) // too short for a difference
            return blends ? table.blendAt (x, weight, place.segment) : table.valueAt (x, place.segment);
        const auto passed = table.getAreas (x, place.segment) - table.getAreas (before.x, before.segment);
        return T ((blends ? weight * passed.first() + (1 - weight) * passed.second() : passed.first()) / way);
    }

    const CurvePlace<T>& getPlace() const { return place; }

private:
    const alut<T, 256>& table;
    CurvePlace<T> place;
};
