#pragma once

#include <juce_core/juce_core.h>

/** Holds a lock, when there is one, until it goes out of scope. */
class optionallock
{
public:
    explicit optionallock (juce::CriticalSection* lockToHold) : lock (lockToHold)
    {
        if (lock != nullptr)
            lock->enter();
    }
    ~optionallock()
    {
        if (lock != nullptr)
            lock->exit();
    }
    optionallock (const optionallock&) = delete;
    optionallock& operator= (const optionallock&) = delete;

private:
    juce::CriticalSection* const lock;
};
