#pragma once

#include "common/decibels.h"

#include <algorithm>
#include <cmath>

/** How a circuit's parameter states a gain: as a factor ... */
struct FactorUnit
{
    static constexpr double unity = 1;

    /** A damaged preset may ask for any gain. Beyond 120 dB, floats would end as infinity and then as no number. */
    static double toGain (double factor)
    {
        constexpr double loudest = 1e6;
        return std::isnan (factor) ? 0 : std::clamp (factor, -loudest, loudest);
    }
};

/** ... or in decibels. */
struct DecibelUnit
{
    static constexpr double unity = 0;
    static double toGain (double dB) { return FactorUnit::toGain (decibels::toGain (dB)); }
};
