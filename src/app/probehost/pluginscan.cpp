/*
 * Runs one scan for plug-ins of one kind and keeps the result in a list file. run turns the words
 * into a kind and options, scanForPluginType brings the stored list up to date, and scanFormat
 * takes the files one by one. The crash file links one run to the next: JUCE's scanner notes a
 * plug-in there before loading it, and blacklistCrashed moves what is left there to the blacklist.
 * That must happen before the stored list is read into the KnownPluginList. The list is saved
 * after each scanned file, so a crash doesn't cost the earlier results.
 */
#include "app/probehost/pluginscan.h"

#include "common/atomicfile.h"
#include "common/foreignxml.h"
#include "common/jlog/jlog.h"
#include "common/readfile.h"
#include "common/scannerfiles.h"
#include <iostream>

namespace
{
/** Our own plug-ins on all platforms: a rig inside the rig helps nobody. */
const char* const ownPlugins[] = {
    "AudioUnit:Effects/aufx,dist,Pcrv",
    "AudioUnit:Effects/aufx,dist,Stlm",
    "AudioUnit:Effects/aufx,4o9f,Stlm",
    "/Library/Audio/Plug-Ins/VST3/Corvane.vst3",
    "/Library/Audio/Plug-Ins/VST3/Corvane VST3.vst3",
    "/Library/Audio/Plug-Ins/VST/Corvane VST.vst",
    "/Library/Audio/Plug-Ins/VST/Corvane 4 VST.vst",
    "/Library/Audio/Plug-Ins/VST/Corvane 5 VST.vst",
    "/Library/Audio/Plug-Ins/VST/Rig Mirror VST.vst",
    "Corvane.dll",
    "Corvane.vst",
    "Corvane.vst3",
    "Corvane x64.dll",
    "Corvane x64.vst",
    "Corvane x64.vst3",
};

/** Whatever the system calls it, its file or a folder on the way there has one of our names. */
bool isOwnPlugin (const juce::String& path) { return path.contains ("Corvane") || path.endsWith ("orlo_vst.vst3"); }

// A failed write doesn't end the scan: each call writes the whole list, so a later one can make up
// for it.
void saveList (const juce::KnownPluginList& known, const juce::File& file)
{
    // The standard output belongs to the program that waits for the scan.
    if (const auto written = writeFileAtomically (file, known.createXml()->toString()); written.failed())
        std::cerr << written.getErrorMessage() << std::endl;
}

/** Puts the plug-ins that crashed the last scan on the blacklist of the list file. */
void blacklistCrashed (std::unique_ptr<juce::XmlElement>& list, const juce::File& crashFile, const juce::File& listFile)
{
    const jLogScope scope ("scanForPluginType");
    auto crashed = juce::StringArray::fromLines (loadText (crashFile));
    crashed.removeEmptyStrings (true);
    jLogLine ("Dead mans crash file contained: " + crashed.joinIntoString (", "));
    if (crashed.isEmpty())
        return;

    // The caller's pointer is filled here, so a crash counts even when there was no list yet.
    // KNOWNPLUGINS is the tag that recreateFromXml looks for.
    if (list == nullptr)
        list = std::make_unique<juce::XmlElement> ("KNOWNPLUGINS");

    bool added = false;
    for (const auto& path : crashed)
    {
        bool listed = false;
        // Entries added below are seen here too, so a path that stands twice in the crash file is
        // added once.
        for (const auto* entry : list->getChildWithTagNameIterator ("BLACKLISTED"))
            listed = listed || entry->getStringAttribute ("id").equalsIgnoreCase (path);
        if (listed)
        {
            jLogLine (path + " was already found in blacklist");
            continue;
        }
        list->createNewChildElement ("BLACKLISTED")->setAttribute ("id", path);
        jLogLine ("Adding " + path + " to blacklist");
        added = true;
    }

    // The crash file goes only once its paths are in the written list. If the write fails, it
    // stays for the next start.
    if (added && writeFileAtomically (listFile, list->toString()).wasOk())
        crashFile.deleteFile();
}
} // namespace

PluginScan::PluginScan (const juce::File& folder, std::function<bool (const juce::String&)> printLine,
                        std::function<std::shared_ptr<void>()> startHeartbeat)
    : scannerFolder (folder), print (std::move (printLine)), beat (std::move (startHeartbeat))
{
}

void PluginScan::run (const juce::StringArray& words)
{
    const jLogScope scope ("DOSTUFF");
    shallWeQuit(); // a marker left from an earlier run has no say

    // VST wins when both words are given. With neither, the run ends without a line, not even
    // "Done".
    const juce::String type = words.contains ("VST", true) ? "VST" : words.contains ("AU", true) ? "AU" : "";
    if (type.isEmpty())
        return;

    print ("Scanning plugins of type " + type);
    {
        // Held for this block only, so it is released before "Done" is printed.
        const auto heartbeat = beat();
        const Options chosen{ words.contains ("CLEAR_KNOWN", true), words.contains ("CLEAR_BLACKLIST", true) };
        const auto describe = [] (bool isChosen) { return isChosen ? "YES" : "NO"; };
        jLogLine ("Scanning for type: " + type);
        jLogLine (juce::String ("Clear known: ") + describe (chosen.clearKnown));
        jLogLine (juce::String ("Clear blacklist: ") + describe (chosen.clearBlacklist));
        scanForPluginType (type, chosen);
    }
    print ("Done");
}

