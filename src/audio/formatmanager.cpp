#include "audio/formatmanager.h"

#include <algorithm>

#include "audio/opusformat.h"
#include "audio/wavformat.h"
#include "common/playablesample.h"

jAudioFormatManager::jAudioFormatManager()
{
    registerFormat (new OggOpusAudioFormat(), false);
    registerFormat (new SafeWavFormat(), true);
    registerFormat (new juce::AiffAudioFormat(), false);
    registerFormat (new juce::FlacAudioFormat(), false);
    registerFormat (new juce::OggVorbisAudioFormat(), false);
    registerFormat (new juce::MP3AudioFormat(), false);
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

bool readPlayable (juce::AudioFormatReader& reader, float* const* destinations, int numChannels, int start, int count)
{
    // A frame that is larger than their buffer keeps JUCE's readers busy for ever.
    constexpr unsigned int mostChannels = 64, mostBits = 64;

    if (reader.numChannels > mostChannels || reader.bitsPerSample > mostBits ||
        !reader.read (destinations, numChannels, start, count))
        return false;

    for (int channel = 0; channel < numChannels; ++channel)
        std::transform (destinations[channel], destinations[channel] + count, destinations[channel], playableSample);

    return true;
}
