// How ./run lays out the player's data folder.

#include "folders.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <juce_core/juce_core.h>

namespace
{
// Each test gets a home of its own. The fields are initialised in the order they stand in, so
// `home` has to come first: the other two paths are built from it.
class DataFolder : public testing::Test
{
protected:
    DataFolder()
    {
        // Making the deepest folder also makes `home` and `starter`, which are only names until
        // then.
        starter.getChildFile ("modules").createDirectory();
        starter.getChildFile ("modules/amp.sa").replaceWithText ("new");
    }
    ~DataFolder() override { home.deleteRecursively(); }

    /** As the player who lives in that home. */
    bool layOut() const
    {
        const auto script = getSourceFolder().getChildFile ("scripts/lay-out-data").getFullPathName();
        // HOME is set for this one command, so the test's own environment stays as it was. The
        // output is thrown away; only the exit status counts.
        const auto command = "HOME=" + home.getFullPathName().quoted() + " " + script.quoted() + " " +
                             starter.getFullPathName().quoted() + " > /dev/null 2>&1";
        return std::system (command.toRawUTF8()) == 0;
    }

    const juce::File home = juce::File::createTempFile ("player");
    const juce::File starter = home.getChildFile ("starter");
    const juce::File settings = home.getChildFile (".config/Corvane/InstallationDir");
};
} // namespace

TEST_F (DataFolder, IsMadeOnceAndKeepsWhatThePlayerSaved)
{
    ASSERT_TRUE (layOut());
    const juce::File data (settings.loadFileAsString().trim());
    EXPECT_TRUE (data.isAChildOf (home));
    // From here on "old" stands for a file that the starter folder brings, "mine" for files that
    // the player wrote.
    data.getChildFile ("modules/amp.sa").replaceWithText ("old");
    data.getChildFile ("K5_options.xml").replaceWithText ("mine");
    data.getChildFile ("presets/K5_sort.txt").create();
    data.getChildFile ("presets/K5_sort.txt").replaceWithText ("mine");
    const auto killed = data.getChildFile (".new.killed");
    killed.createDirectory();
    killed.setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::hours (2));

    // Somebody has played in the starter folder since it was made.
    home.getChildFile ("starter.made").replaceWithData ("./modules/amp.sa", 17);
    // The list written above is 17 bytes: 16 characters and the zero that ends the name. This
    // second file isn't on it, so it must not replace the player's file of the same name.
    starter.getChildFile ("presets").createDirectory();
    starter.getChildFile ("presets/K5_sort.txt").replaceWithText ("another's");

    ASSERT_TRUE (layOut());
    EXPECT_EQ (data.getChildFile ("modules/amp.sa").loadFileAsString(), "new");
    for (const auto* const name : { "K5_options.xml", "presets/K5_sort.txt" })
        EXPECT_EQ (data.getChildFile (name).loadFileAsString(), "mine");
    EXPECT_FALSE (killed.exists());
}

TEST_F (DataFolder, IsNeverExchangedWhileItsDiskIsAway)
{
    const auto disk = home.getChildFile ("disk");
    settings.create();
    settings.replaceWithText (disk.getFullPathName());
    EXPECT_FALSE (layOut());
    EXPECT_EQ (settings.loadFileAsString().trim(), disk.getFullPathName());

    // The setting is unchanged; once the folder it names exists, even empty, the same call has to
    // succeed and fill it.
    disk.createDirectory();
    EXPECT_TRUE (layOut());
    EXPECT_TRUE (disk.getChildFile ("modules/amp.sa").existsAsFile());
}
