#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** JUCE's file choosers know nothing of the scale, nor of how our dialogs look: those among the children are enlarged
   as a whole, as far as there is room, and stand out from what lies behind. Call it when children come. */
void dressFileChoosers (juce::Component& parent, double scale);
