#pragma once

#include <atomic>
#include <juce_core/juce_core.h>

/** Lets a thread wait for something that blocks do, such as a fade, for as long as blocks are coming. */
class BlockClock
{
public:
    /** The audio thread, once a block. */
    void tick() { lastBlockMs = juce::Time::getMillisecondCounter(); }

    /** False when it isn't done and blocks have stopped coming, or keep coming for two seconds. */
    template <typename Condition>
    bool waitUntil (Condition&& isDone) const
    {
        const auto now = [] { return juce::Time::getMillisecondCounter(); };
        for (const auto begin = now(); !isDone(); juce::Thread::sleep (1))
            if (now() - begin > 2000 || now() - lastBlockMs > 300)
                return false;
        return true;
    }

private:
    std::atomic<juce::uint32> lastBlockMs{ 0 };
};
