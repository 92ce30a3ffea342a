#include "audio/formatmanager.h"

#include <algorithm>
#include <cmath>

#include "audio/mp3format.h"
#include "audio/opusformat.h"
#include "audio/wavformat.h"
#include "common/playablesample.h"

namespace
{
/** A format whose recordings are never longer than their files can hold: a damaged header may promise gigabytes. */
template <class Format>
class HonestFormat : public Format
{
public:
    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override
    {
        const auto bytes = (double) stream->getTotalLength();
        auto* const reader = Format::createReaderFor (stream, deleteStreamIfOpeningFails);
        if (reader != nullptr && bytes >= 0)
        {
            // No format packs silence more densely than FLAC: 65535 samples into a frame of ten bytes. JUCE divides by
            // the bytes that a sample takes, even when there are none.
            const auto bits = reader->bitsPerSample * reader->numChannels;
            const double samplesPerByte = this->isCompressed() ? 6553.5 : bits < 8 ? 0.0 : 8.0 / bits;
            reader->lengthInSamples =
                std::min (reader->lengthInSamples, (juce::int64) std::ceil (bytes * samplesPerByte));
        }
        return reader;
    }
};
} // namespace

jAudioFormatManager::jAudioFormatManager()
{
    registerFormat (new HonestFormat<OggOpusAudioFormat>(), false);
    registerFormat (new HonestFormat<SafeWavFormat>(), true);
    registerFormat (new HonestFormat<juce::AiffAudioFormat>(), false);
    registerFormat (new HonestFormat<juce::FlacAudioFormat>(), false);
    registerFormat (new HonestFormat<juce::OggVorbisAudioFormat>(), false);
    registerFormat (new HonestFormat<SafeMp3Format>(), false);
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
