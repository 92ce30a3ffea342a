#pragma once

#include <juce_core/juce_core.h>

/** Reads files that may come from anywhere, or that a path from outside names. Such a path, or a link, may lead to a
    device that never ends or a pipe that never answers: only ordinary files are opened. */
std::unique_ptr<juce::FileInputStream> openForReading (const juce::File& file);

/** False when the file can't be read as a whole. */
bool loadFile (const juce::File& file, juce::MemoryBlock& data);

/** Empty when the file can't be read. */
juce::String loadText (const juce::File& file);
