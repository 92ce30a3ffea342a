#pragma once

#include "common/scannerfiles.h"

#include <atomic>
#include <functional>
#include <juce_core/juce_core.h>

/** Has the scanner program look for plug-ins of other makers. Each one that crashes the scanner is on its blacklist
   when it starts again, so that it gets through in the end. One scan at a time, in the whole program. */
class ScannerRuns
{
public:
    struct Choice
    {
        juce::String format;
        bool clearsKnown = false, clearsBlacklist = false;
    };

    /** The scanner keeps its lists in the folder in which it lies. The patience is for a plug-in of the scan before. */
    explicit ScannerRuns (const juce::File& scannerProgram, int patienceInMs = 30000)
        : scanner (scannerProgram), marker (scannerProgram.getSiblingFile (scannerfiles::quitMarker)),
          patienceMs (patienceInMs)
    {
    }

    /** Returns when the scan is over, which takes minutes. Each file that is looked at is shown first, on the calling
        thread. Fails when the scanner can't do its work. A scan that was stopped may still look at its last plug-in:
        then this one waits for it, until it loses patience. */
    [[nodiscard]] juce::Result run (const Choice& chosen, const std::function<void (const juce::String&)>& show);

    /** Ends the scan after the plug-in that is looked at now. Some take long, and some never come to an end: those are
        given up, and blacklisted, when the next scan begins. Any thread. */
    void stop() { isStopped = true; }

    /** Returns at once and leaves the scanner to itself: it ends when it finds that nobody reads it. Any thread. */
    void leave() { isLeft = true; }

private:
    bool waitForOthers();
    void follow (class ChildProcess& process, const std::function<void (const juce::String&)>& show);

    const juce::File scanner, marker;
    const int patienceMs;
    std::atomic<bool> isStopped{ false }, isLeft{ false }, isGivenUp{ false };
};
