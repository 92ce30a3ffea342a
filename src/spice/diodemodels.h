#pragma once

#include <juce_core/juce_core.h>

#include <array>

/** A diode that a stage can be fitted with. */
struct DiodeModelRow
{
    juce::String displayName; // as the diode editor lists it
    juce::String modelName;   // what the value of a diode holds, and what its netlist line names
    juce::String modelLine;   // the ".model" line that defines it
};

/** The diodes on offer, in the order of the diode editor. */
const std::array<DiodeModelRow, 4>& diodeModelTable();

/** The row of a model name, ignoring case, or null. "1N4148" finds the "1N914", which is the same diode: a netlist
    must name the row's modelName, since that is what the row's modelLine defines. */
const DiodeModelRow* findDiodeModel (const juce::String& modelName);

/** Row 0 to 3 of the table, or null. */
const DiodeModelRow* getDiodeModelRow (int index);
