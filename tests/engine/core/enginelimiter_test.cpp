#include "engine/core/enginelimiter.h"

#include <array>
#include <gtest/gtest.h>

TEST (EngineLimiter, WhatFollowsABurstBeyondAnyLevelIsHeardSoon)
{
    EngineLimiter limiter;
    std::array<float, 64> block;
    const auto play = [&] (float level)
    {
        block.fill (level);
        limiter.process (block.data(), nullptr, 64, 0.75f, level, 0.98f);
        return block.back();
    };
    EXPECT_LE (play (1e30f), 1.0f);
    for (int i = 0; i < 750; ++i) // a second
        play (0.1f);
    EXPECT_NEAR (play (0.1f), 0.1f, 0.01f);
}
