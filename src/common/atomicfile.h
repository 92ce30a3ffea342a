#pragma once

#include <juce_core/juce_core.h>

/** Replaces a file's content as a whole: the bytes go to a temporary file beside it, which then takes its place. A full
    disk or a crash leaves the old file as it was. Creates the folder when it is missing. */
[[nodiscard]] juce::Result writeFileAtomically (const juce::File& file, const void* data, size_t size);

[[nodiscard]] juce::Result writeFileAtomically (const juce::File& file, const juce::MemoryBlock& data);

/** Writes the text as UTF-8, byte for byte. */
[[nodiscard]] juce::Result writeFileAtomically (const juce::File& file, const juce::String& text);

/** Replaces a file in the same way, but leaves it to the system when the bytes reach the disk. For the many files of a
    folder that is flushed as a whole. */
[[nodiscard]] juce::Result writeFileUnflushed (const juce::File& file, const juce::MemoryBlock& data);

/** Whether a file of this name is the temporary one of a write that was interrupted, or still goes on. */
bool isUnfinishedWrite (const juce::String& fileName);

/** Waits until a file's content, or the names in a folder, are on the disk for good. Fails when the disk does. */
[[nodiscard]] juce::Result flushToDisk (const juce::File& fileOrFolder);

/** The same for all that lies in a folder. */
[[nodiscard]] juce::Result flushFolderToDisk (const juce::File& folder);
