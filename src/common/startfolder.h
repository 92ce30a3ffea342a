#pragma once

#include <juce_core/juce_core.h>

// Where file choosers begin. They take the name of a folder that is missing for that of a file.

/** The folder, or the nearest one above it that is there. */
juce::File findExistingFolder (juce::File folder);

/** The player's documents. Not everybody has a folder for them. */
juce::File getDocumentsFolder();
