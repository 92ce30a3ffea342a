#pragma once

#include <juce_core/juce_core.h>

/** Holds a lock, when there is one, until it goes out of scope. */
class OptionalLock
{
public:
    explicit OptionalLock (juce::CriticalSection* lockToHold) : lock (lockToHold)
    {
        if (lock != nullptr)
            lock->enter();
    }
    ~OptionalLock()
    {
        if (lock != nullptr)
            lock->exit();
    }
    OptionalLock (const OptionalLock&) = delete;
    OptionalLock& operator= (const OptionalLock&) = delete;

private:
    juce::CriticalSection* const lock;
};
