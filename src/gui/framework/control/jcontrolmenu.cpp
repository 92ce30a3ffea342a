// The menu of a control: to type its value, and to let a host or a MIDI controller move it.

#include "engine/modules/automationtypes.h"
#include "gui/framework/control/besidemouse.h"
#include "gui/framework/control/jcontrol.h"
#include "gui/framework/control/valueentry.h"

namespace
{
// JUCE reports 0 for a menu that was dismissed, so no item may have that id. Host slots are
// open-ended and come last: slot 4 is item 1004, and menuClosed() takes whatever is 1000 or more
// for a slot.
enum Items
{
    removeHostMapping = 1,
    removeMidiMapping = 2,
    createMidiMapping = 3,
    typeValue = 5,
    firstHostSlot = 1000
};

/** There is one menu at a time, for all controls. It counts as open until JUCE lets go of it, in whatever way. */
std::weak_ptr<int> openMenu;
} // namespace

void jControl::showContextMenu()
{
    // addHostMenu() uses the automation without asking whether there is one, so this test must
    // come first.
    if (!openMenu.expired() || listener == nullptr || automation == nullptr)
        return;

    juce::PopupMenu menu;
    // Shared, because the entry and the callback both outlive this function.
    const auto typedValue = std::make_shared<double> (0.0);
    addValueEntry (menu, typedValue);
    // False means that the control is gone, so not even a member may be read after it.
    if (!addHostMenu (menu))
        return;
    const int itemsBeforeMidi = menu.getNumItems();
    if (!addMidiMenu (menu) || menu.getNumItems() == 0)
        return;
    const bool offersMidi = menu.getNumItems() > itemsBeforeMidi; // the mixers' knobs only follow the mouse

    // Until menuClosed() resets it, mouseExit() leaves the help bubble alone.
    isMenuShown = true;
    // The callback keeps the token alive after this function has returned. When JUCE drops the
    // callback without calling it, the token goes too and another menu can open.
    auto token = std::make_shared<int>();
    openMenu = token;
    // With the window as its target, the click that dismisses the menu turns nothing beneath it.
    menu.showMenuAsync (besideMouse (juce::PopupMenu::Options().withTargetComponent (getTopLevelComponent())),
                        [control = SafePointer<jControl> (this), typedValue, token] (int result) mutable
                        {
                            // Released first, so that the menu no longer counts as open while the
                            // listener reacts to the choice. The control may have been deleted in
                            // the meantime, hence the safe pointer.
                            token.reset();
                            if (control != nullptr)
                                control->menuClosed (result, *typedValue);
                        });
    // The menu that was just shown is now the modal component, and the help is placed beside it.
    if (const auto* const window = juce::Component::getCurrentlyModalComponent())
    {
        juce::StringArray help;
        if (automation->isAutomationAvailable())
            help.add ("To enable host automation of a GUI control, please associate it with any of the predefined "
                      "\"names\", and use the same automation name inside the host.");
        if (offersMidi)
            help.add ("To enable midi automation, select \"Create...\" and follow the instructions.");
        if (!help.isEmpty())
            showHelpBeside (help.joinIntoString ("\n\n"), *window);
    }
}

void jControl::addValueEntry (juce::PopupMenu& menu, const std::shared_ptr<double>& typedValue)
{
    if (!isContinuous() || !getMapping().value.isDouble())
        return;
    // The entry starts with the present value, in the units that the player reads, so confirming
    // it untouched changes nothing the player sees.
    const auto shown = getShownValue();
    *typedValue = shown.value;
    menu.addCustomItem (typeValue,
                        std::make_unique<TEcustomcomponent> (shown.low, shown.high, typedValue, getGuiScaling (this)));
    menu.addSeparator();
}

bool jControl::addHostMenu (juce::PopupMenu& menu)
{
    // True only means that the control still exists, also when nothing was added.
    if (!automation->isAutomationAvailable())
        return true;
    juce::var answer;
    if (!askListener ("get automation type", getMapName(), answer))
        return false;

    // Without a whole number as the answer no slot is ticked and removing is greyed out.
    const auto current = answer.isInt() ? (int) answer : -1;
    juce::PopupMenu slots;
    slots.addItem (removeHostMapping, "Remove automation name mapping", current >= 0);
    slots.addSeparator();
    for (int slot = 0; slot < getAutomationTypeCount(); ++slot)
        slots.addItem (firstHostSlot + slot, getAutomationTypeName (slot).quoted(), true, slot == current);
    menu.addSubMenu ("Host automation mapping...", slots);
    menu.addSeparator();
    return true;
}

bool jControl::addMidiMenu (juce::PopupMenu& menu)
{
    juce::var isPossible, answer;
    if (!askListener ("midi_mapping_enabled", isPossible))
        return false;
    // A void answer converts to 0, so a listener that doesn't know the question gets no MIDI menu.
    if ((int) isPossible != 1)
        return true;
    if (!askListener ("get midi automation string", getMapName(), answer))
        return false;

    const auto mapping = answer.toString();
    juce::PopupMenu midi;
    // Removing and creating are never enabled together: a mapping must be removed before another
    // can be made.
    midi.addItem (removeMidiMapping,
                  "Remove midi mapping for this control" + (mapping.isEmpty() ? juce::String() : ": " + mapping),
                  mapping.isNotEmpty());
    midi.addSeparator();
    midi.addItem (createMidiMapping, "Create midi mapping for this control", mapping.isEmpty());
    menu.addSubMenu ("MIDI mapping...", midi);
    return true;
}

void jControl::menuClosed (int result, double typedValue)
{
    isMenuShown = false;
    deleteBubble();
    // The listener may have been taken away while the menu was open.
    if (listener == nullptr)
        return;

    const auto name = getMapName();
    // Item 1004 becomes slot 4 again. A result of 0 matches none of these branches, so dismissing
    // the menu changes nothing.
    if (result >= firstHostSlot)
        listener->say ("set automation type", name, result - firstHostSlot, getMapping().value);
    else if (result == removeHostMapping)
        listener->say ("remove automation type", name);
    else if (result == removeMidiMapping)
        listener->say ("remove midi mapping", name);
    else if (result == createMidiMapping)
        listener->say ("create midi mapping", name, (int) getMidiMappingKind());
    else if (result == typeValue)
    {
        // The typed number is converted back from what the player reads. Sending comes last,
        // because the control may be gone after it.
        getMapping().value = getValueFromShown (typedValue);
        invalidate();
        sendValue();
    }
}
