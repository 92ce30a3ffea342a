#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

/** Reads WAV files that may come from anywhere. JUCE believes the sizes that a file gives its notes and markers, and
    would look for gigabytes of them in a file of a few bytes. */
class SafeWavFormat : public juce::WavAudioFormat
{
public:
    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override;
};
