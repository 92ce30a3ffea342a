#pragma once

#include <juce_core/juce_core.h>

/** A lock on a file or folder that all our programs on a machine respect. It ends with the program that holds it,
   however that ends. Some disks know no locks, then none is held. */
class FileLock
{
public:
    FileLock() = default;
    ~FileLock();

    /** Waits while another has the file for itself. Any number may share it. */
    bool share (const juce::File& file);

    /** Waits until nobody else has or shares it, and takes it for itself. */
    bool own (const juce::File& file);

    /** The same, but not for longer than that. */
    bool own (const juce::File& file, int longestMs);

    /** Takes the file for itself when nobody has or shares it. */
    bool tryToOwn (const juce::File& file);

private:
    bool lock (const juce::File& file, int operation);

    int handle = -1;

    JUCE_DECLARE_NON_COPYABLE (FileLock)
};
