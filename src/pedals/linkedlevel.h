#pragma once

#include <algorithm>
#include <cmath>

/** How loud two channels are together: goes up with the louder one, and decays between its peaks. Never quite 0. */
template <typename T>
class LinkedLevel
{
public:
    /** The times in which it covers most of a step. */
    void design (T sampleRate, T attackMs, T releaseMs)
    {
        const auto getShare = [sampleRate] (T ms)
        {
            constexpr T ln10 = T (2.302585092994046);
            return ln10 / (ln10 + std::max (ms, T (0)) * T (0.001) * sampleRate);
        };
        attack = getShare (attackMs);
        release = getShare (releaseMs);
    }

    T follow (T left, T right)
    {
        const T peak = std::max (std::abs (left), std::abs (right)) + T (1e-10);
        return level += peak >= level ? attack * (peak - level) : -release * level;
    }

    void reset() { level = 0; }

private:
    T attack = 1, release = 1, level = 0;
};
