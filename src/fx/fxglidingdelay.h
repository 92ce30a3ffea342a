#pragma once

#include "common/glide.h"
#include "fx/fxdelayline.h"

/** A place in a delay line. It rests on whole samples, where the line keeps all its treble, and is read between them
    while it moves: steps would hiss. */
class FxGlidingDelay
{
public:
    explicit FxGlidingDelay (int samples = 0) : place ((float) samples) {}

    /** A new target while it moves gets the full time again. */
    void moveTo (int samples, int glideLength)
    {
        if (glideLength < 1 || place.getTarget() != (float) samples)
            place.glideTo ((float) samples, glideLength);
    }

    float read (const FxDelayLine<float>& line)
    {
        return place.isMoving() ? line.readLinear (place.next()) : line[(int) place.get()];
    }

private:
    glide<float> place;
};
