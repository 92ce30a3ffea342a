#pragma once

#include "common/scannerfiles.h"

#include <atomic>
#include <functional>
#include <juce_core/juce_core.h>

/** Has the scanner program look for plug-ins of other makers. Each one that crashes the scanner is on its blacklist
   when it starts again, so that it gets through in the end. */
class ScannerRuns
{
public:
    struct Choice
    {
        juce::String format;
        bool clearsKnown = false, clearsBlacklist = false;
    };

    /** The scanner keeps its lists in the folder in which it lies. */
    explicit ScannerRuns (const juce::File& scannerProgram)
        : scanner (scannerProgram), marker (scannerProgram.getSiblingFile (scannerfiles::quitMarker))
    {
    }

    /** Returns when the scan is over, which takes minutes. Each file that is looked at is shown first, on the calling
        thread. Fails when the scanner can't do its work. */
    [[nodiscard]] juce::Result run (const Choice& chosen, const std::function<void (const juce::String&)>& show);

    /** Ends the scan soon: a plug-in that hangs is given up, and will be blacklisted. Any thread. */
    void stop() { isStopped = true; }

    /** Returns at once and leaves the scanner to itself: it ends when it finds that nobody reads it. Any thread. */
    void leave() { isLeft = true; }

private:
    void follow (class ChildProcess& process, const std::function<void (const juce::String&)>& show);

    const juce::File scanner, marker;
    std::atomic<bool> isStopped{ false }, isLeft{ false };
};
