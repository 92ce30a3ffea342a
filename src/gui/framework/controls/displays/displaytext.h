#pragma once

#include <juce_core/juce_core.h>

/** How a display names a file: without its folders and ending, and with the library that it lies in. */
juce::String formatDisplayText (const juce::String& text);
/** The same as a tip, which names the library below. */
juce::String formatDisplayTip (const juce::String& text);
