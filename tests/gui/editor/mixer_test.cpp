// The mixers of the title bar, and how the sound of an instrument is recorded, named and used again.

#include "engine/matching/actprofile.h"
#include "gui/act/act_description_entry.h"
#include "gui/act/input_act_reset_ir.h"
#include "gui/act/mixerio_forced.h"
#include "gui/act/profilingprogress.h"
#include "gui/editor/editorfixture.h"
#include "gui/framework/controls/fields/jcontrolcomboboxtext.h"
#include "gui/framework/dialogs/messagedialogs.h"

namespace
{
class Mixers : public EditorFixture
{
protected:
    // The folder has to exist before a test writes profiles into it, and the processor must be
    // prepared before play() can send it blocks.
    Mixers()
    {
        profiles.createDirectory();
        processor->prepareToPlay (48000.0, 512);
    }
    ~Mixers() override
    {
        // The editor is closed before its folders are deleted. This destructor runs before that of
        // the fixture, so the engine and the data folder are still there.
        close();
        for (const auto* const own : { "profiles/input", "profiles/input_options" })
            getDataFolder().getChildFile (own).deleteRecursively();
    }

    /** Plays broad noise for half a second. */
    void play()
    {
        // 47 blocks of 512 samples are 24064 samples, or 0.501 s at 48 kHz. The samples lie
        // between -0.25 and 0.25, and each channel gets its own values.
        juce::AudioBuffer<float> block (2, 512);
        juce::MidiBuffer noMidi;
        for (int i = 0; i < 47; ++i)
        {
            // The block is filled anew each time because processBlock writes its output into the
            // same buffer.
            for (int n = 0; n < 512; ++n)
                for (int channel = 0; channel < 2; ++channel)
                    block.setSample (channel, n, 0.5f * (random.nextFloat() - 0.5f));
            processor->processBlock (block, noMidi);
        }
    }

    template <typename Dialog>
    bool playUntilOpen()
    {
        // Recording advances only with the sound that is processed, so every check of the
        // condition first feeds another half second. Waiting without playing would never bring the
        // dialog.
        return waitUntil (
            [this]
            {
                play();
                return findDialog<Dialog>() != nullptr;
            });
    }

    // Looks only inside the given mixer, since a control elsewhere in the editor may have the same
    // map name. A missing control throws, which ends the test with its name instead of a crash on
    // a null pointer.
    jControl& find (juce::Component& mixer, const juce::String& mapName)
    {
        auto* const control = findComponent<jControl> (
            [&] (jControl& candidate) { return candidate.getMapName() == mapName && mixer.isParentOf (&candidate); });
        if (control == nullptr)
            throw std::runtime_error ((mapName + " isn't in the mixer").toStdString());
        return *control;
    }
    jControlComboBoxText& findList (juce::Component& mixer, const juce::String& mapName)
    {
        // The cast to a reference throws std::bad_cast when the control isn't a list, so callers
        // need no check.
        return dynamic_cast<jControlComboBoxText&> (find (mixer, mapName));
    }
    // Puts all entries into one line for comparison, with the disabled ones in parentheses: a
    // disabled A and an enabled B give "(A), B".
    static juce::String list (const jControlComboBoxText& box)
    {
        juce::StringArray texts;
        for (const auto& item : box.box.getItems())
            texts.add (item.isEnabled ? item.text : "(" + item.text + ")");
        return texts.joinIntoString (", ");
    }

    static void choose (jControlComboBoxText& box, const juce::String& text)
    {
        box.box.showText (box.box.getText()); // as when the list opens
        // The synchronous notification lets the listeners of the box run before this returns. A
        // text that isn't in the list chooses nothing and reports nothing, so a test has to check
        // the result itself.
        for (const auto& item : box.box.getItems())
            if (item.text == text)
                box.box.setSelectedId (item.id, juce::sendNotificationSync);
    }

    int getRouting() { return getEngine().getValue ("global_streaming_routing"); }

