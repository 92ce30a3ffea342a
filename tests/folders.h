#pragma once

#include <juce_core/juce_core.h>

// Where a test finds what isn't part of its program.

juce::File getSourceFolder();
/** Holds "content", the starter data folder, and "bin". */
juce::File getBuildFolder();
