#pragma once

#include "fx/fxdelayline.h"

#include <cmath>

/** The dry signal beside a processed one: it comes some samples late, up to 20 ms, to be in time with the other one. */
template <typename T>
class FxDrySignal
{
public:
    void prepare (T sampleRate)
    {
        line.prepare (sampleRate, (std::size_t) std::lround (T (0.02) * sampleRate) + 1, T (0.2));
    }
    void reset() { line.reset(); }

    T process (T x, int delay)
    {
        line.store (x);
        const T y = line.read (delay);
        line.advance();
        return y;
    }

private:
    FxCrossfadeDelayLine<T> line;
};
