/*
 * Runs the plug-in scan inside a temporary folder that holds the files it reads and writes: the
 * folders to search, the plug-ins found so far, the note of a crash and the marker that ends it.
 * Each test lays out such files, calls run() with the words of a command line, and then checks the
 * reported lines and what is left on disk. The search folders start out empty, so a test that
 * needs some has to set them before run().
 */
#include "app/probehost/pluginscan.h"

#include <gtest/gtest.h>

namespace
{
class PluginScanTest : public testing::Test
{
protected:
    PluginScanTest()
    {
        // Must come first, as setFolders() saves its file into this folder.
        folder.createDirectory();
        setFolders ({}); // none, so that no plug-in of this machine is loaded
    }
    ~PluginScanTest() override { folder.deleteRecursively(); }

    /** Ends before a plug-in is loaded when nobody listens. */
    void run (const juce::String& words, bool isHeard = true)
    {
        lines.clear();
        PluginScan (folder,
                    [this, isHeard] (const juce::String& line)
                    {
                        lines.add (line);
                        return isHeard;
                    })
            .run (juce::StringArray::fromTokens (words, false));
    }

    void setFolders (const juce::String& folders) const
    {
        juce::PropertiesFile file (foldersFile, {});
        file.setValue ("lastPluginScanPath_VST3", folders);
        ASSERT_TRUE (file.save());
    }

    juce::StringArray getBlacklist() const
    {
        juce::StringArray ids;
        // A list that is missing or unreadable gives null here, and so no ids.
        if (const auto list = juce::parseXML (folder.getChildFile ("VST_plugins_64bit.xml")))
            for (const auto* entry : list->getChildWithTagNameIterator ("BLACKLISTED"))
                ids.add (entry->getStringAttribute ("id"));
        return ids;
    }

    // The order counts: foldersFile is derived from folder, which therefore has to be initialised
    // first.
    juce::File folder = juce::File::createTempFile (""), foldersFile = folder.getChildFile ("VST_folders_64bit.xml");
    juce::StringArray lines;
};
} // namespace

TEST_F (PluginScanTest, APluginThatCrashedIsBlacklistedOnTheNextRun)
{
    const auto crashFile = folder.getChildFile ("VST_crashed_64bit.txt");
    // The two flags write the note as UTF-16 with a byte order mark.
    crashFile.replaceWithText ("/plugins/Broken.vst3\r\n", true, true);
    run ("vst SILENT");
    EXPECT_EQ (lines[0], "Scanning plugins of type VST");
    EXPECT_EQ (lines[lines.size() - 1], "Done");
    EXPECT_TRUE (getBlacklist().contains ("/plugins/Broken.vst3"));
    EXPECT_FALSE (crashFile.exists());

    // The same path in other letters counts as listed already: there is still one entry, and the
    // note stays.
    crashFile.replaceWithText ("/PLUGINS/broken.vst3\r\n", true, true);
    run ("VST SILENT");
    EXPECT_EQ (getBlacklist().size(), 1);
    EXPECT_TRUE (crashFile.exists());

    // The crash isn't forgotten while the list can't be written: here a folder stands in its place.
    const auto list = folder.getChildFile ("VST_plugins_64bit.xml");
    list.deleteFile();
    // Creating a file below that path makes a folder of the list's name.
    list.getChildFile ("inner").create();
    run ("VST SILENT");
    EXPECT_TRUE (crashFile.exists());
}

TEST_F (PluginScanTest, EndsOnRequestAndWithoutAFormat)
{
    const auto marker = folder.getChildFile ("quit_plugin_scan");
    marker.create();
    // The marker is there before the start, so not even the first line is reported, and the marker
    // is used up.
    run ("VSTX CLEAR_KNOWN");
    EXPECT_TRUE (lines.isEmpty());
    EXPECT_FALSE (marker.exists());

    run ("AU");
    EXPECT_EQ (lines.joinIntoString ("|"), "Scanning plugins of type AU|Done");
}

TEST_F (PluginScanTest, UntilFoldersAreChosenItLooksIntoTheUsualOnes)
{
    foldersFile.deleteFile();
    const juce::String home (getenv ("HOME"));
    // The usual folders lie below the home folder, so that is moved into the temporary one until
    // the scan is over.
    setenv ("HOME", folder.getFullPathName().toRawUTF8(), 1);
    folder.getChildFile (".vst3/Other.vst3").createDirectory();
    run ("VST", false);
    setenv ("HOME", home.toRawUTF8(), 1);
    EXPECT_TRUE (lines[1].endsWith (".vst3"));
    EXPECT_TRUE (foldersFile.loadFileAsString().contains (".vst3"));
}

TEST_F (PluginScanTest, NeitherOurOwnPluginNorThoseThatAreGoneStayListed)
{
    const auto own = folder.getChildFile ("plugins/orlo_vst.vst3"), other = folder.getChildFile ("others/Other.vst3");
    own.createDirectory();
    other.createDirectory();
    setFolders (own.getParentDirectory().getFullPathName());
    juce::KnownPluginList known;
    // Only the folder of the first is searched. The second lies elsewhere but exists, so it has to
    // stay; the third was never created.
    for (const auto& file : { own, other, other.getSiblingFile ("Gone.vst3") })
    {
        juce::PluginDescription listed; // by an earlier scan
        listed.pluginFormatName = "VST3";
        listed.fileOrIdentifier = file.getFullPathName();
        known.addType (listed);
    }
    const auto list = folder.getChildFile ("VST_plugins_64bit.xml");
    known.createXml()->writeTo (list);

    run ("VST");
    EXPECT_EQ (lines.joinIntoString ("|"), "Scanning plugins of type VST|Done");
    known.recreateFromXml (*juce::parseXML (list));
    ASSERT_EQ (known.getNumTypes(), 1);
    EXPECT_EQ (known.getTypes()[0].fileOrIdentifier, other.getFullPathName());
}
