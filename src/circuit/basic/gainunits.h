#pragma once

#include "common/decibels.h"

/** How a circuit's parameter states a gain: as a factor ... */
struct FactorUnit
{
    static constexpr double unity = 1;
    static double toGain (double factor) { return factor; }
};

/** ... or in decibels. */
struct DecibelUnit
{
    static constexpr double unity = 0;
    static double toGain (double dB) { return decibels::toGain (dB); }
};
