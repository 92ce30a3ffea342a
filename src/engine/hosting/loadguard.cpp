/*
 * Tells from a note left on disk whether the last trial of a plug-in ended with the program.
 * begin() shares one guard per identifier; its constructor looks for the note before making and
 * locking it, and its destructor deletes it. Callers with an unsafe plug-in queue in
 * askToTryAgain() behind one question.
 */
#include "engine/hosting/loadguard.h"

#include "common/userdoor.h"
#include "engine/hosting/jknownpluginlist.h"
#include "storage/sharedfolder.h"
#include <map>

juce::File LoadGuard::getNote (const juce::String& identifier)
{
    return getSharedFile ("VST_loading_" + juce::String::toHexString (identifier.hashCode64()) + ".txt");
}

std::shared_ptr<LoadGuard> LoadGuard::begin (const juce::String& identifier, bool isPlayersWish)
{
    // Weak, so the map itself doesn't prolong a trial.
    static std::map<juce::String, std::weak_ptr<LoadGuard>> guards;
    auto& known = guards[identifier];
    auto guard = known.lock();
    if (guard == nullptr)
        known = guard = std::shared_ptr<LoadGuard> (new LoadGuard (identifier, isPlayersWish));
    return guard;
}

LoadGuard::LoadGuard (const juce::String& identifier, bool isPlayersWish) : note (getNote (identifier))
{
    const bool wasLeft = note.existsAsFile();
    if (!wasLeft)
        note.create();
    const bool isLocked = lock.tryToOwn (note);
    // A note that was there and can be locked has no living owner: that trial never ended. If
    // another program holds the lock, the trial is merely running there.
    safe = !(isLocked && wasLeft) || isPlayersWish;
    isOurs = isLocked || !wasLeft;
}

LoadGuard::~LoadGuard()
{
    // An unsafe guard leaves the note, so the next start finds it again.
    if (safe && isOurs)
        note.deleteFile();
}

void LoadGuard::askToTryAgain (const juce::String& identifier, std::function<void()> tryAgain)
{
    static std::map<juce::String, std::vector<std::function<void()>>> waiting;
    auto& modules = waiting[identifier];
    modules.push_back (std::move (tryAgain));
    if (modules.size() > 1)
        return; // the question is open

    const auto answer = [identifier] (int button)
    {
        // Emptied before the calls, whatever the answer, so a later request opens a new question.
        for (const auto& load : std::exchange (waiting[identifier], {}))
            if (button == 0)
                load();
    };
    juce::MessageManager::callAsync (
        [identifier, answer]
        {
            askUser ({ "Corvane",
                       "The program ended while the plug-in " + getPluginName (identifier).quoted() +
                           " was starting the last time, so it is left out now. Its settings are kept.",
                       { "Try it again", "Leave it out" } },
                     answer);
        });
}
