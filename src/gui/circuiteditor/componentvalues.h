#pragma once

#include "spice/componentcodes.h"

/** Values as the schematic and the component dialogs write them: "4.70 kOhm", "22.00 nFarad". */
juce::String formatResistorValue (ResistorCode code);
juce::String formatCapacitorValue (CapacitorCode code);

/** Reads a parameter that holds a code or a plain number of farads; anything else counts as 1 nF. */
CapacitorCode toCapacitorCode (const juce::var& value);
