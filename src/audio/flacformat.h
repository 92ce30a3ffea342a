#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

/** Reads FLAC files that may come from anywhere. JUCE's reader crashes where a frame has fewer channels than the
    beginning of its file says, and takes any rate and length that a damaged file gives itself in its middle. */
class SafeFlacFormat : public juce::FlacAudioFormat
{
public:
    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override;
};
