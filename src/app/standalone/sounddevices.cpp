#include "app/standalone/sounddevices.h"

#include "app/standalone/alsadevices.h"
#include "common/userdoor.h"

namespace
{
constexpr int channelsWanted = 2;
/** Seconds. A sound server keeps an interface for five of them after the last one who played through it. */
constexpr int patience = 7, briefSilence = 3;

const juce::String chooseAnother = "choose another one under File, \"Audio and Midi Devices...\".",
                   connectIt = "Connect it again or " + chooseAnother;

juce::String getUsualName (const juce::AudioIODeviceType& type, bool isInput)
{
    return type.getDeviceNames (isInput)[type.getDefaultDeviceIndex (isInput)];
}

bool hasChannels (juce::AudioIODevice& device)
{
    return !device.getOutputChannelNames().isEmpty() || !device.getInputChannelNames().isEmpty();
}

/** What the first start takes, and what a choice leaves open. Sound servers run at 48 kHz, and need twice as long when
    they have to convert another rate. */
juce::AudioDeviceManager::AudioDeviceSetup getPreferredSetup()
{
    juce::AudioDeviceManager::AudioDeviceSetup setup;
    setup.sampleRate = 48000;
    return setup;
}
} // namespace

void SoundDevices::createAudioDeviceTypes (juce::OwnedArray<juce::AudioIODeviceType>& types)
{
    AudioDeviceManager::createAudioDeviceTypes (types);
    for (int i = 0; i < types.size(); ++i)
        if (types[i]->getTypeName() == "ALSA")
            types.set (i, new AlsaDevices());
}

// What the player chooses
void SoundDevices::open (const juce::XmlElement* lastChoice)
{
    if (lastChoice != nullptr)
    {
        midiInputs.read (*lastChoice);
        wanted = DeviceChoice::read (*lastChoice);
    }
    if (wanted)
        openDevice ({ wanted->type }); // none, but the dialog shows this type from now on
    reopen();
    midiInputs.start();
    startTimer (1000);
}

std::unique_ptr<juce::XmlElement> SoundDevices::getChoice() const
{
    auto whole = isSoundChosen() ? wanted->toXml() : std::make_unique<juce::XmlElement> ("DEVICESETUP");
    midiInputs.write (*whole);
    return whole;
}

juce::String SoundDevices::choose (const AudioDeviceSetup& setup)
{
    if (last) // the player doesn't wait any longer
        want (*std::exchange (last, {}));

    const auto now = getAudioDeviceSetup();
    const bool isOpen = getCurrentAudioDevice() != nullptr && now.outputDeviceName == setup.outputDeviceName &&
                        now.inputDeviceName == setup.inputDeviceName;
    if (!isOpen)
    {
        closeAudioDevice();
        const auto chosen = describe (setup);
        const auto itsPresence = look (chosen);
        if (itsPresence == Presence::held)
        {
            awaitNext (chosen);
            return {};
        }
        if (itsPresence == Presence::away && state != State::playing) // one of two was chosen, and the other is away
        {
            want (chosen, State::stoodInFor);
            reopen();
            return {};
        }
    }
    const auto error = setAudioDeviceSetup (setup, true);
    if (error.isEmpty())
        want (describe (setup));
    return error;
}

void SoundDevices::awaitNext (const DeviceChoice& chosen)
{
    if (state == State::playing && wanted && !wanted->isSilence())
    {
        last = wanted;
        last->isPlayers = true; // else the next start would go on waiting for the other one
    }
    want (chosen);
    await();
}

bool SoundDevices::chooseType (const juce::String& name)
{
    auto* const type = scanType (name);
    if (type == nullptr || (type->getDeviceNames (false).isEmpty() && type->getDeviceNames (true).isEmpty()))
        return false;
    if (wanted && !wanted->isSilence())
        lastOfType.insert_or_assign (wanted->type, *wanted);
    setCurrentAudioDeviceType (name, true);
    if (getCurrentAudioDevice() != nullptr)
    {
        last.reset();
        want (describe (getAudioDeviceSetup()));
    }
    else // or the last type would be back before the player has found another device of this one
    {
        DeviceChoice usual{ name };
        usual.setup.outputDeviceName = getUsualName (*type, false);
        usual.setup.inputDeviceName = getUsualName (*type, true);
        const auto known = lastOfType.find (name);
        auto tried = known != lastOfType.end() ? known->second : usual;
        tried.isPlayers = true;
        awaitNext (tried);
    }
    return true;
}

void SoundDevices::chooseMidiInput (const juce::MidiDeviceInfo& input, bool isWanted)
{
    midiInputs.choose (input, isWanted);
    whenChosen();
}

void SoundDevices::want (const DeviceChoice& choice, State itsState)
{
    wanted = choice;
    state = itsState;
    silentSeconds = secondsStoodIn = 0; // those were of another device
    interfaces.stop();
    tell ({});
    whenChosen();
}

