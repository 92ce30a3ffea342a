#pragma once

/** One channel of audio through an impulse response, without any delay. */
class ZeroLatencyConvolver
{
public:
    /** Prepares for an impulse times `gain`. Without `reset` the signal runs on when the length stays the same. */
    void init (const float* impulse, int length, float gain, bool reset);

    /** Silences the signal history and keeps the impulse. */
    void reset();

    float processSample (float sample);
    void processBlock (float* samples, int count);
};
