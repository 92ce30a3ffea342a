#include "app/standalone/sounddevices.h"

#include "app/standalone/alsadevices.h"
#include "common/userdoor.h"

namespace
{
constexpr int channelsWanted = 2;

/** What the first start takes, and what a choice leaves open. Sound servers run at 48 kHz, and need twice as long when
    they have to convert another rate. */
juce::AudioDeviceManager::AudioDeviceSetup getPreferredSetup()
{
    juce::AudioDeviceManager::AudioDeviceSetup setup;
    setup.sampleRate = 48000;
    return setup;
}

struct DeviceNames
{
    juce::String output, input;
};

DeviceNames getNames (const juce::XmlElement& choice)
{
    const auto both = choice.getStringAttribute ("audioDeviceName");
    return { choice.getStringAttribute ("audioOutputDeviceName", both),
             choice.getStringAttribute ("audioInputDeviceName", both) };
}
} // namespace

void SoundDevices::createAudioDeviceTypes (juce::OwnedArray<juce::AudioIODeviceType>& types)
{
    AudioDeviceManager::createAudioDeviceTypes (types);
    for (int i = 0; i < types.size(); ++i)
        if (types[i]->getTypeName() == "ALSA")
            types.set (i, new AlsaDevices());
}

// What the player chose
void SoundDevices::open (const juce::XmlElement* lastChoice)
{
    if (lastChoice != nullptr)
    {
        for (const auto* input : lastChoice->getChildWithTagNameIterator ("MIDIINPUT"))
            midiInputs.add ({ input->getStringAttribute ("name"), input->getStringAttribute ("identifier") });
        if (lastChoice->hasAttribute ("deviceType"))
            choice = std::make_unique<juce::XmlElement> (*lastChoice);
    }
    if (choice != nullptr)
    {
        choice->deleteAllChildElements();
        openChoice();
    }
    if (getCurrentAudioDevice() == nullptr && !isSilenceChosen())
    {
        hasStandIn = choice != nullptr;
        wasChoiceThere = hasStandIn && isChoiceThere(); // but can't be opened
        openDefault();
    }
    connectMidiInputs (false);
    startTimer (1000);
}

std::unique_ptr<juce::XmlElement> SoundDevices::getChoice() const
{
    if (choice == nullptr && midiInputs.isEmpty())
        return nullptr;
    auto whole = choice != nullptr ? std::make_unique<juce::XmlElement> (*choice)
                                   : std::make_unique<juce::XmlElement> ("DEVICESETUP");
    for (const auto& input : midiInputs)
    {
        auto* const child = whole->createNewChildElement ("MIDIINPUT");
        child->setAttribute ("name", input.name);
        child->setAttribute ("identifier", input.identifier);
    }
    return whole;
}

juce::String SoundDevices::choose (const AudioDeviceSetup& setup)
{
    const auto error = setAudioDeviceSetup (setup, true);
    if (error.isEmpty())
        keepChoice();
    return error;
}

bool SoundDevices::chooseType (const juce::String& name)
{
    const auto* const type = scanType (name);
    if (type == nullptr || (type->getDeviceNames (false).isEmpty() && type->getDeviceNames (true).isEmpty()))
        return false;
    setCurrentAudioDeviceType (name, true);
    if (getCurrentAudioDevice() != nullptr)
        keepChoice();
    return true;
}

/** Only now: JUCE puts the device that stands in for the chosen one among the settings as soon as a MIDI input is
    connected. */
void SoundDevices::keepChoice()
{
    hasStandIn = false;
    silentChecks = 0; // those were of another device
    choice = createStateXml();
    if (choice != nullptr)
        choice->deleteAllChildElements();
}

void SoundDevices::chooseMidiInput (const juce::MidiDeviceInfo& input, bool isWanted)
{
    setMidiInputDeviceEnabled (input.identifier, isWanted);
    if (isWanted)
        midiInputs.addIfNotAlreadyThere (input);
    else
        midiInputs.removeFirstMatchingValue (input);
}

bool SoundDevices::isSilenceChosen() const
{
    return choice != nullptr && getNames (*choice).output.isEmpty() && getNames (*choice).input.isEmpty();
}

/** Without touching what plays. */
bool SoundDevices::isChoiceThere()
{
    auto* const type = scanType (choice->getStringAttribute ("deviceType"));
    if (type == nullptr)
        return false;
    const auto names = getNames (*choice);
    for (const bool isInput : { false, true })
        if (const auto& name = isInput ? names.input : names.output;
            name.isNotEmpty() && !type->getDeviceNames (isInput).contains (name))
            return false;

    // Some are listed while they are away, or while another program holds them.
    const std::unique_ptr<juce::AudioIODevice> device (type->createDevice (names.output, names.input));
    return device != nullptr && !device->getAvailableSampleRates().isEmpty();
}