    const juce::File profiles = getDataFolder().getChildFile ("profiles/input_options");
    // The fixed seed gives the same noise in every run.
    juce::Random random{ 1 };
};
} // namespace

TEST_F (Mixers, InstrumentIsRecordedNamedAndUsed)
{
    open();
    auto& mixer = openDialog<mixerio_forced> ("mixer_in");
    auto& names = findList (mixer, "INPUT_SOURCE_PROFILES");
    // The most recent profile is listed but can't be chosen, as nothing has been recorded yet.
    EXPECT_EQ (list (names), "(Reuse the most recent profile), Record new profile");

    mouse.click (find (mixer, "INPUT_ACT_SETUP"));
    ASSERT_TRUE (waitUntil ([&] { return findDialog<profilingprogress>() != nullptr; }));
    // The routing is 3 while the recording runs and must be back at 0 once it has ended, as
    // checked below.
    EXPECT_EQ (getRouting(), 3) << "only the instrument is heard";
    // The dialog for the name opens when enough sound has come in; the progress dialog then goes
    // by itself.
    ASSERT_TRUE (playUntilOpen<act_description_entry>());
    EXPECT_TRUE (waitUntil ([&] { return findDialog<profilingprogress>() == nullptr; }));
    EXPECT_EQ (getRouting(), 0);

    // Types the name into the text field of the open dialog and closes it as finished. The field
    // is found by its type among the direct children, so the dialog must be open before this is
    // called.
    const auto nameIt = [&] (const juce::String& name)
    {
        auto* const dialog = findDialog<act_description_entry>();
        for (auto* const child : dialog->getChildren())
            if (auto* const field = dynamic_cast<juce::TextEditor*> (child))
                field->setText (name);
        dialog->closeDone();
    };
    nameIt ("Red one");
    EXPECT_TRUE (profiles.getChildFile ("Red one.actprofile").existsAsFile());
    EXPECT_EQ (names.box.getText(), "Red one");
    EXPECT_EQ (getEngine().getValue ("user_profile_description_recent").toString(), "Red one");

    const auto recording = getDataFolder().getChildFile ("profiles/input/Jumbo/Pick.opus");
    recording.getParentDirectory().createDirectory();
    getDataFolder().getChildFile ("profiles/coract_templates/lp_both_pu_short.opus").copyFileTo (recording);
    // The message carries the full path, but the engine must keep the path relative to the data
    // folder, with forward slashes.
    mixer.say ("quick compute", {}, {}, recording.getFullPathName());
    EXPECT_EQ (getEngine().getValue ("pickupprofilefilename").toString(), "profiles/input/Jumbo/Pick.opus")
        << "a preset with it goes to other machines";

    // Opened directly, without a recording before it; nameIt() finds it like any other dialog. The
    // characters | and / can't stand in a file name everywhere, and each becomes a hyphen.
    new act_description_entry (editor.get(), editor.get(), nullptr);
    nameIt ("Red|Blue 1/2");
    EXPECT_TRUE (profiles.getChildFile ("Red-Blue 1-2.actprofile").existsAsFile()) << "as files can be called";
}

