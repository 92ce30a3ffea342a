#pragma once

#include <cstdint>

/** The system's random numbers: whole numbers from 0 to 32767. Noise sources and component tolerances are tuned to this
    range. */
class SmallRandom
{
public:
    static constexpr int largest = 32767;

    explicit SmallRandom (std::uint32_t seed = 1) : state (seed) {}

    void seed (std::uint32_t newSeed) { state = newSeed; }

    int next()
    {
        state = state * 214013u + 2531011u;
        return (int) ((state >> 16) & 0x7fffu);
    }

    /** The generator of the calling thread. */
    static SmallRandom& ofThisThread()
    {
        static thread_local SmallRandom generator;
        return generator;
    }

private:
    std::uint32_t state;
};
