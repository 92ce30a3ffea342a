#pragma once

#include <cmath>

/** What a sample leaves of the control voltages in some pedals: 0.999 at 48 kHz, and as much in the same time above it.
 */
template <typename T>
T getControlDecay (T sampleRate)
{
    return sampleRate > 48000 ? std::pow (T (0.999), 48000 / sampleRate) : T (2.08125e-5) * sampleRate;
}
