#include "engine/hosting/loadguard.h"

#include "storage/sharedfolder.h"
#include <map>

juce::File LoadGuard::getNote (const juce::String& identifier)
{
    return getSharedFile ("VST_loading_" + juce::String::toHexString (identifier.hashCode64()) + ".txt");
}

std::shared_ptr<LoadGuard> LoadGuard::begin (const juce::String& identifier, bool isPlayersWish)
{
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
    safe = !(isLocked && wasLeft) || isPlayersWish;
    isOurs = isLocked || !wasLeft;
}

LoadGuard::~LoadGuard()
{
    if (safe && isOurs)
        note.deleteFile();
}
