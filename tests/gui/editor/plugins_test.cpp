// Finding plug-ins of other makers, choosing one, and hiding those that nobody needs.

#include "engine/hosting/jcmodule3rdparty.h"
#include "engine/hosting/testplugin.h"
#include "gui/editor/editorfixture.h"
#include "gui/editor/plugins/editdonotuselist.h"
#include "gui/editor/plugins/pluginmenu.h"
#include "gui/editor/plugins/pluginsearchpathlist.h"

#include <thread>

namespace
{
// Makes an entry for a plug-in that needs no file. All but three fields come from the test
// plug-in, and the path follows from the name: "Hall" gives "/plugins/Hall.test", which is how the
// tests below refer to it in lists of files.
juce::PluginDescription describe (const juce::String& maker, const juce::String& name)
{
    auto plugin = TestPlugin::describe();
    plugin.manufacturerName = maker;
    plugin.name = name;
    plugin.fileOrIdentifier = "/plugins/" + name + ".test";
    return plugin;
}

class Plugins : public EditorFixture
{
protected:
    // The test format is installed before the module and the editor exist, so that both find its
    // plug-in from the beginning.
    Plugins()
    {
        TestFormat::install();
        host = &add ("Plug-in", jEngineGUI::effects);
        open();
        editor->setShownView (0, jEngineGUI::effects);
        wait (50);
    }
    // The list of hidden plug-ins is a file in the shared folder and would otherwise still hide
    // them in the next test.
    ~Plugins() override { getSharedFile ("ignore_plugins_64bit.xml").deleteFile(); }

    void openPluginMenu()
    {
        giveKeyboard (*editor);
        mouse.click (getControl (*host, "LOAD"));
    }

    template <typename Window>
    static bool isOpen()
    {
        return findComponent<Window> ([] (auto&) { return true; }) != nullptr;
    }

    // The module that loads the plug-ins. It belongs to the engine's chain, so the pointer must
    // not be used after the chains are cleared.
    jcModule* host;
};
} // namespace

TEST_F (Plugins, AreChosenFromAMenuAndOpenTheirWindow)
{
    openPluginMenu();
    // With no plug-in loaded there is nothing to remove, so the line is missing.
    EXPECT_EQ (findMenuLine ("Remove \"Moonstone\""), nullptr);
    clickMenuLine ("Tidewater"); // opens what he makes
    clickMenuLine ("Moonstone (Test)");
    EXPECT_EQ (host->getPluginName(), "Moonstone");
    EXPECT_TRUE (waitUntil ([] { return isOpen<juce::GenericAudioProcessorEditor>(); }));

    openPluginMenu();
    clickMenuLine ("Remove \"Moonstone\"");
    EXPECT_TRUE (host->getPluginName().isEmpty());
    // Checked without waiting: the editor of a plug-in must be deleted before its processor, so
    // the window has to be gone by the time the plug-in is.
    EXPECT_FALSE (isOpen<juce::GenericAudioProcessorEditor>()) << "its window goes before it does";
}

TEST_F (Plugins, CloseTheirWindowsThemselvesWhenAnotherThreadTakesThemAway)
{
    // Notes that the window is being deleted and on which thread. It has to outlive the window,
    // which calls it from its destructor.
    struct Witness : juce::ComponentListener
    {
        void componentBeingDeleted (juce::Component&) override
        {
            isGone = true;
            wasMessageThread = juce::MessageManager::existsAndIsCurrentThread();
        }
        bool isGone = false, wasMessageThread = false;
    } witness;
    // Loads the plug-in by its identifier, as this test isn't about the menu.
    host->setParameter ("LOAD", TestPlugin::describe().createIdentifierString());
    giveKeyboard (*editor);
    mouse.click (getControl (*host, "GUI"));
    ASSERT_TRUE (waitUntil ([] { return isOpen<juce::GenericAudioProcessorEditor>(); }));
    findComponent<juce::GenericAudioProcessorEditor> ([] (auto&) { return true; })->addComponentListener (&witness);

    // As for a program change, and in some hosts that close the editor. Many a plug-in would wait for the message
    // thread now.
    std::thread other (
        [this]
        {
            // The lock lets this thread work while the message thread stands still, but it doesn't
            // make it the message thread. That is why the witness can tell the two apart.
            const juce::MessageManagerLock lock;
            getEngine().clearChains();
        });
    // The other thread gets its lock only while this one handles messages, which it does while
    // waiting. Joining before this would leave both waiting for each other.
    EXPECT_TRUE (waitUntil ([&] { return witness.isGone; }));
    EXPECT_TRUE (witness.wasMessageThread);
    other.join();
}

