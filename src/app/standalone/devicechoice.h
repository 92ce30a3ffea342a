#pragma once

#include <juce_audio_devices/juce_audio_devices.h>
#include <optional>

/** A sound device with all that was chosen for it. Files hold it as JUCE writes it. */
struct DeviceChoice
{
    /** Nothing where the file holds none. */
    static std::optional<DeviceChoice> read (const juce::XmlElement& deviceSetup);
    std::unique_ptr<juce::XmlElement> toXml() const;

    juce::String getName() const
    {
        return setup.outputDeviceName.isNotEmpty() ? setup.outputDeviceName : setup.inputDeviceName;
    }
    bool isSilence() const { return getName().isEmpty(); }

    juce::String type;
    juce::AudioDeviceManager::AudioDeviceSetup setup{};
    bool isPlayers = true; ///< else the machine's own, which plays until he chooses one
};
