/*
 * Multiplies a signal by a gain that moves gradually to a new setting, so that a turned knob or a
 * flipped switch makes no step in the sound. A Unit converts the parameter to a factor and also
 * decides which kind of glide carries it. Initialisation jumps to the stored gain; later changes
 * glide there from wherever the gain is at that moment. The switchable circuit reuses the
 * processing of the plain one and just picks another target.
 */
#pragma once

#include "circuit/basic/gainunits.h"
#include "circuit/standard_digital.h"
#include "common/glide.h"

#include <type_traits>

/** A level that glides in equal steps of decibels: two that make up for each other do so on the way, too. */
template <typename T>
class LevelGlide
{
public:
    void jumpTo (T newValue)
    {
        /* Setting left to 0 as well ends a glide in progress, which would otherwise go on from the
           new value. */
        value = target = newValue;
        left = 0;
    }

    /* Needs at least one sample, as the ratio's exponent is 1 / samples. A glide may be
       interrupted by another: the new one starts at the current value. */
    void glideTo (T newTarget, int samples)
    {
        /* Steps by a ratio can't leave or reach 0, so both ends are raised to -120 dB for the
           calculation. From 1 to 0 in 1024 samples, the ratio is about 0.9866. */
        constexpr auto silence = T (1e-6);
        target = newTarget;
        left = samples;
        value = std::max (value, silence);
        ratio = std::pow (std::max (target, silence) / value, T (1) / T (samples));
    }

    T next()
    {
        /* The last step takes the target itself: this removes the rounding errors of the
           multiplications and lets a target of 0 end in true silence. */
        if (left > 0)
            value = --left > 0 ? value * ratio : target;
        return value;
    }

private:
    T value = 1, target = 1, ratio = 1;
    int left = 0;
};

/** A volume that glides to every new setting. */
template <typename T, class Unit>
class GainCircuit : public standard_digital<T>
{
public:
    explicit GainCircuit (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override { this->declareParameter (gainParameter, Unit::unity, false); }

    void initFromParameters() override { gain.jumpTo (readGain()); }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        if (name == gainParameter)
        {
            /* Reads the parameter and not the value passed in, so the new setting must already be
               stored when this is called. */
            const T target = readGain();
            const auto lock = this->lockAudio();
            gain.glideTo (target, 1024);
        }
        return standard_digital<T>::parameterChanged (name, value);
    }

    void processMono() override { this->out (0).set (this->in (0).left * gain.next()); }

    void processStereo() override
    {
        /* One call for both sides: next() moves the glide on, and a second call would give the
           right channel another gain and halve the glide's time. */
        const T g = gain.next();
        this->out (0).set (this->in (0).left * g, this->in (0).right * g);
    }

protected:
    static constexpr auto gainParameter = std::is_same_v<Unit, DecibelUnit> ? "m_fGainDb" : "m_fGainCoeff";

    T readGain() { return static_cast<T> (Unit::toGain (this->getParameter (gainParameter))); }

    /* A factor may be negative, to turn the polarity, and a glide by ratios can't cross zero.
       Hence the glide in decibels is kept for gains stated in decibels. */
    std::conditional_t<std::is_same_v<Unit, DecibelUnit>, LevelGlide<T>, glide<T>> gain;
};

/** A volume with a switch between its setting and unity. */
template <typename T, class Unit>
class SwitchableGainCircuit : public GainCircuit<T, Unit>
{
public:
    using GainCircuit<T, Unit>::GainCircuit;

    void declareParameters() override
    {
        GainCircuit<T, Unit>::declareParameters();
        this->declareParameter (selectedParameter, 1, false);
    }

    void initFromParameters() override
    {
        /* The setting is kept apart from the gain in use, so that it survives while the switch
           stands at unity. Both fields must be set before target() is asked. */
        setGain = this->readGain();
        selected = int (this->getParameter (selectedParameter)) == 1;
        this->gain.jumpTo (target());
    }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        const auto lock = this->lockAudio();
        if (name == this->gainParameter)
            setGain = static_cast<T> (Unit::toGain (value));
        else if (name == selectedParameter)
            selected = int (value) == 1;
        /* A new setting with the switch off glides to unity, where the gain already is; it is
           heard once the switch is turned on. */
        this->gain.glideTo (target(), 128);
        return false;
    }

private:
    static constexpr auto selectedParameter = "m_iGainIsSelected";

    T target() const { return selected ? setGain : T (1); }

    T setGain = 1;
    bool selected = true;
};

template <typename T>
using simplegain = GainCircuit<T, FactorUnit>;
template <typename T>
using simplegainDb = GainCircuit<T, DecibelUnit>;
template <typename T>
using switchablegain = SwitchableGainCircuit<T, FactorUnit>;
template <typename T>
using switchablegainDb = SwitchableGainCircuit<T, DecibelUnit>;
