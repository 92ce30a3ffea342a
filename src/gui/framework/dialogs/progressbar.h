#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Shows which share of a long piece of work is done, from 0 to 1. */
void paintProgressBar (juce::Graphics& g, juce::Rectangle<int> bar, double share);

/** The words for it: "42%" where percent are the unit, else the value with its unit. */
juce::String describeProgress (double share, double value, const juce::String& unit);