TEST_F (Plugins, AreSearchedByTheirNamesAndThoseOfTheirMakers)
{
    jKnownPluginList list;
    for (const auto& [maker, name] : { std::pair ("", "Lone"),
                                       { "Gull", "Delay 10" },
                                       { "Gull", "Delay 9" },
                                       { "Gull", "Hall" },
                                       { "gull", "Plate" },
                                       { "Ours", "Corvane VST" },
                                       { "Hidden", "Never" } })
        list.addType (describe (maker, name));
    // Hidden by its file and not by its name or maker, so the maker Hidden must vanish from the
    // menu along with its only plug-in.
    list.ignoredFiles.add ("/plugins/Never.test");

    juce::PopupMenu menu;
    fillPluginMenu (list, menu, &getEngine().getArchive());
    juce::StringArray lines;
    // The iterator also goes into the submenus, so the lines of all makers end up in one list.
    for (juce::PopupMenu::MenuItemIterator i (menu, true); i.next();)
        lines.add (i.getItem().text);
    lines.removeString ("Gull");
    lines.removeString ("gull"); // which of them comes first is open
    // Lone has no maker and comes under Other. Delay 9 stands before Delay 10, as numbers are
    // compared by value; by letters it would be the other way round. Makers whose names differ
    // only in case share one submenu, so Plate follows Hall. The Corvane entry is left out
    // although it isn't on the ignored list.
    EXPECT_EQ (lines.joinIntoString ("|"),
               "Quick Search|Other|Lone (Test)|Delay 9 (Test)|Delay 10 (Test)|Hall (Test)|Plate (Test)");

    giveKeyboard (*editor);
    // Shared with the callback, which may still be called when this test has already ended.
    const auto chosen = std::make_shared<int> (-1);
    menu.showMenuAsync ({}, [chosen] (int code) { *chosen = code; });
    wait (300);
    auto* const field = findComponent<juce::TextEditor> ([] (auto& f) { return f.getWidth() > 100 && f.isShowing(); });
    ASSERT_NE (field, nullptr);
    mouse.click (*field);
    ASSERT_TRUE (waitUntil ([field] { return field->hasKeyboardFocus (true); })) << "the player can type there";
    // The letters are sent as key presses, one after the other, so that they take the same way as
    // real typing and only arrive if the field has the keyboard.
    for (const char letter : { 'd', 'e', 'l', 'a', 'y' })
        field->getPeer()->handleKeyPress ((int) letter, (juce::juce_wchar) letter);
    EXPECT_EQ (field->getText(), "delay");
    clickMenuLine ("Gull");
    ASSERT_TRUE (waitUntil ([] { return findMenuLine ("Delay 9 (Test)") != nullptr; }));
    // The line still exists and can be found, but it is shrunk to almost nothing.
    EXPECT_LE (findMenuLine ("Hall (Test)")->getHeight(), 1) << "what isn't found has no place";
    clickMenuLine ("Delay 9 (Test)");
    const auto types = list.getTypes();
    // The code that the menu reports is turned back into an index of the same list of types from
    // which the menu was made.
    EXPECT_EQ (types[juce::KnownPluginList::getIndexChosenByMenu (types, *chosen)].name, "Delay 9");
}

