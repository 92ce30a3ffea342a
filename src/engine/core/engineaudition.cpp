/*
 * Hands clips to the audio thread and adds them to the engine's output there. The clip pointer
 * changes only with both locks held, so other threads can read it under the panel lock alone. The
 * mix moves the position and marks the end; freeing is left to the other threads. An exchange that
 * breaks a clip off tells the next mix through wasCut.
 */
#include "engine/core/engineaudition.h"

#include "common/decibels.h"
#include <algorithm>

void EngineAudition::prepare (double sampleRate)
{
    // Has to come before the lock: stop() takes the same spin lock, which a thread can't take
    // twice.
    stop();
    const juce::SpinLock::ScopedLockType sl (lock);
    seam.prepare (sampleRate);
}

void EngineAudition::start (const juce::String& name, alignedbuffer<float>&& samples)
{
    auto next = std::make_unique<auditionsample>();
    next->name = name;
    next->samples = std::move (samples);
    exchange (std::move (next));
}

void EngineAudition::exchange (std::unique_ptr<auditionsample> next)
{
    // The old clip is freed after the locks, by this thread.
    const juce::ScopedLock panels (panelLock);
    const juce::SpinLock::ScopedLockType sl (lock);
    // Stays set until a mix takes it, so stopping one clip and starting another between two blocks
    // still counts as a cut.
    wasCut = wasCut || (clip != nullptr && !clip->finished);
    clip.swap (next);
}

void EngineAudition::removeFinished()
{
    // Declared before the locks and so destroyed after them: the clip is freed with neither held.
    std::unique_ptr<auditionsample> old;
    const juce::ScopedLock panels (panelLock);
    if (clip == nullptr || !clip->finished)
        return;
    const juce::SpinLock::ScopedLockType sl (lock);
    clip.swap (old);
}

bool EngineAudition::isPlaying() const
{
    const juce::ScopedLock panels (panelLock);
    return clip != nullptr && !clip->finished;
}

bool EngineAudition::isPlaying (const juce::String& name) const
{
    const juce::ScopedLock panels (panelLock);
    return clip != nullptr && !clip->finished && clip->name == name;
}

void EngineAudition::setGainDb (double dB)
{
    gainDb = dB;
    gain = (float) decibels::toGain (dB);
}

void EngineAudition::mixInto (float* left, float* right, int count)
{
    const juce::SpinLock::ScopedTryLockType sl (lock);
    if (!sl.isLocked())
        return;

    if (std::exchange (wasCut, false))
        seam.cut();
    const bool isPlayed = clip != nullptr && !clip->finished;
    // After a stop there is no clip, but the seam still gets silence to work on until it has
    // settled.
    if (!isPlayed && seam.isSettled())
        return;

    for (int start = 0; start < count;)
    {
        std::array<float, 64> part{};
        const int n = std::min (count - start, (int) part.size());
        if (isPlayed)
        {
            // A clip of 100 samples gives 64 to the first piece and 36 to the second, whose other
            // samples stay zero.
            const int rest = std::min (n, clip->samples.length() - clip->position);
            const float* const samples = clip->samples.data() + clip->position;
            std::transform (samples, samples + rest, part.begin(), [g = gain.load()] (float x) { return x * g; });
            clip->position += rest;
        }
        float* const mono[] = { part.data(), nullptr };
        seam.followSound (mono, n);
        for (float* channel : { left, right })
            if (channel != nullptr)
                std::transform (part.begin(), part.begin() + n, channel + start, channel + start, std::plus());
        start += n;
    }
    if (isPlayed && clip->position >= clip->samples.length())
        clip->finished = true;
}
