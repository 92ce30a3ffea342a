#pragma once

#include <juce_core/juce_core.h>

/** Joins a name that comes from a preset, skin, archive or list to a root folder. Backslashes count as slashes,
    leading slashes are dropped, and children are looked up without regard to case; what doesn't exist yet keeps the
    spelling asked for. Answers an empty File for names that could leave the root: a ".." component, a drive letter, a
    leading "~". Links inside the root are the player's own and are followed. */
juce::File resolveInSharedFolder (const juce::File& root, const juce::String& name);

/** The name itself when it is one plain path component, else an empty text. */
juce::String safeName (const juce::String& name);

/** A safe name that is as close to a text as a file's name can be, with room for an extension. */
juce::String makeSafeName (const juce::String& text);
