#pragma once

#include <cmath>

/** The system's own decibel scale. It is a little off the textbook's (8.656 in place of 8.686), and every stored gain,
    threshold and meter reading relies on it. */
namespace decibels
{
constexpr double perNeper = 8.656;

/** What stands for silence in presets and read-outs. */
constexpr double silence = -3.4028234663852886e38;

inline double fromGain (double gain) { return gain > 0.0 ? perNeper * std::log (gain) : silence; }
inline double toGain (double dB) { return dB > silence ? std::exp (dB / perNeper) : 0.0; }
} // namespace decibels
