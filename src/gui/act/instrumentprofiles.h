#pragma once

#include <juce_core/juce_core.h>

class jcEngine;

/** The profiles that the player has saved of own instruments, by name. */
juce::StringArray findInstrumentProfiles();

/** As files and presets can hold the name: "My Tele 1/2" becomes "My Tele 1-2". */
juce::String getPlainProfileName (const juce::String& name);

/** Keeps the profile that was recorded last, under its plain name. Without a name nothing is saved. */
void saveInstrumentProfile (jcEngine& engine, const juce::String& name, const juce::String& description = {});
