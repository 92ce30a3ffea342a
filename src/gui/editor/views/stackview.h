#pragma once

#include "gui/editor/views/addmodulebutton.h"
#include "gui/editor/views/touchscreenviewport.h"
#include "gui/framework/control/touchresponse.h"

/** What lies behind a stack of amplifiers or rack units: darkness, and the button that adds a module below them. */
class jComponentWithBackground : public juce::Component, public touchResponse
{
public:
    jComponentWithBackground (const jSimpleArchive& archive, genericlistener& listener);

    /** The modules end there. */
    void setStackHeight (int height);
    juce::Component& getAddButton() { return addButton; }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    AddModuleButton addButton;
    int stackHeight = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jComponentWithBackground)
};

using jComponentWithAmpBackground = jComponentWithBackground;
using jComponentWithRackBackground = jComponentWithBackground;

/** The view of such a stack. Its scroll bar is there while it moves, and shrinks away when the mouse leaves it. */
class ViewportStack : public touchScreenViewport, private juce::MultiTimer
{
public:
    ViewportStack();

    void scrollBarMoved (juce::ScrollBar*, double newRangeStart) override;

private:
    enum Timers
    {
        waitForMouseToLeave = 1,
        shrink = 2,
        waitForMouse = 3
    };

    void timerCallback (int timerId) override;
    bool isMouseNearScrollBar();
    void showScrollBar();
    void setThickness (float newFactor);

    float thicknessFactor = 1.0f;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ViewportStack)
};

using ViewportAmp = ViewportStack;
using ViewportRack = ViewportStack;
