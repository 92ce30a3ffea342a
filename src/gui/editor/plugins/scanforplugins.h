#pragma once

#include <functional>
#include <juce_gui_basics/juce_gui_basics.h>

/** Lets the player choose folders, and has the scanner program look for plug-ins there while the player sees how far it
    is. The windows open over the component. The format word is "VST"; others find nothing. What to do afterwards is
   called when the scan is over or cancelled, and once more when a plug-in is found after that, but not when the player
   didn't start it. Message thread only. */
void scanForPlugins (juce::Component& component, const juce::String& format, std::function<void()> whenDone);
