#pragma once

#include "engine/core/sweptfilter.h"
#include "engine/modules/stereobuffer.h"
#include <atomic>
#include <vector>

/** The equaliser behind the chains: a high-pass, two shelves, three bells and a low-pass. */
class EngineOutputFilter
{
public:
    static constexpr int bandCount = 7;

    EngineOutputFilter();

    // Under the audio lock
    void setEnabled (bool shouldFilter) { enabled = shouldFilter; }
    bool isEnabled() const { return enabled; }
    void setSampleRate (double sampleRate);
    /** Starts from silence, as it is set then. */
    void restart();
    void setFrequency (int band, double hz);
    /** The first and the last band have no gain. */
    void setGain (int band, double dB);
    void runOutputFilter (stereobuffer& block, int count);

private:
    std::atomic<bool> enabled{ false };
    std::vector<SweptFilter> bands;
};
