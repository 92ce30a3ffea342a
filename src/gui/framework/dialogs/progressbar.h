#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Shows which share of a long piece of work is done, from 0 to 1. It is fainter while the work stands still. */
void paintProgressBar (juce::Graphics& g, juce::Rectangle<int> bar, double share, bool standsStill = false);

/** The words for it: "42%" where percent are the unit, else the value with its unit. */
juce::String describeProgress (double share, double value, const juce::String& unit);
