#include "app/probehost/pluginscan.h"

#include <gtest/gtest.h>

namespace
{
class PluginScanTest : public testing::Test
{
protected:
    PluginScanTest() { folder.createDirectory(); }
    ~PluginScanTest() override { folder.deleteRecursively(); }

    void run (const juce::String& words)
    {
        lines.clear();
        PluginScan (folder,
                    [this] (const juce::String& line)
                    {
                        lines.add (line);
                        return true;
                    })
            .run (juce::StringArray::fromTokens (words, false));
    }

    juce::StringArray getBlacklist() const
    {
        juce::StringArray ids;
        if (const auto list = juce::parseXML (folder.getChildFile ("VST_plugins_64bit.xml")))
            for (const auto* entry : list->getChildWithTagNameIterator ("BLACKLISTED"))
                ids.add (entry->getStringAttribute ("id"));
        return ids;
    }

    juce::File folder = juce::File::createTempFile ("");
    juce::StringArray lines;
};
} // namespace

TEST_F (PluginScanTest, APluginThatCrashedIsBlacklistedOnTheNextRun)
{
    const auto crashFile = folder.getChildFile ("VST_crashed_64bit.txt");
    crashFile.replaceWithText ("/plugins/Broken.vst3\r\n", true, true);
    run ("vst SILENT");
    EXPECT_EQ (lines[0], "Scanning plugins of type VST");
    EXPECT_EQ (lines[lines.size() - 1], "Done");
    EXPECT_TRUE (getBlacklist().contains ("/plugins/Broken.vst3"));
    EXPECT_FALSE (crashFile.exists());

    crashFile.replaceWithText ("/PLUGINS/broken.vst3\r\n", true, true);
    run ("VST SILENT");
    EXPECT_EQ (getBlacklist().size(), 1);
    EXPECT_TRUE (crashFile.exists());

    // The crash isn't forgotten while the list can't be written: here a folder stands in its place.
    const auto list = folder.getChildFile ("VST_plugins_64bit.xml");
    list.deleteFile();
    list.getChildFile ("inner").create();
    run ("VST SILENT");
    EXPECT_TRUE (crashFile.exists());
}

TEST_F (PluginScanTest, EndsOnRequestAndWithoutAFormat)
{
    const auto marker = folder.getChildFile ("quit_plugin_scan");
    marker.create();
    run ("VSTX CLEAR_KNOWN");
    EXPECT_TRUE (lines.isEmpty());
    EXPECT_FALSE (marker.exists());

    run ("AU");
    EXPECT_EQ (lines.joinIntoString ("|"), "Scanning plugins of type AU|Done");
}
