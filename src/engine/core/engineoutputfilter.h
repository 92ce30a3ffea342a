#pragma once

#include "dsp/genfilter.h"
#include <array>

/** The equaliser behind the chains: a high-pass, two shelves, three bells and a low-pass. */
class engineoutputfilter
{
public:
    static constexpr int bandCount = 7;

    engineoutputfilter();

    // Under the audio lock
    void setEnabled (bool shouldFilter) { enabled = shouldFilter; }
    void setSampleRate (double sampleRate);
    void setFrequency (int band, double hz);
    /** The first and the last band have no gain. */
    void setGain (int band, double dB);
    void process (float* samples, int count, int channel);

private:
    bool enabled = false;
    std::array<genfilter<float>, bandCount> bands;
};
