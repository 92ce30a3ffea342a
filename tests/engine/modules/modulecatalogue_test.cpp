/*
 * Writes small module archives into a temporary folder, scans it and checks which modules the
 * catalogue lists, how it finds them and what it says about those it leaves out. Archives have to
 * be installed, and their file times changed, before the scan that reads them. The last test uses
 * the same kind of folder for importing impulse files and compares file contents and error texts.
 */
#include "engine/modules/modulecatalogue.h"
#include "engine/modules/moduleworld.h"
#include "engine/modules/userimpulses.h"
#include "folders.h"
#include "storage/simplearchivecreate.h"
#include <gtest/gtest.h>

/** A folder that goes when the test ends. */
struct FolderTest : testing::Test, ModuleWorld
{
    ~FolderTest() override { folder.deleteRecursively(); }

    // Only a name that isn't taken yet; the folder itself comes into being when something is
    // written into it.
    const juce::File folder = juce::File::createTempFile ("modules");
};

struct ModuleCatalogue : FolderTest
{
    /** The archive's name says what is in it. */
    void install (const juce::String& meta, const juce::String& circuitNetwork = wire(), const juce::String& date = {})
    {
        // Archives are numbered in the order of installation, so the second one is sub/2.sa, and
        // the tests refer to it by that number.
        jSimpleArchiveCreate archive (folder.getChildFile ("sub").getChildFile (juce::String (++count) + ".sa"));
        const auto add = [&archive] (const char* entry, const juce::String& text) {
            archive.addItem (entry, { text.toRawUTF8(), text.getNumBytesAsUTF8() });
        };
        add ("meta.xml", "<Module " + meta + "/>");
        add ("circuitnetwork.xml", circuitNetwork);
        add ("gui_rack.xml", "<panel/>");
        // Without a date the entry is left out altogether, which gives an undated module.
        if (date.isNotEmpty())
            add ("bdr.txt", date);
        // A failed assertion leaves only this function, and the test that called it goes on.
        ASSERT_TRUE (archive.write());
    }

    moduleCatalogue catalogue;
    int count = 0;
};

TEST_F (ModuleCatalogue, ListsWhatTheProgramCanPlay)
{
    // The blank and the line break around the date do no harm. The day itself is still accepted,
    // while 24.01.24 below is already too new.
    install ("name='beta' UUID='B'", wire(), " 24.01.23\n");
    // Capitals in a circuit's name don't keep a module off the list, but those in the name of the
    // root element further down do.
    install ("name='Alpha' UUID='A'", wire().replace ("'test'", "'TEST'"));
    install ("name='hidden' bVisibleInsideK4='0'");
    install ("name='too new'", wire(), "24.01.24");
    install ("name='unknown circuit'", wire().replace ("'test'", "'fuzz'"));
    install ("name='future circuit'", wire().replace ("'test'", "'test future'"));
    install ("name='other network'", wire().replace ("circuitnetwork", "CircuitNetwork"));
    folder.getChildFile ("broken.sa").replaceWithText ("no archive");

    catalogue.scan (folder);
    // Eight files were written. The hidden module, the one that is too new, the two with unusable
    // circuits, the one with another root element and the broken file are left out.
    ASSERT_EQ (catalogue.size(), 2);
    // Alpha was installed second, so the list doesn't follow the order of installation.
    EXPECT_EQ (catalogue.getEntry (0)->name, "Alpha");
    EXPECT_EQ (catalogue.getEntry (1)->name, "beta");
    EXPECT_EQ (catalogue.getEntry (2), nullptr);
    EXPECT_EQ (catalogue.getEntry (-1), nullptr);
    // The sixth archive is the one with the future circuit; it is asked for by its file name
    // without the extension.
    EXPECT_TRUE (catalogue.explainMissing ("6").contains ("its circuit test future is dated 300101"));
    EXPECT_TRUE (catalogue.getEntry (0)->hasRackGui && !catalogue.getEntry (0)->hasPedalGui);
    EXPECT_EQ (catalogue.getEntry (0)->presetFamilyMerit, 100);
}

