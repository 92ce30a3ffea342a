/*
 * Whole sounds pass through a limiter in blocks, and the result is compared with the threshold,
 * with full scale and with the shape of the note. One limiter serves all blocks of a sound, so its
 * gain carries over from block to block.
 */
#include "engine/core/enginelimiter.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <vector>

namespace
{
constexpr float threshold = 0.75f;

/** Plays a whole sound in pieces of 64 samples. */
std::vector<float> limit (std::vector<float> sound, double rate)
{
    EngineLimiter limiter;
    limiter.prepare (rate);
    for (size_t start = 0; start + 64 <= sound.size(); start += 64)
    {
        // The limiter is told the peak of each block before it works on it in place. There is no
        // right channel here.
        float peak = 0.0f;
        for (size_t i = 0; i < 64; ++i)
            peak = std::max (peak, std::abs (sound[start + i]));
        limiter.runLimiter (&sound[start], nullptr, 64, threshold, peak, 0.98f);
    }
    return sound;
}

std::vector<float> createNote (double hz, double peak, double rate)
{
    std::vector<float> sound ((size_t) rate);
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] = (float) (peak * std::sin (2 * std::numbers::pi * hz * (double) i / rate));
    return sound;
}
} // namespace

TEST (EngineLimiter, LowNotesKeepTheirShape)
{
    for (const double rate : { 48000.0, 96000.0 })
        for (const double hz : { 41.2, 55.0, 82.4, 110.0 })
        {
            const auto note = createNote (hz, 1.2, rate), limited = limit (note, rate);
            // After 0.2 seconds the gain must rest at 0.75 / 1.2 = 0.625. A gain that followed
            // single waves of a low note would bend them.
            for (auto i = (size_t) (0.2 * rate); i < note.size(); ++i)
                ASSERT_NEAR (limited[i], note[i] * threshold / 1.2f, 0.001f) << hz << " Hz, " << rate;
        }
}

TEST (EngineLimiter, HardAttacksStayBelowFullScaleAndWhatFollowsIsHeardSoon)
{
    for (const double hz : { 41.2, 440.0, 3000.0 })
        for (const double peak : { 3.0, 1e30 })
        {
            auto sound = createNote (hz, peak, 48000);
            const size_t end = 4800;
            std::fill (sound.begin() + end, sound.end(), 0.1f);
            const auto limited = limit (sound, 48000);
            // The first 1200 samples, 25 ms, may reach full scale. After them a peak of 3 must be
            // held at the threshold, while 1e30 only has to stay below 1.
            for (size_t i = 0; i < end; ++i)
                ASSERT_LE (std::abs (limited[i]), peak > 3 || i < 1200 ? 1.0f : threshold + 0.01f) << hz << " Hz at " << i;
            // By the end the gain must have recovered, or the quiet rest would be lost.
            EXPECT_NEAR (limited.back(), 0.1f, 0.01f);
        }
}