/** All that was asked for, where JUCE leaves out what is missing at the moment. */
DeviceChoice SoundDevices::describe (AudioDeviceSetup setup) const
{
    if (getCurrentAudioDevice() != nullptr)
    {
        const auto now = getAudioDeviceSetup();
        setup.sampleRate = now.sampleRate;
        setup.bufferSize = now.bufferSize;
    }
    return { getCurrentAudioDeviceType(), setup };
}

juce::AudioIODevice* SoundDevices::getChosenDevice() const
{
    return state == State::playing ? getCurrentAudioDevice() : nullptr;
}

juce::String SoundDevices::getDeviceName (bool isInput) const
{
    const bool hasFailed = state == State::playing && getCurrentAudioDevice() == nullptr;
    if (hasFailed || !wanted || wanted->type != getCurrentAudioDeviceType())
        return {};
    return isInput ? wanted->setup.inputDeviceName : wanted->setup.outputDeviceName;
}

// Looking for it, and opening it
/** Without touching what plays. Either name may be empty. */
SoundDevices::Presence SoundDevices::look (const juce::String& typeName, const juce::String& output,
                                           const juce::String& input)
{
    auto* const type = scanType (typeName);
    const auto isListed = [type] (bool isInput, const juce::String& name)
    { return name.isEmpty() || type->getDeviceNames (isInput).contains (name); };
    if (type == nullptr || !isListed (false, output) || !isListed (true, input))
        return Presence::away;

    // What another program holds has no channels. An output is worth opening without the input, too.
    const std::unique_ptr<juce::AudioIODevice> device (type->createDevice (output, input));
    if (device == nullptr)
        return Presence::away;
    const auto channels = output.isNotEmpty() ? device->getOutputChannelNames() : device->getInputChannelNames();
    return channels.isEmpty() ? Presence::held : Presence::free;
}

