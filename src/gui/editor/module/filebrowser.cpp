/*
 * Leads from a file window to one call of the callback. browse keeps the callback in whenChosen
 * and opens the chooser, which answers later; a file to load goes straight to finish, while one to
 * save first gets its extension and, if it exists, a question. Cancelling at either step calls
 * nobody.
 */
#include "gui/editor/module/filebrowser.h"

#include "common/userdoor.h"
#include "gui/framework/dialogs/messagedialogs.h"

FileBrowser::~FileBrowser()
{
    // The question's action holds a pointer to this browser, so it has to close first. The pointer
    // is null if the question has gone already.
    if (question != nullptr)
        question->closeWithResult ({});
}

void FileBrowser::browse (juce::Component* parent, const juce::String& title, const juce::String& extension,
                          const juce::String& wildcard, bool save, const juce::File& startFolder,
                          std::function<void (const juce::String&)> callback)
{
    using Flags = juce::FileBrowserComponent;
    whenChosen = std::move (callback);
    chooser =
        std::make_unique<juce::FileChooser> (title, startFolder, save ? juce::String() : wildcard, true, false, parent);

    // The chooser can't ask about replacing a file: it doesn't know the extension yet.
    chooser->launchAsync (Flags::canSelectFiles | (save ? Flags::saveMode : Flags::openMode),
                          [this, save, extension, host = juce::Component::SafePointer (parent)] (const auto& result)
                          {
                              const auto file = result.getResult();
                              // A cancelled window gives an empty file.
                              if (file == juce::File() || file.isDirectory())
                                  return;
                              // The extension comes first, so that the test for an existing file
                              // sees the final name.
                              if (save)
                                  return saveTo (host, withExtension (file, extension));
                              if (!file.existsAsFile())
                                  notifyUser ("There was no file selected, or the item selected was not a file.");
                              finish (file);
                          });
}

juce::File FileBrowser::withExtension (const juce::File& file, const juce::String& extension) const
{
    // With ".xml", "song.txt" becomes "song.xml" here, but "song.txt.xml" below, where "song.XML"
    // stays as it is. The lower way adds the extension as given, so it must bring its dot.
    if (replacesExtension)
        return file.withFileExtension (extension);
    const auto path = file.getFullPathName();
    return path.endsWithIgnoreCase (extension) ? file : juce::File (path + extension);
}

void FileBrowser::saveTo (juce::Component* parent, const juce::File& file)
{
    if (!file.exists())
        return finish (file);
    // The file is captured by value, since the answer comes after this method has returned.
    question = &askBefore (parent, nullptr, "There is already a file " + file.getFileName().quoted() + ".",
                           "Replace file", "Replace", [this, file] { finish (file); });
}

void FileBrowser::finish (const juce::File& file)
{
    // Emptying it makes each choice count once: another finish needs a new browse before it, as
    // calling an empty function throws.
    const auto callback = std::exchange (whenChosen, {}); // it may take this browser away
    callback (file.getFullPathName());
}
