#pragma once

#include <algorithm>
#include <array>
#include <chrono>
#include <juce_core/juce_core.h>

/** The share of its time that each block took, kept until somebody asks. Who never asks costs no memory: the oldest
    values make room. A block that finds the list in use leaves no value: whoever holds it may be waiting for the core
   that the audio thread runs on. */
class CpuLoadList
{
public:
    // The audio thread. Sound servers and hosts often ask for some blocks at once and pause then, so each has at least
    // the time that it sounds.
    void blockBegins (double seconds)
    {
        const auto now = nanoseconds(), time = std::max (now - lastBegin, lastLength);
        if (lastBegin > 0 && time > 0 && lastEnd > lastBegin)
            append ((float) (lastEnd - lastBegin) / (float) time);
        lastBegin = now;
        lastLength = (juce::int64) (1e9 * seconds);
    }

    void blockEnds() { lastEnd = nanoseconds(); }

    /** 32-bit floats, oldest first. The list is empty afterwards. */
    juce::MemoryBlock take()
    {
        std::array<float, capacity> taken;
        int size;
        {
            const juce::SpinLock::ScopedLockType sl (lock);
            size = count;
            for (int i = 0; i < size; ++i)
                taken[(size_t) i] = loads[(size_t) ((next + capacity - size + i) % capacity)];
            count = 0;
        }
        return { taken.data(), (size_t) size * sizeof (float) };
    }

private:
    static constexpr int capacity = 4096;

    static juce::int64 nanoseconds()
    {
        return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds (1);
    }

    void append (float load)
    {
        const juce::SpinLock::ScopedTryLockType sl (lock);
        if (!sl.isLocked())
            return;
        loads[(size_t) next] = load;
        next = (next + 1) % capacity;
        count = std::min (count + 1, capacity);
    }

    juce::int64 lastBegin = 0, lastEnd = 0, lastLength = 0;
    juce::SpinLock lock;
    std::array<float, capacity> loads{};
    int next = 0, count = 0;
};
