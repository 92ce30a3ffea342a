#pragma once

#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_events/juce_events.h>

/** The one list of audio formats that everything reads with: Ogg Opus first, then JUCE's own. */
class jAudioFormatManager : public juce::AudioFormatManager, public juce::DeletedAtShutdown
{
public:
    static juce::AudioFormatManager& getInstance();

private:
    jAudioFormatManager();

    JUCE_DECLARE_WEAK_REFERENCEABLE (jAudioFormatManager)
};

/** Reads the first channels of a recording, as far as its samples can be played. */
bool readPlayable (juce::AudioFormatReader& reader, float* const* destinations, int numChannels, int start, int count);
