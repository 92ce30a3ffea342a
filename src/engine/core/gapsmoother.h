#pragma once

#include "engine/core/continuation.h"

/** Joins two pieces of sound that have nothing to do with each other: what played last rings on and dies away while the
   next one comes in, so that nothing clicks. Channels may be null. */
class GapSmoother
{
public:
    /** Nothing has played yet, and what comes first begins at once. */
    void prepare (double sampleRate)
    {
        length = std::max ((int) (seconds * sampleRate), 1);
        position = length;
        hasPlayed = false;
        for (auto& side : sides)
            side.beSilent();
    }

    /** What comes next doesn't continue what played last. */
    void cut()
    {
        if (!hasPlayed)
            return;
        for (auto& side : sides)
            side.breakOff();
        position = 0;
    }

    /** What comes next comes out of silence. */
    void fadeIn()
    {
        for (auto& side : sides)
            side.beSilent();
        position = 0;
    }

    /** False until something has played since prepare(). */
    bool hasBegun() const { return hasPlayed; }

    /** True when it changes nothing. */
    bool isSettled() const { return position == length; }

    void fillGap (float* const* channels, int count)
    {
        for (size_t c = 0; c < sides.size(); ++c)
            if (channels[c] != nullptr)
                std::fill_n (channels[c], count, 0.0f);
        followSound (channels, count);
    }

    void followSound (float* const* channels, int count)
    {
        const int fading = std::min (count, length - position);
        for (size_t c = 0; c < sides.size(); ++c)
            if (float* const samples = channels[c]; samples != nullptr)
            {
                for (int i = 0; i < fading; ++i)
                {
                    const float part = (float) (position + i + 1) / (float) length, gain = part * part * (3 - 2 * part),
                                rest = sides[c].next();
                    samples[i] = rest + (samples[i] - rest) * gain;
                }
                sides[c].hear (samples, count);
            }
        if (channels[1] == nullptr)
            sides[1] = sides[0];
        position += fading;
        hasPlayed = true;
    }

private:
    static constexpr double seconds = 0.01;

    std::array<Continuation, 2> sides;
    int length = 480, position = 480; ///< samples since the cut
    bool hasPlayed = false;
};
