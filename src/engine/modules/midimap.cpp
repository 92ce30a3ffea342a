#include "engine/modules/midimap.h"

midiMapEntry midiMapEntry::forMessage (const juce::MidiMessage& learned)
{
    midiMapEntry entry;
    entry.bIsCC = learned.isController();
    entry.bIsNote = learned.isNoteOnOrOff();
    entry.bIsPitchWheel = learned.isPitchWheel();
    if (entry.bIsCC)
        entry.iWhichNoteOrCC = learned.getControllerNumber();
    else if (entry.bIsNote)
        entry.iWhichNoteOrCC = learned.getNoteNumber();
    return entry;
}

midiMapEntry midiMapEntry::fromTree (const juce::ValueTree& tree)
{
    midiMapEntry entry;
    entry.bIsCC = tree.getProperty ("bIsCC", false);
    entry.bIsNote = tree.getProperty ("bIsNote", false);
    entry.bIsPitchWheel = tree.getProperty ("bIsPitchWheel", false);
    entry.iWhichNoteOrCC = tree.getProperty ("iWhichNoteOrCC", 0);
    entry.param_map = tree.getProperty ("param_map", "").toString();
    entry.target = MappingTarget::fromTree (tree);
    return entry;
}

juce::ValueTree midiMapEntry::toTree() const
{
    juce::ValueTree tree ("one");
    tree.setProperty ("bIsCC", bIsCC, nullptr);
    tree.setProperty ("bIsNote", bIsNote, nullptr);
    tree.setProperty ("bIsPitchWheel", bIsPitchWheel, nullptr);
    tree.setProperty ("iWhichNoteOrCC", iWhichNoteOrCC, nullptr);
    tree.setProperty ("param_map", param_map, nullptr);
    target.writeTo (tree);
    return tree;
}

bool midiMapEntry::matches (const juce::MidiMessage& message) const
{
    if (message.isController())
        return bIsCC && message.getControllerNumber() == iWhichNoteOrCC;
    if (message.isNoteOn())
        return bIsNote && message.getNoteNumber() == iWhichNoteOrCC;
    return bIsPitchWheel && message.isPitchWheel();
}

juce::var midiMapEntry::getParameterValue (const juce::MidiMessage& message,
                                           const std::function<int()>& getCurrentValue) const
{
    const auto type = target.iTargetType;
    if (message.isNoteOn())
    {
        if (type == ControlType::momentary)
            return 1;
        if (type == ControlType::toggle)
            return getCurrentValue() == 0 ? 1 : 0;
        if (type != ControlType::positions)
            return {};
        const int current = getCurrentValue();
        return current < target.iMax ? current + 1 : target.iMin;
    }

    const float x = message.isController() ? (float) message.getControllerValue() / 127.0f
                                           : (float) message.getPitchWheelValue() / 16383.0f;
    if (type == ControlType::continuous)
        return (double) target.valueAt (logTaper (x, target.fLog));
    if (type == ControlType::positions)
        return target.positionAt (x);
    const bool isOn = x >= 0.5f;
    if (message.isController() && (type == ControlType::toggle || (type == ControlType::momentary && isOn)))
        return isOn ? 1 : 0;
    return {};
}

juce::String midiMapEntry::getText() const
{
    if (bIsCC)
        return "CC (" + juce::String (iWhichNoteOrCC) + ")";
    if (bIsNote)
        return "Note (" + juce::String (iWhichNoteOrCC) + ")";
    return bIsPitchWheel ? "Pitch wheel" : "";
}
