// Scans for plug-ins, with scanners that are small scripts.

#include "engine/hosting/scannerruns.h"

#include <csignal>
#include <gtest/gtest.h>
#include <thread>

namespace
{
// Each test has a folder of its own for the scanner script, its log "runs" and the marker. The
// folder must stay the first member, because the others are initialised from it.
class ScannerRunsTest : public testing::Test
{
protected:
    ScannerRunsTest() { folder.createDirectory(); }
    ~ScannerRunsTest() override { folder.deleteRecursively(); }

    /** The script notes its words in "runs". */
    juce::Result run (const juce::String& script, const ScannerRuns::Choice& chosen = { "VST" })
    {
        return run (script, chosen, runs);
    }
    juce::Result run (const juce::String& script, const ScannerRuns::Choice& chosen, ScannerRuns& scan)
    {
        // The script changes to its own folder, so that the tests can use bare file names. It logs
        // before the test's own lines run, hence "wc -l < runs" gives 1 in the first run and 2 in
        // the second.
        scanner.replaceWithText ("#!/bin/sh\ncd \"$(dirname \"$0\")\"; echo \"$*\" >> runs\n" + script, false, false,
                                 nullptr);
        scanner.setExecutePermission (true);
        lines.clear();
        return scan.run (chosen,
                         [&] (const juce::String& line)
                         {
                             lines.add (line);
                             if (line == "stop me")
                                 scan.stop();
                         });
    }

    juce::StringArray getRuns() const
    {
        return juce::StringArray::fromLines (folder.getChildFile ("runs").loadFileAsString().trimEnd());
    }

    const juce::File folder = juce::File::createTempFile (""), scanner = folder.getChildFile ("probehost"),
                     marker = folder.getChildFile ("quit_plugin_scan");
    ScannerRuns runs{ scanner };
    juce::StringArray lines;
};
} // namespace

TEST_F (ScannerRunsTest, GoOnAfterACrash)
{
    marker.create();
    // A marker left from before must be gone when the scanner starts, or the script exits without
    // a word. "|t|wo" arrives as "two": bars, carriage returns and empty lines are dropped. "last"
    // has no line end and isn't reported.
    EXPECT_TRUE (run ("[ -e quit_plugin_scan ] && exit 0\n"
                      "[ $(wc -l < runs) = 1 ] && { printf 'one\\n|t|wo\\r\\n\\n'; echo three >&2; kill -SEGV $$; }\n"
                      "printf 'four\\nlast'",
                      { "VST", true, true })
                     .wasOk());
    EXPECT_EQ (getRuns(), juce::StringArray ({ "VST CLEAR_KNOWN CLEAR_BLACKLIST", "VST SILENT" }));
    EXPECT_EQ (lines, juce::StringArray ({ "one", "two", "three", "four" }));
}

TEST_F (ScannerRunsTest, BelieveTheScannerMoreThanItsEnd)
{
    // The first run dies before it says Done and is repeated; the second dies after it and counts
    // as finished.
    const auto script = "[ $(wc -l < runs) = 1 ] && kill -SEGV $$\necho Done; kill -SEGV $$";
    EXPECT_TRUE (run (script).wasOk());
    EXPECT_EQ (getRuns().size(), 2);

    // As in a host that doesn't let us know of any end.
    folder.getChildFile ("runs").deleteFile();
    // While SIGCHLD is ignored, the system keeps no exit status of a child. This holds for the
    // whole process, so it is put back afterwards.
    const auto former = std::signal (SIGCHLD, SIG_IGN);
    EXPECT_TRUE (run (script).wasOk());
    std::signal (SIGCHLD, former);
    EXPECT_EQ (getRuns().size(), 2);
}

TEST_F (ScannerRunsTest, EndWhenTheScannerNeverGetsThrough)
{
    EXPECT_TRUE (run ("exit 1").failed());
    EXPECT_EQ (getRuns().size(), 100);
    EXPECT_TRUE (ScannerRuns (folder.getChildFile ("missing")).run ({ "VST" }, [] (auto&) {}).failed());
}

TEST_F (ScannerRunsTest, StopWhenTheScannerHasFinishedItsPlugin)
{
    // The callback stops the scan at "stop me", but 0.3 s later the script removes the marker
    // again. If it were put there a single time, the loop would go on waiting.
    EXPECT_TRUE (run ("rm -f quit_plugin_scan; echo stop me\n"
                      "sleep 0.3; rm -f quit_plugin_scan # as a scanner does that only starts\n"
                      "while [ ! -e quit_plugin_scan ]; do sleep 0.1; done")
                     .wasOk());
    EXPECT_FALSE (marker.exists());
}

TEST_F (ScannerRunsTest, WaitForEachOtherButNotForAPluginThatHangs)
{
    for (const bool hangs : { false, true })
    {
        const auto slow = folder.getChildFile ("slow");
        slow.replaceWithText ("#!/bin/sh\necho begins\n" + juce::String (hangs ? "exec sleep 60" : "sleep 0.5") +
                                  "\ntouch \"$(dirname \"$0\")/finished\"",
                              false, false, nullptr);
        slow.setExecutePermission (true);
        // With the limit of 30000 the next scan waits half a second for the cancelled one and
        // finds "finished"; with 300 it goes ahead without it.
        ScannerRuns cancelled (slow), next (scanner, hangs ? 300 : 30000);
        juce::WaitableEvent begins;
        std::thread first ([&] { EXPECT_TRUE (cancelled.run ({ "VST" }, [&] (auto&) { begins.signal(); }).wasOk()); });
        EXPECT_TRUE (begins.wait (10000));
        cancelled.stop();
        // If the file is missing, ls names it within a longer error message, which isn't equal to
        // the line "finished".
        EXPECT_TRUE (run ("echo $(ls finished)", { "VST" }, next).wasOk());
        EXPECT_EQ (lines.contains ("finished"), !hangs);
        folder.getChildFile ("finished").deleteFile();
        first.join();
    }
}
