// Plug-ins of other makers as players have them: files that the scanner program finds and a module plays.

#include "engine/hosting/jcmodule3rdparty.h"
#include "engine/hosting/jknownpluginlist.h"
#include "engine/hosting/scannerruns.h"
#include "engine/modules/offlinehost.h"
#include "folders.h"
#include "storage/memoryarchive.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>
#include <thread>

namespace
{
// Gives each test a shared folder of its own, with the scanner program and three guests: a good
// plug-in, one that crashes and one that hangs.
class Hosting : public testing::Test
{
protected:
    Hosting()
    {
        const auto bin = getBuildFolder().getChildFile ("bin");
        data.createDirectory();
        // Must come before the first getSharedFile(), which looks in this folder.
        setSharedFolder (data);
        bin.getChildFile ("probehost").copyFileTo (data.getChildFile ("probehost"));
        getSharedFile ("probehost").setExecutePermission (true);
        bin.getChildFile ("Moonstone.vst3").copyDirectoryTo (guests.getChildFile ("Moonstone.vst3"));
        // Both are the same broken library. It looks for "Hangs" in the path it was loaded from,
        // so the file names decide how it fails.
        for (const juce::String name : { "Crashes", "Hangs" })
        {
            const auto file = guests.getChildFile (name + ".vst3/Contents/x86_64-linux/" + name + ".so");
            file.create();
            bin.getChildFile ("broken.so").copyFileTo (file);
        }

        // Points the scanner at the guests. It runs as a program of its own, so the setting has to
        // be on disk before a run starts.
        juce::PropertiesFile folders (getSharedFile ("VST_folders_64bit.xml"), {});
        folders.setValue ("lastPluginScanPath_VST3", guests.getFullPathName());
        folders.save();
    }
    ~Hosting() override
    {
        setSharedFolder ({});
        data.deleteRecursively();
    }

    // Leaves out entries from outside the test's folder, and sorts the rest so that the order of
    // scanning doesn't matter.
    static juce::StringArray getBlacklist()
    {
        juce::StringArray names;
        const auto list = readKnownPluginLists (true);
        for (const auto* const entry : list->getChildWithTagNameIterator ("BLACKLISTED"))
            if (const auto id = entry->getStringAttribute ("id"); id.startsWith (getSharedFolder().getFullPathName()))
                names.add (juce::File (id).getFileNameWithoutExtension());
        names.sort (false);
        return names;
    }

    static std::unique_ptr<jcModule3rdParty> makeModule (OfflineHost& host, const juce::MemoryBlock& settings = {},
                                                         const juce::ValueTree& state = {})
    {
        return std::make_unique<jcModule3rdParty> (host, std::make_unique<MemoryArchive>(), state, settings,
                                                   jcModule3rdParty::uuid, 0, 2, false);
    }

    // Notes whether the module has reported a change to the preset; exchange (false) reads the
    // note and clears it in one step.
    struct Rig : OfflineHost
    {
        void setPresetModified (bool) override { isModified = true; }
        std::atomic<bool> isModified{ false };
    };

    // Sends a constant 0.5 through the module and returns the last sample of the right channel,
    // which is half of Moonstone's level.
    static float play (jcModule3rdParty& module)
    {
        stereobuffer block;
        block.allocate (1024);
        block.left.fill (0.5f);
        block.right.fill (0.5f);
        block.channelsInUse = 2;
        module.processBlock (block, nullptr, nullptr, nullptr, nullptr, 1024, 2, false);
        return block.right[1023];
    }

    // The guests' folder is derived from data, so data has to be declared first.
    const juce::File data = juce::File::createTempFile (""), guests = data.getChildFile ("guests");
};
} // namespace

