// The menu of a module, and the presets of modules in files.

#include "gui/editor/editorfixture.h"

namespace
{
// Adds nothing to the fixture, but gives the tests below a suite name of their own.
class ModuleMenu : public EditorFixture
{
};
} // namespace

TEST_F (ModuleMenu, DoesWhatItsLinesSay)
{
    auto& effect = add ("Saltmarsh", jEngineGUI::effects);
    open();
    editor->setShownView (0, jEngineGUI::effects);
    // The height of the open panel, against which folding and opening are measured.
    const int height = getPanel (effect).getHeight();

    choose (effect, { "Fold up GUI" });
    EXPECT_LT (getPanel (effect).getHeight(), height / 2);
    // The line changes its text with the state of the panel, so this one can be found only while
    // the panel is folded. The lines for bypassing and enabling work the same way.
    choose (effect, { "Expand GUI" });
    EXPECT_EQ (getPanel (effect).getHeight(), height);
    choose (effect, { "Fold up GUI" });
    mouse.click (getPanel (effect));
    EXPECT_EQ (getPanel (effect).getHeight(), height) << "a click opens it";

    choose (effect, { "Bypass module" });
    EXPECT_FALSE (effect.isEnabled());
    choose (effect, { "Enable module" });
    EXPECT_TRUE (effect.isEnabled());

    EXPECT_EQ (effect.getChannelsInUse(), 2);
    choose (effect, { "Run in mono" });
    EXPECT_EQ (effect.getChannelsInUse(), 1);

    // Two texts lead through a submenu: the first opens it, the second chooses in it.
    choose (effect, { "Quality mode...", "Never resample" });
    EXPECT_EQ (effect.getResamplePreference(), 0);

    // Comes last because effect refers to the very module that is deleted here.
    choose (effect, { "Delete this module" });
    EXPECT_EQ (list (jEngineGUI::effects), "");
}

TEST_F (ModuleMenu, ASlowClickChoosesNothing)
{
    auto& amp = add ("Jackdaw 15", jEngineGUI::amps);
    open();
    // Dividing by the scaling that already applies keeps the menu equally large on every screen:
    // with a scaling of 2 the factor becomes 1.25.
    editor->setScaleFactor ((float) (2.5 / getGuiScaling (editor.get()))); // a menu higher than half of the screen
    editor->setShownView (0, jEngineGUI::amps);
    wait (100);
    giveKeyboard (*editor);
    // Opens the menu from several heights, since where it finds room depends on where the click
    // was.
    for (const int y : { 320, 360, 480 })
    {
        mouse.moveTo (getPanel (amp), { getPanel (amp).getWidth() / 3, y });
        mouse.press (juce::ModifierKeys::rightButtonModifier);
        // The button is released without moving the mouse. If the menu lay under the pointer, this
        // release would choose the line there, so its bounds must not contain the pointer.
        mouse.release();
        ASSERT_NE (findMenuLine ("Delete this module"), nullptr);
        const auto* const menu = findMenuLine ("Delete this module")->getParentComponent();
        EXPECT_FALSE (menu->getScreenBounds().contains (juce::Desktop::getMousePosition())) << y;
        juce::PopupMenu::dismissAllActiveMenus();
        // Lets the old menu disappear, so that the next round can't find its lines.
        wait (50);
    }
}

TEST_F (ModuleMenu, OpensOverLabelsToo)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    // A label that only displays something covers part of the panel. A right click on it must
    // still open the menu of the module.
    auto* const label =
        findComponent<jControl> ([] (jControl& control) { return control.isDisplayOnly(); }, &getPanel (pedal));
    ASSERT_NE (label, nullptr);
    mouse.rightClick (*label);
    clickMenuLine ("Bypass module");
    EXPECT_FALSE (pedal.isEnabled());
}

TEST_F (ModuleMenu, LeavesTheMarkersOfASplitInTheirPlaces)
{
    // The chain holds the two numbered markers of a split and its plain end marker, in this order.
    // The menu is opened on the first one.
    auto& marker = add ("Fork [1]", jEngineGUI::stomps);
    add ("Fork [2]", jEngineGUI::stomps);
    add ("Fork", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);

    openMenu (marker);
    EXPECT_EQ (findMenuLine ("Module presets..."), nullptr);
    EXPECT_EQ (findMenuLine ("Quality mode..."), nullptr);
    EXPECT_EQ (findMenuLine ("Move this module..."), nullptr); // it is there, but can't be chosen
    EXPECT_NE (findMenuLine ("Bypass module"), nullptr);
    clickMenuLine ("Delete this module");
    EXPECT_TRUE (waitUntil ([this] { return list (jEngineGUI::stomps) == ""; })); // all of the split goes
}