void PluginScan::scanForPluginType (const juce::String& type, Options chosen)
{
    const jLogScope scope ("scanForPluginType");
    juce::OwnedArray<juce::AudioPluginFormat> formats;
    if (type == "VST")
    {
#if JUCE_PLUGINHOST_VST
        formats.add (new juce::VSTPluginFormat());
#endif
        formats.add (new juce::VST3PluginFormat());
    }
    // For "AU" no format is added above, so such a run ends here before it touches a file.
    if (formats.isEmpty())
        return;

    juce::PropertiesFile folders (scannerFolder.getChildFile (scannerfiles::getFolders (type)), {});

    const auto crashFile = scannerFolder.getChildFile (type + "_crashed_64bit.txt");
    const auto listFile = scannerFolder.getChildFile (scannerfiles::getPlugins (type));
    auto list = parseForeignXml (listFile);
    blacklistCrashed (list, crashFile, listFile);

    juce::KnownPluginList known;
    if (list != nullptr)
        known.recreateFromXml (*list);
    if (chosen.clearKnown)
        known.clear();
    // This also frees the plug-ins that just came from the crash file; clear() above leaves the
    // blacklist alone.
    if (chosen.clearBlacklist)
        known.clearBlacklistedFiles();
    bool isTidied = chosen.clearKnown || chosen.clearBlacklist;
    // getTypes returns a copy, so removing entries doesn't disturb the loop.
    for (const auto& plugin : known.getTypes())
        if (isOwnPlugin (plugin.fileOrIdentifier) // older scanners listed it
            || !juce::File::createFileWithoutCheckingPath (plugin.fileOrIdentifier).exists())
        {
            known.removeType (plugin);
            isTidied = true;
        }
    if (isTidied)
        saveList (known, listFile); // else the first plug-in that crashes brings it all back

    const jLogScope passes ("scanForPluginType");
    // A false ends the whole scan: after a stop during the VST pass, VST3 isn't begun.
    for (auto* format : formats)
        if (!scanFormat (*format, folders, crashFile, known, listFile))
            return;
}

/** Answers false when the scan was asked to end. */
bool PluginScan::scanFormat (juce::AudioPluginFormat& format, juce::PropertiesFile& folders,
                             const juce::File& crashFile, juce::KnownPluginList& known, const juce::File& listFile)
{
    const auto key = scannerfiles::getFoldersProperty (format.getName());
    const auto usualFolders = format.getDefaultLocationsToSearch().toString();
    const juce::FileSearchPath searchPath (folders.getValue (key, usualFolders)); // nobody may have chosen any yet

    // The blacklist matches whole identifiers only; copies in other folders are caught by
    // isOwnPlugin in the loop below.
    for (const auto* own : ownPlugins)
        known.addToBlacklist (own);

    // Stores the path that is really searched, so after a first run the file holds the usual
    // folders.
    folders.setValue (key, searchPath.toString());
    folders.saveIfNeeded();

    // The first flag searches subfolders too, the last leaves out plug-ins that must be
    // instantiated asynchronously.
    juce::PluginDirectoryScanner scanner (known, format, searchPath, true, crashFile, false);
    for (;;)
    {
        const jLogScope turn ("scanFormat");
        const auto name = scanner.getNextPluginFileThatWillBeScanned();
        // Our own files are passed over before they are announced or loaded. When the last file is
        // one of them, skipNextFile answers false and the format counts as finished, not as
        // stopped.
        if (isOwnPlugin (name))
        {
            jLogLine ("Skipping " + name);
            if (scanner.skipNextFile())
                continue;
            jLogLine ("scanner.skipNextFile returns false");
            return true;
        }

        // Announced before it is loaded, so the reader knows the name even if the plug-in takes
        // this process down. When nobody reads, the marker isn't looked at, and the next run
        // clears it.
        const bool isHeard = print (name);
        jLogLine ("Next plugin: " + name);
        if (!isHeard || shallWeQuit())
        {
            jLogLine ("We should not scan more");
            return false;
        }

        juce::String pluginName;
        // With true, JUCE passes over files whose entry is still up to date, so a restart after a
        // crash soon gets back to where it was.
        const bool filesAreLeft = scanner.scanNextFile (true, pluginName);
        // The name is empty when the folders hold no plug-in. Saving comes before the check below
        // because the last file already answers false: of two files, the first gives true and the
        // second false, and both are saved.
        if (name.isNotEmpty())
            saveList (known, listFile);
        if (!filesAreLeft)
        {
            jLogLine ("scanner.scanNextFile returns false");
            return true;
        }
        jLogLine ("Done with " + name);
    }
}

bool PluginScan::shallWeQuit() const
{
    const jLogScope scope ("shallWeQuit");
    const auto marker = scannerFolder.getChildFile (scannerfiles::quitMarker);
    if (!marker.existsAsFile())
        return false;
    jLogLine ("Main program has asked us to quit");
    // Deleting the marker uses up the request. One that can't be deleted counts as no request, or
    // it would stop every later scan at its first file.
    return marker.deleteFile();
}
