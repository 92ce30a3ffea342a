#pragma once

#include <juce_audio_devices/juce_audio_devices.h>

/** The MIDI inputs that the player ticked. They stay ticked while they are away, and are listened to again when they
    come back. */
class MidiInputs
{
public:
    explicit MidiInputs (juce::AudioDeviceManager& manager) : devices (manager) {}

    void read (const juce::XmlElement& deviceSetup);
    void write (juce::XmlElement& deviceSetup) const;
    bool isEmpty() const { return chosen.isEmpty(); }

    void choose (const juce::MidiDeviceInfo& input, bool isWanted);
    void connect();
    /** Those that have been there all the time stay as they are. */
    void connectNewOnes();

private:
    void connectAllBut (juce::Array<juce::MidiDeviceInfo> connected);

    juce::AudioDeviceManager& devices;
    juce::Array<juce::MidiDeviceInfo> chosen, there;
};
