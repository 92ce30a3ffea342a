#pragma once

#include "common/glide.h"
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
        setBass (44100, 0, 0, 0);
    }

    genfilter<T> shelf;

    static constexpr int glideLength = 1024; ///< samples, while somebody moves the microphone

    /** `bass` is how much is added; the direct sound gives way to it by `share`. */
    void setBass (double sampleRate, double bass, double share, int samples = glideLength)
    {
        lowPass.setLowPass (sampleRate, 12.5, 0.5);
        bassGain.glideTo (static_cast<T> (bass), samples);
        directGain.glideTo (static_cast<T> (1 / (1 + bass * share)), samples);
    }

    T process (T x, int channel)
    {
        if (channel == 0)
        {
            bassGain.next();
            directGain.next();
        }
        const T direct = shelf.onePoleStep (x, channel) * directGain.get();
        return direct + bassGain.get() * lowPass.onePoleStep (direct, channel);
    }

    /** Starts from rest, where the microphone shall be. */
    void clearHistory()
    {
        shelf.clearHistory();
        lowPass.clearHistory();
        bassGain.jumpTo (bassGain.getTarget());
        directGain.jumpTo (directGain.getTarget());
    }

private:
    genfilter<T> lowPass;
    glide<T> bassGain{ T (0) }, directGain{ T (1) };
};
