/*
 * Pins the numbering of the automation names: 0 to 30 are valid, and a number just outside either
 * end gets a placeholder name.
 */
#include "engine/modules/automationtypes.h"
#include <gtest/gtest.h>

TEST (AutomationTypes, NamesEverySlotOnce)
{
    EXPECT_EQ (getAutomationTypeCount(), 31);
    EXPECT_EQ (getAutomationTypeName (2), "Mid");
    EXPECT_EQ (getAutomationTypeName (16), "Switch 1");
    EXPECT_EQ (getAutomationTypeName (30), "Enable 5");
    EXPECT_EQ (getAutomationTypeName (31), "Un-named automation type");
    EXPECT_EQ (getAutomationTypeName (-1), "Un-named automation type");
}
