#pragma once

#include "spice/stagedefinition.h"

/** One circuit type as its author writes it: how the type is listed, and the circuit itself. */
struct stageSheet
{
    juce::String typeName;
    juce::String keywords, categories, description; // categories: one a line
    juce::String dateCode;                          // year, month, day, as in "140618"
    stageDefinition definition;
};

/** The sheets that netlist circuits take their definition from, by type name. Filled while the circuit types are
    registered, only read afterwards. */
namespace stageSheets
{
/** The first sheet of a type name stays the one that is found. The sheet stays where it is for good. */
const stageSheet& add (stageSheet sheet);

const stageSheet* find (const juce::String& typeName);

/** All sheets in the order in which they were added. */
std::vector<const stageSheet*> all();
} // namespace stageSheets
