#pragma once

#include <atomic>

/** Keeps the output below full scale: within a block it fades down to the gain that the loudest sample needs. It comes
    back slowly, and not before the lowest string has swung to and fro, or it would bend its wave. */
class EngineLimiter
{
public:
    // Under the audio lock
    /** Starts anew. */
    void prepare (double sampleRate);
    void setEnabled (bool shouldLimit) { enabled = shouldLimit; }
    /** `peak` is the largest absolute sample of the block, `release` how much of a meter remains after such a block.
        The right channel may be null. */
    void runLimiter (float* left, float* right, int count, float threshold, float peak, float release);

    /** 1 while it limits, then falling back. Any thread. */
    float getAmount() const { return amount; }

private:
    float findRecentPeak (float peak, int count);

    bool enabled = true;
    float gain = 1.0f;
    float spanPeak = 0.0f, lastSpanPeak = 0.0f; ///< the present time span and the one before it
    int spanLength = 1, spanLeft = 0;           ///< samples
    std::atomic<float> amount{ 0.0f };
};
