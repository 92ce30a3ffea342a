#include "common/machinesettings.h"

juce::File getMachineSettingsFolder()
{
    return juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory).getChildFile ("Corvane");
}

juce::String readMachineSetting (const juce::String& name)
{
    for (const auto& folder : { getMachineSettingsFolder(), juce::File ("/etc/corvane") })
    {
        const auto file = folder.getChildFile (name);
        if (file.existsAsFile())
            return juce::StringArray::fromLines (file.loadFileAsString())[0].trim();
    }
    return {};
}
