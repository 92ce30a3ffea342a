#pragma once

#include "spice/stagedefinition.h"

/** One circuit type as its author writes it: how the type is listed, and the circuit itself. */
struct StageSheet
{
    juce::String typeName;
    juce::String keywords, categories, description; // categories: one a line
    juce::String dateCode;                          // year, month, day, as in "140618"
    StageDefinition definition;
};

/** The sheets that netlist circuits take their definition from, by type name. Filled while the circuit types are
    registered, only read afterwards. */
namespace stageSheets
{
/** The first sheet of a type name stays the one that is found. The sheet stays where it is for good. */
const StageSheet& add (StageSheet sheet);

const StageSheet* find (const juce::String& typeName);

/** All sheets in the order in which they were added. */
std::vector<const StageSheet*> all();
} // namespace stageSheets
