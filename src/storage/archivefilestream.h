#pragma once

#include <juce_core/juce_core.h>

#include <memory>

/** Opens a file, or an entry of an archive that stands where the file's folder would be. */
class archiveFileStream
{
public:
    /** With a suffix, path + suffix is tried first. False when there is neither. */
    bool open (const juce::String& path, const juce::String& suffix = {});

    /** Null until something is open. Whoever moves it out owns it. */
    std::unique_ptr<juce::InputStream> stream;
};
