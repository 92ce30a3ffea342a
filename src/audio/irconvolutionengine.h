#pragma once

#include <juce_core/juce_core.h>

#include "audio/convolver.h"
#include "audio/directconvolver.h"
#include "dsp/alignedbuffer.h"

/** A stereo signal through an impulse response of one or two channels, without delay.

    The start of the impulse, the head, runs sample by sample, and the rest in blocks that are as long as the head: what
    a block has to add is ready when its first sample is due.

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
        `normalise` brings the impulse to the reference level. Without `reset` the signal runs on through the new
        impulse, unless that has another length. */
    bool setImpulse (const alignedbuffer<float>* left, const alignedbuffer<float>* right, double sampleRate, bool mono,
                     int tailBlockSize, bool normalise, bool reset);

    /** Installs an impulse from an audio file, read at the given rate. `maxMs` of 0 or less reads as much as
        an impulse can be long, a minute. */
    bool loadFile (const juce::String& path, double sampleRate, bool mono, int maxMs, int tailBlockSize,
                   bool normalise);

    /** Passes the signal unchanged. */
    void clearToUnit();

    /** Silences what still sounds. */
    void reset();

    bool isLoaded() const { return loaded; }

    /** One sample of channel 0 (left) or 1 (right). */
    float processSample (float sample, int channel);

    /** The same for `count` samples of one channel, in place. */
    void processBlock (float* samples, int count, int channel);

    /** The longest head; a negative value leaves the choice to the engine. It changes the load, never the sound, except
        for 0: then the whole impulse plays in blocks, at twice its level and late by a block less one sample. */
    int maxHeadLength = 256;

private:
    struct Channel
    {
        DirectConvolver head;
        flipconvolver::Convolver tail;
        float nextFromTail = 0;
    };

    Channel channels[2];
    bool loaded = false;
};
