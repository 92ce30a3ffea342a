#pragma once

#include "audio/irconvolutionengine.h"
#include "circuit/filters/ratereducer.h"
#include "circuit/standard_digital.h"

#include <memory>

/** Plays its input through an impulse response from a file. At high sample rates the convolution runs at a whole
    fraction of the rate, so that it never costs much more than at 44.1 kHz. */
template <typename T>
class composite_convolution : public standard_digital<T>
{
public:
    explicit composite_convolution (const CircuitSetup& setup);

    void declareParameters() override;
    void applyParameters() override;
    void initFromParameters() override { reset(); }
    void reset() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;

    /** Until an impulse is loaded, the signal passes unchanged. */
    processRoutine getProcessRoutine (bool mono) override;

    void processMono() override { this->out (0).set (convolve (this->in (0).left, 0)); }
    void processStereo() override
    {
        const auto& input = this->in (0);
        this->out (0).set (convolve (input.left, 0), convolve (input.right, 1));
    }

private:
    void processMonoReduced() { this->out (0).set (convolveReduced (this->in (0).left, 0)); }
    void processStereoReduced()
    {
        const auto& input = this->in (0);
        this->out (0).set (convolveReduced (input.left, 0), convolveReduced (input.right, 1));
    }

    float convolve (float x, int channel) { return engine->processSample (x, channel); }

    T convolveReduced (T x, int channel)
    {
        return stages[channel].processSample (x, [this, channel] (T mean)
                                              { return T (convolve (static_cast<float> (mean), channel)); });
    }

    std::unique_ptr<irConvolutionEngine> engine = std::make_unique<irConvolutionEngine>();
    compositeConvolutionResamplerStage<T> stages[2];
    bool impulseLoaded = false;
};

extern template class composite_convolution<float>;
extern template class composite_convolution<double>;
