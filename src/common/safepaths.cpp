/*
 * Handles names from outside in two ways. resolveInSharedFolder() splits a path into components
 * and walks down from the root, one findChild() for each. For single names, safeName() refuses
 * what makeSafeName() would replace or cut.
 */
#include "common/safepaths.h"

#include <filesystem>

namespace
{
bool startsWithDriveLetter (const juce::String& name)
{
    return name.length() >= 2 && name[1] == ':' && juce::CharacterFunctions::isLetter (name[0]);
}

juce::File findChild (const juce::File& folder, const juce::String& name)
{
    const auto exact = folder.getChildFile (name);
    // Saves listing the folder, and lets the exact spelling win where "Kick.wav" and "kick.wav"
    // both exist.
    if (exact.exists())
        return exact;

    // A folder may hold thousands of files, and only their names are needed.
    std::error_code problem;
    const std::filesystem::path path (folder.getFullPathName().toStdString());
    // A folder that can't be listed sets the error code and ends the loop, so the spelling asked
    // for is kept.
    for (auto entry = std::filesystem::directory_iterator (path, problem); !problem && entry != end (entry);
         entry.increment (problem))
        if (const juce::String found (entry->path().filename().string()); found.equalsIgnoreCase (name))
            return folder.getChildFile (found);

    return exact;
}
} // namespace

juce::File resolveInSharedFolder (const juce::File& root, const juce::String& name)
{
    // "\Drums\Kick.wav" becomes "Drums/Kick.wav". Trimming comes before the checks, so "/C:/x" is
    // still seen to have a drive letter.
    const auto path = name.replaceCharacter ('\\', '/').trimCharactersAtStart ("/");
    if (path.startsWithChar ('~') || startsWithDriveLetter (path))
        return {};

    auto components = juce::StringArray::fromTokens (path, "/", "");
    components.removeEmptyStrings (false);
    components.removeString (".");
    if (components.contains (".."))
        return {};

    // Without components, as for an empty name, the answer is the root itself.
    auto file = root;
    for (const auto& component : components)
        file = findChild (file, component);
    return file;
}

juce::String safeName (const juce::String& name)
{
    constexpr size_t longestFileName = 255;

    if (name.isEmpty() || name == "." || name == ".." || name.startsWithChar ('~') || name.containsAnyOf ("/\\") ||
        startsWithDriveLetter (name) || name.getNumBytesAsUTF8() > longestFileName)
        return {};

    // Control characters, line breaks among them, make a name unusable.
    for (auto text = name.getCharPointer(); !text.isEmpty();)
        if (text.getAndAdvance() < 32)
            return {};

    return name;
}

juce::String makeSafeName (const juce::String& text)
{
    constexpr size_t longest = 200; // bytes

    juce::String name;
    for (auto rest = text.getCharPointer(); !rest.isEmpty();)
        if (const auto c = rest.getAndAdvance(); c >= 32)
            name << juce::String::charToString (c == '/' || c == '\\' ? '-' : c);

    // Trimming may uncover a drive letter, so that check follows: "..C:x" becomes "C:x", then
    // "C-x".
    name = name.trimCharactersAtStart ("~. ").trimEnd(); // files that begin with a dot aren't shown
    if (startsWithDriveLetter (name))
        name = name.replaceSection (1, 1, "-");
    // Drops whole characters, so no UTF-8 sequence is cut in two, yet counts bytes as safeName()
    // does. That leaves 55 for an extension.
    while (name.getNumBytesAsUTF8() > longest)
        name = name.dropLastCharacters (1);
    return name.isNotEmpty() ? name : "Unnamed";
}
