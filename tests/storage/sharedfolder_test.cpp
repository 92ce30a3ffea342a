/*
 * Checks the options, which are kept as one text file each, and the search for the default skins.
 * Both depend on the folder last given to setSharedFolder, which outlives a test. So each test
 * sets an empty folder at its end, and no later one meets a folder that is gone.
 */
#include "storage/sharedfolder.h"

#include "storage/simplearchive.h"
#include "storage/simplearchivecreate.h"
#include "storagefixture.h"

TEST (OptionFiles, KeepOneValueEach)
{
    const auto folder = juce::File::createTempFile ("");
    folder.createDirectory();
    setSharedFolder (folder);
    EXPECT_FALSE (writeOptionString ("notes", "x")) << "its disk may be away";
    EXPECT_EQ (folder.getNumberOfChildFiles (juce::File::findFiles), 0);

    // With this subfolder the shared folder counts as present, and writing succeeds from here on.
    folder.getChildFile ("modules").createDirectory();
    EXPECT_TRUE (readOptionFlag ("showsplash", true));
    EXPECT_EQ (readOptionNumber ("default_pickup_rms", 1.0000515), 1.0000515);

    EXPECT_TRUE (writeOptionFlag ("showsplash", false));
    EXPECT_FALSE (readOptionFlag ("showsplash", true));
    EXPECT_EQ (readOptionString ("showsplash", {}), "false");

    EXPECT_TRUE (writeOptionString ("default_pickup_rms", "0.5"));
    EXPECT_EQ (readOptionNumber ("default_pickup_rms", 1.0), 0.5);
    EXPECT_TRUE (writeOptionString ("notes", "a\nb"));
    // The value went in with a bare line feed, but the file gets Windows line ends.
    EXPECT_EQ (folder.getChildFile ("K5_notes.txt").loadFileAsString(), "a\r\nb");
    EXPECT_FALSE (writeOptionString ("../escape", "x"));

    setSharedFolder ({});
    folder.deleteRecursively();
    EXPECT_EQ (readOptionString ("notes", "default"), "default");
    EXPECT_FALSE (writeOptionString ("notes", "x"));
}

using SharedFolder = StorageTest;

TEST_F (SharedFolder, BringsTheDefaultSkinsAsAFolderOrAnArchive)
{
    setSharedFolder (folder);
    EXPECT_EQ (getDefaultGuiArchive(), nullptr);

    jSimpleArchiveCreate archive (folder.getChildFile ("gui/shared.sa"));
    archive.addItem ("skin.txt", { "packed", 6 });
    ASSERT_TRUE (archive.write().wasOk());
    // Set anew after each change on disk, so that the test doesn't depend on the change being
    // noticed.
    setSharedFolder (folder);
    ASSERT_NE (getDefaultGuiArchive(), nullptr);
    EXPECT_EQ (getDefaultGuiArchive()->loadFileAsString ("skin.txt"), "packed");

    write ("gui/shared/skin.txt", "loose");
    setSharedFolder (folder);
    // The archive is still there, so this shows that the loose folder wins over it.
    EXPECT_EQ (getDefaultGuiArchive()->loadFileAsString ("skin.txt"), "loose");

    setSharedFolder ({});
    EXPECT_EQ (getDefaultGuiArchive(), nullptr);
}