TEST_F (Mixers, SavedInstrumentGoesOnceThePlayerIsSure)
{
    // A flat spectrum will do, since this test looks at the files and the lists and not at the
    // sound.
    alignedbuffer<double> spectrum (64);
    spectrum.fill (1.0);
    open();
    for (const auto* const button : { "mixer_in", "mixer_instrument_modeler" })
    {
        // Both files are written again for each mixer because the round before has deleted Blue.
        // That happens before the dialog opens, so that its list has them from the start.
        for (const auto* const name : { "Blue", "Red" })
            writeActProfile (profiles.getChildFile (name).withFileExtension ("actprofile"), 48000.0, spectrum);
        auto& mixer = openDialog<mixerio_forced> (button);
        auto& names = findList (mixer, "INPUT_SOURCE_PROFILES");
        auto& remove = find (mixer, "user_profile_delete");
        // This entry stands for no file, so there is nothing to delete and the button must be
        // disabled. Choosing Blue below enables it.
        choose (names, "Record new profile");
        EXPECT_TRUE (waitUntil ([&] { return !remove.isEnabled(); })) << button;

        choose (names, "Blue");
        ASSERT_TRUE (waitUntil ([&] { return remove.isEnabled(); })) << button;
        // Cancel comes first on purpose: the round for Delete starts by checking that Blue is
        // still listed, which shows that Cancel kept it.
        for (const auto* const answer : { "Cancel", "Delete" })
        {
            EXPECT_TRUE (list (names).contains ("Blue")) << button;
            mouse.click (remove);
            ASSERT_TRUE (waitUntil ([&] { return findButton (answer) != nullptr; })) << button;
            mouse.click (*findButton (answer));
            // The question has to be gone before the next click, which would otherwise meet the
            // dialog and not the button below it.
            ASSERT_TRUE (waitUntil ([&] { return findDialog<mindlessQuestionDialog>() == nullptr; })) << button;
        }
        EXPECT_FALSE (list (names).contains ("Blue")) << button;
        // The box mustn't go on showing the name of a deleted profile, even when the list no
        // longer has it.
        EXPECT_FALSE (names.box.getText().contains ("Blue")) << button;
        EXPECT_FALSE (profiles.getChildFile ("Blue.actprofile").exists()) << button;
        EXPECT_TRUE (profiles.getChildFile ("Red.actprofile").exists()) << button;
        mixer.closeDone();
        // The next round looks for a dialog of the same type, so this one must be gone first.
        ASSERT_TRUE (waitUntil ([this] { return findDialog<mixerio_forced>() == nullptr; }));
    }
}

TEST_F (Mixers, RecordingThatIsClosedComesToNothing)
{
    open();
    // Starts the recording through the engine's value, without a mixer being open.
    getEngine().setValue ("pickupprofilenow", 1, true, true);
    play();
    ASSERT_NE (findDialog<profilingprogress>(), nullptr);
    findDialog<profilingprogress>()->closeDone();
    // Closing the dialog puts the routing back at once, without further sound.
    EXPECT_EQ (getRouting(), 0);
    // 24 calls give about 12 s of sound. If the recording still ran in secret, it would go on with
    // this and could ask for a name.
    for (int i = 0; i < 24; ++i)
        play();
    wait (100);
    EXPECT_EQ (findDialog(), nullptr);
    EXPECT_LT ((double) getEngine().getValue ("pickupprofileprogress"), 1.0);
}

TEST_F (Mixers, WhoeverOnlyLooksChangesNothing)
{
    open();
    // Clears the mark first, so that a mark found later can only come from opening or closing a
    // mixer.
    getEngine().setPresetModified (false);
    for (const auto* const button : { "mixer_in", "mixer_out", "mixer_instrument_modeler" })
    {
        openDialog<mixerio_forced> (button).closeDone();
        ASSERT_TRUE (waitUntil ([this] { return findDialog<mixerio_forced>() == nullptr; }));
        // Gives updates that arrive after the closing a chance to set the mark before it is
        // checked.
        wait (100);
        EXPECT_FALSE (getEngine().getPresetNameWithModifiedMark().contains (" *")) << button;
    }
}

