#pragma once

#include <array>
#include <memory>

#include "audio/irconvolutionengine.h"

/** One recording of a cabinet through its microphone. */
struct impulseComponent
{
    alignedbuffer<float> samples;
    int offset = 0; ///< the way of the sound, in samples; what would come before 0 isn't heard
    float gain = 1;
    float normalisation = 1; ///< what brings the recording to the reference level
};

/** Plays a cabinet whose impulse response is mixed from several recordings. The owner keeps processing out while it
    changes them. */
class compositeImpulseEngine : public irConvolutionEngine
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

    /** These mix the impulse anew; the sound goes on meanwhile. Another length limit starts from silence. */
    void setComponentGain (Part part, double gain);
    void setLengthLimit (double milliseconds);

private:
    void mixAndInstall (bool reset);

    Components components;
    double sampleRate = 0;
    double lengthLimitMs = 0;
};
