#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** A component that a finger can use: the scrolling views ask before they take a touch for themselves. */
class touchResponse
{
public:
    virtual ~touchResponse() = default;

    virtual void touchDown (const juce::MouseEvent&) {}
    virtual void touchDrag (const juce::MouseEvent&) {}
    virtual void touchUp (const juce::MouseEvent&) {}
    /** True when a touch moves something here, so that the view below must not scroll. */
    virtual bool acceptsTouch() const { return false; }
};
