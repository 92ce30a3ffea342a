/*
 * Holds the controls of a panel and passes values and requests on to them. The panel owns them as
 * child components; its own list only has safe pointers, which turn null when a control is deleted
 * elsewhere. Lookups work on a filtered copy of that list, and forEachControl also removes the
 * dead entries. Painting draws only the background, since the controls are components and paint
 * themselves.
 */
#include "gui/framework/skin/jcontrolpanel.h"

#include "common/userdoor.h"
#include "gui/framework/controls/displays/jcontroltextlabel.h"
#include "gui/framework/dialogs/notificationmessage.h"
#include "storage/sharedfolder.h"

#include <algorithm>

jControlPanel::jControlPanel (juce::Component* parent, const jSimpleArchive* a) : host (parent), archive (a)
{
    setGuiScaling (*this, getGuiScaling (parent));
    setGuiPlatform (*this, getGuiPlatform (parent));
    setWantsKeyboardFocus (true); // else a click on a knob would give the arrow keys to the nearest list
}

jControlPanel::~jControlPanel() { deleteAllChildren(); }

jControl& jControlPanel::addControlFromXml (std::unique_ptr<jControl> made, const juce::XmlElement* element)
{
    auto& control = *made.release(); // a child from here on: the panel deletes those
    addAndMakeVisible (control);
    controls.push_back (&control);
    // Without a parent, or once it is gone, notices open over the panel itself.
    control.setNotificationHost (host != nullptr ? host.getComponent() : this);
    if (element != nullptr)
        control.applySkin (*element);
    // Comes after the skin has been applied, so that nothing a control reports through its
    // listener at that stage reaches an owner who is not ready for it.
    control.setListener (this);
    control.setAutomationListener (this);
    return control;
}

std::vector<jControl*> jControlPanel::getControls() const
{
    std::vector<jControl*> alive;
    // A control that was moved to another parent still exists but no longer belongs here, so it is
    // left out like a deleted one.
    for (const auto& control : controls)
        if (control != nullptr && control->getParentComponent() == this)
            alive.push_back (control);
    return alive;
}

jControl* jControlPanel::findControl (const juce::String& mapName) const
{
    const auto all = getControls();
    const auto found = std::find_if (all.begin(), all.end(),
                                     [&mapName] (const jControl* control) { return control->getMapName() == mapName; });
    return found != all.end() ? *found : nullptr;
}

// An unknown name deletes nothing. Otherwise the list keeps a null entry until forEachControl
// clears it.
void jControlPanel::deleteControl (const juce::String& mapName) { delete findControl (mapName); }

juce::var jControlPanel::getValue (const juce::String& mapName) const
{
    const auto all = getControls();
    // A void value means that the control does not know the name, so the search goes on towards
    // the first control.
    for (auto control = all.rbegin(); control != all.rend(); ++control)
        if (const auto value = (*control)->getValue (mapName); !value.isVoid())
            return value;
    return {};
}

void jControlPanel::setValue (const juce::String& mapName, const juce::var& value)
{
    for (auto* control : getControls())
        control->setValue (mapName, value);
}

void jControlPanel::sendAllValues()
{
    forEachControl ([] (jControl& control) { control.sendValue(); });
}

void jControlPanel::refreshControls (bool followersOnly)
{
    forEachControl (
        [followersOnly] (jControl& control)
        {
            if (!followersOnly || control.followsSiblingChanges())
                control.refreshFromListener();
        });
}

void jControlPanel::reloadControl (const juce::String& mapName)
{
    forEachControl (
        [&mapName] (jControl& control)
        {
            if (control.getMapName() == mapName)
                control.reloadContent();
        });
}

void jControlPanel::resetTextLabelColours()
{
    forEachControl (
        [] (jControl& control)
        {
            if (auto* const label = dynamic_cast<jControlTextLabel*> (&control))
                label->setTextColour (label->findColour (juce::Label::textColourId));
        });
}

void jControlPanel::forEachControl (const std::function<void (jControl&)>& action)
{
    controls.erase (std::remove_if (controls.begin(), controls.end(),
                                    [this] (const SafePointer<jControl>& control)
                                    { return control == nullptr || control->getParentComponent() != this; }),
                    controls.end());

    // What an owner is told may delete a control, or all of them with the panel.
    const auto all = controls;
    // The copy is on the stack and holds safe pointers: a control deleted by an earlier action is
    // null when its turn comes, and the loop can finish even when the panel itself is gone. For
    // that reason nothing after the loop may touch a member.
    for (const auto& control : all)
        if (control != nullptr)
            action (*control);
}

const jSimpleArchive* jControlPanel::getArchive() const
{
    return archive != nullptr ? archive : getDefaultGuiArchive();
}

void jControlPanel::showNotification (const juce::String& text)
{
    // Components may be touched only on the message thread, so from any other one the text goes to
    // notifyUser, without the host.
    if (juce::MessageManager::existsAndIsCurrentThread())
        showNotificationMessage (host, text, getArchive());
    else
        notifyUser (notificationTitle, text);
}

void jControlPanel::paint (juce::Graphics& g)
{
    // From the bottom up: the background of the look and feel shows through the transparent parts
    // of the picture, and the colour lies over both, so an opaque one hides them.
    if (lookAndFeelBackground.isValid())
        g.drawImageAt (lookAndFeelBackground, 0, 0);
    if (backgroundImage.isValid())
        g.drawImageAt (backgroundImage, 0, 0);
    if (!backgroundColour.isTransparent())
        g.fillAll (backgroundColour);
    paintOverBackground (g);
}
