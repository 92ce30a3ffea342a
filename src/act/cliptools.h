#pragma once

#include "dsp/alignedbuffer.h"
#include <juce_core/juce_core.h>

/** What cloning does with recordings: mono, one buffer each. */
namespace cliptools
{
/** Below this level a recording counts as silent: -36 dB. */
constexpr float silenceLevel = 0.0156237185f;

/** The whole recording at that sample rate; empty after a failure. */
alignedbuffer<float> loadClipMono (const juce::String& path, double sampleRate, bool reportFailure = true);
/** A template of the data folder, with a peak of 1. Empty, without a word, when it isn't installed. */
alignedbuffer<float> loadTemplate (const juce::String& name, double sampleRate);
juce::File getTemplateFile (const juce::String& name);

alignedbuffer<float> cut (const alignedbuffer<float>& source, int start, int length);
/** From `margin` samples before the first sound to as many behind the last one. */
alignedbuffer<float> trimSilence (const alignedbuffer<float>& source, int margin);
/** The sample of a recording at which an amplifier begins to answer what was played: nowhere else do both fit so well,
    though the answer is bent and may be turned over. */
int findPlaying (const alignedbuffer<float>& played, const alignedbuffer<float>& recording);
void append (alignedbuffer<float>& destination, const alignedbuffer<float>& source, int fadeIn = 0, int fadeOut = 0);
/** Silence stays silence. */
void normaliseToRms (alignedbuffer<float>& buffer, double rms);

/** Where the player chose a file last, under that option; the documents at first. */
juce::File readLastFolder (const juce::String& option);
/** Replaces the file as a whole. */
juce::Result writeWav (const juce::File& file, const alignedbuffer<float>& buffer, double sampleRate, int bits);
} // namespace cliptools
