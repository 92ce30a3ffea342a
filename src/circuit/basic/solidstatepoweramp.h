/*
 * Amplifies each channel, clips it at a level derived from the power rating and smooths the
 * result. The amplification is part of the high-pass, so the signal is at its full voltage when it
 * meets the clip. The low-pass comes last and takes the edge off the corners that clipping makes.
 */
#pragma once

#include "circuit/basic/channelcircuit.h"
#include "dsp/genfilter.h"

#include <algorithm>

/** A transistor power amplifier: clean up to the voltage of its rating, then a hard clip. */
template <typename T>
class solidstate_poweramp : public ChannelCircuit<T, solidstate_poweramp<T>>
{
public:
    explicit solidstate_poweramp (const CircuitSetup& setup)
        : ChannelCircuit<T, solidstate_poweramp<T>> (setup, "In", "Out")
    {
    }

    void declareParameters() override
    {
        this->declareParameter ("fWatts", 500.0, false);
        this->declareParameter ("fHpHz", 10.0, false);
        this->declareParameter ("fLpHz", 100000.0, false);
        this->declareParameter ("fAmplificationDb", 34.0, false);
    }

    void initFromParameters() override
    {
        const double watts = this->getParameter ("fWatts"), amplification = this->getParameter ("fAmplificationDb");
        const double hpHz = this->getParameter ("fHpHz"), lpHz = this->getParameter ("fLpHz");

        const auto lock = this->lockAudio();
        highPass.setHighPass (this->sampleRate, hpHz, 0.5);
        /* Set after setHighPass and before updateCoefficients, which works it into the filter. The
           default of 34 dB is a factor of about 50. */
        highPass.outputGainDb = amplification;
        highPass.updateCoefficients();
        /* The cap holds the corner at 15 kHz even for the default of 100 kHz. */
        lowPass.setLowPass (this->sampleRate, std::min (lpHz, 15000.0), 0.5);
        /* A rating below 0 counts as 0, which keeps the bounds of the clamp in order. The default
           of 500 gives 88.125. */
        clipLevel = static_cast<T> (std::max (0.0, watts) * 1.41 * 0.125);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        if (name == "fWatts" || name == "fHpHz" || name == "fLpHz" || name == "fAmplificationDb")
            initFromParameters();
        return false;
    }

    void reset() override
    {
        highPass.clearHistory();
        lowPass.clearHistory();
    }

    T processChannel (T x, int channel)
    {
        const T amplified = highPass.onePoleStep (x, channel);
        /* With the defaults, inputs beyond about 1.76 in either direction reach the clip. */
        return lowPass.onePoleStep (std::clamp (amplified, -clipLevel, clipLevel), channel);
    }

private:
    genfilter<T> highPass, lowPass;
    /* Until initFromParameters has run, the clip lets nothing but 0 through. */
    T clipLevel = 0;
};
