#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Lets windows hear at once of everything that happens to them. On X11, JUCE only looks when something new arrives,
   but painting a window or closing one reads ahead: what was uncovered meanwhile would stay black until the mouse
   moves. Whoever opens windows has one, as a juce::SharedResourcePointer. */
class WindowEvents : private juce::Timer
{
public:
    WindowEvents() { startTimer (50); }

    /** Delivers now what has happened so far. */
    static void deliver();

private:
    void timerCallback() override { deliver(); }
};
