#include "engine/core/registration.h"

#include "engine/core/moduleworld.h"

#include <gtest/gtest.h>
#include <set>

TEST (Registration, NoTypeHidesAnother)
{
    circuitTypeRegistry registry;
    registerCircuitFamilies (registry);
    std::set<juce::String> names;
    for (const auto& entry : registry.getEntries())
    {
        EXPECT_TRUE (names.insert (entry.typeName).second) << entry.typeName;
        EXPECT_TRUE (entry.dateCode.length() == 6 && entry.dateCode.containsOnly ("0123456789")) << entry.typeName;
    }
    EXPECT_EQ (registry.getEntries().front().typeName, "moduleinput");

    registerAllCircuitTypes();
    const auto count = circuitTypeRegistry::getInstance().getEntries().size();
    registerAllCircuitTypes();
    EXPECT_EQ (circuitTypeRegistry::getInstance().getEntries().size(), count);
}

struct SwitchesInAModule : testing::Test, moduleworld
{
};

TEST_F (SwitchesInAModule, BringTheOtherBranchToLife)
{
    registerAllCircuitTypes();
    for (const auto* type : { "switch_2", "switch_2_smooth_digital" })
    {
        const auto module =
            load (network ({ "moduleinput:MODULEINPUT=in", "test:InA=in Out=a", "test:InA=in InB=in Out=b",
                             juce::String (type) + ":In_0=a In_1=b Out=out", "moduleoutput:MODULEOUTPUT=out" }));
        module->getCircuits()[3]->setParameterMapEntry ("iSwitchIndex", "CHANNEL", true);

        const std::vector<float> ones (1024, 1.0f);
        EXPECT_NEAR (play (*module, ones).back(), 1, 1e-6) << type;
        module->setParameter ("CHANNEL", 1);
        EXPECT_NEAR (play (*module, ones).back(), 2, 1e-6) << type;
        module->setParameter ("CHANNEL", 0);
        EXPECT_NEAR (play (*module, ones).back(), 1, 1e-6) << type;
    }
}
