/*
 * Passes settings to seven swept bands and plays them in turn. Callers number bands by pitch,
 * while the array has playing order: band 1 is "lsm" at index 2, band 6 "lp" at index 1.
 */
#include "engine/core/engineoutputfilter.h"

static constexpr size_t places[] = { 0, 2, 4, 5, 6, 3, 1 }; ///< of the bands, from the lowest to the highest

void EngineOutputFilter::setSampleRate (double sampleRate)
{
    for (auto& band : bands)
        band.setSampleRate (sampleRate);
}

void EngineOutputFilter::restart()
{
    for (auto& band : bands)
        band.clearHistory();
}

void EngineOutputFilter::setFrequency (int band, double hz) { bands[places[band]].setFrequency (hz); }

void EngineOutputFilter::setGain (int band, double dB) { bands[places[band]].setGain (dB); }

void EngineOutputFilter::runOutputFilter (stereobuffer& block, int count) { playSwept (bands, block, count); }
