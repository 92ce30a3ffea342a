#include "engine/audio/formatmanager.h"

#include "engine/audio/opusformat.h"

jAudioFormatManager::jAudioFormatManager()
{
    registerFormat (new OggOpusAudioFormat(), false);
    registerBasicFormats();
}

juce::AudioFormatManager& jAudioFormatManager::getInstance()
{
    static juce::CriticalSection lock;
    static juce::WeakReference<jAudioFormatManager> instance;
    const juce::ScopedLock scoped (lock);

    if (instance == nullptr)
        instance = new jAudioFormatManager(); // which JUCE deletes when it shuts down

    return *instance;
}
