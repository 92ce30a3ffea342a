/*
 * Connects a combo box with the control's text value in both directions. Rendering shows the value
 * in the box without a notification, so it doesn't come back through comboBoxChanged. A change in
 * the box is stored as the value first and then sent.
 */
#include "gui/framework/controls/fields/jcontrolcomboboxtext.h"

#include "gui/framework/controls/fields/comboboxes.h"

jControlComboBoxText::jControlComboBoxText()
{
    addAndMakeVisible (box);
    box.addListener (this);
    box.addMouseListener (this, true); // for tips
}

void jControlComboBoxText::resized()
{
    box.setBounds (getLocalBounds());
    jControl::resized();
}

void jControlComboBoxText::renderControl()
{
    if (const auto value = getValue (getMapName()); value.isString())
        box.showText (value);
}

void jControlComboBoxText::comboBoxChanged (juce::ComboBox*)
{
    setValue (getMapName(), box.getText());
    sendValue();
}

jControl* buildComboBoxText (ControlBuilder& skin)
{
    auto& list = skin.add<jControlComboBoxText>();
    for (const auto& text : skin.getLines ("cTopLabel"))
        list.box.addItem (text);
    placeComboBox (list, skin);
    return &list;
}
