#pragma once

#include "dsp/alignedbuffer.h"
#include "engine/core/gapsmoother.h"
#include <atomic>
#include <juce_core/juce_core.h>
#include <memory>

/** Plays a recording over the engine's output, so that the player hears an example before choosing it. */
class EngineAudition
{
public:
    // Any thread but the audio thread
    void prepare (double sampleRate);
    /** Takes the place of the clip that plays. An empty buffer plays nothing, but counts as a clip. */
    void start (const juce::String& name, alignedbuffer<float>&& samples);
    void stop() { exchange (nullptr); }
    /** Frees a clip that has played to its end. */
    void removeFinished();
    bool isPlaying() const;
    bool isPlaying (const juce::String& name) const;

    void setGainDb (double dB);
    double getGainDb() const { return gainDb; }

    // The audio thread
    float getGain() const { return gain; }
    /** Channels may be null. */
    void mixInto (float* left, float* right, int count);

private:
    struct auditionsample
    {
        juce::String name;
        alignedbuffer<float> samples;
        int position = 0;
        std::atomic<bool> finished{ false };
    };

    void exchange (std::unique_ptr<auditionsample> next);

    std::atomic<double> gainDb{ 0.0 };
    std::atomic<float> gain{ 1.0f };

    juce::CriticalSection panelLock; ///< the audio thread never takes it
    /** Held for an exchange of pointers, or for the mix of a block. The audio thread only tries: whoever holds it may
       be waiting for the core that the audio thread runs on. */
    juce::SpinLock lock;
    std::unique_ptr<auditionsample> clip;
    bool wasCut = false;
    GapSmoother seam;
};
