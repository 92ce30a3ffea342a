#pragma once

#include <juce_core/juce_core.h>

#include "dsp/math/alignedbuffer.h"
#include "engine/audio/convolver.h"
#include "engine/audio/zerolatencyconvolver.h"

namespace juce
{
class Component;
}

/** A stereo signal through an impulse response of one or two channels, without delay.

    The owner installs impulses under its own lock and keeps processing out meanwhile. Until an impulse is installed,
    and after a failed installation, the signal passes unchanged.
*/
class irConvolutionEngine
{
public:
    irConvolutionEngine();

    /** Installs an impulse from buffers; `right` is null for a mono one. False, and the signal passes unchanged, when
        the left buffer is empty or the lengths differ.

        `mono` gives both channels the mean of a stereo impulse. `tailBlockSize` counts only when `maxHeadLength` is 0.
        `normalise` brings the impulse to the reference level. Without `reset` the sound runs on through the new
        impulse when its length allows it. */
    bool setImpulse (const alignedbuffer<float>* left, const alignedbuffer<float>* right, double sampleRate, bool mono,
                     int tailBlockSize, bool normalise, bool reset);

    /** Installs an impulse from an audio file, read at the given rate. `maxMs` of 0 or less reads the whole file. */
    bool loadFile (const juce::String& path, double sampleRate, bool mono, int maxMs, juce::Component* messageParent,
                   int tailBlockSize, bool normalise);

    /** Passes the signal unchanged. */
    void clearToUnit();

    /** Silences what still sounds. */
    void reset();

    bool isLoaded() const { return loaded; }

    /** One sample of channel 0 (left) or 1 (right). */
    float processSample (float sample, int channel);

    /** The same for `count` samples of one channel, in place. */
    void processBlock (float* samples, int count, int channel);

    /** The whole impulse of a channel in blocks, with their delay, where `maxHeadLength` was 0 at installation. */
    flipconvolver::Convolver& getTail (int channel) { return tails[channel]; }

    /** With 0 the whole impulse goes to the tails; any other value gives the response without delay. */
    int maxHeadLength = 256;

private:
    ZeroLatencyConvolver heads[2];
    flipconvolver::Convolver tails[2];
    bool tailOnly = false, loaded = false;
};

/** The smallest power of two not below n; 0 and negative numbers come back unchanged. */
int nextPowerOfTwo (int n);
