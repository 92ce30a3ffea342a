#pragma once

#include "circuit/filters/ratereducer.h"
#include "circuit/standard_digital.h"
#include "effects/pitch/pitchshiftengine.h"

/** Shifts the pitch by a factor, both sides as one. At high sample rates the transform runs at a fraction of them. */
template <typename T>
class stft_pitchshifter final : public standard_digital<T>
{
public:
    explicit stft_pitchshifter (const CircuitSetup& setup);

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    void processMono() override { shift (this->in (0).left); }
    void processStereo() override { shift ((this->in (0).left + this->in (0).right) * T (0.5)); }

private:
    void shift (T x);

    stft_pitchshift_engine<T> engine;
    compositeConvolutionResamplerStage<T> stage;
};

extern template class stft_pitchshifter<float>;
extern template class stft_pitchshifter<double>;
