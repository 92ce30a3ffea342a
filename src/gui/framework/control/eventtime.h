#pragma once

#include <juce_core/juce_core.h>

/** Now, by the clock of the mouse's events. JUCE sets that one by the wall clock when the first event comes, and it
    stands still while the computer sleeps: so the first call belongs to the opening of a window. */
inline juce::Time getEventTime()
{
    const auto running = (juce::int64) juce::Time::getMillisecondCounterHiRes();
    static const auto start = juce::Time::currentTimeMillis() - running;
    return juce::Time (start + running);
}
