#include "engine/hosting/loadguard.h"

#include "storage/sharedfolder.h"

juce::File LoadGuard::getNote (const juce::String& identifier)
{
    return getSharedFile ("VST_loading_" + juce::String::toHexString (identifier.hashCode64()) + ".txt");
}

LoadGuard::LoadGuard (const juce::String& identifier, bool isPlayersWish) : note (getNote (identifier))
{
    const bool wasLeft = note.existsAsFile();
    if (!wasLeft)
        note.create();
    safe = !(lock.tryToOwn (note) && wasLeft) || isPlayersWish;
}

LoadGuard::~LoadGuard()
{
    if (safe)
        note.deleteFile();
}
