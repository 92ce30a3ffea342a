#pragma once

#include "storage/presetids.h"

#include <juce_gui_basics/juce_gui_basics.h>
#include <optional>

/** A preset that is carried through the list, and where it would go. */
struct PresetDrag
{
    PresetIds carried{};   ///< empty while nothing is
    bool isMoving = false; ///< the mouse has gone somewhere
    bool isCopy = false;

    juce::String targetBankId{}; ///< empty where it can't go
    juce::String beforeId{};     ///< the preset that it would stand before, or "last"

    bool hasTarget() const { return targetBankId.isNotEmpty(); }
};

/** Shows on a bank what is carried from there, the mouse, and the place where the preset would go. */
struct DragPicture
{
    juce::Rectangle<int> carried; ///< empty areas aren't drawn
    juce::Rectangle<int> target;
    bool isHeader = false; ///< the target is the head of the bank
    std::optional<juce::Point<int>> mouse;

    /** All that is painted. */
    juce::Rectangle<int> getArea() const;
    void paint (juce::Graphics& g, const PresetDrag& drag, const juce::Component& bank) const;
};
