/*
 * Filters samples through a high shelf and a high-pass, then returns their mean square in dB.
 */
#pragma once

#include "dsp/genfilter.h"
#include <cmath>
#include <span>

/** Loudness as the ear weighs it, in dB. */
inline double measureLoudness (std::span<const float> samples, double rate)
{
    genfilter<double> head, rumble;
    head.setHighShelf (rate, 1700.0, 4.0, 1.0);
    rumble.setHighPass (rate, 40.0, 0.5);
    double sum = 0;
    for (const auto sample : samples)
    {
        const double heard = rumble.processSample (head.processSample (sample, 0), 0);
        sum += heard * heard;
    }
    /* The 1e-20 holds silence at -200 dB instead of minus infinity. */
    return 10 * std::log10 (sum / (double) samples.size() + 1e-20);
}
