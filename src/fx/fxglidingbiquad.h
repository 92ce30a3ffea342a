#pragma once

#include "fx/fxfilters.h"

#include <algorithm>

/** A filter that can become any other one while it sounds: its numbers walk there, so that nothing cracks. */
class FxGlidingBiquad
{
public:
    /** Arrives in so many samples, at once in 0. One that is on its way to another filter goes on to this one. */
    void design (const FxBiquadSettings& settings, int samples = 0)
    {
        if (settings.kind == FxBiquad::unity)
            target.open(); // a filter that is on its way out must not ring elsewhere
        else
            target.design (settings);
        stepsLeft = std::max (stepsLeft, samples);
        if (stepsLeft == 0)
            arrive();
    }

    template <typename T>
    T process (T x)
    {
        if (stepsLeft > 0)
            heard.blend (heard, target, 1.0 / stepsLeft--);
        return heard.process (x);
    }

    void reset()
    {
        arrive();
        heard.reset();
    }

private:
    void arrive()
    {
        heard.blend (heard, target, 1);
        stepsLeft = 0;
    }

    FxBiquad heard, target;
    int stepsLeft = 0;
};
