#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

/** The one list of audio formats that everything reads with: Ogg Opus first, then JUCE's own. */
class jAudioFormatManager : public juce::AudioFormatManager, public juce::DeletedAtShutdown
{
public:
    jAudioFormatManager();
    ~jAudioFormatManager() override;

    static juce::AudioFormatManager& getInstance();

private:
    JUCE_DECLARE_WEAK_REFERENCEABLE (jAudioFormatManager)
};
