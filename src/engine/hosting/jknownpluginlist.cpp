/*
 * Keeps one list of the known plug-ins for the whole program, read from the scanner's files, and
 * finds and creates plug-ins from it. Users take sharedPluginListLock, fetch the list through
 * getSharedPluginList(), which makes and fills it on first use, and copy what they need before
 * they let go. loadSharedPluginList() reads the files anew. Plug-ins themselves are created
 * outside the lock.
 */
#include "engine/hosting/jknownpluginlist.h"

#include "common/foreignxml.h"
#include "common/scannerfiles.h"
#include "common/userdoor.h"
#include "storage/sharedfolder.h"

// getSharedPluginList() doesn't take it, but hands out a reference: the caller must hold the lock
// before the call and for as long as it uses the list.
juce::CriticalSection sharedPluginListLock;

namespace
{
// Turns null when the list is deleted, so that the next use makes a new one instead of reaching
// for the old.
juce::WeakReference<jKnownPluginList> sharedPluginList;
}

void jKnownPluginList::reload()
{
    recreateFromXml (*readKnownPluginLists (false));

    // Cleared even when the file is missing or unreadable: then no file is ignored.
    ignoredFiles.clear();
    if (const auto ignored = readIgnoredPluginList())
        for (const auto* plugin : ignored->getChildWithTagNameIterator ("PLUGIN"))
            ignoredFiles.add (plugin->getStringAttribute ("file"));
}

jKnownPluginList& getSharedPluginList()
{
    if (sharedPluginList == nullptr)
    {
        sharedPluginList = new jKnownPluginList();
        sharedPluginList->reload();
    }
    return *sharedPluginList;
}

void loadSharedPluginList()
{
    const juce::ScopedLock lock (sharedPluginListLock);
    getSharedPluginList().reload();
}

// Never null: a file that is missing or has another root adds nothing, and reload() relies on
// that. Entries are copied because each list deletes its own at the end of its turn.
std::unique_ptr<juce::XmlElement> readKnownPluginLists (bool includeBlacklisted)
{
    auto all = std::make_unique<juce::XmlElement> ("KNOWNPLUGINS");
    for (const char* format : { "VST", "AU" })
        if (const auto list = parseForeignXml (getSharedFile (scannerfiles::getPlugins (format)));
            list != nullptr && list->hasTagName ("KNOWNPLUGINS"))
            for (const auto* entry : list->getChildIterator())
                if (entry->hasTagName ("PLUGIN") || (includeBlacklisted && entry->hasTagName ("BLACKLISTED")))
                    all->addChildElement (new juce::XmlElement (*entry));
    return all;
}

juce::File getIgnoredPluginListFile() { return getSharedFile ("ignore_plugins_64bit.xml"); }

std::unique_ptr<juce::XmlElement> readIgnoredPluginList()
{
    auto list = parseForeignXml (getIgnoredPluginListFile());
    return list != nullptr && list->hasTagName ("IGNOREPLUGINS") ? std::move (list) : nullptr;
}

std::unique_ptr<juce::PluginDescription> jKnownPluginList::find (const juce::String& identifier) const
{
    // An exact match comes first. Failing that, the number for the file may differ, as after a
    // move to another folder: "VST-Echo-1a2b-7f" also finds a VST named Echo with the ID 127,
    // whose hexadecimal form is 7f. Comparing both ends, not splitting at hyphens, allows names
    // that contain hyphens.
    auto found = getTypeForIdentifierString (identifier);
    if (found != nullptr && formatManager.doesPluginStillExist (*found))
        return found;

    // Format, name, a number for the file, and one of the plug-in's own.
    for (const auto& plugin : getTypes())
        if (identifier.startsWith (plugin.pluginFormatName + "-" + plugin.name + "-") &&
            identifier.endsWith ("-" + juce::String::toHexString (plugin.uniqueId)) &&
            formatManager.doesPluginStillExist (plugin))
            return std::make_unique<juce::PluginDescription> (plugin);
    return nullptr;
}

juce::String getPluginName (const juce::String& identifier)
{
    const juce::ScopedLock lock (sharedPluginListLock);
    const auto description = getSharedPluginList().find (identifier);
    // An unknown plug-in is shown by its identifier, so the caller has a text in any case.
    return description != nullptr ? description->name : identifier;
}

std::unique_ptr<juce::AudioPluginInstance> loadPluginByIdentifier (const juce::String& identifier, double sampleRate)
{
    std::unique_ptr<juce::PluginDescription> description;
    juce::AudioPluginFormatManager* formats;
    {
        // Held only for the search, since creating a plug-in can take long. The description is a
        // copy, but the format manager belongs to the list, which must therefore live until the
        // plug-in is made.
        const juce::ScopedLock lock (sharedPluginListLock);
        auto& list = getSharedPluginList();
        description = list.find (identifier);
        formats = &list.formatManager;
    }
    if (description == nullptr)
    {
        notifyUserLater ("Corvane", "The 3rd party plug-in with the identifier " + identifier.quoted() +
                                        " was not found. Was it uninstalled?");
        return nullptr;
    }

    juce::String problem;
    auto plugin = formats->createPluginInstance (*description, sampleRate, 1024, problem);
    // As with an unknown identifier, the user is told and the caller gets null.
    if (plugin == nullptr)
        notifyUserLater ("Corvane",
                         "The 3rd party plug-in " + description->name.quoted() + " could not be loaded. " + problem);
    return plugin;
}

juce::String getChosenPluginIdentifier (int menuResultCode)
{
    const juce::ScopedLock lock (sharedPluginListLock);
    const auto plugins = getSharedPluginList().getTypes();
    // The code stands for a position in the list, so the list must not have changed since the menu
    // was built. A code that belongs to no plug-in gives a negative index, and so an empty text.
    const int index = juce::KnownPluginList::getIndexChosenByMenu (plugins, menuResultCode);
    return index < 0 ? juce::String() : plugins.getReference (index).createIdentifierString();
}
