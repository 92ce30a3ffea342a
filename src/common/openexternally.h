#pragma once

#include <juce_core/juce_core.h>

/** Opens a document, a folder or a web page (http, https) in the player's own program for it. Never runs a file:
   programs and scripts are refused. */
bool openExternally (const juce::String& fileOrAddress);
