#include "app/probehost/pluginscan.h"

#include "common/atomicfile.h"
#include "common/foreignxml.h"
#include <iostream>

namespace
{
/** Our own plug-ins on all platforms: a rig inside the rig helps nobody. */
const char* const ownPlugins[] = {
    "AudioUnit:Effects/aufx,dist,Crvn",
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

juce::Result writeList (const juce::XmlElement& list, const juce::File& file)
{
    juce::XmlElement::TextFormat format;
    format.lineWrapLength = 60;
    return writeFileAtomically (file, list.toString (format));
}

/** Puts the plug-ins that crashed the last scan on the blacklist of the list file. */
void blacklistCrashed (std::unique_ptr<juce::XmlElement>& list, const juce::File& crashFile, const juce::File& listFile)
{
    juce::StringArray crashed;
    crashFile.readLines (crashed);
    crashed.removeEmptyStrings (true);
    if (crashed.isEmpty())
        return;

    if (list == nullptr)
        list = std::make_unique<juce::XmlElement> ("KNOWNPLUGINS");

    bool added = false;
    for (const auto& path : crashed)
    {
        bool listed = false;
        for (const auto* entry : list->getChildWithTagNameIterator ("BLACKLISTED"))
            listed = listed || entry->getStringAttribute ("id").equalsIgnoreCase (path);
        if (!listed)
        {
            list->createNewChildElement ("BLACKLISTED")->setAttribute ("id", path);
            added = true;
        }
    }

    if (added && writeList (*list, listFile).wasOk())
        crashFile.deleteFile();
}
} // namespace

pluginscan::pluginscan (const juce::File& folder, std::function<void (const juce::String&)> printLine,
                        std::function<std::shared_ptr<void>()> startHeartbeat)
    : scannerFolder (folder), print (std::move (printLine)), beat (std::move (startHeartbeat))
{
}

void pluginscan::run (const juce::StringArray& words)
{
    shallWeQuit(); // a marker left from an earlier run has no say

    const juce::String type = words.contains ("VST", true) ? "VST" : words.contains ("AU", true) ? "AU" : "";
    if (type.isEmpty())
        return;

    print ("Scanning plugins of type " + type);
    {
        const auto heartbeat = beat();
        scanForPluginType (type, { words.contains ("CLEAR_KNOWN", true), words.contains ("CLEAR_BLACKLIST", true) });
    }
    print ("Done");
}

void pluginscan::scanForPluginType (const juce::String& type, options chosen)
{
    juce::OwnedArray<juce::AudioPluginFormat> formats;
    if (type == "VST")
    {
#if JUCE_PLUGINHOST_VST
        formats.add (new juce::VSTPluginFormat());
#endif
        formats.add (new juce::VST3PluginFormat());
    }
    if (formats.isEmpty())
        return;

    juce::PropertiesFile::Options storage;
    storage.storageFormat = juce::PropertiesFile::storeAsXML;
    storage.millisecondsBeforeSaving = 3000;
    juce::PropertiesFile folders (scannerFolder.getChildFile (type + "_folders_64bit.xml"), storage);

    const auto crashFile = scannerFolder.getChildFile (type + "_crashed_64bit.txt");
    const auto listFile = scannerFolder.getChildFile (type + "_plugins_64bit.xml");
    auto list = parseForeignXml (listFile);
    blacklistCrashed (list, crashFile, listFile);

    juce::KnownPluginList known;
    if (list != nullptr)
        known.recreateFromXml (*list);
    if (chosen.clearKnown)
        known.clear();
    if (chosen.clearBlacklist)
        known.clearBlacklistedFiles();

    for (auto* format : formats)
        if (!scanFormat (*format, folders, crashFile, known, listFile))
            return;
}

/** Answers false when the scan was asked to end. */
bool pluginscan::scanFormat (juce::AudioPluginFormat& format, juce::PropertiesFile& folders,
                             const juce::File& crashFile, juce::KnownPluginList& known, const juce::File& listFile)
{
    const auto key = "lastPluginScanPath_" + format.getName();
    const juce::FileSearchPath searchPath (folders.getValue (key));

    for (const auto* own : ownPlugins)
        known.addToBlacklist (own);

    folders.setValue (key, searchPath.toString());
    folders.saveIfNeeded();

    juce::PluginDirectoryScanner scanner (known, format, searchPath, true, crashFile, false);
    for (;;)
    {
        const auto name = scanner.getNextPluginFileThatWillBeScanned();
        if (name.contains ("Corvane"))
        {
            if (!scanner.skipNextFile())
                return true;
            continue;
        }

        print (name);
        if (shallWeQuit())
            return false;

        juce::String pluginName;
        const bool filesAreLeft = scanner.scanNextFile (true, pluginName);
        // The standard output belongs to the program that waits for the scan.
        if (name.isNotEmpty())
            if (const auto written = writeList (*known.createXml(), listFile); written.failed())
                std::cerr << written.getErrorMessage() << std::endl;
        if (!filesAreLeft)
            return true;
    }
}

bool pluginscan::shallWeQuit() const
{
    const auto marker = scannerFolder.getChildFile ("quit_plugin_scan");
    return marker.existsAsFile() && marker.deleteFile();
}
