#pragma once

#include <alsa/asoundlib.h>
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
    /** From now on, connectNewOnes() knows what has started. */
    void start();
    void connect();
    /** Those that have started since the last time. The others stay as they are. */
    void connectNewOnes();

private:
    void connect (const std::function<bool (const juce::MidiDeviceInfo&)>& isDue);

    juce::AudioDeviceManager& devices;
    juce::Array<juce::MidiDeviceInfo> chosen;
    std::unique_ptr<snd_seq_t, int (*) (snd_seq_t*)> announcements{ nullptr, snd_seq_close };
};
