#include "gui/act/instrumentprofiles.h"

#include "engine/jcengine/jcengine.h"
#include "storage/sharedfolder.h"

juce::StringArray findInstrumentProfiles()
{
    juce::StringArray names;
    for (const auto& file :
         getSharedFile ("profiles/input_options").findChildFiles (juce::File::findFiles, false, "*.actprofile"))
    {
        const auto name = file.getFileNameWithoutExtension();
        names.add (name.isNotEmpty() ? name : file.getFileName());
    }
    return names;
}

void saveInstrumentProfile (jcEngine& engine, const juce::String& name, const juce::String& description)
{
    if (name.isEmpty())
        return;
    if (name.containsChar ('|')) // it ends the name where presets and settings keep one
        return engine.showNotification ("The profile wasn't saved: its name can't contain \"|\".");
    engine.setValue ("user_profile_dropdown_save", description.isEmpty() ? name : name + "|" + description, true, true);
}
