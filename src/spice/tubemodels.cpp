#include "spice/tubemodels.h"

#include <algorithm>

namespace
{
struct Row
{
    const char *name, *kind, *variant, *displayName, *pins, *parameters, *description, *body;
};

const Row rows[]{
#include "spice/tubemodels.inc"
};

tubeModelRecord toRecord (const Row& row)
{
    tubeModelRecord record{ row.name, row.kind, row.variant, row.description, row.displayName, {}, {}, {} };
    record.pins.addTokens (row.pins, false);
    record.lines.addLines (juce::String (row.body).trim());
    for (const auto& parameter : juce::StringArray::fromTokens (row.parameters, false))
        record.parameters.set (parameter.upToFirstOccurrenceOf ("=", false, false),
                               parameter.fromFirstOccurrenceOf ("=", false, false));
    return record;
}

template <typename Condition>
const tubeModelRecord* findFirst (Condition condition)
{
    const auto& library = tubeModelLibrary();
    const auto found = std::find_if (library.begin(), library.end(), condition);
    return found == library.end() ? nullptr : &*found;
}
} // namespace

const std::vector<tubeModelRecord>& tubeModelLibrary()
{
    static const auto library = []
    {
        std::vector<tubeModelRecord> records;
        std::transform (std::begin (rows), std::end (rows), std::back_inserter (records), toRecord);
        return records;
    }();
    return library;
}

const tubeModelRecord* getTubeModelByIndex (int index)
{
    const auto& library = tubeModelLibrary();
    return juce::isPositiveAndBelow (index, int (library.size())) ? &library[size_t (index)] : nullptr;
}

const tubeModelRecord* findTubeModelByDisplayName (const juce::String& displayName)
{
    return findFirst ([&] (const auto& r) { return r.displayName.equalsIgnoreCase (displayName); });
}

juce::String getTubeModelNetlist (const juce::String& name)
{
    const auto* record =
        findFirst ([&] (const auto& r) { return r.name.equalsIgnoreCase (name) && r.description.isNotEmpty(); });
    return record != nullptr ? record->description : juce::String();
}

juce::String getTubeModelDisplayName (const juce::String& name)
{
    const auto* record =
        findFirst ([&] (const auto& r) { return r.name.equalsIgnoreCase (name) && r.displayName != r.name; });
    if (record == nullptr)
        record = findFirst ([&] (const auto& r) { return r.name.equalsIgnoreCase (name); });
    return record != nullptr ? record->displayName : juce::String();
}
