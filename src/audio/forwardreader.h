#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

/** A reader whose decoder only goes forwards, block by block. To go back it begins anew, which hardly anybody wants:
    recordings are read from their beginning to their end. */
class ForwardReader : public juce::AudioFormatReader
{
public:
    using AudioFormatReader::AudioFormatReader;

    bool readSamples (int* const* destinations, int numDestinations, int offset, juce::int64 start, int count) override;

protected:
    virtual void restart() = 0;
    /** Decodes the next samples and returns their number; 0 at the end. */
    virtual int decodeBlock() = 0;
    /** The samples of that block, as JUCE wants them: whole numbers, or real ones behind a pointer to whole numbers. */
    virtual const int* getBlock (int channel) const = 0;

private:
    juce::int64 blockStart = 0;
    int blockLength = 0;
};
