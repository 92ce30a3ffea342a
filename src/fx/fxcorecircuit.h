#pragma once

#include "circuit/circuitregistry.h"
#include "circuit/standard_digital.h"
#include "fx/digitalfxcore.h"

#include <limits>

/** Makes a circuit of a digital pedal or amplifier core. Pins carry float; the core computes in its own precision. */
template <typename T, class Core>
class FxCoreCircuit : public standard_digital<T>
{
public:
    using Number = typename Core::SampleType;

    explicit FxCoreCircuit (const CircuitSetup& setup) : standard_digital<T> (setup), core (makeCore (setup))
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
        core.setSampleRate (44100);
    }

    void declareParameters() override
    {
        for (const auto& declaration : core.getParameterDeclarations())
            this->declareParameter (declaration.name, declaration.defaultValue, false);
    }

    /** The module sends every stored parameter again afterwards. */
    void initFromParameters() override { core.setSampleRate (Number (this->sampleRate)); }
    bool needsParameterReapply() const override { return true; }

    void reset() override { core.reset(); }
    /** Any pedal may be an echo. None holds more than ten seconds, but a swing that follows the tempo never rests. */
    double getEchoSeconds() const override
    {
        return core.swingsInTime() ? std::numeric_limits<double>::infinity() : 10;
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        const auto declared = getDeclaredName (name);
        const auto value = Number (double (this->getParameter (declared)));
        const auto choice = [&]
        {
            const auto lock = this->lockAudio();
            core.setParameter (declared, value);
            return core.takeChoice();
        }();
        if (choice)
        {
            this->declareParameter (choice->parameter, choice->value, true);
            this->setModuleParameter (this->getMappedName (choice->parameter), choice->value, true, true);
        }
        return false;
    }

    juce::var getParameterRaw (const juce::String& name) override
    {
        Number value = 0;
        if (core.getReadoutValue (name, value))
            return name.startsWithChar ('i') ? juce::var (int (value)) : juce::var (double (value));
        juce::String text;
        if (core.getReadoutText (name, text))
            return text;
        return standard_digital<T>::getParameterRaw (name);
    }

    void processMono() override
    {
        const auto y = float (core.processSample (Number (this->in (0).left)));
        this->out (0).set (std::isfinite (y) ? y : silence());
        recoveryTime -= recoveryTime > 0;
    }

    void processStereo() override
    {
        Number left = Number (this->in (0).left), right = Number (this->in (0).right);
        core.processStereo (left, right);
        if (std::isfinite (float (left)) && std::isfinite (float (right)))
            this->out (0).set (left, right);
        else
            this->out (0).set (silence());
        recoveryTime -= recoveryTime > 0;
    }

protected:
    Core core;

private:
    /** A core that stands for several types learns which one it is. */
    static Core makeCore (const CircuitSetup& setup)
    {
        if constexpr (std::is_constructible_v<Core, const juce::String&>)
            return Core (setup.typeName);
        else
            return Core();
    }

    /** What no longer is a number would stay so for good: the core starts again, at most ten times a second. */
    float silence()
    {
        if (recoveryTime == 0)
        {
            core.reset();
            recoveryTime = 1 + int (this->sampleRate * 0.1);
        }
        return 0;
    }

    juce::String getDeclaredName (const juce::String& name) const
    {
        for (const auto& declaration : core.getParameterDeclarations())
            if (declaration.name.equalsIgnoreCase (name))
                return declaration.name;
        return name;
    }

    int recoveryTime = 0; ///< in samples
};

/** Registers a pedal whose core exists in both precisions:

        addFxCircuit<SESP_Whammy> (registry, "whammySESP_circuit", { "Digital Whammy Pedal", "Misc",
                                                                     "Digital Whammy circuit", "220926" }); */
template <template <typename> class Core>
void addFxCircuit (circuitTypeRegistry& registry, const juce::String& typeName, const CircuitTypeInfo& info)
{
    registry.add (makeCircuitTypeEntry (typeName, createCircuitOf<FxCoreCircuit<float, Core<float>>>,
                                        createCircuitOf<FxCoreCircuit<double, Core<double>>>, info));
}

/** Registers a pedal whose core computes in one precision only. */
template <class Core>
void addFxCircuit (circuitTypeRegistry& registry, const juce::String& typeName, const CircuitTypeInfo& info)
{
    registry.add (makeCircuitTypeEntry (typeName, createCircuitOf<FxCoreCircuit<float, Core>>,
                                        createCircuitOf<FxCoreCircuit<double, Core>>, info));
}
