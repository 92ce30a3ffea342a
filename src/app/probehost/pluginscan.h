#pragma once

#include <functional>
#include <juce_audio_processors/juce_audio_processors.h>

/** Scans folders for plug-ins of other makers. It runs in a process of its own: a plug-in that crashes while it is
   loaded takes only the scanner with it, and is blacklisted when the scanner starts again. */
class PluginScan
{
public:
    /** The folder holds the lists, the crash file and the quit marker; lines of progress go to printLine. When that
        answers false, nobody reads them any more, and the scan ends with the current file. What startHeartbeat returns
        lives while plug-ins are scanned. */
    PluginScan (
        const juce::File& folder, std::function<bool (const juce::String&)> printLine,
        std::function<std::shared_ptr<void>()> startHeartbeat = [] { return nullptr; });

    /** Takes the words of the command line: a format ("VST", "AU") and "CLEAR_KNOWN", "CLEAR_BLACKLIST". */
    void run (const juce::StringArray& words);

    /** True, once, when the program that started the scan wants it to end. */
    bool shallWeQuit() const;

private:
    struct Options
    {
        bool clearKnown = false, clearBlacklist = false;
    };

    void scanForPluginType (const juce::String& type, Options chosen);
    bool scanFormat (juce::AudioPluginFormat& format, juce::PropertiesFile& folders, const juce::File& crashFile,
                     juce::KnownPluginList& known, const juce::File& listFile);

    juce::File scannerFolder;
    std::function<bool (const juce::String&)> print;
    std::function<std::shared_ptr<void>()> beat;
};
