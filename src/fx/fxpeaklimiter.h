#pragma once

#include "fx/fxenvelope.h"

#include <algorithm>

/** Holds down what is louder than its threshold. */
template <typename T>
class FxPeakLimiter
{
public:
    /** A ratio of 20 leaves a twentieth of what is above the threshold. */
    void design (T sampleRate, T newThreshold, T attackMs, T releaseMs, T ratio)
    {
        envelope.design (sampleRate, attackMs, releaseMs);
        threshold = newThreshold;
        slope = 1 / ratio;
    }

    T process (T x)
    {
        const T excess = std::max (T (1), envelope.follow (std::abs (x)) / threshold);
        return ((excess - 1) * slope + 1) / excess * x;
    }

    void reset() { envelope.reset(); }

private:
    FxEnvelopeFollower<T> envelope;
    T threshold = 1, slope = 1;
};
