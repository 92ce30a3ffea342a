#include "engine/core/enginelimiter.h"

#include <algorithm>
#include <cmath>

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

void EngineLimiter::process (float* left, float* right, int count, float threshold, float peak, float release)
{
    if (!enabled || left == nullptr || count <= 0)
    {
        amount = 0.0f;
        gain = 1.0f;
        return;
    }

    int reached; // the sample by which the new gain holds
    float level;
    if (peak > threshold)
    {
        amount = 1.0f;
        reached = findSample (left, right, count, peak);
        // A broken module knows no limit, and what plays after it would wait for the release for seconds.
        level = std::min (peak, 1000 * threshold);
    }
    else
    {
        const float faded = amount * release;
        amount = faded < 1.0e-20f ? 0.0f : faded;
        if (gain >= 1.0f)
        {
            gain = 1.0f;
            return;
        }
        reached = count - 1;
        level = 0.99f * threshold;
    }

    if (level < threshold / gain)
        level = (1.0f - release) * level + release * threshold / gain;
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
