#pragma once

#include <juce_core/juce_core.h>

/** A circuit that tells its own module what others hear from the module behind them. */
class MetaKnower
{
public:
    virtual ~MetaKnower() = default;
    virtual bool knowsModuleMeta (const juce::String& name) const = 0;
};
