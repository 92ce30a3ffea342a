#pragma once

#include <juce_core/juce_core.h>
#include <optional>

/** What a player typed into a field for a number. When it can't be read, he is told so, and that the value is still the
    old one. Nothing then, and for an empty field. */
std::optional<double> readNumberField (const juce::String& typed, const juce::String& oldValue);
