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
        bands.push_back ({ kind.type, { 1000.0, 0.0, kind.q } });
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

void EngineOutputFilter::setFrequency (int band, double hz)
{
    bands[(size_t) band].wanted.frequency = withinLimits (hz, 0.1, 1e6);
}

void EngineOutputFilter::setGain (int band, double dB)
{
    bands[(size_t) band].wanted.gainDb = withinLimits (dB, -200.0, 200.0);
}

void EngineOutputFilter::process (stereobuffer& block, int count)
{
    playSwept (bands, count,
               [&] (int start, int end)
               {
                   for (int channel = 0; channel < block.channelsInUse; ++channel)
                   {
                       float* const samples = block.getChannels()[(size_t) channel];
                       for (int index : runOrder)
                       {
                           auto& band = bands[(size_t) index];
                           if (bandKinds[index].firstOrder)
                               for (int i = start; i < end; ++i)
                                   samples[i] = band.onePoleStep (samples[i], channel);
                           else
                               for (int i = start; i < end; ++i)
                                   samples[i] = band.processSample (samples[i], channel);
                       }
                   }
               });
}
