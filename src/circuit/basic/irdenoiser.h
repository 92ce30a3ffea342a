#pragma once

#include "circuit/basic/spectraldenoiser.h"
#include "circuit/standard_digital.h"

/** Takes the steady noise out of a recording, such as that of an impulse response. Works in mono; a stereo signal
   passes unchanged. */
template <typename T>
class ir_denoiser : public standard_digital<T>
{
public:
    explicit ir_denoiser (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    void reset() override { denoiser.reset(); }
    void processMono() override { this->out (0).set (denoiser.process (this->in (0).left)); }

private:
    SpectralDenoiser<T> denoiser;
};

extern template class ir_denoiser<float>;
extern template class ir_denoiser<double>;
