#pragma once

#include "app/standalone/interfacewatch.h"

#include <juce_audio_devices/juce_audio_devices.h>

/** The sound and MIDI devices that the player chose. They may go away and come back: he pulls a cable, his sound server
    starts anew, another program holds the interface, or it wasn't there yet. So the choice is kept until he chooses
    something else, and what doesn't play is looked after every two seconds. He is told when the sound has stopped.

    Only at the start may another device play in the place of the chosen one, or of none. Later nothing takes over by
    itself: a guitar that suddenly comes in by the microphone of a laptop howls. */
class SoundDevices : public juce::AudioDeviceManager, private juce::Timer
{
public:
    /** The folder is where the system lists its sound cards. */
    explicit SoundDevices (const juce::File& soundCards = juce::File ("/proc/asound")) : interfaces (soundCards) {}

    /** Opens what was chosen last. While that is away, or when nothing was chosen, the machine's own device plays. */
    void open (const juce::XmlElement* lastChoice);
    /** What the next start opens. Null while nothing was ever chosen. */
    std::unique_ptr<juce::XmlElement> getChoice() const;

    /** Returns why it can't be opened. The last choice then holds. What another program holds is waited for. */
    juce::String choose (const AudioDeviceSetup& setup);
    /** False, with everything as it was, when there is no device of that type. */
    bool chooseType (const juce::String& name);
    void chooseMidiInput (const juce::MidiDeviceInfo& input, bool isWanted);
    bool hasMidiInput() const { return !midiInputs.isEmpty(); }
    /** While what was chosen is waited for. */
    juce::String getAwaitedName (bool isInput) const;

    /** Looks at once, for a player who does so, too. */
    void bringBack();
    void reopen();

    /** The audio thread, for each block: no other sign of life is the same for all kinds of devices. */
    void countBlock() { ++blocks; }
    /** To be told when a device starts: the blocks before it may have been shorter ones. */
    void countAnew() { blocks = 0; }
    /** The audio thread: what comes in is no guitar any more. */
    bool isInterfacePulledOut() const { return interfaces.isPulledOut(); }

    void createAudioDeviceTypes (juce::OwnedArray<juce::AudioIODeviceType>& types) override;

private:
    void timerCallback() override;
    bool isAheadOfTime (juce::AudioIODevice& device, int played);
    bool isConnected (juce::AudioIODevice& device) const;
    void followWish();
    void followWhatPlays (juce::AudioIODevice& device);
    void followSilence();
    void tell (const juce::String& text);

    enum class Presence
    {
        away,
        held, ///< by another program, or its sound server doesn't run
        free
    };
    Presence look (const juce::String& type, const juce::String& output, const juce::String& input);
    Presence look (const juce::XmlElement& setup);
    juce::AudioIODeviceType* scanType (const juce::String& name);

    void await (std::unique_ptr<juce::XmlElement> setup);
    void keepChoice (std::unique_ptr<juce::XmlElement> setup);
    std::unique_ptr<juce::XmlElement> describe (const AudioDeviceSetup& setup) const;
    bool isSilenceChosen() const;
    /** What plays, or should. Null while nothing was ever chosen or has played. */
    const juce::XmlElement* getWanted() const { return standIn != nullptr ? standIn.get() : choice.get(); }
    void openSetup (const juce::XmlElement& setup);
    void openDefault();
    void connectMidiInputs (bool onlyNewOnes);

    std::unique_ptr<juce::XmlElement> choice;  ///< without the MIDI inputs
    std::unique_ptr<juce::XmlElement> wish;    ///< the next choice, while another program holds it
    std::unique_ptr<juce::XmlElement> standIn; ///< the machine's own device, when it plays in place of the choice
    bool hasPlayed = false;                    ///< any device
    Presence presence = Presence::away;        ///< of the choice, when it was looked for last
    juce::Array<juce::MidiDeviceInfo> midiInputs, midiInputsThere;

    InterfaceWatch interfaces;
    std::atomic<int> blocks{ 0 };
    double lastTime = 0, ahead = 0; ///< in seconds
    int silentChecks = 0;
    juce::String notice; ///< what the player was told about the silence
};
