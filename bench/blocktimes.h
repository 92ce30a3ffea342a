#pragma once

#include <algorithm>
#include <array>
#include <chrono>
#include <numeric>

/** The cost of 128 neighbouring blocks, in seconds. Each is taken at its fastest in many rounds, so that what else the
    machine does stays out. */
class BlockTimes
{
public:
    BlockTimes() { fastest.fill (1.0); }

    /** Plays the next block and takes its time. */
    template <class Play>
    void measure (Play&& play)
    {
        const auto start = Clock::now();
        play();
        auto& time = fastest[next++ % fastest.size()];
        time = std::min (time, std::chrono::duration<double> (Clock::now() - start).count());
    }

    double getSlowest() const { return *std::max_element (fastest.begin(), fastest.end()); }
    double getMean() const { return std::accumulate (fastest.begin(), fastest.end(), 0.0) / fastest.size(); }

private:
    using Clock = std::chrono::steady_clock;

    std::array<double, 128> fastest;
    std::size_t next = 0;
};
