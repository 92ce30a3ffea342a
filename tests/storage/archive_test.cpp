/*
 * Writes archives and folders into a temporary place and reads them back through the archive
 * classes. Most tests start with pack, which builds an archive from names and texts, and some go
 * on to change single numbers in its bytes. Covered are the byte layout, enciphered texts, the
 * search through a chain of archives, the rules for names, unpacking and packing. The layout
 * matters most for a maintainer, because offsets such as 164 and 72 recur in several tests and
 * have to change together.
 */
#include "storage/archiveformat.h"
#include "storage/simplearchivecreate.h"
#include "storage/simplearchivedirectory.h"
#include "storagefixture.h"

namespace
{
class ArchiveTest : public StorageTest
{
protected:
    // Packs the texts as UTF-8 without a final zero, so the size stored for an entry is exactly
    // the length of its text. An existing file of that name is replaced, which some tests rely on.
    juce::File pack (const juce::String& name, const std::vector<std::pair<juce::String, juce::String>>& items) const
    {
        const auto file = folder.getChildFile (name);
        jSimpleArchiveCreate writer (file);
        for (const auto& [item, text] : items)
            writer.addItem (item, { text.toRawUTF8(), text.getNumBytesAsUTF8() });
        EXPECT_TRUE (writer.write().wasOk());
        return file;
    }

    static int readInt (const juce::MemoryBlock& data, int offset)
    {
        return (int) juce::ByteOrder::littleEndianInt (juce::addBytesToPointer (data.getData(), offset));
    }

    static juce::MemoryBlock load (const juce::File& file)
    {
        juce::MemoryBlock data;
        file.loadFileAsData (data);
        return data;
    }

    /** A copy of an archive with one 32-bit number changed. */
    juce::File change (const juce::File& archive, int offset, int value) const
    {
        auto data = load (archive);
        const auto bytes = juce::ByteOrder::swapIfBigEndian (value);
        data.copyFrom (&bytes, offset, 4);
        // Each changed copy goes to the same path, so a later call replaces the file of an earlier
        // one.
        const auto copy = folder.getChildFile ("changed.sa");
        copy.replaceWithData (data.getData(), data.getSize());
        return copy;
    }
};
} // namespace

TEST_F (ArchiveTest, LayoutIsTheOneThatOtherReadersExpect)
{
    // The header takes 164 bytes and each record 72, so the data of three entries begins at 164 +
    // 3 * 72 = 380.
    const auto file = pack ("new.sa", { { "a.xml", "<a/>" }, { "b.png", "picture" }, { "C.VT", "tree" } });
    const auto data = load (file);
    EXPECT_EQ (readInt (data, 0), 4);
    EXPECT_EQ (readInt (data, 4), 3);

    // Records stand in the reverse of the order in which the items were added.
    const char* const names[] = { "C.VT", "b.png", "a.xml" };
    const int sizes[] = { 4, 7, 4 };
    // The data follows in the order of the records without gaps, at 380, 384 and 391. The step of
    // offset also advances i.
    for (int i = 0, offset = 380; i < 3; offset += sizes[i++])
    {
        const auto record = 164 + 72 * i;
        EXPECT_STREQ (data.begin() + record, names[i]);
        // A record holds the name in 60 bytes, then a marker, the size and the offset. The marker
        // is 0 for the png and -1 for the other two.
        EXPECT_EQ (readInt (data, record + 60), i == 1 ? 0 : -1) << names[i];
        EXPECT_EQ (readInt (data, record + 64), sizes[i]);
        EXPECT_EQ (readInt (data, record + 68), offset);
    }

    // The digest covers all that follows the header and is stored inside it, at 140, so that
    // writing it doesn't change what it was computed from.
    const juce::MD5 digest (data.begin() + 164, data.getSize() - 164);
    EXPECT_EQ (digest.getRawChecksumData(), juce::MemoryBlock (data.begin() + 140, 16));
    // computeDigest counts from behind the two leading numbers, and 8 + 156 is again 164.
    EXPECT_EQ (jSimpleArchive (file.getFullPathName()).computeDigest (156), digest);
}

TEST_F (ArchiveTest, LongNamesTakeTheLongRecords)
{
    // A name of 57 characters still fits the short record of version 4, and one more switches the
    // whole archive to version 3. The longest name that can be stored has 249.
    for (const auto& [length, version] : { std::pair (57, 4), { 58, 3 }, { 249, 3 } })
    {
        const auto name = juce::String::repeatedString ("n", length);
        const auto file = pack ("long.sa", { { name, "text" } });
        EXPECT_EQ (readInt (load (file), 0), version);
        EXPECT_EQ (jSimpleArchive (file.getFullPathName()).loadFileAsString (name), "text");
    }

    // Cut, it could become the name of another file.
    jSimpleArchiveCreate writer (folder.getChildFile ("too long.sa"));
    // addItem reports nothing. The failure comes from write, which names the item and leaves no
    // file behind.
    writer.addItem (juce::String::repeatedString ("n", 250), {});
    EXPECT_TRUE (writer.write().getErrorMessage().endsWith (juce::String::repeatedString ("n", 250)));
    EXPECT_FALSE (folder.getChildFile ("too long.sa").exists());
}

