#pragma once

#include <juce_core/juce_core.h>

/** Opens a document, a folder or a web page (http, https) in the player's own program for it, and tells him the text
    when there is none. Never runs a file: programs and scripts are refused. Message thread only. */
void openExternally (const juce::String& fileOrAddress, const juce::String& textIfNot);
