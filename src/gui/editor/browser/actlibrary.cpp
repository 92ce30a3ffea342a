/*
 * Reads a library of recordings from an archive or a folder: its meta.xml, its audio files, and
 * the texts and pictures that go with them. The constructor opens the library and parses meta.xml;
 * the other methods read from what it opened. If the path can't be opened, both pointers stay
 * null. Listing and pictures need only the files, while descriptions need meta.xml as well.
 */
#include "gui/editor/browser/actlibrary.h"

#include "common/foreignxml.h"

namespace
{
/** Of the text and the picture that belong to a recording. */
juce::String getBaseName (const juce::String& recording) { return recording.upToFirstOccurrenceOf (".", false, false); }

/** Songs are called "01. Title", too. */
juce::String getTitle (const juce::String& recording) { return recording.upToLastOccurrenceOf (".", false, false); }
} // namespace

ActLibrary::ActLibrary (const juce::File& path, double scale)
    : name (path.getFileName()), files (openArchiveOrFolder (path.getFullPathName()))
{
    if (files == nullptr)
        return;
    files->setScale (scale);
    about = parseForeignXml (files->loadFileAsString ("meta.xml"));
}

std::vector<bankinfo> ActLibrary::findAll (const juce::File& folder)
{
    std::vector<bankinfo> libraries;
    for (const auto type : { juce::File::findFiles, juce::File::findDirectories })
    {
        auto found = folder.findChildFiles (type, false, type == juce::File::findFiles ? "*.sa" : "*");
        found.sort();
        // Each candidate is opened just to see whether it is a library, so other folders and
        // archives drop out.
        for (const auto& path : found)
            if (ActLibrary (path).isValid())
                libraries.push_back ({ path, false, true, { "bank", { { "name", path.getFileName() } } }, {} });
    }
    return libraries;
}

std::vector<presetinfo> ActLibrary::getRecordings() const
{
    std::vector<presetinfo> recordings;
    if (files == nullptr)
        return recordings;
    // The order of the patterns is the order of the list: Ogg files first, then WAV, then Opus.
    for (const auto* const wildcard : { "*.ogg", "*.wav", "*.opus" })
    {
        juce::StringArray found;
        files->findFiles (wildcard, found);
        for (const auto& recording : found)
            recordings.push_back ({ recording, name, true, { "preset", { { "name", getTitle (recording) } } } });
    }
    return recordings;
}

juce::String ActLibrary::describe (const juce::String& recording) const
{
    if (!isValid())
        return {};
    const auto ofLibrary = about->getStringAttribute ("description", "No description available...");
    // The base name ends at the first dot, so "01. Title.ogg" has its text in "01.txt", though its
    // title is "01. Title".
    const auto own = files->loadFileAsString (getBaseName (recording) + ".txt");
    return own.isEmpty() ? ofLibrary : ofLibrary + "\n\n" + own;
}

juce::String ActLibrary::describeForPlayer (const presetinfo& recording) const
{
    if (!isValid())
        return "Error... Library could not be opened...";

    const auto words = recording.getName();
    auto text = describe (recording.id);
    if (words.containsWholeWordIgnoreCase ("Example"))
        text =
            "This is a fully processed audio example of using this library. You can audition, but not profile it.\n\n" +
            text;
    juce::String played;
    // Several may apply: a name with both "pick" and "piezo" gets both sentences, in this order.
    // Whole words count, so "picked" adds nothing.
    for (const auto& [word, sentence] :
         { std::pair ("pick", "Played with a pick. "), std::pair ("finger", "Played with finger. "),
           std::pair ("piezo", "Recorded through a piezo pickup. "),
           std::pair ("mike", "Recorded through a microphone. ") })
        if (words.containsWholeWordIgnoreCase (word))
            played << sentence;
    return played.isEmpty() ? text : text + "\n\n" + played;
}

juce::Image ActLibrary::loadPicture (const juce::String& recording) const
{
    if (files == nullptr)
        return {};
    const auto own = getBaseName (recording) + ".jpg";
    // A recording without a picture of its own gets the library's general one.
    return files->loadImage (files->fileExists (own) ? own : juce::String ("generic.jpg"));
}
