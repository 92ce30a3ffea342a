/*
 * Keeps the add button below the stack of modules and makes the view's scroll bar thin while it
 * isn't needed. The bar goes round three timers: at full width it is checked every second until
 * the mouse has left, then it shrinks, then it waits for the mouse to come near. Scrolling starts
 * the round again from any point.
 */
#include "gui/editor/views/stackview.h"

jComponentWithBackground::jComponentWithBackground (const jSimpleArchive& archive, genericlistener& listener)
    : addButton (archive, "ImageButton_add_device", listener)
{
    setOpaque (true);
    addAndMakeVisible (addButton);
}

void jComponentWithBackground::setStackHeight (int height)
{
    stackHeight = height;
    resized();
    repaint();
}

void jComponentWithBackground::resized()
{
    addButton.setTopLeftPosition ((getWidth() - addButton.getWidth()) / 2, stackHeight + 100);
}

void jComponentWithBackground::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff13131b));
    addButton.paintWords (g, juce::Colour (0xffa3a3ab));
}

ViewportStack::ViewportStack() : touchScreenViewport ("Rack", false, true) {}

bool ViewportStack::isMouseNearScrollBar()
{
    // The margin of 10 pixels makes the bar easy to reach when it is thin.
    return getVerticalScrollBar().getBounds().expanded (10).contains (getMouseXYRelative());
}

void ViewportStack::setThickness (float newFactor)
{
    thicknessFactor = newFactor;
    setScrollBarThickness ((int) ((float) getLookAndFeel().getDefaultScrollbarWidth() * newFactor));
}

void ViewportStack::showScrollBar()
{
    setThickness (1.0f);
    // Only one of the three timers may run; a shrink timer left on would thin the bar again at
    // once.
    stopTimer (shrink);
    stopTimer (waitForMouse);
    startTimer (waitForMouseToLeave, 1000);
}

void ViewportStack::scrollBarMoved (juce::ScrollBar* bar, double newRangeStart)
{
    showScrollBar();
    // The base class does the actual scrolling.
    juce::Viewport::scrollBarMoved (bar, newRangeStart);
}

void ViewportStack::timerCallback (int timerId)
{
    if (timerId == waitForMouseToLeave && !isMouseNearScrollBar())
    {
        stopTimer (waitForMouseToLeave);
        startTimer (shrink, 16);
    }
    else if (timerId == shrink)
    {
        // The factor is kept as a float because the thickness is cut to whole pixels. From 1 it
        // falls below 0.25 at the 28th step, after about half a second, and the bar keeps its last
        // width.
        thicknessFactor *= 0.95f;
        if (thicknessFactor > 0.25f)
            return setThickness (thicknessFactor);
        stopTimer (shrink);
        startTimer (waitForMouse, 250);
    }
    else if (timerId == waitForMouse && isMouseNearScrollBar())
        showScrollBar();
}
