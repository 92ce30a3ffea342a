/*
 * Delays one chain with a ring buffer per channel. setDelayMs only sets a target; process creeps
 * towards it and reads between samples, while restart jumps there and clears the line.
 */
#include "engine/core/chaindelayline.h"

#include <algorithm>
#include <cmath>

void chainDelayLine::prepare (double sampleRate, double maximumMs)
{
    rate = sampleRate;
    length = (int) ((maximumMs + 10.0) * 0.001 * rate);
    for (auto& c : channels)
    {
        c.samples.allocate (length);
        c.writeIndex = 0;
        c.delay = 0.0f;
    }
    setDelayMs (delayMs);
}

void chainDelayLine::setDelayMs (double newDelayMs)
{
    delayMs = newDelayMs;
    target = (int) std::clamp (delayMs * rate * 0.001, 1.0, std::max (length - 1.0, 1.0));
}

void chainDelayLine::restart()
{
    for (auto& c : channels)
    {
        c.samples.fill (0.0f);
        c.delay = (float) target;
    }
}

void chainDelayLine::process (float* samples, int count, int channel)
{
    if (length < 2)
        return;

    auto& c = channels[(size_t) channel];
    float* const line = c.samples.data();
    int writeIndex = c.writeIndex;
    float delay = c.delay;

    for (int i = 0; i < count; ++i)
    {
        // A change of 15 samples takes 100 samples to arrive, heard as a slight bend in pitch
        // rather than a click.
        delay = std::max (delay + std::clamp ((float) target - delay, -slewLimit, slewLimit), 0.0f);

        // With writeIndex 5 and a delay of 1 this gives 3, two samples behind the one written
        // below, hence the extra 1 in getDelay.
        const float position = (float) (writeIndex - 1) - delay;
        const float whole = std::floor (position);
        const float fraction = position - whole;
        const int read = ((int) whole + 2 * length) % length;
        const int next = read + 1 < length ? read + 1 : 0;
        const float delayed = fraction * line[next] + (1.0f - fraction) * line[read];

        line[writeIndex] = samples[i];
        writeIndex = writeIndex + 1 < length ? writeIndex + 1 : 0;
        samples[i] = delayed;
    }

    c.writeIndex = writeIndex;
    c.delay = delay;
}