TEST_F (Plugins, AreHiddenFromTheMenuButStillLoaded)
{
    juce::XmlElement found ("KNOWNPLUGINS");
    found.addChildElement (describe ("Tidewater", "Moonstone").createXml().release());
    found.createNewChildElement ("BLACKLISTED")->setAttribute ("id", "/plugins/Broken.test");
    found.createNewChildElement ("BLACKLISTED")->setAttribute ("id", "Corvane.vst3");
    found.addChildElement (describe ("Gull", "Hall").createXml().release());
    found.addChildElement (describe ("Zenith", "Plate").createXml().release());
    // Written before the menu is opened, so that the dialog shows these plug-ins and not those of
    // an earlier scan.
    found.writeTo (getSharedFile ("VST_plugins_64bit.xml"));

    openPluginMenu();
    clickMenuLine ("Manage scanned plug-ins...");
    auto* const dialog = findDialog<editDoNotUseList>();
    ASSERT_NE (dialog, nullptr);
    auto* const table = findComponent<juce::TableListBox> ([] (auto&) { return true; }, dialog);
    // Five entries were written, but one of the two blacklisted ones gets no row.
    ASSERT_EQ (table->getModel()->getNumRows(), 4);
    wait (100);
    const auto getTick = [table] (int row)
    { return dynamic_cast<juce::ToggleButton*> (table->getCellComponent (1, row)); };
    // Row 1 is Moonstone, and row 2 is a blacklisted file without a box to tick.
    ASSERT_NE (getTick (1), nullptr);
    EXPECT_EQ (getTick (2), nullptr) << "a blacklisted file is hidden anyway";
    giveKeyboard (*editor);
    mouse.click (*getTick (1)); // after Gull's
    EXPECT_TRUE (getTick (1)->hasKeyboardFocus (false)) << "which goes to Zenith's when the dialog closes";
    press ("Close");

    const auto hidden = readIgnoredPluginList();
    // Only the plug-in that was unticked is written down; the blacklisted files don't get into
    // this list.
    ASSERT_TRUE (hidden != nullptr && hidden->getNumChildElements() == 1);
    EXPECT_EQ (hidden->getFirstChildElement()->getStringAttribute ("file"), "/plugins/Moonstone.test");
    openPluginMenu();
    // Waiting for Gull first makes sure that the menu is there. Without that, a missing Tidewater
    // could also mean that nothing had opened yet.
    EXPECT_TRUE (waitUntil ([] { return findMenuLine ("Gull") != nullptr; }));
    EXPECT_EQ (findMenuLine ("Tidewater"), nullptr);
    juce::PopupMenu::dismissAllActiveMenus();
    // Hiding concerns only the menu, so a preset that names the plug-in still gets it.
    host->setParameter ("LOAD", TestPlugin::describe().createIdentifierString());
    EXPECT_EQ (host->getPluginName(), "Moonstone");
}