TEST_F (ModuleMenu, PresetsAreReplacedOnlyWhenThePlayerAgrees)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    const auto folder = getDataFolder().getChildFile ("module presets/Verdell");
    const auto preset = folder.getChildFile ("lead.kormodule");
    folder.createDirectory();
    // This text is no real preset; it only shows whether the file has been overwritten.
    preset.replaceWithText ("precious");

    // The player doesn't type the extension.
    const auto save = [&] (const char* answer)
    {
        // Goes the whole way through the menu and the file chooser, then answers the question
        // about the existing file. That question can come only if the extension is added before
        // the check, as "lead" itself doesn't exist.
        choose (pedal, { "Module presets...", "Save..." });
        chooseFile (folder.getChildFile ("lead"));
        press (answer);
    };
    // This value goes into the preset. It is changed to 0.75 before loading, so finding 0.25 again
    // proves that the file was read.
    pedal.setParameter ("DRIVE", 0.25);
    choose (pedal, { "Module presets...", "Save..." });
    auto* const chooser = findComponent<juce::FileChooserDialogBox> ([] (auto&) { return true; });
    ASSERT_NE (chooser, nullptr);
    // Converted to the coordinates of the editor, as the chooser's own bounds say nothing about
    // where it lies there.
    const auto area = editor->getLocalArea (chooser, chooser->getLocalBounds());
    EXPECT_TRUE (editor->getLocalBounds().contains (area)) << area.toString();
    EXPECT_GT (area.getWidth(), editor->getWidth() * 3 / 4) << "it has the size of everything else";
    const auto canType = []
    { return dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent()) != nullptr; };
    EXPECT_TRUE (waitUntil (canType)) << "the name can be typed at once";
    // Escape leaves the chooser without saving. Waiting until it is gone keeps save() from meeting
    // this one instead of its own.
    editor->getPeer()->handleKeyPress (juce::KeyPress::escapeKey, 0);
    EXPECT_TRUE (
        waitUntil ([] { return findComponent<juce::FileChooserDialogBox> ([] (auto&) { return true; }) == nullptr; }));

    save ("Cancel");
    EXPECT_EQ (preset.loadFileAsString(), "precious");
    save ("Replace");
    EXPECT_NE (preset.loadFileAsString(), "precious");
    // A single file shows that saving replaced the preset and didn't put a "lead" without
    // extension beside it.
    EXPECT_EQ (folder.getNumberOfChildFiles (juce::File::findFiles), 1);

    pedal.setParameter ("DRIVE", 0.75);
    choose (pedal, { "Module presets...", "Load..." });
    chooseFile (preset);
    ASSERT_EQ (list (jEngineGUI::stomps), "Verdell");
    // The module is fetched from the engine again, because loading may put a new one in its place
    // and pedal would then refer to the old one. 0.25 is exact in binary, so no tolerance is
    // needed.
    EXPECT_EQ ((double) getEngine().getModule (0, jEngineGUI::stomps, 0)->getParameter ("DRIVE"), 0.25);
}

TEST_F (ModuleMenu, TheImpulseLoaderTakesThePlayersOwnRecordings)
{
    auto& loader = add ("Impulse Loader", jEngineGUI::amps);
    open();
    editor->setShownView (0, jEngineGUI::amps);
    const auto impulses = getDataFolder().getChildFile ("impulses"), own = impulses.getChildFile ("User Impulses"),
               recording = getDataFolder().getChildFile ("My cabinet.wav");
    // Copies some impulse that is already there to a place outside the impulses folder, where a
    // player's own file might lie.
    ASSERT_TRUE (impulses.findChildFiles (juce::File::findFiles, true, "*.wav").getFirst().copyFileTo (recording));

    // Cleared so that the check below shows that the import itself marks the preset as modified.
    getEngine().setPresetModified (false);
    mouse.click (getControl (loader, "import_user_irs"));
    chooseFile (recording);
    // The parameter holds the path of the copy, relative to the data folder, and not that of the
    // file chosen.
    EXPECT_TRUE (waitUntil (
        [&loader] { return loader.getParameter ("FILE") == juce::var ("impulses/User Impulses/My cabinet.wav"); }))
        << "it plays at once";
    EXPECT_TRUE (own.getChildFile ("My cabinet.wav").existsAsFile());
    EXPECT_TRUE (getEngine().isPresetModified());

    const auto broken = recording.getSiblingFile ("Broken.wav");
    // Only the first four bytes of a WAV file, so the name fits but there is no sound to read.
    broken.replaceWithText ("RIFF");
    mouse.click (getControl (loader, "import_user_irs"));
    chooseFile (broken);
    EXPECT_TRUE (waitUntil ([this] { return findDialog() != nullptr; })) << "he is told";
    // A failed import keeps the impulse that was loaded before and leaves no copy among the
    // player's own.
    EXPECT_EQ (loader.getParameter ("FILE").toString(), "impulses/User Impulses/My cabinet.wav");
    EXPECT_FALSE (own.getChildFile ("Broken.wav").exists());
    own.deleteRecursively();
    recording.deleteFile();
    broken.deleteFile();
}
