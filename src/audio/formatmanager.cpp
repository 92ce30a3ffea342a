#include "audio/formatmanager.h"

#include <algorithm>
#include <cmath>

#include "audio/flacformat.h"
#include "audio/mp3format.h"
#include "audio/opusformat.h"
#include "audio/soundonlystream.h"
#include "audio/vorbisformat.h"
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
                std::clamp<juce::int64> (reader->lengthInSamples, 0, (juce::int64) std::ceil (bytes * samplesPerByte));
        }
        return reader;
    }
};

/** A format of JUCE that only gets to see the sound. */
template <class Format>
class SoundOnlyFormat : public Format
{
    /** JUCE leaves out samples of other sizes, and takes whole numbers for real ones. */
    static bool isDecoded (const juce::AudioFormatReader& reader)
    {
        const auto bits = reader.bitsPerSample;
        return reader.usesFloatingPointData ? bits == 32 : bits > 0 && bits % 8 == 0;
    }

public:
    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override
    {
        auto* const sound = new SoundOnlyStream (*stream);
        std::unique_ptr<juce::AudioFormatReader> reader (Format::createReaderFor (sound, true));
        if (reader != nullptr && isDecoded (*reader))
        {
            sound->takeOwnership();
            return reader.release();
        }
        if (deleteStreamIfOpeningFails)
            delete stream;
        return nullptr;
    }
};
} // namespace

jAudioFormatManager::jAudioFormatManager()
{
    registerFormat (new HonestFormat<OggOpusAudioFormat>(), false);
    registerFormat (new HonestFormat<SoundOnlyFormat<juce::WavAudioFormat>>(), true);
    registerFormat (new HonestFormat<SoundOnlyFormat<juce::AiffAudioFormat>>(), false);
    registerFormat (new HonestFormat<SafeFlacFormat>(), false);
    registerFormat (new HonestFormat<SafeVorbisFormat>(), false);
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