TEST_F (Mixers, InstrumentModelerAppliesOnlyWhatIsThere)
{
    const auto jumbo = getDataFolder().getChildFile ("profiles/input/Jumbo");
    jumbo.createDirectory();
    // Empty files are enough, as only their names count here. "Pick.near.opus" must appear as
    // "Pick", and "example 1.opus" must not appear at all.
    for (const auto* const name : { "Fingers.opus", "Pick.near.opus", "example 1.opus" })
        jumbo.getChildFile (name).create();
    // Set before the editor opens, so that the mixer meets a value that is none of its
    // instruments. The configurations must then stay empty until the player chooses one.
    getEngine().setValue ("im m_cTargetInstrument", "../../presets", true, true);
    open();
    auto& mixer = openDialog<mixerio_forced> ("mixer_instrument_modeler");
    auto &targets = findList (mixer, "dropdown_select_target"),
         &configurations = findList (mixer, "dropdown_instrument_configuration");
    EXPECT_EQ (list (targets), "Jumbo");
    EXPECT_EQ (list (configurations), "") << "the preset names no instrument";

    auto& apply = find (mixer, "apply_instrument_modeler");
    choose (findList (mixer, "INPUT_SOURCE_PROFILES"), "Record new profile");
    choose (targets, "Jumbo");
    // Both the comma and the space separate tokens, so "Fingers, Pick" gives "Fingers", an empty
    // string and "Pick"; hence the empty ones are removed. Sorting makes the check independent of
    // the order in which the folder is read.
    auto names = juce::StringArray::fromTokens (list (configurations), ", ", "");
    names.removeEmptyStrings();
    names.sort (false);
    EXPECT_EQ (names.joinIntoString (" "), "Fingers Pick");
    // An instrument alone isn't enough; the button waits for a configuration too.
    EXPECT_FALSE (apply.isEnabled());
    choose (configurations, "Pick");
    EXPECT_TRUE (apply.isEnabled());
    mouse.click (apply);
    EXPECT_TRUE (waitUntil ([&] { return findDialog<mindlessMessageDialog>() != nullptr; }))
        << "nothing was recorded yet";
    findDialog<mindlessMessageDialog>()->closeDone();

    mouse.click (find (mixer, "record_new_profile"));
    ASSERT_TRUE (playUntilOpen<act_description_entry>());
    findDialog<act_description_entry>()->closeDone(); // without a name
    // Without a name the recording isn't lost: it becomes the most recent profile, which is now
    // the one chosen, and the button stays enabled.
    EXPECT_EQ (findList (mixer, "INPUT_SOURCE_PROFILES").box.getText(), "Reuse the most recent profile");
    EXPECT_TRUE (apply.isEnabled());
}

TEST_F (Mixers, PresetsOfOthersAskForTheOwnInstrument)
{
    // The text file must not show up in the list, which takes only profiles. Blue is empty, and
    // its name is enough to be listed.
    for (const auto* const name : { "Blue.actprofile", "notes.txt" })
        profiles.getChildFile (name).create();
    // Has to be set before chooseInstrumentProfile(), whose dialog is expected right after the
    // call.
    getEngine().setValue ("reset_input_act_on_reload", 1, true, true);
    open().chooseInstrumentProfile();
    auto* const dialog = findDialog<input_act_reset_ir>();
    ASSERT_NE (dialog, nullptr);
    auto& names = findList (*dialog, "use_prerecorded_profile");
    EXPECT_EQ (list (names), "Blue");
    auto* const tutorial = dynamic_cast<juce::HyperlinkButton*> (findButton ("Tutorial..."));
    ASSERT_NE (tutorial, nullptr);
    // The tooltip of the link holds the path of a file, which must exist on this machine.
    EXPECT_TRUE (juce::File (tutorial->getTooltip()).existsAsFile());

    mouse.click (*findButton ("Ask question next time"));
    EXPECT_EQ ((int) getEngine().getValue ("reset_input_act_on_reload"), 0);
    EXPECT_EQ (door->heard.size(), 1);
    mouse.click (names.box);
    EXPECT_TRUE (waitUntil ([] { return findMenuLine ("Blue") != nullptr; }));
    juce::PopupMenu::dismissAllActiveMenus(); // the player thinks better of it
    giveKeyboard (*editor);
    names.box.grabKeyboardFocus(); // as it got it by the click
    // The Down key reaches the closed list after its menu was dismissed. The dialog must survive
    // both; only the choice of a profile at the end closes it.
    editor->getPeer()->handleKeyPress (juce::KeyPress::downKey, 0);
    wait (50);
    ASSERT_EQ (findDialog<input_act_reset_ir>(), dialog);
    choose (names, "Blue");
    EXPECT_TRUE (waitUntil ([&] { return findDialog<input_act_reset_ir>() == nullptr; }));
}
