#pragma once

#include "circuit/basic/channelcircuit.h"
#include "dsp/genfilter.h"

/** A wah: the pedal moves a resonance with three shelves around it. Pushed down to the toe it steps on the true bypass
   of its module. */
template <typename T>
class wah_circuit final : public ChannelCircuit<T, wah_circuit<T>>
{
public:
    explicit wah_circuit (const CircuitSetup& setup) : ChannelCircuit<T, wah_circuit<T>> (setup, "In", "Out") {}

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    void reset() override;

    T processChannel (T x, int channel)
    {
        const double resonant = resonance.processSecondOrder (topShelf.processFirstOrder (x, channel), channel);
        return T (subShelf.processFirstOrder (bassShelf.processFirstOrder (resonant, channel), channel));
    }

private:
    void applyPedal (double glideMs);
    bool stepsOnSwitch (double position);

    genfilter<double> topShelf, resonance, bassShelf, subShelf;
    bool isArmed = false; ///< the pedal has left the toe
};

extern template class wah_circuit<float>;
extern template class wah_circuit<double>;
