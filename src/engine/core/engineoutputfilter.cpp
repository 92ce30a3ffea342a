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
    for (size_t i = 0; i < bands.size(); ++i)
    {
        bands[i].type = bandKinds[i].type;
        bands[i].q = bandKinds[i].q;
    }
}

void EngineOutputFilter::setSampleRate (double sampleRate)
{
    for (auto& band : bands)
    {
        band.sampleRate = sampleRate;
        band.clearHistory();
        band.updateCoefficients();
    }
}

void EngineOutputFilter::setFrequency (int index, double hz)
{
    auto& band = bands[(size_t) index];
    if (band.frequency != hz)
    {
        band.frequency = hz;
        band.updateCoefficients();
    }
}

void EngineOutputFilter::setGain (int index, double dB)
{
    auto& band = bands[(size_t) index];
    if (band.gainDb != dB)
    {
        band.gainDb = dB;
        band.updateCoefficients();
    }
}

void EngineOutputFilter::process (stereobuffer& block, int count)
{
    for (int channel = 0; channel < block.channelsInUse; ++channel)
    {
        float* const samples = block.getChannels()[(size_t) channel];
        for (int index : runOrder)
        {
            auto& band = bands[(size_t) index];
            if (bandKinds[index].firstOrder)
                for (int i = 0; i < count; ++i)
                    samples[i] = band.onePoleStep (samples[i], channel);
            else
                for (int i = 0; i < count; ++i)
                    samples[i] = band.processSample (samples[i], channel);
        }
    }
}
