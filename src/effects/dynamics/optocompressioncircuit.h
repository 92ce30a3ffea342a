#pragma once

#include "circuit/standard_digital.h"
#include "dsp/genfilter.h"
#include "dsp/photoresistor.h"

#include <array>

/** The optical element of a tube compressor: one light, and for each channel a resistor in its light, a pot for the
    reduction, one for the gain and a switch between compressor and limiter. The control output goes back to the tubes
    that drive the light. */
template <typename T>
class opto_compression_circuit final : public standard_digital<T>
{
public:
    explicit opto_compression_circuit (const CircuitSetup& setup);

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    void reset() override { controlFilter.clearHistory(); }

    void processMono() override;
    void processStereo() override;

private:
    struct Channel
    {
        double reduce = 0, gain = 1; ///< what the pots let through
        bool isLimiter = false;
    };
    struct Result
    {
        double audio, control;
    };

    void takePots();
    double readPot (const char* pot, const char* position);
    Result processChannel (double x, double control, int channel);

    Photoresistor resistor;
    Photoresistor::Table dividers{}, limiterDividers{};
    genfilter<double> controlFilter, gainSmoother;
    std::array<Channel, 2> channels;
};

extern template class opto_compression_circuit<float>;
extern template class opto_compression_circuit<double>;
