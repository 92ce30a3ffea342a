#pragma once

#include <cmath>

/** A sample from outside as it may be played. What is no number, or beyond any level, becomes silence: filters and
    limiters would never forget it. */
inline float playableSample (float x) { return std::abs (x) <= 1e6f ? x : 0.0f; }