TEST_F (ArchiveTest, EncipheredTextsReadBackAtEverySize)
{
    std::vector<std::pair<juce::String, juce::String>> items;
    // The sizes lie around eight bytes, the length of the blocks enciphered below, so that empty,
    // partial, full and just exceeded blocks all occur.
    for (const int size : { 0, 7, 8, 9, 1000 })
        items.push_back ({ juce::String (size) + ".txt", juce::String::repeatedString ("x", size) });
    const auto file = pack ("texts.sa", items);

    const jSimpleArchive archive (file.getFullPathName());
    for (const auto& [name, text] : items)
        EXPECT_EQ (archive.loadFileAsString (name), text) << name;
    EXPECT_FALSE (load (file).toString().contains ("xxxx"));

    // Two equal blocks, enciphered with arguments that differ just in the last one, must not come
    // out equal.
    juce::uint8 first[8] = {}, second[8] = {};
    archiveformat::cipherArchiveEntry (first, 8, 1, 2, 0);
    archiveformat::cipherArchiveEntry (second, 8, 1, 2, 1);
    EXPECT_NE (std::memcmp (first, second, 8), 0);
}

// The front archive is asked first and passes on what it lacks to the folder behind it. Numbers in
// XML that mean positions or sizes are multiplied by the scale as they are loaded.
TEST_F (ArchiveTest, ChainAnswersWhatTheFirstArchiveLacks)
{
    jSimpleArchive front (
        pack ("front.sa", { { "meta.xml", "<m x='10'><c cy='3'/></m>" }, { "a.txt", "front" } }).getFullPathName());
    write ("back/a.txt", "back");
    write ("back/gui/knob.xml", "<k cx='4'/>");
    write ("back/META.XML", "<other/>");
    auto back = std::make_unique<jSimpleArchiveDirectory> (folder.getChildFile ("back").getFullPathName());
    back->setScale (1.5);
    front.setNextArchive (std::move (back));

    EXPECT_EQ (front.loadFileAsString ("a.txt"), "front");
    // The front has no scale of its own yet and takes over the 1.5 of the archive behind it.
    EXPECT_EQ (front.getScale(), 1.5);
    EXPECT_EQ (front.loadXml ("gui\\knob.xml")->getDoubleAttribute ("cx"), 6.0);
    // Children are scaled as well, here 3 * 1.5 = 4.5. With true as the second argument, as in the
    // next line, x keeps its 10.
    EXPECT_EQ (front.loadXml ("meta.xml")->getChildElement (0)->getDoubleAttribute ("cy"), 4.5);
    EXPECT_EQ (front.loadXml ("meta.xml", true)->getIntAttribute ("x"), 10);
    front.setScale (2.0);
    // A scale set at the front now counts for its own files, so x becomes 10 * 2.
    EXPECT_EQ (front.loadXml ("meta.xml")->getDoubleAttribute ("x"), 20.0);

    EXPECT_TRUE (front.fileExists ("gui\\knob.xml"));
    EXPECT_FALSE (front.fileExists ("nothing.xml"));
    EXPECT_EQ (front.createInputStream ("nothing.xml"), nullptr);
    EXPECT_NE (front.createInputStreamForFirst ({ "nothing.xml", "a.txt" }), nullptr);

    juce::StringArray found;
    // The pattern ignores case, and so does the merging of the lists: META.XML of the folder is
    // hidden by meta.xml in front and isn't listed a second time.
    front.findFiles ("*.XML", found, true);
    EXPECT_EQ (found.joinIntoString (" "), "meta.xml gui/knob.xml");
}

TEST_F (ArchiveTest, NamesInArchivesAreExact)
{
    const jSimpleArchive archive (pack ("case.sa", { { "gui/knob.png", "k" } }).getFullPathName());
    EXPECT_TRUE (archive.fileExists ("gui\\knob.png"));
    // createInputStream takes the name as it is, while fileExists and loadFileAsString turn
    // backslashes into slashes. Upper and lower case count for all archive names.
    EXPECT_EQ (archive.createInputStream ("gui\\knob.png"), nullptr);
    EXPECT_EQ (archive.loadFileAsString ("gui\\knob.png"), "k");
    EXPECT_FALSE (archive.fileExists ("gui/Knob.png"));
}

