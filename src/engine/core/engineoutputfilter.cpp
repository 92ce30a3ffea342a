#include "engine/core/engineoutputfilter.h"

namespace
{
struct Band
{
    const char* type;
    double q;
    bool firstOrder;
};

/** In the order in which they play. */
constexpr Band bandKinds[EngineOutputFilter::bandCount] = {
    { "hp", 0.5, true },   { "lp", 0.7f, false }, { "lsm", 0.5, true },  { "hsm", 0.5, true },
    { "eq", 0.33, false }, { "eq", 0.33, false }, { "eq", 0.33, false },
};

constexpr size_t places[] = { 0, 2, 4, 5, 6, 3, 1 }; ///< of the bands, from the lowest to the highest
} // namespace

EngineOutputFilter::EngineOutputFilter()
{
    for (const auto& kind : bandKinds)
        bands.push_back ({ kind.type, { 1000.0, 0.0, kind.q }, kind.firstOrder });
}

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
