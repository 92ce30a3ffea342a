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
        if (gliding)
            moving = true;
        else
            jump();
    }

    /** From now on each step covers this part of the way; what doesn't lie between 0 and 1 covers all of it. */
    void setGlide (double newRate)
    {
        rate = newRate > 0 && newRate < 1 ? newRate : 1;
        gliding = true;
    }

    /** One step for all coefficients. They keep their proportions on the way, so the filter stays one between the old
        and the new one. */
    void glide()
    {
        if (!moving)
            return;

        moving = false;
        for (size_t i = 0; i < N; ++i)
        {
            const double next = states[i] + (targets[i] - states[i]) * rate;
            moving = moving || next < states[i] || next > states[i];
            states[i] = next;
            current[i] = (T) next;
        }
        if (!moving)
            jump();
    }

    void jump()
    {
        states = targets;
        std::transform (targets.begin(), targets.end(), current.begin(), [] (double v) { return (T) v; });
        moving = false;
    }

    bool isMoving() const { return moving; }

private:
    std::array<T, N> current{};
    std::array<double, N> states{}, targets{};
    double rate = 1;
    bool gliding = false, moving = false;
};
