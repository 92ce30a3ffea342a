#pragma once

#include "app/standalone/blockwatch.h"
#include "app/standalone/devicechoice.h"
#include "app/standalone/interfacewatch.h"
#include "app/standalone/midiinputs.h"

#include <map>

/** The sound and MIDI devices that the player chose. They may go away and come back: he pulls a cable, his sound server
    starts anew, another program holds the interface, or it wasn't there yet. So the choice is kept until he chooses
    something else, and what doesn't play is looked after every two seconds. He is told when the sound has stopped.

    No other microphone ever takes the guitar's place by itself: that of a laptop howls. Only where nothing was chosen
    yet does the machine's own device play as a whole. */
class SoundDevices : public juce::AudioDeviceManager, private juce::Timer
{
public:
    /** The folder is where the system lists its sound cards. */
    explicit SoundDevices (const juce::File& soundCards = juce::File ("/proc/asound")) : interfaces (soundCards) {}

    /** Opens what was chosen last, or the machine's own device. */
    void open (const juce::XmlElement* lastChoice);
    /** What the next start opens. Empty while nothing is chosen. */
    std::unique_ptr<juce::XmlElement> getChoice() const;
    bool isAnyChosen() const { return isSoundChosen() || hasMidiInput(); }
    /** Called each time when that has changed. */
    std::function<void()> whenChosen = [] {};

    /** Returns why it can't be opened. The last choice then holds. What another program holds is waited for. */
    juce::String choose (const AudioDeviceSetup& setup);
    /** False, with everything as it was, when there is no device of that type. */
    bool chooseType (const juce::String& name);
    void chooseMidiInput (const juce::MidiDeviceInfo& input, bool isWanted);
    bool hasMidiInput() const { return !midiInputs.isEmpty(); }
    /** Why no board is heard, for the player. Empty when one is: MIDI comes with the sound. */
    juce::String explainMissingMidi() const;

    /** Null while what was chosen is waited for, even if loudspeakers stand in for it. */
    juce::AudioIODevice* getChosenDevice() const;
    /** Of what plays or is waited for. The system may not list it: it may be away, and some can't be found in use. */
    juce::String getDeviceName (bool isInput) const;

    /** Looks at once, for a player who does so, too. */
    void bringBack();
    void reopen();

    BlockWatch blocks;
    /** The audio thread: what comes in is no guitar any more. */
    bool isInterfacePulledOut() const { return interfaces.isPulledOut(); }

    void createAudioDeviceTypes (juce::OwnedArray<juce::AudioIODeviceType>& types) override;

private:
    enum class State
    {
        stoodInFor, ///< it hasn't been there since the start: loudspeakers play, if there are any, but no microphone
        playing,    ///< or silent for so short that nobody has looked yet
        awaited     ///< it has gone, or another program holds it: nothing else plays
    };
    void timerCallback() override;
    void followStandIn();
    void followWhatPlays (juce::AudioIODevice& device);
    void followSilence();
    void await();
    void awaitNext (const DeviceChoice& chosen);
    void returnToLast();

    enum class Presence
    {
        away,
        held, ///< by another program, or its sound server doesn't run
        free
    };
    Presence look (const juce::String& type, const juce::String& output, const juce::String& input);
    Presence look (const DeviceChoice&);
    juce::AudioIODeviceType* scanType (const juce::String& name);
    bool isConnected (juce::AudioIODevice& device) const;
    bool isPlaying() const;

    void want (const DeviceChoice&, State itsState = State::playing);
    DeviceChoice describe (AudioDeviceSetup setup) const;
    bool isSoundChosen() const { return wanted && wanted->isPlayers; }
    bool isSilenceChosen() const { return wanted && wanted->isSilence(); }
    bool openDevice (const DeviceChoice&);
    void openMachinesOwn();
    void openStandIn();
    juce::String explainSilence() const;
    void tell (const juce::String& text);

    State state = State::stoodInFor;
    std::optional<DeviceChoice> wanted;
    std::optional<DeviceChoice> last;   ///< plays on if the one that was chosen after it can't be had
    Presence presence = Presence::away; ///< of what is wanted, when it was looked for last
    int silentSeconds = 0;              ///< since something was heard or chosen
    int secondsStoodIn = 0;             ///< by another one, since the player chose: he may be about to choose more
    int secondsFree = 0;                ///< for which it could have been opened, while another one stands in
    juce::String notice;                ///< what the player was told about the silence

    /** What JUCE tries when the player comes back to a type. */
    std::map<juce::String, DeviceChoice> lastOfType;

    MidiInputs midiInputs{ *this };
    InterfaceWatch interfaces;
};
