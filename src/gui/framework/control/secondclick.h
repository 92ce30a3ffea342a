#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** A double click is meant for what the first click was on. When that click has closed a dialog, opened one or let a
   list scroll, the second one would hit something that nobody pointed at. To be called whenever what lies under the
   mouse may have changed, with any part of that window: a second click there then does nothing. */
void catchSecondClick (juce::Component& changed);

/** The next click is meant for what is there now, however soon it comes: for tools and tests, which need no time to
    look. */
void forgetLastClick();
