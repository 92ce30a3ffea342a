#pragma once

#include "act/amplifiercloner.h"
#include "circuit/metaknower.h"
#include "circuit/moduleborrower.h"
#include "circuit/standard_digital.h"

/** Clones a real amplifier on the simulated one of its module, and plays the clone. */
template <typename T, knobfitting::Rules generation>
class ProfilerCircuit : public standard_digital<T>, public ClonerOwner, public MetaKnower, public ModuleBorrower
{
public:
    explicit ProfilerCircuit (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override { cloner.declareParameters(); }
    void applyParameters() override { cloner.applyParameters(); }
    void initFromParameters() override { cloner.initFromParameters(); }
    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        cloner.parameterChanged (name, value);
        return false;
    }

    juce::var getParameterRaw (const juce::String& name) override
    {
        const auto readOut = cloner.getReadOut (name);
        return readOut.isVoid() ? standard_digital<T>::getParameterRaw (name) : readOut;
    }

    /** To the stages behind it, a measurement is a guitar. */
    juce::var getOutputProperty (int, const juce::String& property) override
    {
        return property.equalsIgnoreCase ("outz") ? juce::var (guitarImpedance) : juce::var();
    }

    juce::NamedValueSet getValuesAtRest() const override { return cloner.getValuesAtRest(); }
    bool hasState() const override { return cloner.hasState(); }
    void getState (juce::MemoryBlock& destination) override { cloner.getState (destination); }
    void setState (const juce::MemoryBlock& source) override { cloner.setState (source); }

    void processMono() override { play (this->in (0).left); }
    /** A clone has one channel, which hears both sides. */
    void processStereo() override { play ((this->in (0).left + this->in (0).right) * T (0.5)); }

    CloneCircuit& getCloner() override { return cloner; }
    /** The loudspeaker is part of the clone, whatever cabinet follows the module. */
    bool knowsModuleMeta (const juce::String& name) const override { return name == AmplifierCloner::speakerImpedance; }

private:
    static constexpr double guitarImpedance = 25000.0;

    void play (T x) { this->out (0).set (static_cast<T> (cloner.processSample ((float) x))); }

    AmplifierCloner cloner{ *this, generation };
};

template <typename T>
using act_profiler = ProfilerCircuit<T, knobfitting::Rules::first>;
/** The one with the wizard. */
template <typename T>
using act_profiler_v3 = ProfilerCircuit<T, knobfitting::Rules::third>;
