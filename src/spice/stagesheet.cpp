#include "spice/stagesheet.h"

#include <deque>
#include <unordered_map>

namespace stageSheets
{
namespace
{
struct library
{
    std::deque<stageSheet> sheets; // a deque never moves what it holds
    std::unordered_map<juce::String, const stageSheet*> byName;
};

library& theLibrary()
{
    static library instance;
    return instance;
}
} // namespace

const stageSheet& add (stageSheet sheet)
{
    auto& library = theLibrary();
    library.sheets.push_back (std::move (sheet));
    const auto& added = library.sheets.back();
    library.byName.emplace (added.typeName, &added);
    return added;
}

const stageSheet* find (const juce::String& typeName)
{
    const auto& byName = theLibrary().byName;
    const auto found = byName.find (typeName);
    return found == byName.end() ? nullptr : found->second;
}

std::vector<const stageSheet*> all()
{
    std::vector<const stageSheet*> sheets;
    for (const auto& sheet : theLibrary().sheets)
        sheets.push_back (&sheet);
    return sheets;
}
} // namespace stageSheets
