#pragma once

#include <juce_core/juce_core.h>

/** Plays each preset of a bank with two guitars and sets the levels in its description, so that all are equally loud,
   and both sides of two amplifiers as well. It changes OUTPUT_DB of the cabinets, or outputadjustdb where there is
   none.
 */
void levelBank (const juce::File& description);
