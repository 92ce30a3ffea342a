#pragma once

#include "common/filelock.h"

/** A note beside the player's data that says which plug-in is being loaded. The next start finds it when the program
    didn't survive that: so no preset that is loaded at every start can lock the player out. */
class LoadGuard
{
public:
    /** Where the notes are. */
    static juce::File getNote (const juce::String& identifier);

    /** Put it down before the plug-in is loaded. What the player asks for himself is worth another try. */
    LoadGuard (const juce::String& identifier, bool isPlayersWish);
    /** The plug-in is loaded. */
    ~LoadGuard();

    /** False when the plug-in took the program with it the last time. */
    bool isSafe() const { return safe; }

private:
    const juce::File note;
    FileLock lock; ///< other programs may load the same plug-in at this moment
    bool safe = true;

    JUCE_DECLARE_NON_COPYABLE (LoadGuard)
};
