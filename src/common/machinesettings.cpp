/*
 * Looks in the player's own folder before the system's, so a player can override the machine.
 */
#include "common/machinesettings.h"

#include "common/readfile.h"

juce::String readMachineSetting (const juce::String& name)
{
    const auto ownSettings = juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory);
    for (const auto& folder : { ownSettings.getChildFile ("Corvane"), juce::File ("/etc/corvane") })
    {
        const auto file = folder.getChildFile (name);
        // The first file found decides, even when it has no line.
        if (file.existsAsFile())
            return juce::StringArray::fromLines (loadText (file))[0].trim();
    }
    return {};
}
