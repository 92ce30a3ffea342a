#include "app/standalone/sounddevices.h"

#include "app/standalone/alsadevices.h"
#include "common/userdoor.h"

namespace
{
constexpr int channelsWanted = 2;
/** A sound server keeps an interface for five seconds after the last one who played through it. */
constexpr int patience = 7;

const juce::String connectIt = "Connect it again or choose another one under File, \"Audio and Midi Devices...\".";

/** What the first start takes, and what a choice leaves open. Sound servers run at 48 kHz, and need twice as long when
    they have to convert another rate. */
juce::AudioDeviceManager::AudioDeviceSetup getPreferredSetup()
{
    juce::AudioDeviceManager::AudioDeviceSetup setup;
    setup.sampleRate = 48000;
    return setup;
}

struct Names
{
    juce::String get() const { return output.isNotEmpty() ? output : input; }

    juce::String output, input;
};

Names getNames (const juce::XmlElement* setup)
{
    if (setup == nullptr)
        return {};
    const auto both = setup->getStringAttribute ("audioDeviceName");
    return { setup->getStringAttribute ("audioOutputDeviceName", both),
             setup->getStringAttribute ("audioInputDeviceName", both) };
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
        choice->deleteAllChildElements();
    if (!isSilenceChosen())
        reopen();
    connectMidiInputs (false);
    startTimer (1000);
}

std::unique_ptr<juce::XmlElement> SoundDevices::getChoice() const
{
    const auto* const chosen = wish != nullptr ? wish.get() : choice.get();
    if (chosen == nullptr && midiInputs.isEmpty())
        return nullptr;
    auto whole = chosen != nullptr ? std::make_unique<juce::XmlElement> (*chosen)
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
    const auto now = getAudioDeviceSetup();
    const bool isOpen = getCurrentAudioDevice() != nullptr && now.outputDeviceName == setup.outputDeviceName &&
                        now.inputDeviceName == setup.inputDeviceName;
    wish = nullptr;
    if (!isOpen)
    {
        closeAudioDevice();
        if (auto chosen = describe (setup); look (*chosen) == Presence::held)
        {
            await (std::move (chosen));
            return {};
        }
    }
    const auto error = setAudioDeviceSetup (setup, true);
    if (error.isEmpty())
        keepChoice (describe (setup));
    return error;
}

/** Nothing else plays meanwhile: through a sound server it would hold the interface for ever. */
void SoundDevices::await (std::unique_ptr<juce::XmlElement> setup)
{
    closeAudioDevice();
    wish = std::move (setup);
    silentChecks = 0;
    tell ("The audio device " + getNames (wish.get()).get().quoted() +
          " can't be opened yet. Mostly the sound server that has played until now still holds it: it lets go in a few "
          "seconds, and the device is opened then.");
}

bool SoundDevices::chooseType (const juce::String& name)
{
    const auto* const type = scanType (name);
    if (type == nullptr || (type->getDeviceNames (false).isEmpty() && type->getDeviceNames (true).isEmpty()))
        return false;
    setCurrentAudioDeviceType (name, true);
    if (getCurrentAudioDevice() != nullptr)
        keepChoice (describe (getAudioDeviceSetup()));
    return true;
}

void SoundDevices::keepChoice (std::unique_ptr<juce::XmlElement> setup)
{
    choice = std::move (setup);
    standIn = nullptr;
    hasPlayed = true;
    silentChecks = 0; // those were of another device
    interfaces.stop();
    tell ({});
}

/** As JUCE writes it, but with all that was asked for: it leaves out what is missing at the moment, and puts in the
    device that stands in for the chosen one. */
std::unique_ptr<juce::XmlElement> SoundDevices::describe (const AudioDeviceSetup& setup) const
{
    const auto now = getCurrentAudioDevice() != nullptr ? getAudioDeviceSetup() : setup;
    auto xml = std::make_unique<juce::XmlElement> ("DEVICESETUP");
    xml->setAttribute ("deviceType", getCurrentAudioDeviceType());
    xml->setAttribute ("audioOutputDeviceName", setup.outputDeviceName);
    xml->setAttribute ("audioInputDeviceName", setup.inputDeviceName);
    xml->setAttribute ("audioDeviceRate", now.sampleRate);
    xml->setAttribute ("audioDeviceBufferSize", now.bufferSize);
    if (!setup.useDefaultInputChannels)
        xml->setAttribute ("audioDeviceInChans", setup.inputChannels.toString (2));
    if (!setup.useDefaultOutputChannels)
        xml->setAttribute ("audioDeviceOutChans", setup.outputChannels.toString (2));
    return xml;
}

void SoundDevices::chooseMidiInput (const juce::MidiDeviceInfo& input, bool isWanted)
{
    setMidiInputDeviceEnabled (input.identifier, isWanted);
    if (isWanted)
        midiInputs.addIfNotAlreadyThere (input);
    else
        midiInputs.removeFirstMatchingValue (input);
}

juce::String SoundDevices::getAwaitedName (bool isInput) const
{
    const auto names = getNames (wish.get());
    return isInput ? names.input : names.output;
}

bool SoundDevices::isSilenceChosen() const { return choice != nullptr && getNames (choice.get()).get().isEmpty(); }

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

SoundDevices::Presence SoundDevices::look (const juce::XmlElement& setup)
{
    const auto names = getNames (&setup);
    return look (setup.getStringAttribute ("deviceType"), names.output, names.input);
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
    closeAudioDevice();
    presence = choice != nullptr ? look (*choice) : Presence::away;
    if (presence == Presence::free)
        openSetup (*choice);
    if (getCurrentAudioDevice() != nullptr)
    {
        standIn = nullptr;
        hasPlayed = true;
    }
    else if (standIn != nullptr && look (*standIn) == Presence::free)
        openSetup (*standIn);
    else if (!hasPlayed && (presence != Presence::held || silentChecks >= patience))
        openDefault();
}

void SoundDevices::openSetup (const juce::XmlElement& setup)
{
    const auto preferred = getPreferredSetup();
    initialise (channelsWanted, channelsWanted, &setup, false, {}, &preferred);
    connectMidiInputs (false); // JUCE has forgotten them
}

void SoundDevices::openDefault()
{
    for (auto* const type : getAvailableDeviceTypes())
        type->scanForDevices();
    const auto preferred = getPreferredSetup();
    initialise (channelsWanted, channelsWanted, nullptr, false, {}, &preferred);
    if (auto* const device = getCurrentAudioDevice(); device != nullptr && isConnected (*device))
    {
        standIn = describe (getAudioDeviceSetup());
        hasPlayed = true;
    }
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
    const int played = blocks.exchange (0);
    if (wish != nullptr)
        followWish();
    else if (device != nullptr && isAheadOfTime (*device, played))
        reopen();
    else if (device != nullptr && played > 0 && isConnected (*device))
        followWhatPlays (*device);
    else if (!isSilenceChosen())
        followSilence();
}

void SoundDevices::followWish()
{
    if (look (*wish) == Presence::free)
        openSetup (*wish);
    if (getCurrentAudioDevice() != nullptr)
        return keepChoice (std::move (wish));
    if (++silentChecks < patience)
        return;

    const auto name = getNames (std::exchange (wish, nullptr).get()).get();
    silentChecks = 0;
    tell ({});
    notifyUser ("The audio device " + name.quoted() +
                " can't be opened. If another program holds it, close that and choose the device again. The last one "
                "plays on.");
    reopen();
}

void SoundDevices::followWhatPlays (juce::AudioIODevice& device)
{
    silentChecks = 0;
    if (device.getTypeName() == "JACK") // lets nothing take over
        interfaces.stop();
    else if (!interfaces.isWatching())
        interfaces.start();

    const auto missing = device.getInputChannelNames().isEmpty() ? getNames (getWanted()).input : juce::String();
    if (interfaces.isPulledOut())
        tell ("The interface that your guitar came in by has gone, so it isn't heard. " + connectIt);
    else if (missing.isNotEmpty() && standIn == nullptr)
        tell ("The input " + missing.quoted() +
              " can't be opened, so your guitar isn't heard. Another program may hold it. It comes back by itself.");
    else
        tell ({});

    if (missing.isNotEmpty() && look (device.getTypeName(), {}, missing) == Presence::free)
        return reopen();
    if (choice == nullptr || standIn == nullptr)
        return;
    const auto before = std::exchange (presence, look (*choice));
    if (presence == Presence::free && before != Presence::free) // else it was tried in vain
        reopen();
    else if (presence == Presence::held && before == Presence::away) // sound servers are quick
        await (std::make_unique<juce::XmlElement> (*choice));
}

void SoundDevices::followSilence()
{
    // What can be opened but stays silent is a sound server without an interface. It mostly plays on by itself, and
    // opening holds up the window for a moment: so that happens ever more seldom.
    ++silentChecks;
    const bool wasOpen = getCurrentAudioDevice() != nullptr;
    if (wasOpen ? silentChecks > 1 && juce::isPowerOfTwo (silentChecks) : silentChecks % 2 == 0)
        reopen();
    const bool mayPlayNow = !wasOpen && getCurrentAudioDevice() != nullptr;
    if (silentChecks < 3 || mayPlayNow || notice.isNotEmpty())
        return;

    const bool isHeld = !wasOpen && choice != nullptr && look (*choice) == Presence::held;
    const auto name = getNames (getWanted()).get().quoted();
    if (isHeld && !hasPlayed && silentChecks <= patience)
        return; // then the machine's own device takes over
    if (isHeld)
        tell ("The audio device " + name +
              " can't be opened, so nothing sounds. Another program may hold it, or its sound server doesn't run. It "
              "plays as soon as it can.");
    else if (hasPlayed)
        tell ("The audio device " + name + " has stopped, so nothing sounds. " + connectIt);
    else
        tell ("No audio device could be opened, so nothing sounds yet. Connect one, then choose it under File, \"Audio "
              "and Midi Devices...\".");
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

/** JACK goes on without the interface, but without its channels, too. Without the server there are none at all. */
bool SoundDevices::isConnected (juce::AudioIODevice& device) const
{
    const bool hasOutput = !device.getOutputChannelNames().isEmpty(),
               hasInput = !device.getInputChannelNames().isEmpty();
    return (hasOutput || hasInput) &&
           (!device.getActiveOutputChannels().isZero() || getAudioDeviceSetup().outputDeviceName.isEmpty()) &&
           (!device.getActiveInputChannels().isZero() || !hasInput);
}

void SoundDevices::bringBack()
{
    auto* const device = getCurrentAudioDevice();
    if (wish == nullptr && !isSilenceChosen() &&
        (device == nullptr || silentChecks > 0 || !device->isPlaying() || !isConnected (*device)))
        reopen();
    connectMidiInputs (false);
}
