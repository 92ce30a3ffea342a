/*
 * Turns the mouse events of JUCE into the onMouse hooks of an enabled control and keeps the state
 * that those hooks read. A press on a control that can be automated asks for its host slot and
 * begins a gesture, which the release ends. A hook may delete the control, so what follows one
 * checks a safe pointer first. The wheel goes to the control only when it isn't busy scrolling a
 * view.
 */
#include "gui/framework/control/jcontrol.h"

#include <optional>

namespace
{
/** Where the mouse was, on the screen, when its wheel scrolled a view. */
std::optional<juce::Point<int>> scrolledAt;

/** A hand that turns the wheel holds the mouse nearly still. */
bool isStillScrolling (const juce::MouseEvent& event)
{
    constexpr int stillness = 5;
    // A distance of 5 pixels still counts as still, 6 ends the scrolling.
    if (scrolledAt && scrolledAt->getDistanceFrom (event.getScreenPosition()) > stillness)
        scrolledAt.reset();
    return scrolledAt.has_value();
}
} // namespace

void jControl::viewHasScrolled (const juce::MouseEvent& wheel) { scrolledAt = wheel.getScreenPosition(); }

void jControl::recordMouse (const juce::MouseEvent& event)
{
    isShiftHeld = event.mods.isShiftDown();
    isLeftButtonDown = event.mods.isLeftButtonDown();
    lastMousePosition = event.getPosition();
}

void jControl::mouseMove (const juce::MouseEvent& event)
{
    recordMouse (event);
    isHovering = true;
    // Called for its effect alone: it forgets the scrolled place once the mouse has left it, so
    // coming back there later doesn't block the wheel.
    isStillScrolling (event);
    if (isEnabled())
    {
        const SafePointer<jControl> stillHere (this);
        onMouseMove (event);
        if (stillHere != nullptr && !isHelpShown)
            showTip();
    }
}

void jControl::mouseEnter (const juce::MouseEvent& event)
{
    recordMouse (event);
    isHovering = true;
    if (properties.fHoverEmphasis > 0.01)
        markStale();
    if (isEnabled())
        onMouseEnter (event);
}

void jControl::mouseExit (const juce::MouseEvent& event)
{
    // Cleared before the control is marked stale, so that the new picture is drawn without the
    // emphasis.
    isHovering = false;
    if (properties.fHoverEmphasis > 0.01)
        markStale();
    if (isEnabled())
    {
        const SafePointer<jControl> stillHere (this);
        onMouseExit (event);
        if (stillHere == nullptr)
            return;
    }
    if (!isMenuShown) // else it is the menu to which the mouse goes, and its help stays
        deleteBubble();
}

void jControl::mouseDown (const juce::MouseEvent& event)
{
    if (!isEnabled())
        return;
    recordMouse (event);

    if (isDisplayOnly())
    {
        const SafePointer<jControl> stillHere (this);
        // The panel gets the click in its own coordinates. If the control survives that, its own
        // hook still runs.
        if (auto* parent = getParentComponent())
            parent->mouseDown (event.getEventRelativeTo (parent));
        if (stillHere == nullptr)
            return;
    }
    else if (getAutomationType() != ControlType::unmappable)
    {
        // The menu comes before the gesture, so a right click begins none, and closeGesture() then
        // finds slot -1 and does nothing.
        if (event.mods.isRightButtonDown())
        {
            showContextMenu();
            return;
        }
        if (!openGesture())
            return;
    }
    onMouseDown (event);
}

bool jControl::openGesture()
{
    juce::var slot;
    // Only a control that is gone gives false. One without a slot returns true and moves without
    // the host hearing of a gesture.
    if (!askListener ("get automation type", getMapName(), slot))
        return false;
    if (slot.isInt())
        automationSlot = slot;
    if (automationSlot >= 0 && automation != nullptr)
        automation->beginGesture (automationSlot);
    return true;
}

void jControl::closeGesture()
{
    if (automationSlot >= 0 && automation != nullptr)
        automation->endGesture (automationSlot);
    // Without this reset a further release would end the same gesture twice.
    automationSlot = -1;
}

void jControl::mouseDrag (const juce::MouseEvent& event)
{
    recordMouse (event);
    // Set whatever button drags. Until the release, the refresh timer then leaves the value to the
    // player.
    isLeftButtonDown = true;
    if (isEnabled())
    {
        const SafePointer<jControl> stillHere (this);
        onMouseDrag (event);
        if (stillHere != nullptr)
            showTip();
    }
}

void jControl::mouseUp (const juce::MouseEvent& event)
{
    isShiftHeld = event.mods.isShiftDown();
    isLeftButtonDown = false;
    if (isEnabled())
    {
        const SafePointer<jControl> stillHere (this);
        onMouseUp (event);
        if (stillHere == nullptr)
            return;
    }
    // The host must hear the end also when the control was disabled under the player's hand.
    closeGesture();
}

void jControl::mouseDoubleClick (const juce::MouseEvent& event)
{
    if (isEnabled())
        onMouseDoubleClick (event);
}

void jControl::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    // What has only come below the mouse because the wheel scrolls the view isn't meant.
    if (isStillScrolling (event) || !isEnabled() || !hasUseForWheel())
        return Component::mouseWheelMove (event, wheel);

    // A reversed wheel that reports 0.5 arrives at the hook as -0.5.
    const auto direction = wheel.isReversed ? -1.0f : 1.0f;
    onMouseWheel (event, wheel.deltaX * direction, wheel.deltaY * direction);
}
