#pragma once

#include "common/glide.h"
#include "engine/modules/stereobuffer.h"
#include <atomic>
#include <juce_core/juce_core.h>

/** Holds one way of the sound back by whole samples, until a slower one beside it has come as far. */
class AlignmentDelay
{
public:
    // Under the audio lock
    void prepare (double sampleRate);
    /** What it holds is forgotten. */
    void restart();
    int getDelay() const { return delay; }

    /** Any thread. Another delay than before is faded to. What is longer than a second comes a second late. */
    void hold (int samples) { wanted = samples; }

    /** In place. Without a delay the sound passes as it is. */
    void process (stereobuffer& block, int count);

private:
    int getWanted() const;

    static constexpr double longestSeconds = 1.0, fadeSeconds = 0.015;

    std::atomic<int> wanted{ 0 };
    std::array<juce::HeapBlock<float>, 2> lines; ///< cleared by the system, which gives memory only for what is used
    int length = 0, fadeLength = 0, place = 0;
    int held = 0; ///< samples since the restart, or since there is something to wait for
    int delay = 0, lastDelay = 0;
    glide<float> share{ 1.0f }; ///< of the present delay
};
