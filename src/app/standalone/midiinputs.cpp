/*
 * Keeps the ticked MIDI inputs connected, also when a board comes back under another identifier.
 * read() fills the list before start(), which subscribes to ALSA's announcements and connects what
 * is there. After that, connectNewOnes() has to be called regularly. Both end in the private
 * connect(), which reopens what is due and updates the list.
 */
#include "app/standalone/midiinputs.h"

void MidiInputs::read (const juce::XmlElement& deviceSetup)
{
    for (const auto* input : deviceSetup.getChildWithTagNameIterator ("MIDIINPUT"))
        chosen.add ({ input->getStringAttribute ("name"), input->getStringAttribute ("identifier") });
}

void MidiInputs::write (juce::XmlElement& deviceSetup) const
{
    for (const auto& input : chosen)
    {
        auto* const child = deviceSetup.createNewChildElement ("MIDIINPUT");
        child->setAttribute ("name", input.name);
        child->setAttribute ("identifier", input.identifier);
    }
}

void MidiInputs::choose (const juce::MidiDeviceInfo& input, bool isWanted)
{
    devices.setMidiInputDeviceEnabled (input.identifier, isWanted);
    if (isWanted)
        chosen.addIfNotAlreadyThere (input);
    else
        chosen.removeFirstMatchingValue (input);
}

/** ALSA announces each port that starts. Lists of ports don't tell: a board whose cable has a loose contact is back
    under the same name and number before anybody looks. */
void MidiInputs::start()
{
    snd_seq_t* sequencer = nullptr;
    if (snd_seq_open (&sequencer, "default", SND_SEQ_OPEN_INPUT, SND_SEQ_NONBLOCK) == 0)
    {
        announcements.reset (sequencer);
        const int port =
            snd_seq_create_simple_port (sequencer, "News", SND_SEQ_PORT_CAP_WRITE, SND_SEQ_PORT_TYPE_APPLICATION);
        snd_seq_connect_from (sequencer, port, SND_SEQ_CLIENT_SYSTEM, SND_SEQ_PORT_SYSTEM_ANNOUNCE);
    }
    connect();
}

void MidiInputs::connect()
{
    connect ([] (const auto&) { return true; });
}

void MidiInputs::connectNewOnes()
{
    juce::StringArray started;
    snd_seq_event_t* event = nullptr;
    // The sequencer was opened without blocking, so an empty queue gives a negative result and
    // ends the loop. Client 24 with port 0 becomes "24-0", the form of JUCE's identifiers.
    while (announcements != nullptr && snd_seq_event_input (announcements.get(), &event) >= 0)
        if (event->type == SND_SEQ_EVENT_PORT_START)
            started.add (juce::String (event->data.addr.client) + "-" + juce::String (event->data.addr.port));
    if (!started.isEmpty())
        connect ([&started] (const auto& input) { return started.contains (input.identifier); });
}

/** A pulled cable ends a connection without a word, and the next one may have another identifier. */
void MidiInputs::connect (const std::function<bool (const juce::MidiDeviceInfo&)>& isDue)
{
    if (chosen.isEmpty())
        return;
    const auto there = juce::MidiInput::getAvailableDevices();
    juce::StringArray identifiers;
    for (auto& input : chosen)
    {
        // The name alone counts only while the input itself is away and the other one isn't ticked
        // in its own right. So two boards of the same name don't take each other's place.
        const auto isIt = [&] (const juce::MidiDeviceInfo& other)
        { return other == input || (other.name == input.name && !there.contains (input) && !chosen.contains (other)); };
        const auto* const found = std::find_if (there.begin(), there.end(), isIt);
        if (found == there.end() || !isDue (*found))
            continue;
        // Off first, as the manager would take an input that it still lists as enabled for open
        // and do nothing.
        devices.setMidiInputDeviceEnabled (input.identifier, false);
        input = *found;
        identifiers.add (input.identifier);
    }
    // Only after the loop, since the new identifier of one input may be the old one of another,
    // which the loop switches off.
    for (const auto& identifier : identifiers)
        devices.setMidiInputDeviceEnabled (identifier, true);
}
