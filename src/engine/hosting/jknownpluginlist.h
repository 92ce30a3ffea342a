#pragma once

#include <juce_audio_processors/juce_audio_processors.h>
#include <memory>

/** The plug-ins of other makers that the scanner program has found: one list for the whole program, with those that the
    player doesn't want to see in menus. */
class jKnownPluginList : public juce::KnownPluginList, public juce::DeletedAtShutdown
{
public:
    jKnownPluginList() { formatManager.addDefaultFormats(); }
    ~jKnownPluginList() override { masterReference.clear(); }

    /** Reads the lists in the shared folder anew. */
    void reload();
    /** The plug-in of that identifier, null when it isn't installed. In another folder than where the preset knew it,
       it is the same. */
    std::unique_ptr<juce::PluginDescription> find (const juce::String& identifier) const;

    juce::StringArray ignoredFiles; ///< hidden from menus; presets still load them
    juce::AudioPluginFormatManager formatManager;

private:
    juce::WeakReference<jKnownPluginList>::Master masterReference;
    friend class juce::WeakReference<jKnownPluginList>;
};

/** Held by whoever uses the shared list, but not while a plug-in is loaded or the player is told something. */
extern juce::CriticalSection sharedPluginListLock;

/** The shared list, read when it is first needed. Under its lock. */
jKnownPluginList& getSharedPluginList();
/** Reads it anew: after a scan, and after the player has hidden some plug-ins. */
void loadSharedPluginList();

/** What the scanner has written, as "KNOWNPLUGINS". The blacklisted files stand among the plug-ins, where they are
    wanted. */
std::unique_ptr<juce::XmlElement> readKnownPluginLists (bool includeBlacklisted);
/** The plug-ins that the player has hidden, as "IGNOREPLUGINS"; null when there is no such list. */
std::unique_ptr<juce::XmlElement> readIgnoredPluginList();
juce::File getIgnoredPluginListFile();

/** The name of a plug-in; the identifier itself when it isn't known. */
juce::String getPluginName (const juce::String& identifier);

/** Makes a plug-in by the identifier under which presets know it. Null when it isn't there or fails; the player is told
    as soon as the caller is done. Message thread only. */
std::unique_ptr<juce::AudioPluginInstance> loadPluginByIdentifier (const juce::String& identifier, double sampleRate);

/** The identifier of the plug-in that was chosen in a menu of the shared list; empty when the code stands for none. */
juce::String getChosenPluginIdentifier (int menuResultCode);