/** What this kind of devices has now. */
juce::AudioIODeviceType* SoundDevices::scanType (const juce::String& name)
{
    for (auto* const type : getAvailableDeviceTypes())
        if (type->getTypeName() == name)
        {
            type->scanForDevices();
            return type;
        }
    return nullptr;
}

void SoundDevices::openChoice()
{
    const auto preferred = getPreferredSetup();
    initialise (channelsWanted, channelsWanted, choice.get(), false, {}, &preferred);
    connectMidiInputs (false); // JUCE has forgotten them
    hasStandIn = hasStandIn && getCurrentAudioDevice() == nullptr;
}

void SoundDevices::openDefault()
{
    for (auto* const type : getAvailableDeviceTypes())
        type->scanForDevices();
    const auto preferred = getPreferredSetup();
    initialise (channelsWanted, channelsWanted, nullptr, false, {}, &preferred);
}

/** A pulled cable ends a connection without a word, and the next one may have another identifier. Those that have been
    there all the time can stay as they are. */
void SoundDevices::connectMidiInputs (bool onlyNewOnes)
{
    if (midiInputs.isEmpty())
        return;
    const auto there = juce::MidiInput::getAvailableDevices(), before = std::exchange (midiInputsThere, there);
    juce::StringArray identifiers;
    for (auto& input : midiInputs)
    {
        const auto isIt = [&] (const juce::MidiDeviceInfo& other) {
            return other == input ||
                   (other.name == input.name && !there.contains (input) && !midiInputs.contains (other));
        };
        const auto* const found = std::find_if (there.begin(), there.end(), isIt);
        if (found == there.end() || (onlyNewOnes && before.contains (*found)))
            continue;
        setMidiInputDeviceEnabled (input.identifier, false);
        input = *found;
        identifiers.add (input.identifier);
    }
    for (const auto& identifier : identifiers)
        setMidiInputDeviceEnabled (identifier, true);
}

// What plays
void SoundDevices::timerCallback()
{
    connectMidiInputs (true);

    auto* const device = getCurrentAudioDevice();
    if (device != nullptr)
        lastName = device->getName();
    const int played = blocks.exchange (0);
    if (device != nullptr && isAheadOfTime (*device, played))
        return reopen();
    if (device != nullptr && played > 0 && isConnected (*device))
    {
        silentChecks = 0;
        return replaceStandIn();
    }
    if (isSilenceChosen())
        return;

    ++silentChecks;
    if (silentChecks == 3 && lastName.isNotEmpty()) // once, and not before it was tried again
        notifyUser ("The audio device \"" + lastName +
                    "\" has stopped, so nothing sounds. Connect it again or choose another one under File, \"Audio and "
                    "Midi Devices...\".");
    // What can be opened but stays silent is a sound server without an interface. It mostly plays on by itself, and
    // opening holds up the window for a moment: so that happens ever more seldom.
    if (device == nullptr ? silentChecks % 2 == 0 : silentChecks > 1 && juce::isPowerOfTwo (silentChecks))
        reopen();
}

/** A sound server that has gone lets ALSA ask for sound as fast as it can, and take ever more memory. JACK may be in a
    hurry, for an export. */
bool SoundDevices::isAheadOfTime (juce::AudioIODevice& device, int played)
{
    const double now = juce::Time::getMillisecondCounterHiRes() / 1000, passed = now - std::exchange (lastTime, now);
    const double rate = device.getCurrentSampleRate();
    if (device.getTypeName() == "JACK" || rate <= 0)
        return false;
    ahead += played * device.getCurrentBufferSizeSamples() / rate - 1.02 * passed; // no two clocks are the same
    const bool isAhead = ahead > 1;
    if (isAhead || ahead < 0)
        ahead = 0;
    return isAhead;
}

/** JACK goes on without the interface, but without its channels, too. */
bool SoundDevices::isConnected (juce::AudioIODevice& device) const
{
    return (!device.getActiveOutputChannels().isZero() || getAudioDeviceSetup().outputDeviceName.isEmpty()) &&
           (!device.getActiveInputChannels().isZero() || device.getInputChannelNames().isEmpty());
}

void SoundDevices::reopen()
{
    closeAudioDevice();
    if (choice != nullptr && isChoiceThere())
        openChoice();
    if (getCurrentAudioDevice() == nullptr && (choice == nullptr || hasStandIn))
        openDefault();
}

/** The player's own device comes back when another one plays in its place. */
void SoundDevices::replaceStandIn()
{
    if (!hasStandIn || std::exchange (wasChoiceThere, isChoiceThere()) || !wasChoiceThere)
        return;
    openChoice();
    if (getCurrentAudioDevice() == nullptr)
        openDefault();
}

void SoundDevices::bringBack()
{
    auto* const device = getCurrentAudioDevice();
    if (!isSilenceChosen() && (device == nullptr || silentChecks > 0 || !device->isPlaying() || !isConnected (*device)))
        reopen();
    connectMidiInputs (false);
}
