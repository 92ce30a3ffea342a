#pragma once

#include "circuit/basic/channelcircuit.h"
#include "dsp/alut.h"
#include "dsp/genfilter.h"

/** A driver stage drawn by hand: a clipping curve with a soft lower knee between a low shelf, a low-pass and a
    high-pass. */
template <typename T>
class j_compensator : public ChannelCircuit<T, j_compensator<T>>
{
public:
    explicit j_compensator (const CircuitSetup& setup);

    void declareParameters() override;
    void applyParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    void reset() override;

    T processChannel (T x, int channel)
    {
        const T filtered = lowPass.onePoleStep (lowShelf.onePoleStep (x, channel), channel);
        return highPass.onePoleStep (curve.evaluate (filtered), channel);
    }

private:
    using Table = alut<T, 50>;

    Table curve;
    genfilter<T> lowShelf, lowPass, highPass;
};

extern template class j_compensator<float>;
extern template class j_compensator<double>;
