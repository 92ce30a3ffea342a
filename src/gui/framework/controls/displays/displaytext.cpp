/*
 * Splits a path into a sound library and the entry within it, then joins the two for a label or a
 * tip. Without a library the folders stay in the text.
 */
#include "gui/framework/controls/displays/displaytext.h"

namespace
{
juce::String withoutSoundExtension (juce::String name)
{
    for (const char* extension : { ".ogg", ".opus", ".wav" })
        if (name.endsWithIgnoreCase (extension))
            name = name.dropLastCharacters ((int) juce::String (extension).length());
    return name;
}

struct LibraryEntry
{
    juce::String library, entry;
};
LibraryEntry split (const juce::String& text)
{
    const auto path = text.replaceCharacter ('\\', '/');
    // The last ".sa/" counts: "Sounds/Bass.sa/Deep/Sub.wav" gives the library "Bass" and the entry
    // "Deep/Sub".
    const int end = path.lastIndexOfIgnoreCase (".sa/");
    if (end < 0)
        return { {}, withoutSoundExtension (path) };
    return { path.substring (0, end).fromLastOccurrenceOf ("/", false, false),
             withoutSoundExtension (path.substring (end + 4)) };
}
} // namespace

juce::String formatDisplayText (const juce::String& text)
{
    const auto [library, entry] = split (text);
    const auto shown = library.isEmpty() ? entry : library + ": " + entry;
    // A label ends at the first "^", whereas the tip uses that character to set off its second
    // part.
    return shown.upToFirstOccurrenceOf ("^", false, false);
}

juce::String formatDisplayTip (const juce::String& text)
{
    const auto [library, entry] = split (text);
    return library.isEmpty() ? entry : entry + "^Part of the \"" + library + "\" library.";
}
