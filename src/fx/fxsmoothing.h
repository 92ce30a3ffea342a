#pragma once

#include <cmath>
#include <cstdint>
#include <limits>

/** How long a turned knob takes to arrive, counted in steps. */
template <typename T>
struct FxSmootherTiming
{
    std::uint64_t steps = 1;
    T pole = 0; ///< what is left of the way after a step
};

/** For a value that moves once in every `interval` samples. */
template <typename T>
FxSmootherTiming<T> makeSmootherTiming (T sampleRate, int interval, T seconds)
{
    const T steps = std::round (sampleRate * seconds / T (interval));
    if (!(steps >= 1))
        return {};
    return { (std::uint64_t) steps, std::exp (T (-6.283185307179586) / steps) };
}

/** A control value on its way: it approaches its target like a capacitor does, and is there after the last step. */
template <typename T>
class FxSmoothedValue
{
public:
    /** Nearer than this is the same. */
    static constexpr T nearby = std::numeric_limits<T>::epsilon();

    explicit FxSmoothedValue (T start = 0) : target (start), current (start), lastTarget (start) {}

    void aimAt (T newTarget) { target = newTarget; }
    void jumpTo (T newValue)
    {
        target = current = lastTarget = newValue;
        stepsLeft = 0;
    }

    T get() const { return current; }
    T getTarget() const { return target; }
    bool isMoving() const { return stepsLeft != 0 || std::abs (target - current) > nearby; }

    /** One step. A target that moved meanwhile is approached in the full time again. */
    void tick (const FxSmootherTiming<T>& timing)
    {
        if (stepsLeft == 0 || std::abs (target - lastTarget) > nearby)
        {
            stepsLeft = std::abs (target - current) >= nearby ? timing.steps : 1;
            lastTarget = target;
        }
        if (--stepsLeft == 0)
            current = target;
        else
            current = target * (1 - timing.pole) + timing.pole * current;
    }

private:
    T target, current, lastTarget;
    std::uint64_t stepsLeft = 0;
};
