/*
 * Sends a chord through the smoother in place, cuts it off and compares the tail that is written
 * into the silence with the chord itself.
 */
#include "engine/core/gapsmoother.h"

#include <cmath>
#include <gtest/gtest.h>
#include <vector>

/** Whatever breaks off, and at whatever moment, bends no more sharply than it did before, and doesn't grow. */
TEST (GapSmoother, LetsAChordRingOnIntoSilence)
{
    constexpr int block = 64;
    for (const double hz : { 82.0, 330.0, 3000.0 })
        for (int length = 40 * block; length < 50 * block; length += 37)
        {
            SCOPED_TRACE (hz);
            std::vector<float> sound ((size_t) length + 640);
            for (int i = 0; i < length; ++i)
                for (const double part : { 1.0, 1.26, 1.5, 3.0 })
                    sound[(size_t) i] += (float) (0.2 / part * std::sin (2 * M_PI * part * hz * i / 48000));

            GapSmoother smoother;
            smoother.prepare (48000);
            int at = 0;
            const auto play = [&] (int end)
            {
                for (int count; at < end; at += count)
                {
                    count = std::min (block, end - at);
                    float* const channels[] = { sound.data() + at, nullptr };
                    smoother.followSound (channels, count);
                }
            };
            play (length);
            // Called between the last sound and the first silent block, which is where the tail
            // has to begin.
            smoother.cut();
            play ((int) sound.size());

            const auto measure = [&] (int from, int to)
            {
                std::pair<float, float> peaks; // of the sound and of its bends
                // The second difference measures a bend. Measured from the cut on, it still takes
                // in the last two samples before it, so a hard stop would stand out.
                for (auto i = (size_t) from; i < (size_t) to; ++i)
                    peaks = { std::max (peaks.first, std::abs (sound[i])),
                              std::max (peaks.second, std::abs (sound[i] - 2 * sound[i - 1] + sound[i - 2])) };
                return peaks;
            };
            const auto before = measure (2, length), after = measure (length, (int) sound.size());
            EXPECT_LT (after.first, 1.5f * before.first);
            EXPECT_LT (after.second, 1.5f * before.second);
            // The tail has to be over within the 640 samples, about 13 ms.
            EXPECT_FLOAT_EQ (sound.back(), 0);
        }
}
