#pragma once

#include "dsp/breakpoints.h"

#include <cmath>

/** What a knob does to a value of the circuit, over its positions from 0 to 1. */
using TaperCurve = std::span<const Breakpoint>;

/** 0 for what the tables call switched off, -200 dB and less. */
inline double decibelsToGain (double dB) { return dB >= -199.9 ? std::pow (10.0, dB / 20) : 0.0; }

/** The magnitude counts in dB, the sign turns the phase. */
inline double getSignedGain (double dB)
{
    return std::copysign (std::pow (10.0, std::abs (dB) / 20), dB < 0 ? -1.0 : 1.0);
}
