// How plug-ins of other makers go.

#include "engine/hosting/freesoon.h"

#include <gtest/gtest.h>
#include <juce_events/juce_events.h>
#include <thread>

// A message starts a worker thread that calls freeSoon and is joined within that same message, so
// the request stands before the round ends. The deleter notes that it ran and on which thread, and
// two nested posts read the flag while the round still lasts.
TEST (FreeSoon, WaitsForALaterRoundOfTheMessageLoop)
{
    bool isFreed = false, wasFreedInTheSameRound = true, wasMessageThread = false;
    const auto post = [] (std::function<void()> action) { juce::MessageManager::callAsync (std::move (action)); };
    post (
        [&]
        {
            std::thread (
                [&]
                {
                    freeSoon ({ &isFreed, [&] (bool* freed)
                                {
                                    *freed = true;
                                    wasMessageThread = juce::MessageManager::existsAndIsCurrentThread();
                                } });
                })
                .join();
            // What is posted during a round still belongs to it.
            post ([&] { post ([&] { wasFreedInTheSameRound = isFreed; }); });
        });
    // Gives up after about five seconds, 500 times 10 ms, so a lost message fails the test instead
    // of hanging it.
    for (int i = 0; i < 500 && !isFreed; ++i)
        juce::MessageManager::getInstance()->runDispatchLoopUntil (10);
    EXPECT_TRUE (isFreed);
    EXPECT_TRUE (wasMessageThread);
    EXPECT_FALSE (wasFreedInTheSameRound);
}
