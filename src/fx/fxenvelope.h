#pragma once

#include <cmath>

/** Follows how loud a signal is. After the attack time it has covered nine tenths of a step up, after the release time
    nine tenths of a step down. */
template <typename T>
class FxEnvelopeFollower
{
public:
    void design (T sampleRate, T attackMs, T releaseMs)
    {
        attack = getCoefficient (sampleRate, attackMs);
        release = getCoefficient (sampleRate, releaseMs);
    }

    /** Takes a size that is never negative: |x| of a signal. */
    T follow (T size) { return envelope = (envelope - size) * (size > envelope ? attack : release) + size; }

    /** Brings a signal to one loudness. */
    T normalise (T x)
    {
        follow (std::abs (x));
        return envelope > 0 ? x / envelope : T (0);
    }

    T get() const { return envelope; }
    void reset() { envelope = 0; }

private:
    static T getCoefficient (T sampleRate, T ms)
    {
        const T samples = ms * T (0.001) * sampleRate;
        return samples > 0 ? std::pow (T (0.1), 1 / samples) : T (0);
    }

    T attack = 0, release = 0, envelope = 0;
};
