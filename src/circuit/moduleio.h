#pragma once

#include "circuit/circuitregistry.h"
#include "circuit/standard_digital.h"

/** What moduleinput and moduleoutput share: a gain in decibels. */
template <typename T>
class ModuleIoCircuit : public standard_digital<T>
{
public:
    using standard_digital<T>::standard_digital;

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;

protected:
    T gain = 1;
};

/** Where a module's block enters its schematic, sample by sample. */
template <typename T>
class moduleinput : public ModuleIoCircuit<T>
{
public:
    explicit moduleinput (const CircuitSetup& setup);
    void processMono() override;
    void processStereo() override;
};

/** Where the schematic's result goes back into the module's block. */
template <typename T>
class moduleoutput : public ModuleIoCircuit<T>
{
public:
    explicit moduleoutput (const CircuitSetup& setup);
    void processMono() override;
    void processStereo() override;
};

void registerIoCircuits (circuitTypeRegistry& registry);
