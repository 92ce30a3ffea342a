#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

#include <functional>

/** Asks the player for a file to load or to save. Whoever owns it may go at any moment: its windows close, and nobody
   is called. */
class FileBrowser
{
public:
    ~FileBrowser();

    /** Another extension that the player types is replaced. Else it stays a part of the name. */
    bool replacesExtension = false;

    /** The callback receives the path that the player chose, with the extension if it is to be saved; when that file is
        there already he has agreed to replace it. Without a choice it isn't called. */
    void browse (juce::Component* parent, const juce::String& title, const juce::String& extension,
                 const juce::String& wildcard, bool save, const juce::File& startFolder,
                 std::function<void (const juce::String& path)> callback);

private:
    juce::File withExtension (const juce::File& file, const juce::String& extension) const;
    void saveTo (juce::Component* parent, const juce::File& file);
    void finish (const juce::File& file);

    std::unique_ptr<juce::FileChooser> chooser;
    juce::Component::SafePointer<jpseudomodaldialog> question;
    std::function<void (const juce::String&)> whenChosen;
};
