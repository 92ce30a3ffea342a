#pragma once

#include "fx/fxglidingdelay.h"

#include <cmath>

/** Spreads a sound in time without colouring it: what its echo adds at one moment it takes away at the next. Reverbs
    are made of these. */
class FxAllpassStage
{
public:
    /** The longest delay that it will be asked for, in seconds. Allocates, and clears. */
    void prepare (double sampleRate, double seconds)
    {
        line.prepare ((std::size_t) std::lround (seconds * sampleRate) + 1);
    }
    void reset() { line.reset(); }

    /** In samples; at least one. Takes so many samples to get there. */
    void setDelay (int samples, int glideLength = 0) { delay.moveTo (std::max (samples, 1), glideLength); }
    void setGain (double newGain) { gain = (float) newGain; }

    float process (float x)
    {
        const float echo = delay.read (line), y = x - gain * echo;
        line.store (y);
        line.advance();
        return gain * y + echo;
    }

    /** What went into the echo; the last sample is at a delay of 1. */
    const FxDelayLine<float>& getLine() const { return line; }

private:
    FxDelayLine<float> line;
    FxGlidingDelay delay{ 1 };
    float gain = 0;
};
