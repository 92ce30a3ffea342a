#pragma once

#include <juce_core/juce_core.h>

/** A circuit that now and then tries other settings of its whole module, to measure it. */
class ModuleBorrower
{
public:
    virtual ~ModuleBorrower() = default;

    /** What presets keep meanwhile in place of the present values: values of the circuit, or of the module under the
        names of its controls. None while the module is the player's. Any thread. */
    virtual juce::NamedValueSet getValuesAtRest() const = 0;
};
