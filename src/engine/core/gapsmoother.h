#pragma once

#include <algorithm>
#include <array>

/** Joins two pieces of sound that have nothing to do with each other: what played last dies away while the next one
   comes in, so that nothing clicks. Channels may be null. */
class GapSmoother
{
public:
    /** Nothing has played yet, and what comes first begins at once. */
    void prepare (double sampleRate)
    {
        length = std::max ((int) (seconds * sampleRate), 1);
        position = length;
        hasPlayed = false;
    }

    /** What comes next doesn't continue what played last. */
    void cut()
    {
        if (!hasPlayed)
            return;
        rest = last;
        position = 0;
    }

    /** What comes next comes out of silence. */
    void fadeIn()
    {
        rest = {};
        position = 0;
    }

    /** True when it changes nothing. */
    bool isSettled() const { return position == length; }

    void fillGap (float* const* channels, int count)
    {
        for (size_t c = 0; c < last.size(); ++c)
            if (channels[c] != nullptr)
                std::fill_n (channels[c], count, 0.0f);
        followSound (channels, count);
    }

    void followSound (float* const* channels, int count)
    {
        const int fading = std::min (count, length - position);
        for (size_t c = 0; c < last.size(); ++c)
            if (float* const samples = channels[c]; samples != nullptr)
            {
                for (int i = 0; i < fading; ++i)
                {
                    const float gain = (float) (position + i + 1) / (float) length;
                    samples[i] = rest[c] + (samples[i] - rest[c]) * gain;
                }
                last[c] = samples[count - 1];
            }
        if (channels[1] == nullptr)
            last[1] = last[0];
        position += fading;
        hasPlayed = true;
    }

private:
    static constexpr double seconds = 0.01;

    std::array<float, 2> last{}, rest{};
    int length = 480, position = 480; ///< samples since the cut
    bool hasPlayed = false;
};
