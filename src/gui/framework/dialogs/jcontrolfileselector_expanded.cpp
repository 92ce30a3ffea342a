/*
 * Lists a folder below the shared one as a tree and reports the file picked in it. The constructor
 * starts the reading thread, hands it the folder and sizes the tree; after that, the tree's calls
 * lead through selectionChanged() to the listener. A choice doesn't close the dialog, so the
 * listener may hear several.
 */
#include "gui/framework/dialogs/jcontrolfileselector_expanded.h"

#include "common/safepaths.h"
#include "gui/framework/control/guiscale.h"
#include "storage/sharedfolder.h"

jcontrolfileselector_expanded::jcontrolfileselector_expanded (const juce::String& folderToShow,
                                                              const juce::String& pattern, juce::Component* host,
                                                              genericlistener* listenerToTell,
                                                              const jSimpleArchive* archive)
    : jpseudomodaldialog (host, listenerToTell, archive, "Please select a file", {}, true),
      folderName (folderToShow.trimCharactersAtEnd ("/\\")),
      folder (resolveInSharedFolder (getSharedFolder(), folderName.trimCharactersAtStart ("/\\"))),
      filter (pattern.isEmpty() ? "*" : pattern, "*", "Files")
{
    reader.startThread();
    if (folder != juce::File()) // else the skin names a folder that isn't ours
        files.setDirectory (folder, true, true);

    // The tree is scaled here, to 900 x 450 at a factor of 1.5, so fitToContent() is told below
    // not to scale it again.
    const auto factor = getGuiScaling (host);
    tree.setSize ((int) (600 * factor), (int) (300 * factor));
    tree.setItemHeight ((int) (tree.getItemHeight() * factor));
    tree.addListener (this);
    addAndMakeVisible (tree);
    fitToContent (true, false);
}

jcontrolfileselector_expanded::~jcontrolfileselector_expanded() { tree.removeListener (this); }

void jcontrolfileselector_expanded::fileClicked (const juce::File& file, const juce::MouseEvent&)
{
    if (auto* const line = tree.getSelectedItem (0); line != nullptr && file.isDirectory())
        line->setOpen (!line->isOpen());
}

void jcontrolfileselector_expanded::selectionChanged()
{
    // Without a selection this is an empty path, and a folder isn't a file: neither is told.
    const auto file = tree.getSelectedFile (0);
    if (!file.existsAsFile())
        return;
    // With "sounds" as the folder, its file a/b.wav is told as "a/b.wav" and "sounds/a/b.wav", on
    // Windows with forward slashes, too.
    const auto relative = file.getRelativePathFrom (folder).replaceCharacter ('\\', '/');
    tellListener ("file", relative, file.getFullPathName(), folderName + "/" + relative);
}
