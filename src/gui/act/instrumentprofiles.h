#pragma once

#include <juce_core/juce_core.h>

class jcEngine;

/** The profiles that the player has saved of own instruments, by name. */
juce::StringArray findInstrumentProfiles();

/** Keeps the profile that was recorded last. Without a name nothing is saved; a name that can't be kept is refused, and
    the player hears why. */
void saveInstrumentProfile (jcEngine& engine, const juce::String& name, const juce::String& description = {});
