#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// The amplifiers were voiced on hardware with 24-bit coefficients. Their filters still take steps of that size.

inline std::int32_t doubleToFixed24 (double x)
{
    constexpr double limit = 255;
    return (std::int32_t) (std::clamp (x, -limit, limit) * 8388608.0);
}

inline double fixed24ToDouble (std::int32_t v) { return v / 8388608.0; }

/** The nearest step; headroom bits make the steps larger and let values beyond 1 keep their size. */
inline double roundToFixed24 (double x, int headroomBits)
{
    return std::ldexp (fixed24ToDouble (doubleToFixed24 (std::ldexp (x, -headroomBits))), headroomBits);
}
