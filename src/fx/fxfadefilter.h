#pragma once

#include "fx/fxfilters.h"

/** Darkens a sound while it fades out. Wide open it changes nothing. */
template <typename T>
class FxFadeFilter
{
public:
    /** The cutoff of a sound that has faded out. */
    void design (double sampleRate, double hz) { closed = T (getSmootherCoefficient (sampleRate, hz)); }

    /** The openness goes from 0 to 1. */
    T process (T x, T openness)
    {
        const T share = 1 - (1 - closed) * (1 - openness);
        change += share * (x - change - level);
        return level += share * change;
    }

    void reset() { change = level = 0; }

private:
    T closed = 1, change = 0, level = 0;
};
