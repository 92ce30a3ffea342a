#pragma once

#include <juce_core/juce_core.h>

/** How a preset is known everywhere: the id of its bank, and its own. Both are empty where there is none. */
struct PresetIds
{
    juce::String bank{}, preset{};

    bool operator== (const PresetIds&) const = default;
    /** A new preset is in no bank yet. */
    bool isInBank() const { return bank.isNotEmpty() && preset.isNotEmpty(); }
};
