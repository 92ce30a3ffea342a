#include "engine/core/registration.h"

#include "engine/circuit/circuitregistry.h"

#include <gtest/gtest.h>
#include <set>

TEST (Registration, FillsTheRegistryOnceWithNamesOfTheirOwn)
{
    registerAllCircuitTypes();
    const auto& entries = circuitTypeRegistry::getInstance().getEntries();
    const auto count = entries.size();
    registerAllCircuitTypes();
    EXPECT_EQ (entries.size(), count);

    std::set<juce::String> names;
    for (const auto& entry : entries)
    {
        EXPECT_TRUE (names.insert (entry.typeName).second) << entry.typeName << " hides another type";
        EXPECT_TRUE (entry.dateCode.length() == 6 && entry.dateCode.containsOnly ("0123456789")) << entry.typeName;
    }
    EXPECT_EQ (entries.front().typeName, "moduleinput");
}
