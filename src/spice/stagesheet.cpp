/*
 * Keeps stage sheets for the life of the program: a deque owns them in order of arrival, and a map
 * by type name points into it.
 */
#include "spice/stagesheet.h"

#include <deque>
#include <unordered_map>

namespace stageSheets
{
namespace
{
struct Library
{
    std::deque<StageSheet> sheets; // a deque never moves what it holds
    std::unordered_map<juce::String, const StageSheet*> byName;
};

Library& theLibrary()
{
    static Library instance;
    return instance;
}
} // namespace

const StageSheet& add (StageSheet sheet)
{
    auto& library = theLibrary();
    library.sheets.push_back (std::move (sheet));
    const auto& added = library.sheets.back();
    // emplace leaves an existing entry alone, so a second sheet of the same name is kept and
    // listed but not found here.
    library.byName.emplace (added.typeName, &added);
    return added;
}

const StageSheet* find (const juce::String& typeName)
{
    const auto& byName = theLibrary().byName;
    const auto found = byName.find (typeName);
    return found == byName.end() ? nullptr : found->second;
}

std::vector<const StageSheet*> all()
{
    std::vector<const StageSheet*> sheets;
    for (const auto& sheet : theLibrary().sheets)
        sheets.push_back (&sheet);
    return sheets;
}
} // namespace stageSheets
