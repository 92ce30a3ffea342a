#pragma once

#include <juce_core/juce_core.h>

/** A WAV or AIFF file with nothing but its format and its sound. JUCE also collects the notes, markers and texts of
    such a file, which nobody here needs. It believes whatever they say about their number and size: a kilobyte can
    keep it busy for minutes. */
class SoundOnlyStream : public juce::InputStream
{
public:
    /** Borrows the file, which has to begin where it stands. */
    explicit SoundOnlyStream (juce::InputStream& file);

    /** Other files are empty here. */
    bool isWavOrAiff() const { return isChunked; }
    /** The number under which all programs know the coding of a WAV file. */
    int getCoding() const { return coding; }

    /** Deletes the file with this stream. */
    void takeOwnership() { owned.reset (&source); }

    juce::int64 getTotalLength() override { return (juce::int64) head.getSize() + soundSize; }
    juce::int64 getPosition() override { return position; }
    bool setPosition (juce::int64 newPosition) override;
    bool isExhausted() override { return position >= getTotalLength(); }
    int read (void* destination, int size) override;

private:
    juce::InputStream& source;
    std::unique_ptr<juce::InputStream> owned;
    bool isChunked = false;
    int coding = 0;
    juce::MemoryBlock head; ///< all that stands before the sound
    juce::int64 soundStart = 0, soundSize = 0, position = 0;
};
