#pragma once

#include "common/numbers.h"

namespace crvRD
{
/** Tells when a stage is overdriven: rises within 50 ms, falls within 750 ms, and never above 1. */
template <typename T>
class MeterDetector
{
public:
    void setSampleRate (T rate)
    {
        attack = std::exp (T (-4.605170185988092) / (T (0.05) * rate)); // 1 % of a step is left
        release = std::exp (T (-4.605170185988092) / (T (0.75) * rate));
    }

    T detect (T x)
    {
        const T size = std::abs (x);
        const T next = (envelope - size) * (size > envelope ? attack : release) + size;
        return envelope = withinLimits (withoutDenormals (next), T (0), T (1));
    }

    T get() const { return envelope; }
    void clearEnvelope() { envelope = 0; }

private:
    T attack = 0, release = 0, envelope = 0;
};
} // namespace crvRD
