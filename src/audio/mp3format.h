#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

/** Reads MP3 files that may come from anywhere. JUCE's own decoder writes beyond its tables where a frame is damaged.
 */
class SafeMp3Format : public juce::AudioFormat
{
public:
    SafeMp3Format() : AudioFormat ("MP3 file", ".mp3") {}

    juce::Array<int> getPossibleSampleRates() override { return {}; }
    juce::Array<int> getPossibleBitDepths() override { return {}; }
    bool canDoStereo() override { return true; }
    bool canDoMono() override { return true; }
    bool isCompressed() override { return true; }

    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override;

    /** There is no writer. */
    using AudioFormat::createWriterFor;
    juce::AudioFormatWriter* createWriterFor (juce::OutputStream*, double, unsigned int, int,
                                              const juce::StringPairArray&, int) override
    {
        return nullptr;
    }
};
