#pragma once

#include <algorithm>

/** Reads a delay line at a place that runs away from the newest sample: at 2 samples a step the sound plays backwards,
    at 1 it stands still. Where its way ends it starts again, and the sound fades over. */
struct DriftingTap
{
    double place = 0, end = 0; ///< samples behind the newest one; that far off, a float would lose part of a slow step
    float fadeLength = 1;     ///< the last part of the way, less than half of it

    void move (double step)
    {
        place += step;
        if (place > end)
            place = std::min (place - end, step) + fadeLength;
    }

    template <class Line>
    float read (const Line& line) const
    {
        const float y = line.readLinear ((float) place), next = (float) (place - (end - fadeLength));
        if (next <= 0)
            return y;
        const float share = std::min (1.1f * next / fadeLength, 1.0f);
        return (1 - share) * y + share * line.readLinear (next);
    }
};
