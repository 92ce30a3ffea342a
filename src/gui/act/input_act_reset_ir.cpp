/*
 * Builds the dialog and turns its controls into messages for the listener. The dialog is itself
 * the listener of its combo box, so a choice arrives in say, goes on as the profile to load and
 * then closes the dialog. The record button closes it with a result of its own, while the checkbox
 * reports at once and leaves it open.
 */
#include "gui/act/input_act_reset_ir.h"

#include "common/openexternally.h"
#include "common/userdoor.h"
#include "gui/act/instrumentprofiles.h"
#include "storage/sharedfolder.h"

namespace
{
constexpr auto askSetting = "reset_input_act_on_reload", listName = "use_prerecorded_profile";
}

input_act_reset_ir::input_act_reset_ir (juce::Component* parent, genericlistener* listener,
                                        const jSimpleArchive* archive)
    : jpseudomodaldialog (parent, listener, archive, "Apply ACT profile to preset", { { "Ignore", "Done" } }, true)
{
    message.setJustificationType (juce::Justification::centredTop);
    for (auto* const label : { &message, &listLabel, &recordLabel })
        label->setFont (15.0f);
    for (juce::Component* const child : std::initializer_list<juce::Component*>{
             &message, &tutorial, &record, &profiles, &listLabel, &recordLabel, &askAgain })
        addAndMakeVisible (child);

    const auto guide = getSharedFile ("K5_userguide_cloning.pdf").getFullPathName();
    tutorial.setButtonText ("Tutorial...");
    tutorial.setTooltip (guide);
    tutorial.setColour (juce::HyperlinkButton::textColourId, juce::Colour (0xcc9292ee));
    tutorial.onClick = [guide]
    { openExternally (guide, "Could not open user guide. Please make sure you have a PDF viewer installed."); };

    // say compares with this same constant; under another map name a choice in the list would be
    // ignored.
    profiles.setMapName (listName);
    profiles.setListener (this);
    for (const auto& name : findInstrumentProfiles())
        profiles.box.addItem (name);

    // Set silently and before onClick exists, so that opening the dialog neither shows the notice
    // nor sends the setting back.
    askAgain.setToggleState ((int) listener->ask (askSetting) == 1, juce::dontSendNotification);
    askAgain.onClick = [this] { askAgainChanged(); };
    record.setWantsKeyboardFocus (false); // or a key would press it
    profiles.box.setWantsKeyboardFocus (false); // or an arrow would load one of them
    record.onClick = [this] { closeWithResult ("pickupprofilenow"); };

    message.setBounds (24, 24, 544, 48);
    tutorial.setBounds (146, 87, 304, 20);
    listLabel.setBounds (96, 121, 150, 24);
    recordLabel.setBounds (328, 121, 150, 24);
    profiles.setBounds (64, 143, 216, 24);
    record.setBounds (304, 143, 206, 24);
    askAgain.setBounds (200, 186, 184, 24);
    fitToContent (true, true);
}

void input_act_reset_ir::askAgainChanged()
{
    const bool asks = askAgain.getToggleState();
    // The notice appears when the tick is removed. The setting goes out either way, as 1 or 0.
    if (!asks)
        notifyUser ("If you save this preset, this question will not be asked again. You may change your instrument "
                    "profile at any time in the Input ACT GUI.");
    tellListener (askSetting, (int) asks);
}

void input_act_reset_ir::say (const juce::String& name, const juce::var& value1, const juce::var& value2,
                              const juce::var&)
{
    if (!name.equalsIgnoreCase ("jControl") || !value1.toString().equalsIgnoreCase (listName))
        return;
    // Sent before the dialog starts to close, so the listener has its profile by then.
    tellListener ("user_profile_dropdown_load", value2.toString());
    closeAsync ({}); // the list still needs itself
}
