#pragma once

#include "dsp/alignedbuffer.h"
#include <juce_core/juce_core.h>

// Files with the ending ".actprofile": the long-term magnitude spectrum of an instrument or a preset.

/** Reads a profile. False, with the stream where it was, when it is none or damaged. Profiles of the method that came
    before are good too, but with `showMessages` the player hears of it. */
bool readActProfile (juce::InputStream& stream, double& sampleRate, alignedbuffer<double>& spectrum, bool showMessages,
                     const juce::String& path);

/** Replaces the file as a whole. */
juce::Result writeActProfile (const juce::File& file, double sampleRate, const alignedbuffer<double>& spectrum);

/** The profile that stands beside a recording: its path with the ending of a profile. */
juce::String getActProfilePath (const juce::String& path);
