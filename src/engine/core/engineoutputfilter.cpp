#include "engine/core/engineoutputfilter.h"

namespace
{
struct Band
{
    const char* type;
    double q;
    bool firstOrder;
};

constexpr Band bandKinds[EngineOutputFilter::bandCount] = {
    { "hp", 0.5, true },   { "lsm", 0.5, true }, { "eq", 0.33, false }, { "eq", 0.33, false },
    { "eq", 0.33, false }, { "hsm", 0.5, true }, { "lp", 0.7f, false },
};

constexpr int runOrder[] = { 0, 6, 1, 5, 2, 3, 4 };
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

void EngineOutputFilter::setFrequency (int band, double hz) { bands[(size_t) band].setFrequency (hz); }

void EngineOutputFilter::setGain (int band, double dB) { bands[(size_t) band].setGain (dB); }

void EngineOutputFilter::runOutputFilter (stereobuffer& block, int count)
{
    playSwept (bands, count,
               [&] (int start, int end)
               {
                   for (int channel = 0; channel < block.channelsInUse; ++channel)
                       for (int index : runOrder)
                           bands[(size_t) index].process (block.getChannels()[(size_t) channel], start, end, channel);
               });
}
