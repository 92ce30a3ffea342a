#pragma once

#include "storage/simplearchive.h"

/** A plain folder in the form of an archive, for content that is still being worked on or that the player may edit. */
class jSimpleArchiveDirectory : public jSimpleArchive
{
public:
    jSimpleArchiveDirectory() = default;
    explicit jSimpleArchiveDirectory (const juce::String& path) { openFolder (path); }

    void open (const juce::String& path) override { openFolder (path); }
    bool isValid() const override { return folder.isDirectory(); }
    bool isFolder() const override { return true; }
    juce::String getPath() const override { return folderPath; }
    bool fileExists (const juce::String& name) const override;
    void findFiles (const juce::String& wildcard, juce::StringArray& results, bool recursive = false) const override;
    std::unique_ptr<juce::InputStream> createInputStream (const juce::String& name) const override;

private:
    void openFolder (const juce::String& path);
    juce::File findFile (const juce::String& name) const;

    juce::String folderPath;
    juce::File folder;
};
