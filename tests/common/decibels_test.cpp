/*
 * Pins down a scale on which 6 dB is a gain of 2.00003, not 1.99526, and silence is 0.
 */
#include "common/decibels.h"

#include <gtest/gtest.h>

TEST (Decibels, FollowTheSystemsOwnScale)
{
    EXPECT_NEAR (decibels::toGain (6.0), 2.00003, 1e-5);
    EXPECT_NEAR (decibels::fromGain (decibels::toGain (-17.5)), -17.5, 1e-12);
    EXPECT_EQ (decibels::fromGain (0.0), decibels::silence);
    EXPECT_EQ (decibels::toGain (decibels::silence), 0.0);
}
