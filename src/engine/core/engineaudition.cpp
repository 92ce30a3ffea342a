#include "engine/core/engineaudition.h"

#include "common/decibels.h"
#include <algorithm>

void engineaudition::start (const juce::String& name, alignedbuffer<float>&& samples)
{
    auto next = std::make_unique<Clip>();
    next->name = name;
    next->samples = std::move (samples);
    exchange (std::move (next));
}

void engineaudition::exchange (std::unique_ptr<Clip> next)
{
    // The old clip is freed after the lock, by this thread.
    const juce::SpinLock::ScopedLockType sl (lock);
    clip.swap (next);
}

void engineaudition::removeFinished()
{
    std::unique_ptr<Clip> old;
    const juce::SpinLock::ScopedLockType sl (lock);
    if (clip != nullptr && clip->finished)
        clip.swap (old);
}

bool engineaudition::isPlaying() const
{
    const juce::SpinLock::ScopedLockType sl (lock);
    return clip != nullptr && !clip->finished;
}

bool engineaudition::isPlaying (const juce::String& name) const
{
    const juce::SpinLock::ScopedLockType sl (lock);
    return clip != nullptr && !clip->finished && clip->name == name;
}

void engineaudition::setGainDb (double dB)
{
    gainDb = dB;
    gain = (float) decibels::toGain (dB);
}

void engineaudition::mixInto (float* left, float* right, int count)
{
    const juce::SpinLock::ScopedLockType sl (lock);
    if (clip == nullptr || clip->finished)
        return;

    const int n = std::min (count, clip->samples.length() - clip->position);
    const float* const samples = clip->samples.data() + clip->position;
    const float g = gain;
    for (float* channel : { left, right })
        if (channel != nullptr)
            for (int i = 0; i < n; ++i)
                channel[i] += samples[i] * g;

    clip->position += n;
    clip->finished = n < count || clip->position >= clip->samples.length();
}