TEST_F (ArchiveTest, FolderNeverLetsANameOut)
{
    write ("secret.txt", "secret");
    write ("skin/images/knob.txt", "knob");
    const jSimpleArchiveDirectory skin (folder.getChildFile ("skin").getFullPathName());

    // Dots are resolved on the text of the path, so a way through the folder layouts works
    // although no such folder exists. A leading backslash is taken as the top of the skin.
    for (const auto* inside : { "images/knob.txt", "\\images\\knob.txt", "layouts\\..\\images\\knob.txt" })
        EXPECT_EQ (skin.loadFileAsString (inside), "knob") << inside;
    // What counts is where the name ends up: one step too many upwards is refused even when it
    // starts inside, and so is a full path.
    for (const juce::String& outside : { juce::String ("../secret.txt"), juce::String ("images\\..\\..\\secret.txt"),
                                         folder.getChildFile ("secret.txt").getFullPathName() })
        EXPECT_FALSE (skin.fileExists (outside)) << outside;
    EXPECT_FALSE (skin.fileExists (""));
}

// Each step adds a candidate that ranks higher and leaves the earlier ones in place, so the answer
// shows the order of precedence and not merely what exists.
TEST_F (ArchiveTest, OpensTheFolderBeforeTheArchiveBeforeTheBareFile)
{
    const auto path = folder.getChildFile ("amp").getFullPathName();
    EXPECT_EQ (openArchiveOrFolder (path), nullptr);

    write ("amp", "not an archive");
    EXPECT_EQ (openArchiveOrFolder (path), nullptr);

    pack ("amp", { { "a", "bare" } });
    EXPECT_EQ (openArchiveOrFolder (path)->loadFileAsString ("a"), "bare");

    pack ("amp.sa", { { "a", "archive" } });
    EXPECT_EQ (openArchiveOrFolder (path)->loadFileAsString ("a"), "archive");

    // The bare file has to go first, because a folder can't be created under the same name.
    folder.getChildFile ("amp").deleteFile();
    write ("amp/a", "folder");
    EXPECT_EQ (openArchiveOrFolder (path)->loadFileAsString ("a"), "folder");
}

TEST_F (ArchiveTest, ReadsTheOlderVersions)
{
    // Version 1 has its records right after the two leading numbers, and version 2 puts another
    // 148 bytes between them.
    for (const auto& [version, headerSize] : { std::pair (1, 0), { 2, 148 } })
    {
        juce::MemoryOutputStream stream;
        stream.writeInt (version);
        stream.writeInt (1);
        // The header is filled with sevens to show that its content doesn't keep an old archive
        // from being read.
        stream.writeRepeatedByte (7, (size_t) headerSize);
        stream << "a.txt";
        // The name field is 60 bytes, 5 for a.txt and 55 zeros. With the three numbers that makes
        // a record of 72.
        stream.writeRepeatedByte (0, 55);
        stream.writeInt (-1);
        stream.writeInt (4);
        // The text follows the single record, at 80 in version 1 and at 228 in version 2. It
        // stands there in plain form although the marker is -1.
        stream.writeInt (8 + headerSize + 72);
        stream << "text";
        const auto file = folder.getChildFile ("old.sa");
        file.replaceWithData (stream.getData(), stream.getDataSize());
        EXPECT_EQ (jSimpleArchive (file.getFullPathName()).loadFileAsString ("a.txt"), "text") << version;
    }
}

TEST_F (ArchiveTest, MalformedIndexIsRefusedAndReportedOnce)
{
    const auto good = pack ("good.sa", { { "a.txt", "text" }, { "b.txt", "more" } });
    struct
    {
        const char* what;
        int offset, value;
    } const changes[] = { { "version 0", 0, 0 },
                          { "version 5", 0, 5 },
                          { "huge count", 4, 0x7fffffff },
                          { "count beyond the file", 4, 4 },
                          { "negative size", 164 + 64, -1 },
                          { "size beyond the end", 164 + 64, 5000 },
                          { "offset beyond the end", 164 + 68, 0x7fffffff },
                          { "entries that share bytes", 164 + 64, 150 } };
    for (const auto& [what, offset, value] : changes)
        EXPECT_FALSE (jSimpleArchive (change (good, offset, value).getFullPathName()).isValid()) << what;
    // All the spoilt copies have the same path, so the user hears of them once at most.
    EXPECT_LE (notices.size(), 1);

    // A name that isn't UTF-8 would send later text operations past its end.
    juce::StringArray names;
    // The four bytes of -1 are all 0xff, which never occurs in UTF-8. The archive still opens and
    // lists both entries, the damaged name as valid text.
    jSimpleArchive (change (good, 164, -1).getFullPathName()).findFiles ("*", names);
    ASSERT_EQ (names.size(), 2);
    EXPECT_TRUE (juce::CharPointer_UTF8::isValidString (names[0].toRawUTF8(), (int) names[0].getNumBytesAsUTF8()));

    EXPECT_FALSE (jSimpleArchive (change (good, 4, 0).getFullPathName()).isValid());
    EXPECT_FALSE (jSimpleArchive (folder.getChildFile ("missing.sa").getFullPathName()).isValid());
}

