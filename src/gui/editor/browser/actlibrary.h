#pragma once

#include "storage/jpresetmanager.h"
#include "storage/simplearchive.h"

/** A library of recordings, a folder or an archive, that the player's sound can be matched to. The browser lists it as
    a bank that can't be changed, and its recordings as presets. */
class ActLibrary
{
public:
    /** Pictures come at the scale. */
    explicit ActLibrary (const juce::File& path, double scale = 1.0);

    /** Those below a folder, archives first. */
    static std::vector<bankinfo> findAll (const juce::File& folder);

    std::vector<presetinfo> getRecordings() const;
    /** What the library says of itself and of the recording. */
    juce::String describe (const juce::String& recording) const;
    /** With what the recording's name tells: how it was played, and whether it can be matched. */
    juce::String describeForPlayer (const presetinfo& recording) const;
    juce::Image loadPicture (const juce::String& recording) const;

private:
    bool isValid() const { return about != nullptr; }

    const juce::String name;
    std::unique_ptr<jSimpleArchive> files;
    std::unique_ptr<juce::XmlElement> about;
};