SoundDevices::Presence SoundDevices::look (const DeviceChoice& choice)
{
    return look (choice.type, choice.setup.outputDeviceName, choice.setup.inputDeviceName);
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

void SoundDevices::reopen()
{
    if (getCurrentAudioDevice() != nullptr)
        sendChangeMessage(); // JUCE tells only of what is opened
    closeAudioDevice();
    if (isSilenceChosen())
        return;
    if (!wanted)
        return openMachinesOwn();

    presence = look (*wanted);
    if (presence == Presence::free && openDevice (*wanted))
    {
        state = State::playing;
        last.reset();
    }
    else if (state == State::stoodInFor && presence != Presence::held)
        openStandIn();
    else
        state = State::awaited;
}

bool SoundDevices::openDevice (const DeviceChoice& choice)
{
    const auto preferred = getPreferredSetup();
    initialise (channelsWanted, channelsWanted, choice.toXml().get(), false, {}, &preferred);
    midiInputs.connect(); // JUCE has forgotten them
    return getCurrentAudioDevice() != nullptr;
}

void SoundDevices::openMachinesOwn()
{
    for (auto* const type : getAvailableDeviceTypes())
        type->scanForDevices();
    const auto preferred = getPreferredSetup();
    initialise (channelsWanted, channelsWanted, nullptr, false, {}, &preferred);
    if (auto* const device = getCurrentAudioDevice(); device != nullptr && isConnected (*device))
    {
        wanted = describe (getAudioDeviceSetup());
        wanted->isPlayers = false;
        state = State::playing;
    }
}

/** The chosen output, where only the input is missing, or else the usual one. */
void SoundDevices::openStandIn()
{
    auto* const type = scanType (wanted->type);
    if (type == nullptr)
        return;
    for (const auto& name : { wanted->setup.outputDeviceName, getUsualName (*type, false) })
    {
        DeviceChoice loudspeakers{ wanted->type };
        loudspeakers.setup.outputDeviceName = name;
        if (name.isNotEmpty() && look (loudspeakers) == Presence::free && openDevice (loudspeakers))
            return;
    }
}

// What happens to it
void SoundDevices::timerCallback()
{
    midiInputs.connectNewOnes();

    auto* const device = getCurrentAudioDevice();
    const auto pace = blocks.look (device);
    if (pace == BlockWatch::Pace::tooFast)
        return reopen();
    if (pace == BlockWatch::Pace::silent || !wanted || !isConnected (*device))
        return followSilence();
    silentSeconds = 0;
    if (state == State::stoodInFor)
        followStandIn();
    else
        followWhatPlays (*device);
}

void SoundDevices::followStandIn()
{
    if (++secondsStoodIn >= briefSilence)
        tell (explainSilence());
    presence = look (*wanted);
    if (presence == Presence::held)
        return await(); // sound servers are quick, and may play the loudspeakers' sound through it

    // One that has been tried in vain was held for a moment only, or can't be opened at all.
    secondsFree = presence == Presence::free ? secondsFree + 1 : 0;
    if (secondsFree > 0 && juce::isPowerOfTwo (secondsFree))
        reopen();
}

/** Nothing else plays meanwhile: through a sound server it would hold the interface for ever. */
void SoundDevices::await()
{
    closeAudioDevice();
    state = State::awaited;
    presence = Presence::held;
    silentSeconds = 0;
    tell (explainSilence());
}

void SoundDevices::followWhatPlays (juce::AudioIODevice& device)
{
    if (device.getTypeName() == "JACK") // lets nothing take over
        interfaces.stop();
    else if (!interfaces.isWatching())
        interfaces.start();

    const auto missing = device.getInputChannelNames().isEmpty() ? wanted->setup.inputDeviceName : juce::String();
    if (interfaces.isPulledOut())
        tell ("The interface that your guitar came in by has gone, so it isn't heard. " + connectIt);
    else if (missing.isNotEmpty() && wanted->isPlayers)
        tell ("The input " + missing.quoted() +
              " can't be opened, so your guitar isn't heard. Another program may hold it. It comes back by itself.");
    else
        tell ({});

    if (missing.isNotEmpty() && look (device.getTypeName(), {}, missing) == Presence::free)
        reopen();
}

void SoundDevices::followSilence()
{
    if (isSilenceChosen())
        return;

    // What can be opened but stays silent is a sound server without an interface. It mostly plays on by itself, and
    // opening holds up the window for a moment: so that happens ever more seldom.
    ++silentSeconds;
    const bool isOpen = getCurrentAudioDevice() != nullptr;
    if (isOpen ? silentSeconds > 1 && juce::isPowerOfTwo (silentSeconds) : silentSeconds % 2 == 0)
    {
        reopen();
        if (getCurrentAudioDevice() != nullptr) // it may play now
            return;
    }
    if (last && silentSeconds >= patience)
        returnToLast();
    else if (silentSeconds >= (presence == Presence::held ? patience : briefSilence))
        tell (explainSilence());
}

void SoundDevices::returnToLast()
{
    const auto name = wanted->getName();
    want (*std::exchange (last, {}), State::stoodInFor); // as at the start
    reopen();
    notifyUser ("The audio device " + name.quoted() +
                " can't be opened. If another program holds it, close that and choose the device again. The last one "
                "plays on.");
}

juce::String SoundDevices::explainSilence() const
{
    if (!wanted)
        return "No audio device could be opened, so nothing sounds yet. Connect one, then choose it under File, \"Audio "
               "and Midi Devices...\".";

    const auto& output = wanted->setup.outputDeviceName;
    const auto& input = wanted->setup.inputDeviceName;
    auto* const playing = getChosenDevice();
    if (playing != nullptr && hasChannels (*playing) && !isConnected (*playing))
    {
        const bool isOutput = playing->getActiveOutputChannels().isZero() && output.isNotEmpty();
        return "The " + juce::String (isOutput ? "output" : "input") + " channel that you chose on " +
               (isOutput ? output : input).quoted() + " can't be reached. To play on, " + chooseAnother;
    }

    const bool isOnlyInputAway =
        presence == Presence::away && getCurrentDeviceTypeObject()->getDeviceNames (false).contains (output);
    const auto device = "The audio device " + (isOnlyInputAway ? input : wanted->getName()).quoted();
    if (presence == Presence::held)
        return device + " can't be opened yet, so nothing sounds. A sound server that has just played through it lets "
                        "go in a few seconds. Else another program holds it, or its own sound server doesn't run. It "
                        "plays as soon as it can.";
    if (presence == Presence::free && playing == nullptr)
        return device + " can't be opened, so your guitar isn't heard. To play on, " + chooseAnother;
    return device +
           (state == State::stoodInFor ? " isn't there, so your guitar isn't heard. "
                                       : " has stopped, so nothing sounds. ") +
           (wanted->type == "JACK" ? "Start its JACK server or " + chooseAnother : connectIt);
}

/** Each notice comes once, and goes when it is no longer true. */
void SoundDevices::tell (const juce::String& text)
{
    if (text == notice)
        return;
    if (notice.isNotEmpty())
        withdrawNotice (notice);
    notice = text;
    if (notice.isNotEmpty())
        notifyUser (notice);
}

/** JACK goes on without the interface, but without its channels, too. Without the server there are none at all. */
bool SoundDevices::isConnected (juce::AudioIODevice& device) const
{
    const auto open = getAudioDeviceSetup();
    return hasChannels (device) && (!device.getActiveOutputChannels().isZero() || open.outputDeviceName.isEmpty()) &&
           (!device.getActiveInputChannels().isZero() || device.getInputChannelNames().isEmpty() ||
            open.inputDeviceName.isEmpty());
}

bool SoundDevices::isPlaying() const
{
    auto* const device = getCurrentAudioDevice();
    return device != nullptr && silentSeconds == 0 && device->isOpen() && isConnected (*device);
}

juce::String SoundDevices::explainMissingMidi() const
{
    if (!hasMidiInput())
        return "No MIDI input is ticked. Choose yours under File, \"Audio and Midi Devices...\".";
    return isPlaying()
               ? juce::String()
               : "No audio device plays, so no MIDI is heard: choose one under File, \"Audio and Midi Devices...\".";
}

void SoundDevices::bringBack()
{
    if (!isPlaying())
        reopen();
    midiInputs.connect();
}
