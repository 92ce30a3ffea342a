#pragma once

#include <atomic>

/** Keeps the output below full scale: within a block it fades down to the gain that the loudest sample needs, and comes
    back slowly. */
class EngineLimiter
{
public:
    // Under the audio lock
    void setEnabled (bool shouldLimit) { enabled = shouldLimit; }
    /** `peak` is the largest absolute sample of the block, `release` how much of a meter remains after such a block.
        The right channel may be null. */
    void process (float* left, float* right, int count, float threshold, float peak, float release);
    void reset() { gain = 1.0f; }

    /** 1 while it limits, then falling back. Any thread. */
    float getAmount() const { return amount; }

private:
    bool enabled = true;
    float gain = 1.0f;
    std::atomic<float> amount{ 0.0f };
};
