#pragma once

#include "fx/fxdelayline.h"

#include <cmath>

/** The dry signal beside a processed one. */
template <typename T>
class FxDrySignal
{
public:
    void prepare (T sampleRate)
    {
        line.prepare (sampleRate, (std::size_t) std::lround (T (0.02) * sampleRate) + 1, T (0.2));
    }
    void reset() { line.reset(); }

    /** Comes in over a fifth of a second. */
    T process (T x)
    {
        line.store (x);
        line.advance();
        return line.read (1);
    }

    /** Comes some samples late, up to 20 ms, to be in time with the other one. */
    T process (T x, int delay)
    {
        line.store (x);
        const T y = line.read (delay);
        line.advance();
        return y;
    }
    /** Takes a delay without a fade. */
    void jumpTo (int delay) { line.jumpTo (delay); }

private:
    FxCrossfadeDelayLine<T> line;
};
