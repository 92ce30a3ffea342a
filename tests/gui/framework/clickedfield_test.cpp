/*
 * Checks that a text field which was just clicked takes the keyboard back when another component
 * grabs it, and that some time after the click the other one may keep it.
 */
#include "gui/framework/control/clickedfield.h"
#include "gui/hand.h"

#include <gtest/gtest.h>

TEST (ClickedField, HasTheKeyboardThatAHostGivesToAnother)
{
    // Held throughout, since the shared object lives only while somebody points to it.
    const juce::SharedResourcePointer<ClickedField> clickedField;
    juce::Component window, dialog;
    juce::TextEditor field;
    window.setBounds (100, 100, 300, 200);
    dialog.setBounds (window.getLocalBounds());
    dialog.setWantsKeyboardFocus (true);
    field.setBounds (20, 20, 200, 30);
    window.addAndMakeVisible (dialog);
    dialog.addAndMakeVisible (field);
    openWindow (window);
    const auto hasFocus = [&] { return field.hasKeyboardFocus (true); };

    Hand mouse;
    mouse.click (field);
    dialog.grabKeyboardFocus();
    EXPECT_TRUE (waitUntil (hasFocus));

    wait (700);
    dialog.grabKeyboardFocus();
    wait (50);
    EXPECT_FALSE (hasFocus()) << "the click is long ago";
}
