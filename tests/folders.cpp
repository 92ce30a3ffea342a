#include "folders.h"

// Only this file knows the paths, so that the compiler cache serves all others in any checkout.

juce::File getSourceFolder() { return juce::File (juce::String::fromUTF8 (CORVANE_SOURCE_DIR)); }
juce::File getBuildFolder() { return juce::File (juce::String::fromUTF8 (CORVANE_BUILD_DIR)); }
