#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** A view that scrolls, and hands what mouse and finger do to the component under them when that is a touchResponse.
    Scroll bars stay visible on the sides that are asked for. */
class touchScreenViewport : public juce::Viewport
{
public:
    touchScreenViewport (const juce::String& name, bool scrollsAcross, bool scrollsDown);
    ~touchScreenViewport() override;

    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    struct Forwarder : juce::MouseListener
    {
        void mouseDown (const juce::MouseEvent&) override;
        void mouseDrag (const juce::MouseEvent&) override;
        void mouseUp (const juce::MouseEvent&) override;
    };
    Forwarder touches;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (touchScreenViewport)
};
