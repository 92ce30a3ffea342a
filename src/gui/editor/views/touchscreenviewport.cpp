/*
 * Scrolls a larger component and passes presses, drags and releases on to the component they hit,
 * provided it is a touchResponse. The constructor registers the forwarder for nested children too,
 * so events on the viewed component and its parts reach it, and the destructor takes it off again.
 * The wheel goes through juce::Viewport first, and jControl hears of it only when the view has
 * really moved.
 */
#include "gui/editor/views/touchscreenviewport.h"

#include "gui/framework/control/jcontrol.h"

namespace
{
touchResponse* getTouched (const juce::MouseEvent& event)
{
    // Null for a component of another type; the callers then drop the event.
    return dynamic_cast<touchResponse*> (event.eventComponent);
}
} // namespace

touchScreenViewport::touchScreenViewport (const juce::String& name, bool scrollsAcross, bool scrollsDown)
    : juce::Viewport (name)
{
    // JUCE takes vertical before horizontal, the reverse of this constructor's parameters.
    setScrollBarsShown (scrollsDown, scrollsAcross, scrollsDown, scrollsAcross);
    constexpr int wheelStep = 40; // a notch of the wheel passes by one module, or some rows of a list
    setSingleStepSizes (wheelStep, wheelStep);
    getProperties().set ("touchScreenViewport", true);
    addMouseListener (&touches, true);
}

touchScreenViewport::~touchScreenViewport() { removeMouseListener (&touches); }

void touchScreenViewport::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    const auto before = getViewPosition();
    juce::Viewport::mouseWheelMove (event, wheel);
    if (getViewPosition() != before)
        jControl::viewHasScrolled (event);
}

void touchScreenViewport::Forwarder::mouseDown (const juce::MouseEvent& event)
{
    if (auto* touched = getTouched (event))
        touched->touchDown (event);
}

void touchScreenViewport::Forwarder::mouseDrag (const juce::MouseEvent& event)
{
    if (auto* touched = getTouched (event))
        touched->touchDrag (event);
}

void touchScreenViewport::Forwarder::mouseUp (const juce::MouseEvent& event)
{
    if (auto* touched = getTouched (event))
        touched->touchUp (event);
}
