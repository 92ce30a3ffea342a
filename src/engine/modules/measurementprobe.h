#pragma once

#include <juce_core/juce_core.h>
#include <vector>

/** Collects what one output of a circuit gives during a module's test run, in blocks that another thread may read. */
class measurementProbe
{
public:
    explicit measurementProbe (int blockSize) : collecting ((size_t) blockSize) {}

    void add (double sample)
    {
        collecting[count++] = sample;
        if (count < collecting.size())
            return;

        count = 0;
        const juce::ScopedLock sl (lock);
        result = collecting;
        ++completedBlocks;
    }

    /** Copies the newest complete block and answers how many there have been. */
    int read (std::vector<double>& block) const
    {
        const juce::ScopedLock sl (lock);
        block = result;
        return completedBlocks;
    }

private:
    std::vector<double> collecting;
    size_t count = 0;

    juce::CriticalSection lock;
    std::vector<double> result;
    int completedBlocks = 0;
};
