#pragma once

#include "gui/framework/control/jcontrol.h"

/** What the buttons of a panel have in common: how they answer a click. */
class PushButton : public jControl
{
public:
    PushButton();

    /** "Toggle" switches between on and off. "Momentary" says its value once, and comes back by itself. "Group button"
        and "State reflection" are lit as the listener says: the first says 1 when it is clicked, the second the value
        that it shows. */
    void setMode (const juce::String& mode);
    void setMomentaryValue (int value);
    /** After a click all controls of the panel ask for their values again, or only those that follow others. */
    void setRefreshesFollowersOnly (bool shouldLimit) { refreshesFollowersOnly = shouldLimit; }

    bool isSwitch() const override { return true; }
    ControlType getAutomationType() const override;
    void handleCommandMessage (int commandId) override;
    void onTimer (int timerId) override;
    void onMouseEnter (const juce::MouseEvent&) override;
    void onMouseExit (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;

protected:
    bool isOn() const;
    bool isUnderMouse() const { return isHovered; }
    /** To be called when the button was drawn: a click is said only when the player has seen it. */
    void wasDrawn();

private:
    enum class Mode
    {
        none,
        toggle,
        momentary,
        group,
        reflection
    };
    Mode kind = Mode::none;
    int momentaryValue = 1;
    bool refreshesFollowersOnly = false, isHovered = false, isPressed = false, isSendPending = false;
};
