#pragma once

#include "app/standalone/sounddevices.h"

#include <juce_audio_utils/juce_audio_utils.h>

/** Plays the processor through the sound device, which hears of each block that it is alive. */
class WatchedPlayer : public juce::AudioProcessorPlayer
{
public:
    /** The devices outlive it. */
    explicit WatchedPlayer (SoundDevices& soundDevices) : devices (soundDevices) {}

    void audioDeviceAboutToStart (juce::AudioIODevice* device) override;
    void audioDeviceIOCallbackWithContext (const float* const* inputs, int inputCount, float* const* outputs,
                                           int outputCount, int length,
                                           const juce::AudioIODeviceCallbackContext&) override;

private:
    SoundDevices& devices;
    int longestBlock = 1;
};
