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

void MidiInputs::connect() { connectAllBut ({}); }
void MidiInputs::connectNewOnes() { connectAllBut (there); }

/** A pulled cable ends a connection without a word, and the next one may have another identifier. */
void MidiInputs::connectAllBut (juce::Array<juce::MidiDeviceInfo> connected)
{
    if (chosen.isEmpty())
        return;
    there = juce::MidiInput::getAvailableDevices();
    juce::StringArray identifiers;
    for (auto& input : chosen)
    {
        const auto isIt = [&] (const juce::MidiDeviceInfo& other)
        { return other == input || (other.name == input.name && !there.contains (input) && !chosen.contains (other)); };
        const auto* const found = std::find_if (there.begin(), there.end(), isIt);
        if (found == there.end() || connected.contains (*found))
            continue;
        devices.setMidiInputDeviceEnabled (input.identifier, false);
        input = *found;
        identifiers.add (input.identifier);
    }
    for (const auto& identifier : identifiers)
        devices.setMidiInputDeviceEnabled (identifier, true);
}
