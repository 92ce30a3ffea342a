#pragma once

#include "dsp/genfilter.h"
#include <array>
#include <atomic>

/** Turns the input down while nobody plays. It listens to how fast the low and middle range moves, so that hiss and
    hum don't hold it open. */
class EngineNoiseGate
{
public:
    // Under the audio lock
    /** The knob runs from 0 (off) to 1. */
    void configureNoiseGate (double amount, double sampleRate);
    /** Starts open. */
    void reset();
    void process (float* samples, int count, int channel);

    // Any thread
    bool isEnabled() const { return enabled; }
    /** The gain of the first channel while the gate is on, else 1. */
    float getGain() const { return enabled ? shownGain.load() : 1.0f; }

private:
    std::atomic<bool> enabled{ false };
    std::atomic<float> shownGain{ 1.0f };
    float threshold = 0.0f;
    double floor = 1.0, decay = 1.0;

    genfilter<float> detectorShelf, detectorLowPass;
    struct Follower
    {
        double envelope = 1.0;
        float previous = 0.0f;
    };
    std::array<Follower, 2> followers;
};