TEST_F (Hosting, GetsThroughPluginsThatCrashAndHangAndPlaysTheGoodOne)
{
    // The first run is stopped while it loads the plug-in that hangs, and the next one has to
    // finish the work.
    ScannerRuns first (getSharedFile ("probehost")), next (getSharedFile ("probehost"), 100);
    juce::WaitableEvent isStopped;
    std::thread cancelled (
        [&]
        {
            const auto whenItHangs = [&] (const juce::String& line)
            {
                if (!line.contains ("Hangs.vst3"))
                    return;
                // The scanner may still end politely until it loads the plug-in.
                const auto loading = getSharedFile ("VST_crashed_64bit.txt");
                while (!loading.loadFileAsString().contains ("Hangs"))
                    juce::Thread::sleep (10);
                // Stopping comes before the signal, so the next run can't begin until the first
                // has been told to end.
                first.stop();
                isStopped.signal();
            };
            EXPECT_TRUE (first.run ({ "VST", true, true }, whenItHangs).wasOk());
        });
    // The limit of a minute lets the test fail instead of waiting forever if the scanner doesn't
    // get that far.
    EXPECT_TRUE (isStopped.wait (60000));
    EXPECT_TRUE (next.run ({ "VST" }, [] (auto&) {}).wasOk());
    // The thread uses local variables by reference and has to end before they do. It is joined
    // after the next run, which may therefore begin while the first is still ending.
    cancelled.join();
    EXPECT_EQ (getBlacklist(), juce::StringArray ({ "Crashes", "Hangs" }));

    loadSharedPluginList();
    const auto found = getSharedPluginList().getTypes();
    ASSERT_EQ (found.size(), 1);
    EXPECT_EQ (found[0].name, "Moonstone");

    Rig host;
    const auto module = makeModule (host);
    module->setParameter ("LOAD", found[0].createIdentifierString());
    EXPECT_EQ (module->getPluginName(), "Moonstone");
    EXPECT_NEAR (play (*module), 0.5f, 1e-5f);

    // The player turns its knob, and saves.
    std::unique_ptr<juce::Component> editor (module->createPluginEditor());
    ASSERT_NE (editor, nullptr);
    // Moonstone has no editor, so this one comes from the hosting side. It leads to the plug-in's
    // instance, which outlives it: the reference is used again after the editor is closed.
    auto& plugin = *dynamic_cast<juce::AudioProcessorEditor&> (*editor).getAudioProcessor();
    auto& knob = *plugin.getParameters()[0];
    // Clears what loading may have set, so that the checks below see just their own changes.
    host.isModified = false;
    knob.setValueNotifyingHost (0.4f);
    EXPECT_FALSE (host.isModified) << "some move by themselves";
    // A gesture marks the move as the player's, and the same kind of change now counts as a
    // modification.
    knob.beginChangeGesture();
    knob.setValueNotifyingHost (0.5f);
    knob.endChangeGesture();
    EXPECT_TRUE (host.isModified.exchange (false));
    const auto changePreset = [&]
    { plugin.updateHostDisplay (juce::AudioProcessor::ChangeDetails{}.withNonParameterStateChanged (true)); };
    changePreset();
    EXPECT_TRUE (host.isModified.exchange (false));
    editor = nullptr;
    changePreset();
    EXPECT_FALSE (host.isModified) << "nobody has seen its presets";
    for (int i = 0; i < 10; ++i)
        play (*module);
    // The blocks before this let the new value take effect. Half of 0.5 is 0.25.
    EXPECT_NEAR (play (*module), 0.25f, 1e-3f);
    juce::MemoryBlock settings;
    module->saveCircuitStates (settings);
    // Nothing is loaded by hand here: plug-in and knob must both come back from what was saved.
    const auto restored = makeModule (host, settings, module->getStateTree ({}));
    play (*restored);
    EXPECT_NEAR (play (*restored), 0.25f, 1e-3f);
}

TEST_F (Hosting, AScannerWhoseReaderIsGoneBlamesNobody)
{
    guests.getChildFile ("Crashes.vst3").deleteRecursively();
    guests.getChildFile ("Hangs.vst3").deleteRecursively();
    ScannerRuns runs (getSharedFile ("probehost"));
    // Leaves at each line the scanner reports, as a reader would that goes away in the middle of a
    // run.
    EXPECT_TRUE (runs.run ({ "VST" }, [&runs] (const juce::String&) { runs.leave(); }).wasOk());
    EXPECT_TRUE (ScannerRuns (getSharedFile ("probehost")).run ({ "VST" }, [] (auto&) {}).wasOk());
    EXPECT_TRUE (getBlacklist().isEmpty());
    // Moonstone is the one guest left, and a complete run after the broken-off one must list it.
    EXPECT_EQ (readKnownPluginLists (false)->getNumChildElements(), 1);
}
