#pragma once

#include "circuit/numericsetting.h"
#include "circuit/standard_digital.h"
#include "common/decibels.h"

/** Compresses or expands one signal by the level of another: each decibel above the threshold becomes 1 / ratio. */
template <typename T>
class compander final : public standard_digital<T>
{
public:
    explicit compander (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "InAudio", "InControl" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("fThresholdDB", -80.0, false);
        this->declareParameter ("fRatio", 2.0, false);
    }

    void initFromParameters() override
    {
        const double dB = numericSetting (*this, "fThresholdDB", -128.0, 128.0);
        const double ratio = numericSetting (*this, "fRatio", 0.01, 100.0);
        const auto lock = this->lockAudio();
        thresholdDb = T (dB);
        threshold = T (decibels::toGain (dB));
        slope = T (1.0 / ratio - 1.0);
        changeDb = 0;
    }

    bool parameterChanged (const juce::String&, const juce::var&) override
    {
        initFromParameters();
        return false;
    }

    juce::var getParameterRaw (const juce::String& name) override
    {
        return name.equalsIgnoreCase ("fCurrentCompansionDb") ? juce::var (double (changeDb))
                                                              : II_circuit::getParameterRaw (name);
    }

    void processMono() override { this->out (0).set (processSample (this->in (0).left, this->in (1).left, changeDb)); }

    void processStereo() override
    {
        const auto audio = this->in (0), control = this->in (1);
        T rightChangeDb = 0;
        const T left = processSample (audio.left, control.left, changeDb);
        this->out (0).set (left, processSample (audio.right, control.right, rightChangeDb));
    }

private:
    T processSample (T x, T control, T& change) const
    {
        const T level = std::abs (control);
        if (!(level > threshold))
            return x;

        constexpr T most = 200; // an expander with a hot control would leave the range of numbers
        change = std::clamp ((T (decibels::perNeper) * std::log (level) - thresholdDb) * slope, -most, most);
        return x * std::exp (change / T (decibels::perNeper));
    }

    T threshold = 1, thresholdDb = 0;
    T slope = 0; ///< decibels of change for each above the threshold
    T changeDb = 0;
};
