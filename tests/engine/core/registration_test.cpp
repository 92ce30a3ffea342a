/*
 * Checks the list of circuit types and how a switch tells the circuits behind it of a change. The
 * first test fills a registry of its own, and then the shared one twice to show that nothing is
 * added again. The second loads small networks from the shared registry, so it registers first and
 * doesn't depend on the order of the tests.
 */
#include "engine/core/registration.h"

#include "engine/modules/modulecatalogue.h"
#include "engine/modules/moduleworld.h"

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
        // Both codes are text. Comparing them as text gives the order of the numbers because each
        // has exactly six digits.
        EXPECT_LE (entry.dateCode, programDateCode) << entry.typeName << ": no module with it would be listed";
    }
    EXPECT_EQ (registry.getEntries().front().typeName, "moduleinput");

    registerAllCircuitTypes();
    const auto count = circuitTypeRegistry::getInstance().getEntries().size();
    registerAllCircuitTypes();
    EXPECT_EQ (circuitTypeRegistry::getInstance().getEntries().size(), count);
}

struct SwitchesInAModule : testing::Test, ModuleWorld
{
};

TEST_F (SwitchesInAModule, BringTheOtherBranchToLife)
{
    registerAllCircuitTypes();
    for (const auto* type : { "switch_2", "switch_2_smooth_digital" })
    {
        // The first branch passes 1 on, the second adds its input to itself and gives 2, so the
        // level tells which one is heard. The switch is the fourth circuit, hence index 3 below.
        const auto module = load (network ({ "moduleinput:MODULEINPUT=in", "test:InA=in Out=a",
                                             "test:InA=in InB=in Out=b", juce::String (type) + ":In_0=a In_1=b Out=c",
                                             "test:InA=c Out=out", "moduleoutput:MODULEOUTPUT=out" }));
        module->getCircuits()[3]->setParameterMapEntry ("iSwitchIndex", "CHANNEL", true);
        const auto& heardBehind = circuit (*module, 5).changes;

        const std::vector<float> ones (1024, 1.0f);
        EXPECT_NEAR (play (*module, ones).back(), 1, 1e-6) << type;
        module->setParameter ("CHANNEL", 1);
        EXPECT_NEAR (play (*module, ones).back(), 2, 1e-6) << type;

        // A netlist behind would run its analysis now, so the news has to wait for the parameter thread.
        EXPECT_TRUE (heardBehind.isEmpty()) << type;
        EXPECT_GT (host.switchNews.exchange (0), 0) << type;
        module->deliverSwitchNews();
        // The second delivery must find nothing left to tell, so the list below has one entry and
        // not two.
        module->deliverSwitchNews();
        EXPECT_EQ (heardBehind.joinIntoString (" "), "<meta>=outz") << type;

        module->setParameter ("CHANNEL", 0);
        EXPECT_NEAR (play (*module, ones).back(), 1, 1e-6) << type;
    }
}
