#pragma once

#include <atomic>
#include <juce_audio_devices/juce_audio_devices.h>

/** The sound and MIDI devices that the player chose. They may go away and come back: he pulls a cable, his sound server
    starts anew, or the interface wasn't there yet. So the choice is kept until he chooses something else, and what
    doesn't play is looked after every two seconds. He is told when the sound has stopped. */
class SoundDevices : public juce::AudioDeviceManager, private juce::Timer
{
public:
    /** Opens what was chosen last. While that is away, or when nothing was chosen, the machine's own device plays. */
    void open (const juce::XmlElement* lastChoice);
    /** What the next start opens. Null while nothing was ever chosen. */
    std::unique_ptr<juce::XmlElement> getChoice() const;

    /** Returns why it can't be opened. The last choice then holds. */
    juce::String choose (const AudioDeviceSetup& setup);
    /** False, with everything as it was, when there is no device of that type. */
    bool chooseType (const juce::String& name);
    void chooseMidiInput (const juce::MidiDeviceInfo& input, bool isWanted);

    /** Looks at once, for a player who does so, too. */
    void bringBack();
    void reopen();

    /** The audio thread, for each block: no other sign of life is the same for all kinds of devices. */
    void countBlock() { ++blocks; }
    /** To be told when a device starts: the blocks before it may have been shorter ones. */
    void countAnew() { blocks = 0; }

    void createAudioDeviceTypes (juce::OwnedArray<juce::AudioIODeviceType>& types) override;

private:
    void timerCallback() override;
    bool isAheadOfTime (juce::AudioIODevice& device, int played);
    bool isConnected (juce::AudioIODevice& device) const;
    void replaceStandIn();

    juce::AudioIODeviceType* scanType (const juce::String& name);
    void keepChoice();
    bool isSilenceChosen() const;
    bool isChoiceThere();
    void openChoice();
    void openDefault();
    void connectMidiInputs (bool onlyNewOnes);

    std::unique_ptr<juce::XmlElement> choice; ///< without the MIDI inputs
    juce::Array<juce::MidiDeviceInfo> midiInputs, midiInputsThere;

    std::atomic<int> blocks{ 0 };
    double lastTime = 0, ahead = 0; ///< in seconds
    int silentChecks = 0;
    juce::String lastName;   ///< of the device that was open last
    bool hasStandIn = false; ///< another device plays until the chosen one comes
    bool wasChoiceThere = false;
};
