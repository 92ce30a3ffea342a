#pragma once

#include <juce_core/juce_core.h>

#include "dsp/alignedbuffer.h"

/** Whether a file holds sound that can be read. */
bool isRecording (const juce::File& file);

struct AudioFileOptions
{
    bool mono = true;          ///< takes the mean of the channels
    int maxMs = 0;             ///< 0 or less reads the whole file
    bool reportMissing = true; ///< tells the user of a file that can't be opened, as of every other failure
    bool antiAlias = true;     ///< limits the band to 20 kHz around the change of rate
};

/** Reads an audio file, or an entry of an archive that stands where its folder would be, at the wanted sample rate.
    Only stereo fills the right buffer; else it is empty.

    Returns the number of samples in each channel, 0 after a failure. */
int loadAudioFileToBuffers (const juce::String& path, alignedbuffer<float>& left, alignedbuffer<float>& right,
                            double targetRate, const AudioFileOptions& options = {});

/** The same for whoever needs one channel only. Empty after a failure. */
alignedbuffer<float> loadMonoAudioFile (const juce::String& path, double targetRate,
                                        const AudioFileOptions& options = {});
