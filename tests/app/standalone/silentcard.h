/*
 * Makes a plug-in from the build folder ALSA's default device, by way of a temporary configuration
 * file that an environment variable names.
 */
#pragma once

#include "folders.h"
#include <juce_core/juce_core.h>

/** The only interface that ALSA knows for as long as this lives. */
struct SilentCard
{
    SilentCard()
    {
        settings.getFile().replaceWithText ("pcm_type.silentcard.lib \"" + library.getFullPathName() +
                                            "\"\npcm.!default { type silentcard hint { show on description \"Silent "
                                            "card\" } }\n");
        /* The 1 replaces a value that is already set; the destructor removes the variable
           altogether. */
        setenv ("ALSA_CONFIG_PATH", settings.getFile().getFullPathName().toRawUTF8(), 1);
    }
    ~SilentCard() { unsetenv ("ALSA_CONFIG_PATH"); }

    const juce::File library = getBuildFolder().getChildFile ("bin/silentcard.so");
    const juce::TemporaryFile settings{ ".conf" };
};
