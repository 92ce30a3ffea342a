#pragma once

#include <atomic>
#include <juce_audio_utils/juce_audio_utils.h>

/** Plays the processor through the sound device, and tells the player when that has stopped by itself: it was pulled
    out, or its sound server went away. Not every kind of device notices, but none asks for sound any more. */
class WatchedPlayer : public juce::AudioProcessorPlayer, private juce::Timer
{
public:
    /** The devices outlive it. */
    explicit WatchedPlayer (juce::AudioDeviceManager& devices);

    void audioDeviceIOCallbackWithContext (const float* const* inputs, int inputCount, float* const* outputs,
                                           int outputCount, int length,
                                           const juce::AudioIODeviceCallbackContext&) override;

private:
    void timerCallback() override;

    juce::AudioDeviceManager& devices;
    std::atomic<int> blocks{ 0 };
    int lastBlocks = 0, silentChecks = 0;
};
