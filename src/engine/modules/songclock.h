#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

/** Where the song is and how fast it goes, for plug-ins of other makers: as the host says it at the beginning of a
    block, and counted on from there. Without a host that knows it, the song runs on and on. */
class SongClock final : public juce::AudioPlayHead
{
public:
    /** The host may be null. In beats per minute. */
    void beginBlock (const juce::AudioPlayHead* host, double tempo, double sampleRate);
    void advance (int samples);
    /** The same moment, for what plays with so many samples for each. */
    SongClock resampled (double factor) const;

    juce::Optional<PositionInfo> getPosition() const override { return position; }

private:
    PositionInfo position;
    double rate = 0.0;
};
