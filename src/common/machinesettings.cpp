#include "common/machinesettings.h"

juce::String readMachineSetting (const juce::String& name)
{
    const auto ownSettings = juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory);
    for (const auto& folder : { ownSettings.getChildFile ("Corvane"), juce::File ("/etc/corvane") })
    {
        const auto file = folder.getChildFile (name);
        if (file.existsAsFile())
            return juce::StringArray::fromLines (file.loadFileAsString())[0].trim();
    }
    return {};
}
