/*
 * Offers ALSA to JUCE's device handling through an inner type that each scan replaces with a new
 * one.
 */
#pragma once

#include <juce_audio_devices/juce_audio_devices.h>

/** ALSA's devices as they are now: JUCE looks for them only once. */
class AlsaDevices : public juce::AudioIODeviceType
{
public:
    AlsaDevices() : AudioIODeviceType ("ALSA") {}

    void scanForDevices() override;
    juce::StringArray getDeviceNames (bool wantInputs) const override { return found->getDeviceNames (wantInputs); }
    int getDefaultDeviceIndex (bool forInput) const override { return found->getDefaultDeviceIndex (forInput); }
    int getIndexOfDevice (juce::AudioIODevice* device, bool asInput) const override;
    bool hasSeparateInputsAndOutputs() const override { return true; }
    juce::AudioIODevice* createDevice (const juce::String& output, const juce::String& input) override;

private:
    /* Null until the first scan; the methods above use it without a check, so scanForDevices has
       to be called before them. */
    std::unique_ptr<juce::AudioIODeviceType> found;
};
