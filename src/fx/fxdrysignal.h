#pragma once

#include "fx/fxdelayline.h"

#include <cmath>

/** The dry signal beside a processed one. It comes in over a fifth of a second. */
template <typename T>
class FxDrySignal
{
public:
    void prepare (T sampleRate)
    {
        line.prepare (sampleRate, (std::size_t) std::lround (T (0.02) * sampleRate) + 1, T (0.2));
    }
    void reset() { line.reset(); }

    T process (T x)
    {
        line.store (x);
        line.advance();
        return line.read (1);
    }

private:
    FxCrossfadeDelayLine<T> line;
};
