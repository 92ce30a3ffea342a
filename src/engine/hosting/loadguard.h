#pragma once

#include "common/filelock.h"
#include <memory>

/** A note beside the player's data that says which plug-in is on trial: while it is loaded, prepared and played for the
    first time. The next start finds it when the program didn't survive that: so no preset that is loaded at every start
    can lock the player out.

    All that try the same plug-in at the same time share one. It is taken away when the last of them lets go of it.
    Message thread only. */
class LoadGuard
{
public:
    /** Where the notes are. */
    static juce::File getNote (const juce::String& identifier);

    /** Comes before the trial. What the player asks for himself is worth another try. */
    static std::shared_ptr<LoadGuard> begin (const juce::String& identifier, bool isPlayersWish);
    ~LoadGuard();

    /** False when the plug-in took the program with it the last time. */
    bool isSafe() const { return safe; }

    /** Asks the player whether a plug-in that isn't safe shall be tried all the same: once, however many modules of his
        want it. Callable under any lock. */
    static void askToTryAgain (const juce::String& identifier, std::function<void()> tryAgain);

private:
    LoadGuard (const juce::String& identifier, bool isPlayersWish);

    const juce::File note;
    FileLock lock; ///< other programs may try the same plug-in at this moment
    bool safe = true, isOurs = true;

    JUCE_DECLARE_NON_COPYABLE (LoadGuard)
};
