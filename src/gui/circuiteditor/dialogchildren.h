#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

class II_circuit;

// What the dialogs of the circuit editor are put together from. Places are in plain units, before the dialog fits
// itself to its children; the dialog deletes them.

template <typename Kind, typename... Arguments>
Kind& addChild (juce::Component& dialog, juce::Rectangle<int> place, Arguments&&... arguments)
{
    auto* const child = new Kind (std::forward<Arguments> (arguments)...);
    dialog.addAndMakeVisible (child); // first, since components take their fonts from the dialog's scale
    child->setBounds (place);
    return *child;
}

juce::Label& addLabel (juce::Component& dialog, juce::Rectangle<int> place, const juce::String& text,
                       juce::Justification justification = juce::Justification::centredLeft,
                       const juce::Font& font = juce::Font (15.0f));

juce::TextEditor& addEditor (juce::Component& dialog, juce::Rectangle<int> place, const juce::String& text);

/** Ids count from 1. The player's choice calls back, a choice of the dialog's doesn't need to. */
juce::ComboBox& addList (juce::Component& dialog, juce::Rectangle<int> place, const juce::StringArray& items,
                         std::function<void()> whenChosen);

juce::TextButton& addButton (juce::Component& dialog, juce::Rectangle<int> place, const juce::String& text,
                             const juce::String& tip, std::function<void()> whenClicked);

/** With its value to the left of the track. */
juce::Slider& addSlider (juce::Component& dialog, juce::Rectangle<int> place, juce::Range<double> range, double step,
                         bool isTextEditable, int textWidth);

/** A picture of the circuit's module or of the shared skins; null when there is none. */
juce::Image loadDialogPicture (const II_circuit& circuit, const juce::String& name);
