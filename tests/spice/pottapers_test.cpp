/*
 * Checks the curves that turn a pot's position into its share of the resistance, with points for
 * several taper ids. Ids 19 and 25 fall as the position rises, and 200 acts as a linear pot.
 */
#include "spice/pottapers.h"

#include <gtest/gtest.h>

TEST (PotTapers, PassTheirPoints)
{
    struct Case
    {
        int id;
        double position, share;
    };
    for (const auto& [id, position, share] :
         { Case{ 0, 0.5, 0.5 }, Case{ 1, 0.25, 0.25 }, Case{ 2, 0.995, 1 }, Case{ 2, 0.005, 0 }, Case{ 4, 0.5, 0.3 },
           Case{ 4, 0.25, 0.1125 }, Case{ 10, 0, 0.09 }, Case{ 10, 0.5, 0.3 }, Case{ 10, 1, 1 }, Case{ 19, 0, 1 },
           Case{ 19, 0.5, 0.3 }, Case{ 25, 0, 1 }, Case{ 25, 1, 0.09 }, Case{ 32, 0.8, 1 }, Case{ 200, 0.7, 0.7 } })
        EXPECT_NEAR (getPotTaper (juce::uint8 (id)).evaluate (position), share, 1e-6) << id << " at " << position;

    EXPECT_EQ (&getPotTaper (7), &getPotTaper (7));
}
