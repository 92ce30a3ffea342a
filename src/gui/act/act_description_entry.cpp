/*
 * Lays out the message, the label and the name field at fixed positions, then hands the typed text
 * to the listener from beforeClose.
 */
#include "gui/act/act_description_entry.h"

#include "gui/framework/control/guiscale.h"

act_description_entry::act_description_entry (juce::Component* parent, genericlistener* listener,
                                              const jSimpleArchive* archive)
    : jpseudomodaldialog (parent, listener, archive, "Save ACT profile", {}, true)
{
    message.setJustificationType (juce::Justification::centredTop);
    for (auto* const label : { &message, &nameLabel })
        label->setFont (15.0f);
    for (juce::Component* const child : std::initializer_list<juce::Component*>{ &message, &name, &nameLabel })
        addAndMakeVisible (child);
    // Unlike the labels, the field gets its font multiplied by the GUI scale here: at a scale of 2
    // it is 30 high.
    name.setFont (juce::Font (15.0f * (float) getGuiScaling (this)));
    name.setJustification (juce::Justification::centredLeft);
    message.setBounds (8, 24, 544, 40);
    nameLabel.setBounds (24, 83, 360, 24);
    name.setBounds (24, 107, 512, 24);
    fitToContent (true, true);
    // JUCE expects a component to be showing when it takes the keyboard focus, so under a hidden
    // parent this is left out.
    if (name.isShowing())
        name.grabKeyboardFocus();
}

void act_description_entry::beforeClose (const juce::String&, const juce::var&, const juce::var&, const juce::var&)
{
    tellListener ("act_input_save_name_description", name.getText());
}
