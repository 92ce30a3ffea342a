#pragma once

#include "dsp/genfilter.h"
#include "spice/spicecircuit.h"

#include <limits>

/** A tremolo that moves the bias of a triode: an oscillator pushes the signal up and down the tube's transfer curve,
    and the gain swells with the slope of the curve. */
template <typename T>
class tube_tremolo final : public spicecircuit<T>
{
public:
    using spicecircuit<T>::spicecircuit;

    void declareParameters() override;
    void applyParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    processRoutine getProcessRoutine (bool mono) override;
    /** In time it never rests: after a pause it has to be where the song is. */
    double getEchoSeconds() const override { return isInTime ? std::numeric_limits<double>::infinity() : 0; }

    void processMono();
    void processStereo();

private:
    void updateRate (double hz);
    void setPregain (double newPregain);

    double nextBias();
    T throughTube (double x, double bias, T biasAlone, int channel);

    double lfoPhase = 0, lfoIncrement = 0; // radians, radians per sample
    bool isInTime = false;
    double biasOffset = 0, sineAmplitude = 0;
    double pregain = 1, inversePregain = 1;
    bool noiseReduction = true; // subtract what the bias alone makes of the curve, or filter it out
    genfilter<T> highPass;
};

extern template class tube_tremolo<float>;
extern template class tube_tremolo<double>;
