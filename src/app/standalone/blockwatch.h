#pragma once

#include <atomic>
#include <juce_audio_devices/juce_audio_devices.h>

/** Counts the blocks of sound that a device asks for: no other sign of life is the same for all kinds of devices. */
class BlockWatch
{
public:
    void count() { ++blocks; } ///< the audio thread
    /** The blocks before a device starts may have been shorter ones. */
    void countAnew() { blocks = 0; }

    enum class Pace
    {
        silent,
        steady,
        tooFast
    };
    /** Since the last look. There may be no device. */
    Pace look (juce::AudioIODevice* device);

private:
    std::atomic<int> blocks{ 0 };
    double lastTime = 0, ahead = 0; ///< in seconds
};
