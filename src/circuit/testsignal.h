#pragma once

#include <span>

/** The measuring signal that an output pin can carry in place of the circuit's own: an exponential sine sweep up to
    half the sample rate, or a stored recording. */
class TestSignal
{
public:
    /** A sweep of some length in samples; it starts again at its end. Amplitude or length 0 switches it off. */
    void startSweep (double newAmplitude, int newLength, double newStartHz, double newRate);

    /** Plays stored samples once, then silence. They belong to the caller. */
    void startBuffer (std::span<const double> newBuffer, double newAmplitude);

    bool isEnabled() const { return enabled; }

    double nextSweepSample();
    double nextBufferSample();

private:
    void restartSweep();

    bool enabled = false;
    double amplitude = 0;
    int length = 0;
    int counter = 0;
    double startHz = 0;
    double rate = 0;
    double phase = 0;
    double increment = 0;  ///< radians a sample
    double multiplier = 1; ///< of the increment, after every sample
    std::span<const double> buffer;
};
