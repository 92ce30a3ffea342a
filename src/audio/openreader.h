#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

/** Makes the reader of a format, as JUCE wants it: it owns the stream from then on. Null when it finds no sound. */
template <class Reader>
juce::AudioFormatReader* openReader (juce::InputStream* stream, const juce::String& formatName,
                                     bool deleteStreamIfOpeningFails)
{
    auto reader = std::make_unique<Reader> (stream, formatName);

    if (reader->sampleRate > 0 && reader->lengthInSamples > 0)
        return reader.release();

    if (!deleteStreamIfOpeningFails)
        reader->input = nullptr;

    return nullptr;
}
