#pragma once

#include "dsp/alut.h"

#include <cmath>

/** Where a signal stands on its way along a curve. */
template <typename T>
struct CurvePlace
{
    T x = 0;
    Two areas;                ///< under both curves of the table, up to there
    unsigned curveNumber = 0; ///< of the table that they belong to

    /** Moves on. The mean of the way to the next place comes half a sample late and without the highest treble; this
        gives in front what it takes. In a feedback loop, where a delay makes amplifiers howl, it is hardly noticed. */
    void moveTo (T next)
    {
        const T ahead = T (1.5) * next - T (0.5) * x;
        x = std::isfinite (ahead) ? ahead : next; // whatever is no number is gone with the next sample
    }
};

/** A curve as its mean on the way from one sample to the next. Between two samples it makes overtones that no sample
   can hold; in the mean they are weak before they fold back into what is heard. */
template <typename T, bool blends>
class MeanCurve
{
public:
    /** Goes on from the place where the signal was last, whatever its curve was. */
    MeanCurve (const alut<T, 256>& curve, const CurvePlace<T>& start) : table (curve), place (start)
    {
        if (place.curveNumber != table.getCurveNumber())
        {
            place.areas = table.getAreas (place.x);
            place.curveNumber = table.getCurveNumber();
        }
    }

    T next (T x, T weight)
    {
        const auto before = place;
        place.moveTo (x);
        place.areas = table.getAreas (place.x);

        const double way = (double) place.x - (double) before.x;
        if (!(std::abs (way) > 1e-4)) // too short for a difference
        {
            const T middle = (before.x + place.x) / 2;
            return blends ? table.evaluateBlend (middle, weight) : table.evaluate (middle);
        }
        const auto passed = place.areas - before.areas;
        const double w = (double) weight;
        return T ((blends ? w * passed.first() + (1 - w) * passed.second() : passed.first()) / way);
    }

    const CurvePlace<T>& getPlace() const { return place; }

private:
    const alut<T, 256>& table;
    CurvePlace<T> place;
};