TEST_F (ArchiveTest, UnpacksUnderAnotherTopFolder)
{
    const jSimpleArchive archive (
        pack ("bank.sa", { { "old/a/b.txt", "1" }, { "other/c.txt", "2" }, { "top.txt", "3" } }).getFullPathName());
    // The order is again that of the records, last added first. top.txt lies in no folder and adds
    // nothing.
    EXPECT_EQ (archive.getTopLevelFolders().joinIntoString (" "), "other old");

    const auto target = folder.getChildFile ("target");
    // Files under old move to new, while those in other folders or at the top keep their names.
    ASSERT_TRUE (archive.extractTo (target, "new", "old").wasOk());
    for (const auto* name : { "new/a/b.txt", "other/c.txt", "top.txt" })
        EXPECT_TRUE (target.getChildFile (name).existsAsFile()) << name;
    EXPECT_EQ (target.getChildFile ("new/a/b.txt").loadFileAsString(), "1");
}

TEST_F (ArchiveTest, HostileNamesWriteNothingAtAll)
{
    for (const auto* name : { "../x", "a/../../x", "/x", "a//x", "c:/x", "a\\..\\x", "~/x", "" })
    {
        // good.txt was added last and so comes first in the index. That it isn't written either
        // shows that all names are checked before the first file is made.
        const jSimpleArchive archive (pack ("bad.sa", { { name, "1" }, { "good.txt", "2" } }).getFullPathName());
        // The target lies one folder deeper, so a name that climbs out of it by one step would
        // land in target, where the next check would find it.
        const auto target = folder.getChildFile ("target/inner");
        EXPECT_TRUE (archive.extractTo (target).failed()) << name;
        EXPECT_FALSE (folder.getChildFile ("target").exists()) << name;
    }
}

TEST_F (ArchiveTest, PacksAFolderWithoutWhatStaysAtHome)
{
    // Left out are the folder .svn, whatever has [NoPack] in its name, and the leftovers of
    // unfinished saving or deleting, including a temporary file beside the real c.txt.
    for (const auto* name : { "b.txt", "a/c.txt", ".svn/entries", "notes [NoPack]/d.txt", ".saving-1/new/x/e.txt",
                              ".deleting-2/old/y/f.txt", "a/.c.txt.01234567-89ab-4cde-8f01-23456789abcd.tmp" })
        write (juce::String ("skin/") + name, name);

    const auto file = folder.getChildFile ("skin.sa");
    jSimpleArchiveCreate writer (file);
    // The prefix may end in a backslash, yet the stored names have slashes.
    ASSERT_TRUE (writer.addFolder (folder.getChildFile ("skin"), "top\\").wasOk());
    ASSERT_TRUE (writer.write().wasOk());

    juce::StringArray names;
    jSimpleArchive (file.getFullPathName()).findFiles ("*", names);
    EXPECT_EQ (names.joinIntoString (" "), "top/b.txt top/a/c.txt");
}

// The number rises just when a file is newer than buildnumber.txt. The first call creates it with
// 1, the second finds nothing changed, and a later edit turns 41 into 42.
TEST_F (ArchiveTest, BuildNumberFollowsChanges)
{
    const auto source = write ("bank/a.txt", "a");
    const auto bank = source.getParentDirectory(), number = bank.getChildFile ("buildnumber.txt");
    ASSERT_TRUE (bumpFolderBuildNumber (bank).wasOk());
    EXPECT_EQ (number.loadFileAsString(), "1");
    ASSERT_TRUE (bumpFolderBuildNumber (bank).wasOk());
    EXPECT_EQ (number.loadFileAsString(), "1");

    number.replaceWithText ("41");
    // An hour ahead is clearly newer. The current time might equal that of the number file written
    // a moment ago.
    source.setLastModificationTime (juce::Time::getCurrentTime() + juce::RelativeTime::hours (1));
    ASSERT_TRUE (bumpFolderBuildNumber (bank).wasOk());
    EXPECT_EQ (number.loadFileAsString(), "42");
}
