#pragma once

#include "engine/core/sweptfilter.h"
#include "engine/modules/stereobuffer.h"
#include <atomic>

/** The equaliser behind the chains: a high-pass, two shelves, three bells and a low-pass. */
class EngineOutputFilter
{
public:
    static constexpr int bandCount = 7;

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
    /** In the order in which they play. */
    std::array<SweptFilter, bandCount> bands{ { { "hp", { 1000.0, 0.0, 0.5 }, true },
                                                { "lp", { 1000.0, 0.0, 0.7f } },
                                                { "lsm", { 1000.0, 0.0, 0.5 }, true },
                                                { "hsm", { 1000.0, 0.0, 0.5 }, true },
                                                { "eq", { 1000.0, 0.0, 0.33 } },
                                                { "eq", { 1000.0, 0.0, 0.33 } },
                                                { "eq", { 1000.0, 0.0, 0.33 } } } };
};
