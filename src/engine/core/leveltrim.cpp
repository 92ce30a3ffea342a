/*
 * Glides a gain towards the knob's position and multiplies the channels with it, while learn()
 * moves the same knob through setDb() by the loudest sample so far.
 */
#include "engine/core/leveltrim.h"

#include "common/decibels.h"
#include <algorithm>

float findBlockPeak (const float* left, const float* right, int count)
{
    float peak = 0.0f;
    for (const float* channel : { left, right })
        if (channel != nullptr)
            for (int i = 0; i < count; ++i)
                peak = std::max (peak, std::abs (channel[i]));
    return peak;
}

void LevelTrim::setDb (double newDb, double sampleRate)
{
    db = newDb;
    gain.glideTo ((float) decibels::toGain (newDb), (int) (sampleRate / 20.0));
}

bool LevelTrim::learn (const float* left, const float* right, int count, double sampleRate)
{
    if (learnRemaining <= 0)
        return false;

    learnRemaining = std::max (0, learnRemaining - count);
    learnPeak = std::max (learnPeak, findBlockPeak (left, right, count));
    // Silence uses up learning time, but the knob stays put until something has sounded.
    if (learnPeak <= 1.0e-5f)
        return false;

    const double current = std::max (db.load(), -96.0); // a muted knob must find its way back
    // With the knob at 0 dB, a peak of -20 dB and a headroom of 12 dB, the goal is +8 dB and the
    // first block moves the knob to 0.8 dB.
    setDb (std::min (0.9 * current - 0.1 * (decibels::fromGain (learnPeak) + headroomDb), 32.0), sampleRate);
    learned = true;
    return true;
}

float LevelTrim::process (float* left, float* right, int count)
{
    if (!gain.isMoving() && gain.get() == 1.0f)
        return 1.0f;

    for (int i = 0; i < count; ++i)
    {
        const float g = gain.next();
        if (left != nullptr)
            left[i] *= g;
        if (right != nullptr)
            right[i] *= g;
    }
    return gain.get();
}
