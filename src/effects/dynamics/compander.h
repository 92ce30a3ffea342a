/*
 * Gives the first input a gain that follows from the level of the second, sample by sample and
 * without smoothing. takeSettings sets the targets under the audio lock, moveKnobs advances them
 * once per sample ahead of both channels, and processSample works out the change in decibels and
 * applies it.
 */
#pragma once

#include "circuit/numericsetting.h"
#include "circuit/standard_digital.h"
#include "common/decibels.h"
#include "common/glide.h"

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

    void initFromParameters() override { takeSettings (0); }

    bool parameterChanged (const juce::String&, const juce::var&) override
    {
        takeSettings (1024);
        return false;
    }

    juce::var getParameterRaw (const juce::String& name) override
    {
        return name.equalsIgnoreCase ("fCurrentCompansionDb") ? juce::var (double (changeDb))
                                                              : II_circuit::getParameterRaw (name);
    }

    void processMono() override
    {
        moveKnobs();
        this->out (0).set (processSample (this->in (0).left, this->in (1).left, changeDb));
    }

    void processStereo() override
    {
        moveKnobs();
        const auto audio = this->in (0), control = this->in (1);
        // Only the left change is kept for fCurrentCompansionDb; the right one ends here.
        T rightChangeDb = 0;
        const T left = processSample (audio.left, control.left, changeDb);
        this->out (0).set (left, processSample (audio.right, control.right, rightChangeDb));
    }

private:
    void takeSettings (int glideLength)
    {
        const double dB = numericSetting (*this, "fThresholdDB", -128.0, 128.0);
        const double ratio = numericSetting (*this, "fRatio", 0.01, 100.0);
        const auto lock = this->lockAudio();
        thresholdDb.glideTo (T (dB), glideLength);
        slope.glideTo (T (1.0 / ratio - 1.0), glideLength);
        // Taken from where the glide stands now, not from its target, so that both forms of the
        // threshold agree. moveKnobs computes it again only while the glide moves.
        threshold = T (decibels::toGain (thresholdDb.get()));
        changeDb = 0;
    }

    void moveKnobs()
    {
        slope.next();
        if (thresholdDb.isMoving())
            threshold = T (decibels::toGain (thresholdDb.next()));
    }

    T processSample (T x, T control, T& change) const
    {
        const T level = std::abs (control);
        // Also catches a control that is not a number, and keeps zero away from the logarithm.
        // `change` keeps its earlier value then.
        if (!(level > threshold))
            return x;

        constexpr T most = 200; // an expander with a hot control would leave the range of numbers
        // With a threshold of -20 dB and a ratio of 2 the slope is -0.5. A control at -8 dB lies
        // 12 dB above, so the change is -6 dB and the output about half.
        change =
            std::clamp ((T (decibels::perNeper) * std::log (level) - thresholdDb.get()) * slope.get(), -most, most);
        return x * std::exp (change / T (decibels::perNeper));
    }

    T threshold = 1;
    glide<T> thresholdDb;
    glide<T> slope; ///< decibels of change for each above the threshold
    T changeDb = 0;
};
