/*
 * Takes each channel sample by sample through processChannel(), where two filters shape what
 * drives the table curve and a third works on its result. Both channels share the curve, while the
 * filters are told the channel at each step. Mono uses channel 0 alone.
 */
#pragma once

#include "dsp/math/alut.h"
#include "dsp/math/genfilter.h"
#include "engine/circuit/standard_digital.h"

/** A driver stage drawn by hand: a clipping curve with a soft lower knee between a low shelf, a low-pass and a
    high-pass. */
template <typename T>
class j_compensator : public standard_digital<T>
{
public:
    explicit j_compensator (const circuitSetup& setup);

    void declareParameters() override;
    void applyParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    void reset() override;
    void processMono() override { this->out (0).set (processChannel (this->in (0).left, 0)); }
    void processStereo() override
    {
        const auto x = this->in (0);
        const T left = processChannel (x.left, 0);
        this->out (0).set (left, processChannel (x.right, 1));
    }

private:
    using Table = alut<T, 50>;

    /* The order counts, as the curve isn't linear: a filter moved across it would change which
       samples clip. Call this once per sample and channel, since each step moves a filter's memory
       on. */
    T processChannel (T x, int channel)
    {
        const T filtered = lowPass.onePoleStep (lowShelf.onePoleStep (x, channel), channel);
        return highPass.onePoleStep (curve.evaluate (filtered), channel);
    }

    Table curve;
    genfilter<T> lowShelf, lowPass, highPass;
};

extern template class j_compensator<float>;
extern template class j_compensator<double>;
