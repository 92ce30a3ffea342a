#pragma once

#include <algorithm>
#include <array>

/** The note lengths that tempo-synced effects offer, in beats (a beat is a quarter note). Presets store their index. */
namespace notelengths
{
inline constexpr std::array<float, 17> beats = { 1.0f / 32, 1.0f / 16, 1.0f / 12, 1.0f / 8, 1.0f / 6, 1.0f / 4,
                                                 1.0f / 3,  1.0f / 2,  2.0f / 3,  3.0f / 4, 1.0f,     4.0f / 3,
                                                 3.0f / 2,  2.0f,      5.0f / 2,  3.0f,     4.0f };

inline float inBeats (int index) { return beats[(size_t) std::clamp (index, 0, (int) beats.size() - 1)]; }
} // namespace notelengths
