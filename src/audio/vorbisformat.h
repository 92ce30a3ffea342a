#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

/** Reads Ogg Vorbis files that may come from anywhere. The decoder makes all the tables that a file describes, and a
    kilobyte can describe gigabytes; JUCE's reader also expects each part of a file to have the channels of the first.
    Here a file is one recording, with tables as encoders make them. */
class SafeVorbisFormat : public juce::OggVorbisAudioFormat
{
public:
    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override;
};
