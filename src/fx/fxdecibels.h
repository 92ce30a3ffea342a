#pragma once

#include <algorithm>
#include <cmath>

/** The gain of a pedal's level knob that counts in decibels; nothing at all below -199.9. Pedals use the textbook's
    scale, unlike the rest of the system (common/decibels.h). */
template <typename T>
T fxGain (T decibels)
{
    return decibels >= T (-199.9) ? std::pow (T (10), std::min (decibels, T (200)) * T (0.05)) : T (0);
}
