/*
 * Keeps one shared list of audio formats, made at the first request, and reads blocks of samples
 * from a reader, passing each sample through playableSample.
 */
#include "engine/audio/formatmanager.h"

#include <algorithm>

#include "common/playablesample.h"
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

    // The weak reference turns null when the manager is deleted, so a later call builds a new one
    // instead of returning a dead object.
    if (instance == nullptr)
        instance = new jAudioFormatManager(); // which JUCE deletes when it shuts down

    return *instance;
}

bool readPlayable (juce::AudioFormatReader& reader, float* const* destinations, int numChannels, int start, int count)
{
    if (!reader.read (destinations, numChannels, start, count))
        return false;

    for (int channel = 0; channel < numChannels; ++channel)
        std::transform (destinations[channel], destinations[channel] + count, destinations[channel], playableSample);

    return true;
}
