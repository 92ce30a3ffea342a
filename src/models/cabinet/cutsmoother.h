#pragma once

#include "common/numbers.h"

/** Takes the click out of a change that starts the sound anew: within 3 ms the new sound takes over from the last
    sample of the old one. */
template <typename T>
class CutSmoother
{
public:
    /** The sound starts anew with the next sample. */
    void cut()
    {
        for (auto& channel : channels)
            channel = { channel.last, channel.last, 1 };
    }

    void clear() { channels[0] = channels[1] = {}; }

    T process (T x, int channel)
    {
        auto& c = channels[channel];
        c.share = withoutDenormals (c.share * T (0.97));
        return c.last = x + c.share * (c.old - x);
    }

private:
    struct Channel
    {
        T last = 0;
        T old = 0, share = 0; ///< what still sounds of the old sound
    };

    Channel channels[2];
};
