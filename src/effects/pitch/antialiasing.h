/*
 * Runs the signal through an elliptic low-pass, or through the bypass routine when it is switched
 * off or the cutoff is too high for the sample rate. initFromParameters() makes that choice, and a
 * change of a setting goes through it again as a whole. It then has the module refresh its
 * routine, which getProcessRoutine() picks by isActive.
 */
#pragma once

#include "circuit/numericsetting.h"
#include "circuit/standard_digital.h"
#include "effects/settledfilter.h"

#include <array>

/** A steep low-pass for circuits at high sample rates. It steps aside where half the sample rate is near its cutoff. */
template <typename T>
class anti_aliasing final : public standard_digital<T>
{
public:
    explicit anti_aliasing (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("iExternalEnable", 0, false);
        this->declareParameter ("iOrder", 6, false);
        this->declareParameter ("fRippleDB", 0.05, false);
        this->declareParameter ("fW", -0.8, false);
        this->declareParameter ("fCutoffHz", 20000.0, false);
    }

    void initFromParameters() override
    {
        const double hz = numericSetting (*this, "fCutoffHz", 5000.0, 40000.0);
        const auto lock = this->lockAudio();
        // A cutoff of 20000 Hz is 0.417 of a sample rate of 48 kHz, so the filter stays out; at 96
        // kHz it is 0.208 and the filter runs.
        isActive = isSwitchedOn (*this, "iExternalEnable") && hz / this->sampleRate < 0.4;
        if (isActive)
            filter.setup (wholeSetting (*this, "iOrder", 2, 16), this->sampleRate, hz,
                          numericSetting (*this, "fRippleDB", 0.0, 2.0), numericSetting (*this, "fW", -10.0, 10.0));
        // The last output of each channel goes in as the value to settle at.
        for (int channel : { 0, 1 })
            settleFilter (filter, (double) last[(size_t) channel], channel);
        // Has to follow the choice of isActive, which decides the routine that the module gets.
        this->getModule()->refreshProcessRoutine (*this);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        static const juce::StringArray settings{ "iOrder", "fRippleDB", "fW", "iExternalEnable", "fCutoffHz" };
        if (settings.contains (name, true))
            initFromParameters();
        return false;
    }

    processRoutine getProcessRoutine (bool mono) override
    {
        return isActive ? standard_digital<T>::getProcessRoutine (mono)
                        : processRoutine::of<&anti_aliasing::processBypass> (this);
    }

    void processMono() override { this->out (0).set (filtered (this->in (0).left, 0)); }

    void processStereo() override
    {
        const auto x = this->in (0);
        const T left = filtered (x.left, 0);
        this->out (0).set (left, filtered (x.right, 1));
    }

private:
    T filtered (T x, int channel)
    {
        filter.processChannel (1, &x, channel);
        // The filter has replaced x in place by now. The result is kept for the next setup.
        return last[(size_t) channel] = x;
    }

    bool isActive = false;
    std::array<T, 2> last{}; ///< what comes out
    ellipticLowPassFilter filter;
};