TEST_F (Plugins, AreFoundByAScan)
{
    TestFormat::install (false);
    const auto scanner = getSharedFile ("probehost");
    // A shell script plays the scanner. It goes to its own folder, notes its arguments in "words",
    // prints the path of a plug-in, pauses so that the running scan can be seen, and writes a list
    // with the test plug-in. The null line ending keeps each "\n" as it is; the default would
    // write "\r\n", which the shell doesn't understand.
    scanner.replaceWithText (
        "#!/bin/sh\ncd \"$(dirname \"$0\")\"; echo \"$*\" > words; echo /plugins/Slow.test; sleep 0.5\n"
        "echo '<KNOWNPLUGINS>" +
            TestPlugin::describe().createXml()->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader()) +
            "</KNOWNPLUGINS>' > VST_plugins_64bit.xml\n",
        false, false, nullptr);
    scanner.setExecutePermission (true);
    door->answer = [] (const UserQuestion&) { return 0; };

    openPluginMenu();
    clickMenuLine ("Scan system for (64 bit) VST plug-ins...");
    press ("Rescan all...");
    // The button is there only while the scan runs: first it must appear, then go when the script
    // has ended.
    EXPECT_TRUE (waitUntil ([] { return findButton ("Cancel") != nullptr; }));
    EXPECT_TRUE (waitUntil ([] { return findButton ("Cancel") == nullptr; }));
    // Scanning everything again passes two further words to the scanner. The Return key below must
    // pass only the first.
    EXPECT_EQ (getSharedFile ("words").loadFileAsString().trim(), "VST CLEAR_KNOWN CLEAR_BLACKLIST");
    EXPECT_TRUE (getSharedFile ("VST_folders_64bit.xml").loadFileAsString().contains ("/usr/lib/vst3"));

    openPluginMenu();
    EXPECT_TRUE (waitUntil ([] { return findMenuLine ("Tidewater") != nullptr; }));

    // Return forgets nothing that is known.
    getSharedFile ("words").deleteFile();
    clickMenuLine ("Scan system for (64 bit) VST plug-ins...");
    ASSERT_TRUE (waitUntil ([] { return findButton ("Rescan all...") != nullptr; }));
    auto& window = *findButton ("Rescan all...")->getTopLevelComponent();
    giveKeyboard (window);
    // Sent to the window itself and not to a button, to check what Return does by default there.
    window.getPeer()->handleKeyPress (juce::KeyPress::returnKey, '\r');
    // The file was deleted above, so this text can only come from the second scan. The script is a
    // process of its own, hence the waiting.
    EXPECT_TRUE (waitUntil ([] { return getSharedFile ("words").loadFileAsString().trim() == "VST"; }));
    EXPECT_TRUE (waitUntil ([] { return findButton ("Cancel") == nullptr; }));
    scanner.deleteFile();
}

TEST_F (Plugins, AreLookedForWhereThePlayerSaysUntilTheEditorCloses)
{
    openPluginMenu();
    clickMenuLine ("Scan system for (64 bit) VST plug-ins...");
    press ("+");
    const auto folder = getSharedFile ("modules");
    chooseFile (folder);
    const auto folders = findComponent<PluginSearchPathListComponent> ([] (auto&) { return true; })->getFolders();
    // A folder that the player adds goes to the end of the list.
    EXPECT_EQ (folders[folders.getNumPaths() - 1], folder);

    press ("+");
    ASSERT_TRUE (waitUntil ([] { return isOpen<juce::FileChooserDialogBox>(); }));
    // Closes the editor while the file chooser is still open over the scan window. Both have to go
    // with it.
    close();
    EXPECT_FALSE (isOpen<juce::FileChooserDialogBox>());
    EXPECT_FALSE (isOpen<juce::AlertWindow>());
}

TEST (PluginFolders, KeepThoseOfTheSystemOnTop)
{
    // createTempFile only finds an unused name, so the folders have to be created separately.
    const auto own = juce::File::createTempFile (""), other = juce::File::createTempFile ("");
    own.createDirectory();
    other.createDirectory();
    const auto system = getDefaultPluginFolders ("VST");
    const int first = system.getNumPaths();
    ASSERT_GT (first, 0);

    PluginSearchPathListComponent list ("VST");
    list.setBounds (0, 0, 500, 300);
    list.setFolders (own.getFullPathName() + ";" + system[1].getFullPathName());
    // One of the two folders given belongs to the system and is already listed, so only one is
    // added. With three system folders there would be four in all, with the player's own at index
    // 3.
    ASSERT_EQ (list.getFolders().getNumPaths(), first + 1);
    EXPECT_EQ (list.getFolders()[0], system[0]);
    EXPECT_EQ (list.getFolders()[first], own);

    // Dropped on the rows of the system, the folder must not get in among them; it takes the first
    // place behind them and moves the player's other folder down by one. The path that doesn't
    // exist doesn't come between the two.
    list.filesDropped ({ other.getFullPathName(), "/nowhere" }, 20, 5); // onto the system's
    EXPECT_EQ (list.getFolders()[first], other);
    EXPECT_EQ (list.getFolders()[first + 1], own);
    own.deleteRecursively();
    other.deleteRecursively();
}
