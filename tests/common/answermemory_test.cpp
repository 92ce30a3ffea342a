/*
 * A memory for two answers drops the one used longest ago, and find() counts as a use.
 */
#include "common/answermemory.h"

#include <gtest/gtest.h>

TEST (AnswerMemory, ForgetsWhatNobodyHasAskedForLongest)
{
    AnswerMemory<int> memory (2);
    memory.keep ("a", 1);
    memory.keep ("b", 2);
    EXPECT_EQ (memory.find ("a"), 1);
    memory.keep ("c", 3);
    EXPECT_EQ (memory.find ("a"), 1);
    EXPECT_EQ (memory.find ("b"), std::nullopt);
    EXPECT_EQ (memory.find ("c"), 3);
}
