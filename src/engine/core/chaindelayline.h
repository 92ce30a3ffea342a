#pragma once

#include "dsp/alignedbuffer.h"
#include <array>

/** Holds one chain back by up to some milliseconds, to line it up with the other one. A new delay is reached like a
    tape that changes its speed. */
class chainDelayLine
{
public:
    /** Empty, and standing at no delay at all: it glides to the wanted one. */
    void prepare (double sampleRate, double maximumMs);
    void setDelayMs (double newDelayMs);
    /** Empty, and where it shall be. */
    void restart();
    /** In samples, once it has got there. */
    int getDelay() const { return target + 1; }
    void process (float* samples, int count, int channel);

private:
    static constexpr float slewLimit = 0.15f; // samples per sample

    struct Channel
    {
        alignedbuffer<float> samples;
        int writeIndex = 0;
        float delay = 0.0f;
    };
    std::array<Channel, 2> channels;
    int length = 0;
    int target = 1; // samples; the smallest delay is 1, and reading behind the write position adds another
    double rate = 44100.0, delayMs = 0.0;
};
