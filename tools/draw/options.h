#pragma once

#include <juce_core/juce_core.h>
#include <map>
#include <optional>
#include <stdexcept>

/** What was wrong, in words for whoever typed the command. */
struct DrawError : std::runtime_error
{
    explicit DrawError (const juce::String& text) : std::runtime_error (text.toStdString()) {}
};

/** What is opened, what a hand does to it, and what is told about it. */
struct DrawOptions
{
    juce::File skin, bank, sharedFolder, picture;
    juce::String module, faces, circuits, preset;
    bool isEditor = false, isInHost = false;
    juce::StringArray gig;       ///< the presets of its slots
    std::optional<double> scale; ///< else plain size for a skin, and the player's options for the others
    std::map<juce::String, juce::var> values;
    juce::StringArray steps, questions;
    bool showTime = false;

    /** Throws a DrawError. */
    static DrawOptions parse (const juce::StringArray& words);
    static const char* const usage;
};
