#pragma once

#include <juce_core/juce_core.h>

/** A setting that belongs to the machine and not to the shared folder, such as "InstallationDir": the first line of a
    file of that name in the player's configuration folder, else in the system's. Empty when there is none. */
juce::String readMachineSetting (const juce::String& name);
