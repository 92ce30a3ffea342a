#pragma once

#include "audio/irconvolutionengine.h"
#include "circuit/standard_digital.h"
#include "models/cabinet/cutsmoother.h"
#include "models/cabinet/microphoneproximity.h"

/** A cabinet from one recorded impulse response, with the bass of a close microphone when asked for. */
template <typename T>
class convolution_circuit : public standard_digital<T>
{
public:
    explicit convolution_circuit (const CircuitSetup& setup);

    void declareParameters() override;
    void applyParameters() override;
    void initFromParameters() override { reset(); }
    void reset() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;

    void processMono() override { this->out (0).set (process (this->in (0).left, 0)); }
    void processStereo() override
    {
        const auto& input = this->in (0);
        const T left = process (input.left, 0); // which moves the glides on
        this->out (0).set (left, process (input.right, 1));
    }

private:
    T process (float x, int channel)
    {
        return smoother.process (proximity.process (engine.processSample (x, channel), channel), channel);
    }

    void updateProximityFilter();

    irConvolutionEngine engine;
    MicrophoneProximity<T> proximity;
    CutSmoother<T> smoother;
    bool offAxis = false;    ///< by the name of the recording
    juce::String unreadable; ///< a recording whose fault the player knows
};

extern template class convolution_circuit<float>;
extern template class convolution_circuit<double>;
