/*
 * Covers the way from untrusted names to files: names are resolved inside a folder or turned into
 * single components, and files are then written in one step and read only if they are ordinary.
 * Each test works in a temporary folder of its own, which the fixture creates and removes.
 */
#include "common/atomicfile.h"
#include "common/readfile.h"
#include "common/safepaths.h"
#include "common/startfolder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

namespace
{
class Paths : public testing::Test
{
protected:
    Paths() { root.createDirectory(); }
    ~Paths() override { root.deleteRecursively(); }

    // createTempFile() only picks an unused name; the constructor makes the folder.
    juce::File root = juce::File::createTempFile ("");
};
} // namespace

TEST_F (Paths, NamesFromPresetsStayInsideTheFolder)
{
    const auto wanted = root.getChildFile ("Composite IR/Cabs/My Cab.wav");
    ASSERT_TRUE (wanted.create().wasOk());

    // The file exists, so other cases, backslashes, doubled slashes and a leading slash all lead
    // to its real spelling.
    for (const auto* name :
         { "Composite IR/Cabs/My Cab.wav", "composite ir\\cabs\\my cab.WAV", "/composite ir//./cabs/my cab.wav" })
        EXPECT_EQ (resolveInSharedFolder (root, name), wanted) << name;
    // What doesn't exist yet keeps the spelling of the request, and two dots inside a name don't
    // climb.
    EXPECT_EQ (resolveInSharedFolder (root, "new/file..txt"), root.getChildFile ("new").getChildFile ("file..txt"));

    for (const auto* name : { "../x", "a/../../x", "..\\x", "c:\\x", "/C:/x", "~/x", "~root" })
        EXPECT_EQ (resolveInSharedFolder (root, name), juce::File()) << name;
}

TEST_F (Paths, SafeNamesAreOneComponent)
{
    for (const auto* name : { "My Rig (2)", ".hidden", "a..b" })
        EXPECT_EQ (safeName (name), name);
    for (const auto* name : { "", ".", "..", "a/b", "a\\b", "c:x", "~", "line\nbreak" })
        EXPECT_EQ (safeName (name), "") << name;
    EXPECT_EQ (safeName (juce::String::repeatedString ("x", 256)), "");
}

TEST_F (Paths, AnyTextBecomesASafeName)
{
    // "../AC\DC" loses its leading dots, and both separators become dashes. A colon is replaced
    // only where it would follow a drive letter, so "Take 2:" keeps its own.
    for (const auto& [text, name] : { std::pair ("Take 2: lead (a)", "Take 2: lead (a)"),
                                      { "../AC\\DC", "-AC-DC" },
                                      { "~c:x", "c-x" },
                                      { "~.hidden\n ", "hidden" },
                                      { "..", "Unnamed" } })
        EXPECT_EQ (makeSafeName (text), name);
    const auto longest = makeSafeName (juce::String::repeatedString (juce::CharPointer_UTF8 ("\xc3\xa4"), 200));
    // Each letter takes two bytes, so the 200 are cut to 100 whole ones and none is split.
    EXPECT_EQ (longest, juce::String::repeatedString (juce::CharPointer_UTF8 ("\xc3\xa4"), 100));
}

TEST_F (Paths, FileChoosersBeginInAFolderThatIsThere)
{
    EXPECT_EQ (findExistingFolder (root), root);
    // Neither gone nor Documents exists, so the search climbs two levels to root.
    EXPECT_EQ (findExistingFolder (root.getChildFile ("gone/Documents")), root);
    EXPECT_TRUE (getDocumentsFolder().isDirectory());
}

TEST_F (Paths, AFailedWriteKeepsTheOldFile)
{
    const auto file = root.getChildFile ("deep/preset.dat");
    ASSERT_TRUE (writeFileAtomically (file, "first").wasOk());
    ASSERT_TRUE (writeFileAtomically (file, juce::String ("second")).wasOk());
    EXPECT_EQ (file.loadFileAsString(), "second");
    // The write creates the folder deep itself and leaves no temporary file beside the preset.
    EXPECT_EQ (file.getParentDirectory().getNumberOfChildFiles (juce::File::findFiles), 1);

    // A folder in the file's place can't be replaced, whoever runs the test.
    const auto blocked = root.getChildFile ("blocked");
    ASSERT_TRUE (blocked.getChildFile ("inner").create().wasOk());
    EXPECT_TRUE (writeFileAtomically (blocked, juce::String ("x")).failed());
    EXPECT_TRUE (blocked.getChildFile ("inner").existsAsFile());
    // A failed write has to clear away its temporary file as well.
    EXPECT_EQ (root.getNumberOfChildFiles (juce::File::findFiles), 0);

    // Nor may a device be, like /dev/null, which the whole system needs.
    const auto device = root.getChildFile ("device");
    // A pipe stands in for the device, since making one needs no special rights.
    ASSERT_EQ (mkfifo (device.getFullPathName().toRawUTF8(), 0600), 0);
    EXPECT_TRUE (writeFileAtomically (device, juce::String ("x")).failed());
}

TEST_F (Paths, OnlyOrdinaryFilesAreRead)
{
    const auto file = root.getChildFile ("file"), link = root.getChildFile ("link"), pipe = root.getChildFile ("pipe");
    file.replaceWithText ("text");
    file.createSymbolicLink (link, true);
    // Links are followed, so what counts is the file behind them: the same link is refused once it
    // leads to /dev/zero.
    EXPECT_EQ (loadText (link), "text");

    // One never ends, the other never answers.
    ASSERT_TRUE (juce::File ("/dev/zero").createSymbolicLink (link, true));
    ASSERT_EQ (mkfifo (pipe.getFullPathName().toRawUTF8(), 0600), 0);
    juce::MemoryBlock data;
    for (const auto& strange : { link, pipe, root, root.getChildFile ("missing") })
        EXPECT_FALSE (loadFile (strange, data)) << strange.getFileName();
}
