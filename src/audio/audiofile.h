#pragma once

#include <juce_core/juce_core.h>

#include "dsp/alignedbuffer.h"

namespace juce
{
class Component;
}

/** Whether a file holds sound that can be read. */
bool isRecording (const juce::File& file);

/** Reads an audio file, or an entry of an archive that stands where its folder would be, at the wanted sample rate.

    A stereo file fills both buffers; a mono file, or the mean of the channels with `mono`, leaves the right one empty.
    `maxMs` of 0 or less reads the whole file. `antiAlias` limits the band to 20 kHz around the change of rate.
    Failures are shown to the user; a file that can't be opened only with `reportMissing`.

    Returns the number of samples in each channel, 0 after a failure. */
int loadAudioFileToBuffers (const juce::String& path, alignedbuffer<float>& left, alignedbuffer<float>& right,
                            double targetRate, bool mono, int maxMs, juce::Component* messageParent, bool reportMissing,
                            bool antiAlias);
