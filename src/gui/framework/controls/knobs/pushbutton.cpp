#include "gui/framework/controls/knobs/pushbutton.h"

namespace
{
constexpr int sendCommand = 5, releaseTimer = 5, releaseMs = 125;
}

pushbutton::pushbutton()
{
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setMomentaryValue (1);
}

void pushbutton::setMomentaryValue (int value)
{
    momentaryValue = value;
    auto& mapping = getMapping();
    if (!mapping.isInteger)
        mapping = { .name = mapping.name, .value = 0, .isInteger = true, .iMin = -1000, .iMax = 1000 };
    invalidate();
}

void pushbutton::setMode (const juce::String& name)
{
    const auto is = [&name] (const char* text) { return name.equalsIgnoreCase (text); };
    kind = is ("Toggle")             ? mode::toggle
           : is ("Momentary")        ? mode::momentary
           : is ("Group button")     ? mode::group
           : is ("State reflection") ? mode::reflection
                                     : mode::none;
    isPressed = false;
    stopTimer (releaseTimer);
    if (kind == mode::momentary || kind == mode::group || kind == mode::reflection)
    {
        getMapping().value = 0;
        setRefreshInterval (kind == mode::group ? 250 : kind == mode::reflection ? 125 : 0);
    }
    markStale();
}

controltype pushbutton::getAutomationType() const
{
    if (kind == mode::toggle)
        return controltype::toggle;
    return kind == mode::momentary || kind == mode::group ? controltype::momentary : controltype::unmappable;
}

bool pushbutton::isOn() const { return kind == mode::momentary ? isPressed : (int) getMapping().value != 0; }

void pushbutton::onMouseEnter (const juce::MouseEvent&)
{
    isHovered = true;
    invalidate();
}

void pushbutton::onMouseExit (const juce::MouseEvent&)
{
    isHovered = false;
    invalidate();
}

void pushbutton::onMouseDown (const juce::MouseEvent& event)
{
    if (!event.mods.isLeftButtonDown())
        return;

    auto& value = getMapping().value;
    if (kind == mode::momentary)
    {
        isPressed = true;
        value = momentaryValue;
        isSendPending = true;
        deleteBubble();
        invalidate();
        return;
    }

    if (kind == mode::toggle)
        value = (int) value == 0 ? 1 : 0;
    else if (kind == mode::group)
        value = 1;
    if (kind != mode::none && !sendValue (kind != mode::toggle || refreshesFollowersOnly))
        return;
    refreshTip();
    invalidate();
}

void pushbutton::wasDrawn()
{
    if (isSendPending)
        postCommandMessage (sendCommand);
    isSendPending = false;
}

void pushbutton::handleCommandMessage (int commandId)
{
    if (commandId != sendCommand)
        return;
    if (sendValue (refreshesFollowersOnly) && kind == mode::momentary)
        startTimer (releaseTimer, releaseMs);
}

void pushbutton::onTimer (int timerId)
{
    if (timerId != releaseTimer)
        return;
    stopTimer (releaseTimer);
    isPressed = false;
    getMapping().value = 0;
    invalidate();
}
