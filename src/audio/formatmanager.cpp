#include "audio/formatmanager.h"

#include <algorithm>
#include <cmath>

#include "audio/mp3format.h"
#include "audio/opusformat.h"
#include "audio/soundonlystream.h"
#include "common/playablesample.h"

namespace
{
/** A recording that stays what it was when it was opened: some readers take whatever its middle says about its rate,
    its length and its channels. */
class SteadyReader : public juce::AudioFormatReader
{
public:
    explicit SteadyReader (juce::AudioFormatReader* opened)
        : AudioFormatReader (nullptr, opened->getFormatName()), reader (opened)
    {
        sampleRate = reader->sampleRate;
        bitsPerSample = reader->bitsPerSample;
        lengthInSamples = reader->lengthInSamples;
        numChannels = reader->numChannels;
        usesFloatingPointData = reader->usesFloatingPointData;
    }

    bool readSamples (int* const* destinations, int count, int offset, juce::int64 start, int length) override
    {
        for (int channel = 0; channel < count; ++channel)
            if (destinations[channel] != nullptr) // else a channel that has ended would hold anything
                std::fill_n (destinations[channel] + offset, length, 0);
        return reader->readSamples (destinations, count, offset, start, length);
    }

private:
    const std::unique_ptr<juce::AudioFormatReader> reader;
};

/** A format whose recordings are never longer than their files can hold: a damaged header may promise gigabytes. */
template <class Format>
class HonestFormat : public Format
{
public:
    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override
    {
        const auto bytes = (double) stream->getTotalLength();
        auto* const reader = Format::createReaderFor (stream, deleteStreamIfOpeningFails);
        if (reader == nullptr)
            return nullptr;

        if (bytes >= 0)
        {
            // No format packs silence more densely than FLAC: 65535 samples into a frame of ten bytes. JUCE divides by
            // the bytes that a sample takes, even when there are none.
            const auto bits = reader->bitsPerSample * reader->numChannels;
            const double samplesPerByte = this->isCompressed() ? 6553.5 : bits < 8 ? 0.0 : 8.0 / bits;
            reader->lengthInSamples =
                std::min (reader->lengthInSamples, (juce::int64) std::ceil (bytes * samplesPerByte));
        }
        return new SteadyReader (reader);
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
        const bool isVorbis = reader.getFormatName().startsWith ("Ogg"); // which a WAV file may hold, too
        return isVorbis || (reader.usesFloatingPointData ? bits == 32 : bits > 0 && bits % 8 == 0);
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
