#pragma once

#include <algorithm>
#include <utility>

namespace crvRD
{
/** Fades between a sound and what an effect makes of it. An effect that has faded out isn't asked any more. */
template <typename T>
class SmoothBypassSwitch
{
public:
    void setFadeTime (T sampleRate, T seconds) { step = 1 / (sampleRate * seconds); }

    void turn (bool shouldBeOn, bool jumps)
    {
        isOn = shouldBeOn;
        if (jumps)
            share = isOn ? T (1) : T (0);
    }

    bool isBypassed() const { return !isOn && share <= 0; }

    /** The share of the effect in this sample. */
    T advance() { return std::exchange (share, std::clamp (isOn ? share + step : share - step, T (0), T (1))); }

    template <class Effect>
    T process (T x, Effect&& effect)
    {
        if (isBypassed())
            return x;
        const T wet = advance();
        return x + wet * (effect (x) - x);
    }

private:
    T share = 0, step = 1;
    bool isOn = false;
};
} // namespace crvRD
