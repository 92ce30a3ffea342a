/*
 * Turns a click into a value for the listener. onMouseDown writes the value into the mapping and
 * starts a timer; onTimer lets the button up and sends the value, unless it was already sent on
 * the way down. A button without a name ignores the mouse.
 */
#include "gui/framework/controls/knobs/picturebutton.h"

static constexpr int pressTimer = 999, pressMs = 250;

PictureButton::PictureButton()
{
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setClickValue (1);
}

void PictureButton::setOpacity (float newOpacity)
{
    opacity = juce::jlimit (0.0f, 1.0f, newOpacity);
    invalidate();
}

void PictureButton::setClickValue (int value)
{
    clickValue = value;
    auto& mapping = getMapping();
    // An integer mapping keeps its range and value; another kind is replaced, and only its name
    // survives.
    if (!mapping.isInteger)
        mapping = { .name = mapping.name, .value = 0, .isInteger = true, .iMin = -1000, .iMax = 1000 };
    invalidate();
}

void PictureButton::setState (bool& flag, bool value)
{
    // Mouse moves come in great numbers, so a redraw is asked for only when the flag changes.
    if (flag == value || getMapName().isEmpty())
        return;
    flag = value;
    invalidate();
}

void PictureButton::onMouseMove (const juce::MouseEvent&) { setState (isHovered, true); }
void PictureButton::onMouseExit (const juce::MouseEvent&) { setState (isHovered, false); }

void PictureButton::onMouseDown (const juce::MouseEvent&)
{
    if (getMapName().isEmpty())
        return;
    getMapping().value = clicked = getNextValue();
    setState (isPressed, true);
    startTimer (pressTimer, pressMs);
    if (saysAtOnce)
        sendValue();
}

void PictureButton::onTimer (int timerId)
{
    if (timerId != pressTimer)
        return;
    stopTimer (pressTimer);
    setState (isPressed, false);
    if (saysAtOnce)
        return;
    getMapping().value = clicked; // the panel may have asked for the old one meanwhile
    sendValue();
}
