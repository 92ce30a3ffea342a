#pragma once

#include <algorithm>
#include <cmath>

/** The gain of a pedal's level knob that counts in decibels: nothing at all below -199.9, and at most 60 dB. Pedals use
    the textbook's scale, unlike the rest of the system (common/decibels.h). */
template <typename T>
T fxGain (T decibels)
{
    return decibels >= T (-199.9) ? std::pow (T (10), std::min (decibels, T (60)) * T (0.05)) : T (0);
}
