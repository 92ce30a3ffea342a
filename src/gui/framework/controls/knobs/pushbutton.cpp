/*
 * Answers clicks according to a mode. Toggle, group and reflection buttons send their value
 * straight from onMouseDown. A momentary one goes in stages: the click only marks a value as
 * pending, wasDrawn posts a command, handleCommandMessage sends the value, and onTimer puts the
 * button back to 0. A derived class therefore has to call wasDrawn after drawing, or a momentary
 * click is never sent.
 */
#include "gui/framework/controls/knobs/pushbutton.h"

namespace
{
constexpr int sendCommand = 5, releaseTimer = 5, releaseMs = 125;
}

PushButton::PushButton()
{
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setMomentaryValue (1);
}

void PushButton::setMomentaryValue (int value)
{
    momentaryValue = value;
    auto& mapping = getMapping();
    if (!mapping.isInteger)
        mapping = { .name = mapping.name, .value = 0, .isInteger = true, .iMin = -1000, .iMax = 1000 };
    invalidate();
}

void PushButton::setMode (const juce::String& name)
{
    const auto is = [&name] (const char* text) { return name.equalsIgnoreCase (text); };
    kind = is ("Toggle")             ? Mode::toggle
           : is ("Momentary")        ? Mode::momentary
           : is ("Group button")     ? Mode::group
           : is ("State reflection") ? Mode::reflection
                                     : Mode::none;
    isPressed = false;
    stopTimer (releaseTimer);
    if (kind == Mode::momentary || kind == Mode::group || kind == Mode::reflection)
    {
        // A toggle keeps the value it has; these three start from 0.
        getMapping().value = 0;
        setRefreshInterval (kind == Mode::group ? 250 : kind == Mode::reflection ? 125 : 0);
    }
    markStale();
}

ControlType PushButton::getAutomationType() const
{
    if (kind == Mode::toggle)
        return ControlType::toggle;
    return kind == Mode::momentary || kind == Mode::group ? ControlType::momentary : ControlType::unmappable;
}

// A momentary button goes by its own flag, because its mapping can be overwritten between the
// click and the sending. For the others, a value other than 0 means on.
bool PushButton::isOn() const { return kind == Mode::momentary ? isPressed : (int) getMapping().value != 0; }

void PushButton::onMouseEnter (const juce::MouseEvent&)
{
    isHovered = true;
    invalidate();
}

void PushButton::onMouseExit (const juce::MouseEvent&)
{
    isHovered = false;
    invalidate();
}

void PushButton::onMouseDown (const juce::MouseEvent& event)
{
    if (!event.mods.isLeftButtonDown())
        return;

    auto& value = getMapping().value;
    if (kind == Mode::momentary)
    {
        isPressed = true;
        value = momentaryValue;
        isSendPending = true;
        deleteBubble();
        invalidate();
        return;
    }

    // A toggle at 0 goes to 1, and at 5 it goes to 0. A reflection isn't changed here and sends
    // the value it shows.
    if (kind == Mode::toggle)
        value = (int) value == 0 ? 1 : 0;
    else if (kind == Mode::group)
        value = 1;
    // The argument is true for group and reflection whatever the setting; only a toggle leaves it
    // to refreshesFollowersOnly. After a false answer nothing more of the button is touched.
    if (kind != Mode::none && !sendValue (kind != Mode::toggle || refreshesFollowersOnly))
        return;
    refreshTip();
    invalidate();
}

void PushButton::wasDrawn()
{
    if (isSendPending)
        postCommandMessage (sendCommand);
    // Cleared at each drawing, so one click posts one command however often the button is redrawn.
    isSendPending = false;
}

void PushButton::handleCommandMessage (int commandId)
{
    if (commandId != sendCommand)
        return;
    getMapping().value = momentaryValue; // the panel may have asked for the old one meanwhile
    // The 125 ms count from the sending and not from the click, so a slow drawing doesn't shorten
    // the time the button is lit.
    if (sendValue (refreshesFollowersOnly))
        startTimer (releaseTimer, releaseMs);
}

void PushButton::onTimer (int timerId)
{
    if (timerId != releaseTimer)
        return;
    stopTimer (releaseTimer);
    isPressed = false;
    getMapping().value = 0;
    invalidate();
}
