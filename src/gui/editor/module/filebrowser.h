#pragma once

#include <functional>
#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>

/** Asks the player for a file to load or to save. */
class FileBrowser
{
public:
    /** The callback receives the chosen path, also one that the player confirmed to overwrite; it isn't called without
       a choice, nor when the browser is gone. */
    void browse (juce::Component* parent, const juce::String& title, const juce::String& extension,
                 const juce::String& wildcard, bool save, const juce::File& startFolder,
                 std::function<void (const juce::String& path)> callback);

private:
    std::unique_ptr<juce::FileChooser> chooser;
};
