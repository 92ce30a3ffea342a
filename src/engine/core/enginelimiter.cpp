#include "engine/core/enginelimiter.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
int findSample (const float* left, const float* right, int count, float peak)
{
    for (int i = 0; i < count; ++i)
        if (std::abs (left[i]) >= peak || (right != nullptr && std::abs (right[i]) >= peak))
            return i;
    return count - 1;
}
} // namespace

void EngineLimiter::prepare (double sampleRate)
{
    constexpr double holdSeconds = 0.03;
    spanLength = (int) (holdSeconds * sampleRate);
    spanLeft = 0;
    spanPeak = lastSpanPeak = 0.0f;
    gain = 1.0f;
}

/** The loudest of the last 30 to 60 ms, this block included. */
float EngineLimiter::findRecentPeak (float peak, int count)
{
    if (spanLeft <= 0)
    {
        spanLeft = spanLength;
        lastSpanPeak = std::exchange (spanPeak, 0.0f);
    }
    spanLeft -= count;
    spanPeak = std::max (spanPeak, peak);
    return std::max (spanPeak, lastSpanPeak);
}

void EngineLimiter::runLimiter (float* left, float* right, int count, float threshold, float peak, float release)
{
    if (!enabled || left == nullptr || count <= 0)
    {
        amount = 0.0f;
        gain = 1.0f;
        return;
    }

    if (peak > threshold)
        amount = 1.0f;
    else
    {
        const float faded = amount * release;
        amount = faded < 1.0e-20f ? 0.0f : faded;
    }

    const float recentPeak = findRecentPeak (peak, count);
    if (recentPeak <= threshold && gain >= 1.0f)
        return;

    // A broken module knows no limit, and what plays after it would wait for the release for seconds.
    float level = recentPeak > threshold ? std::min (recentPeak, 1000 * threshold) : 0.99f * threshold;
    const bool isFalling = level > threshold / gain;
    if (!isFalling)
        level = (1.0f - release) * level + release * threshold / gain;
    const int reached = isFalling ? findSample (left, right, count, peak) : count - 1; // where the new gain holds
    const float target = std::min (threshold / level, 1.0f);

    for (int i = 0; i < count; ++i)
    {
        float g = target;
        if (i < reached)
        {
            const float c = (std::cos ((float) i * 3.1415f / (float) reached) + 1.0f) / 2.0f;
            g = (1.0f - c) * target + c * gain;
        }
        // The start of a hard attack can still be too loud for the gain on its way down.
        left[i] = std::clamp (left[i] * g, -1.0f, 1.0f);
        if (right != nullptr)
            right[i] = std::clamp (right[i] * g, -1.0f, 1.0f);
    }
    gain = target;
}
