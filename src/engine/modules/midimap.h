#pragma once

#include "engine/modules/mappingtarget.h"
#include <juce_audio_basics/juce_audio_basics.h>

/** A parameter of a module that follows a controller, a note or the pitch wheel, on every MIDI channel. */
struct midiMapEntry
{
    juce::String param_map; ///< the name that the parameter's control uses
    bool bIsCC = false, bIsNote = false, bIsPitchWheel = false;
    int iWhichNoteOrCC = 0;
    MappingTarget target;

    static midiMapEntry forMessage (const juce::MidiMessage& learned);
    static midiMapEntry fromTree (const juce::ValueTree& tree);
    juce::ValueTree toTree() const;

    /** Notes answer when they are struck, never when they are let go. */
    bool matches (const juce::MidiMessage& message) const;

    /** What a matching message makes of the parameter; void for nothing. A controller says where a switch shall stand:
        it is on from the middle of its way. A note steps on from where the switch stands. */
    juce::var getParameterValue (const juce::MidiMessage& message, const std::function<int()>& getCurrentValue) const;

    /** The source in the words of the control's menu. */
    juce::String getText() const;
};
