#pragma once

#include <juce_core/juce_core.h>

class jSimpleArchive;

/** The shared data folder: module archives, skins, impulse responses, presets and option files of every program and
    plug-in of the system. Located once per process; after a failure, which the result tells the player, the next call
    looks again. */
juce::Result locateSharedFolder();

/** The folder, or an empty File before it was located. */
juce::File getSharedFolder();

/** Whether a data folder is there to work in. Where its disk isn't connected, an empty folder may stand in its place:
    what is saved in that would be hidden as soon as the disk is back. */
bool isDataFolderThere (const juce::File& folder);

/** A file or folder by its path in the shared folder. An empty File while that isn't there: nothing lands in the root of
    the disk, nor in a new folder where the player's own disk was. */
juce::File getSharedFile (const juce::String& path);

/** Names the folder outright: for tools that get it on their command line, and for tests. */
void setSharedFolder (const juce::File& folder);

/** The skins for everything that has none of its own: "gui/shared" of the shared folder, a folder or an archive. Null
    before that is located, and where there are none. */
const jSimpleArchive* getDefaultGuiArchive();

/** One-value settings that all programs share, each in a small file of its own in the shared folder. */
juce::String readOptionString (const juce::String& key, const juce::String& defaultText);
double readOptionNumber (const juce::String& key, double defaultNumber);
bool readOptionFlag (const juce::String& key, bool defaultFlag);
bool writeOptionString (const juce::String& key, const juce::String& text);
bool writeOptionFlag (const juce::String& key, bool flag);
