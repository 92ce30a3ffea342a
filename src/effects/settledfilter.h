#pragma once

#include "dsp/filterdesign.h"

/** Starts one channel of a filter in the steady state of a constant signal. A filter that gets a new design while it
    sounds goes on from what it gave last; the memory of the old design would make a bang. */
template <class Design, int Channels>
void settleFilter (DesignedFilter<Design, Channels>& filter, double level, int channel)
{
    for (int s = 0; s < filter.stageCount; ++s)
    {
        const auto& c = filter.stages[(size_t) s];
        const double w = level / (1.0 + c.a1 + c.a2);
        filter.states[(size_t) channel].memory[(size_t) s] = { w, w };
        level = w * (c.b0 + c.b1 + c.b2);
    }
}
