#include "gui/editor/views/touchscreenviewport.h"

#include "gui/framework/control/touchresponse.h"

namespace
{
touchResponse* getTouched (const juce::MouseEvent& event)
{
    return dynamic_cast<touchResponse*> (event.eventComponent);
}
} // namespace

touchScreenViewport::touchScreenViewport (const juce::String& name, bool scrollsAcross, bool scrollsDown)
    : juce::Viewport (name)
{
    setScrollBarsShown (scrollsDown, scrollsAcross, scrollsDown, scrollsAcross);
    getProperties().set ("touchScreenViewport", true);
    addMouseListener (&touches, true);
}

touchScreenViewport::~touchScreenViewport() { removeMouseListener (&touches); }

void touchScreenViewport::forwarder::mouseDown (const juce::MouseEvent& event)
{
    if (auto* touched = getTouched (event))
        touched->touchDown (event);
}

void touchScreenViewport::forwarder::mouseDrag (const juce::MouseEvent& event)
{
    if (auto* touched = getTouched (event))
        touched->touchDrag (event);
}

void touchScreenViewport::forwarder::mouseUp (const juce::MouseEvent& event)
{
    if (auto* touched = getTouched (event))
        touched->touchUp (event);
}
