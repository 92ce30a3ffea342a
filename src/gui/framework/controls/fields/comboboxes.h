#pragma once

#include "gui/framework/controls/fields/jcontrolcomboboxtext.h"
#include "gui/framework/skin/controlbuilder.h"

/** What all lists of a skin have: their place, whether the player may type, and at which side the text stands. */
inline void placeComboBox (jControlComboBoxText& list, const ControlBuilder& skin)
{
    list.box.setTextWhenNothingSelected (skin.getText ("cTextWhenEmpty"));
    list.box.setEditableText (skin.getFlag ("bUseInfo3", false));
    list.box.setJustificationType (skin.getFlag ("bUseInfo2", true) ? juce::Justification::centredLeft
                                                                    : juce::Justification::centredRight);
    list.setBounds (skin.getBounds (100, 22));
}
