#pragma once

#include "dsp/genfilter.h"

/** The bass that a directional microphone gains as it comes close to the speaker: a fixed or position-dependent low
    shelf, and then a part of the signal from below 12.5 Hz on added to it. */
template <typename T>
class MicrophoneProximity
{
public:
    MicrophoneProximity()
    {
        shelf.resetToNone();
        setBass (44100, 0, 0);
    }

    genfilter<T> shelf;

    /** `bass` is how much is added; the direct sound gives way to it by `share`. */
    void setBass (double sampleRate, double bass, double share)
    {
        lowPass.setLowPass (sampleRate, 12.5, 0.5);
        bassGain = static_cast<T> (bass);
        directGain = static_cast<T> (1 / (1 + bass * share));
    }

    T process (T x, int channel)
    {
        const T direct = shelf.onePoleStep (x, channel) * directGain;
        return direct + bassGain * lowPass.onePoleStep (direct, channel);
    }

    void clearHistory()
    {
        shelf.clearHistory();
        lowPass.clearHistory();
    }

private:
    genfilter<T> lowPass;
    T bassGain = 0, directGain = 1;
};
