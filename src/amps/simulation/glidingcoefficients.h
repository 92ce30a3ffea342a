#pragma once

#include <algorithm>
#include <array>
#include <cmath>

/** The coefficients of a filter, or any values that a knob moves, on their way to those of the last design. Until it is
    told to glide a new design takes effect at once. */
template <typename T, size_t N>
class GlidingCoefficients
{
public:
    /** What the filter runs on. */
    const T& operator[] (size_t i) const { return current[i]; }

    const std::array<double, N>& getTargets() const { return targets; }

    void setTargets (const std::array<double, N>& newTargets)
    {
        targets = newTargets;
        if (glideSteps > 0)
            stepsLeft = glideSteps;
        else
            jump();
    }

    /** From now on each step covers this part of the way; what doesn't lie between 0 and 1 covers all of it. */
    void setGlide (double newRate)
    {
        constexpr double near = 20; // times the time constant: a billionth of the way is left
        rate = newRate > 0 && newRate < 1 ? newRate : 1;
        glideSteps = (int) std::ceil (near / rate);
    }

    /** One step for all coefficients. They keep their proportions on the way, so the filter stays one between the old
        and the new one. */
    void glide()
    {
        if (stepsLeft == 0)
            return;
        if (--stepsLeft == 0)
            return jump();

        for (size_t i = 0; i < N; ++i)
        {
            states[i] += (targets[i] - states[i]) * rate;
            current[i] = (T) states[i];
        }
    }

    void jump()
    {
        states = targets;
        std::transform (targets.begin(), targets.end(), current.begin(), [] (double v) { return (T) v; });
        stepsLeft = 0;
    }

    bool isMoving() const { return stepsLeft > 0; }

private:
    std::array<T, N> current{};
    std::array<double, N> states{}, targets{};
    double rate = 1;
    int glideSteps = 0, stepsLeft = 0;
};
