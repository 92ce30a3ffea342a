#pragma once

#include <juce_core/juce_core.h>

/** Copies impulse responses into the player's own folder of the cabinet library; files of the same name are replaced.
    Answers what to tell the player when something failed, else an empty text. */
juce::String importUserImpulses (const juce::Array<juce::File>& files, const juce::File& destination);
