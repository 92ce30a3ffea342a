#pragma once

#include "circuit/circuitregistry.h"
#include "circuit/standard_digital.h"

/** What moduleinput and moduleoutput share: a gain in decibels. */
template <typename T>
class moduleiocircuit : public standard_digital<T>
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
class moduleinput : public moduleiocircuit<T>
{
public:
    explicit moduleinput (const circuitSetup& setup);
    void processMono() override;
    void processStereo() override;
};

/** Where the schematic's result goes back into the module's block. */
template <typename T>
class moduleoutput : public moduleiocircuit<T>
{
public:
    explicit moduleoutput (const circuitSetup& setup);
    void processMono() override;
    void processStereo() override;
};

void registerIoCircuits (circuitTypeRegistry& registry);
