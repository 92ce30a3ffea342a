/*
 * Crossfades two inputs, the dry signal and the effect, with a mix that glides between 0 and 1.
 * iMode holds the position of the switch, and a change named iTrueBypassToggle turns it over.
 * parameterChanged() passes new settings on to mix and wetGain, and each sample takes one step of
 * the mix.
 */
#pragma once

#include "circuit/numericsetting.h"
#include "circuit/standard_digital.h"
#include "common/glide.h"

/** The foot switch of a pedal: fades between the dry signal and the effect. */
template <typename T>
class true_bypass final : public standard_digital<T>
{
public:
    explicit true_bypass (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "InDry", "InEffect" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("iMode", 1, false);
        this->declareParameter ("fWetGain", 1.0, false);
    }

    void initFromParameters() override
    {
        wetGain = readWetGain();
        mix.jumpTo (readMode());
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        // An event rather than a declared setting: its value is ignored, and each arrival turns
        // the switch over.
        const bool isToggle = name.equalsIgnoreCase ("iTrueBypassToggle");
        // Has to come before readMode() is asked again below: a 1 becomes 0, and the glide then
        // leads to the dry signal.
        if (isToggle)
            this->declareParameter ("iMode", 1 - readMode(), true);

        if (isToggle || name.equalsIgnoreCase ("iMode"))
        {
            const auto lock = this->lockAudio();
            mix.glideTo (readMode(), int (this->sampleRate / 20.0));
        }
        else if (name.equalsIgnoreCase ("fWetGain"))
        {
            const auto lock = this->lockAudio();
            wetGain = readWetGain();
        }
        if (isToggle)
            this->refreshModulePanel(); // nobody touched the switch on it
        return false;
    }

    void reset() override { mix.jumpTo (mix.getTarget()); }

    void processMono() override
    {
        const T wet = mix.next();
        this->out (0).set (fade (this->in (0).left, this->in (1).left, wet));
    }

    void processStereo() override
    {
        const auto dry = this->in (0), effect = this->in (1);
        const T wet = mix.next();
        this->out (0).set (fade (dry.left, effect.left, wet), fade (dry.right, effect.right, wet));
    }

private:
    int readMode() { return wholeSetting (*this, "iMode", 0, 1); }
    T readWetGain() { return T (numericSetting (*this, "fWetGain")); }

    // wetGain acts on the effect alone: with a wet of 0.25 and a wetGain of 2 the effect counts
    // 0.5 and the dry signal 0.75.
    T fade (T dry, T effect, T wet) const { return effect * wetGain * wet + (1 - wet) * dry; }

    glide<T> mix; ///< 0 is dry, 1 the effect
    T wetGain = 1;
};
