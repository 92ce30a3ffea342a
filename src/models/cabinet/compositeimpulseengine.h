#pragma once

#include <array>
#include <memory>

#include "audio/irconvolutionengine.h"
#include "common/glide.h"

/** One recording of a cabinet through its microphone. */
struct impulseComponent
{
    alignedbuffer<float> samples;
    int offset = 0; ///< the way of the sound, in samples; what would come before 0 isn't heard
    float gain = 1;
    float normalisation = 1; ///< what brings the recording to the reference level
};

/** Plays a cabinet through several recordings at once, each at a level of its own. The owner keeps processing out while
    it changes something. */
class compositeImpulseEngine
{
public:
    enum Part
    {
        speaker,
        horn,
        port,
        numParts
    };

    using Components = std::array<impulseComponent, numParts>;

    /** Reads a recording and puts it through the microphone's own impulse, if there is one. Empty when the recording
        can't be read. */
    static impulseComponent loadComponent (std::unique_ptr<juce::InputStream> recording,
                                           std::unique_ptr<juce::InputStream> microphone, double sampleRate,
                                           double distanceInches, double gain);

    /** Takes over other recordings, read for the given rate, and plays them. */
    void setComponents (Components newComponents, double newSampleRate, double newLengthLimitMs);

    /** The level glides there, for the player may be dragging it. */
    void setComponentGain (Part part, double gain);
    /** Starts from silence. */
    void setLengthLimit (double milliseconds);

    /** Without recordings the signal passes unchanged. */
    bool isLoaded() const { return loaded; }
    void reset();

    /** One sample of channel 0 or 1, in this order. */
    float processSample (float x, int channel)
    {
        if (!loaded)
            return x;

        float sum = 0;
        for (auto& part : parts)
            if (part.isHeard())
                sum += part.engine.processSample (x, channel) * (channel == 0 ? part.gain.next() : part.gain.get());
        return sum;
    }

private:
    struct PlayedPart
    {
        bool isHeard() const { return engine.isLoaded() && (gain.get() != 0 || gain.isMoving()); }

        irConvolutionEngine engine;
        glide<float> gain;
    };

    void install();

    Components components;
    std::array<PlayedPart, numParts> parts;
    bool loaded = false;
    double sampleRate = 0;
    double lengthLimitMs = 0;
};