TEST_F (ModuleCatalogue, FindsModulesByThemselvesAndByFamily)
{
    // Two modules share a family that they spell differently, and Zero has the same letter as its
    // own identifier, so a lookup has to decide which meaning counts.
    install ("name='One' UUID='1' PresetFamilyUUID='f' categories='Amps|Speakers'");
    install ("name='Two' UUID='2' PresetFamilyUUID='F'");
    install ("name='Zero' UUID='f'");
    catalogue.scan (folder);

    EXPECT_EQ (catalogue.findByUuid ("F")->name, "Zero") << "a module's own identifier comes first";
    // Here the family wins, unlike in findByUuid: f leads to One, its first member, and not to
    // Zero.
    EXPECT_EQ (catalogue.resolveModuleUuid ("f"), "1");
    // An identifier that nobody has comes back unchanged.
    EXPECT_EQ (catalogue.resolveModuleUuid ("x"), "x");
    EXPECT_EQ (catalogue.getPresetFamilyUuid ("2"), "F");
    // The answer is spelled as in an archive and not as in the question.
    EXPECT_EQ (catalogue.getPresetFamilyUuid ("F"), "f");
    EXPECT_TRUE (catalogue.hasCategory ("1", "speakers"));
    EXPECT_FALSE (catalogue.hasCategory ("2", "speakers"));
    EXPECT_EQ (catalogue.getUuidByName ("two"), "2");
    EXPECT_EQ (catalogue.openModuleArchive ("x", nullptr), nullptr);
    EXPECT_TRUE (catalogue.openModuleArchive ("1", nullptr)->fileExists ("gui_rack.xml"));
}

TEST_F (ModuleCatalogue, KnowsAModuleByItsNewNameOnly)
{
    install ("name='New' UUID='one'");
    install ("name='Old' UUID='ONE'");
    install ("name='Nameless'");
    install ("name='Nameless too'");
    // Both archives have the same identifier apart from capitals. Making the second a day older
    // lets the first win by its date, which would otherwise be almost equal.
    folder.getChildFile ("sub/2.sa")
        .setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::days (1));
    catalogue.scan (folder);
    // Old is dropped in favour of New, but the two without an identifier both stay, so an empty
    // one doesn't make modules duplicates.
    EXPECT_EQ (catalogue.size(), 3);
    EXPECT_EQ (catalogue.getNameByUuid ("one"), "New");
    EXPECT_TRUE (catalogue.explainMissing ("2").endsWith ("it is called New now"));
}

TEST_F (FolderTest, ImportingImpulsesReplacesFilesButNeverLosesThem)
{
    const auto library = folder.getChildFile ("User Impulses"), source = folder.getChildFile ("cab.opus"),
               imported = library.getChildFile ("cab.opus"),
               recording = getSourceFolder().getChildFile ("tests/audio/files/stereo.opus");
    folder.createDirectory();
    ASSERT_TRUE (recording.copyFileTo (source));
    imported.create();
    // Content that differs from the recording, so that the comparison after the import proves that
    // the file was replaced.
    imported.replaceWithText ("old");

    EXPECT_EQ (importUserImpulses ({ source }, library), "");
    EXPECT_TRUE (imported.hasIdenticalContentTo (recording));

    // A file that is already there, one that is gone, and one that is broken.
    const juce::String failed ("Some files failed import\nThe following files failed to import:\n");
    // Only gone.wav is reported: importing a file onto itself is no failure.
    EXPECT_EQ (importUserImpulses ({ imported, folder.getChildFile ("gone.wav") }, library), failed + "- gone.wav\n");
    source.replaceWithText ("broken");
    EXPECT_EQ (importUserImpulses ({ source }, library), failed + "- cab.opus\n");
    // The source was broken under the same name, yet the good copy from the first import is still
    // there.
    EXPECT_TRUE (imported.hasIdenticalContentTo (recording));
    // The target is a file here, so no directory can be made of it.
    EXPECT_TRUE (importUserImpulses ({ source }, source).startsWith ("Unable to create directory\n"));
}
