#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

/** Lets JUCE read Ogg Opus files. They always decode to 48 kHz, whatever rate was encoded. */
class OggOpusAudioFormat : public juce::AudioFormat
{
public:
    OggOpusAudioFormat() : AudioFormat ("Ogg-Opus file", ".opus") {}

    juce::Array<int> getPossibleSampleRates() override;
    juce::Array<int> getPossibleBitDepths() override { return { 32 }; }
    bool canDoStereo() override { return true; }
    bool canDoMono() override { return true; }
    bool isCompressed() override { return true; }
    juce::StringArray getQualityOptions() override;

    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override;

    /** There is no writer. */
    using AudioFormat::createWriterFor;
    juce::AudioFormatWriter* createWriterFor (juce::OutputStream*, double, unsigned int, int,
                                              const juce::StringPairArray&, int) override
    {
        return nullptr;
    }
};
