/*
 * Lists the saved instrument profiles, makes names fit for files, and passes a save to the engine
 * as one string.
 */
#include "gui/act/instrumentprofiles.h"

#include "engine/jcengine/jcengine.h"
#include "storage/sharedfolder.h"

juce::StringArray findInstrumentProfiles()
{
    juce::StringArray names;
    for (const auto& file :
         getSharedFile ("profiles/input_options").findChildFiles (juce::File::findFiles, false, "*.actprofile"))
    {
        // A file called just ".actprofile" has nothing before its dot, so it is listed by its
        // whole name.
        const auto name = file.getFileNameWithoutExtension();
        names.add (name.isNotEmpty() ? name : file.getFileName());
    }
    names.sortNatural();
    return names;
}

juce::String getPlainProfileName (const juce::String& name)
{
    constexpr int longest = 60;
    auto plain = name.substring (0, longest);
    for (const char forbidden : { '/', '\\', ':', '*', '?', '"', '<', '>', '~', '\t', '|' }) // the last ends a name
        plain = plain.replaceCharacter (forbidden, '-');
    return plain;
}

void saveInstrumentProfile (jcEngine& engine, const juce::String& name, const juce::String& description)
{
    // The plain name has lost any "|", so the first one in the value ends the name.
    if (const auto plain = getPlainProfileName (name); plain.isNotEmpty())
        engine.setValue ("user_profile_dropdown_save", description.isEmpty() ? plain : plain + "|" + description, true,
                         true);
}
