/*
 * Starts and ends the whole application inside the test process, several times where needed, to
 * check what survives from one run to the next. Tests act on the engine or the windows while it
 * runs, then look at the files, at the next start or at the messages that were caught. The data
 * folder is moved away in some tests and has to be back in place at their end, since others use it
 * too.
 */
#include "app/standalone/app.h"
#include "app/standalone/silentcard.h"
#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/componentdialogs.h"
#include "gui/circuiteditor/componentvalues.h"
#include "gui/editor/editorfixture.h"

namespace
{
/** The whole program, started in a data folder of its own on a machine without a sound card. */
class Program : public testing::Test
{
protected:
    // With an empty ALSA configuration and no JACK server, no device can be opened. Deleting the
    // live preset makes the first start that of a newcomer.
    Program()
    {
        // Nobody's loudspeakers shall play this.
        setenv ("ALSA_CONFIG_PATH", "/dev/null", 1);
        setenv ("JACK_DEFAULT_SERVER", "none", 1);
        setenv ("JACK_NO_START_SERVER", "1", 1);
        setSharedFolder (getDataFolder());
        getLivePresetFile().deleteFile();
    }

    // Both settings are global and would otherwise reach the tests that follow.
    ~Program() override
    {
        setStandaloneMode (false);
        setUserDoor (otherDoor);
    }

    /** Starts it, lets a player do something with what plays, and ends it as the system does. */
    void run (const std::function<void (jcEngine&)>& play)
    {
        // The program lives as long as this call, so calling run() again is a real second start.
        theApp program;
        program.initialise ({});
        jEngineGUI* editor = nullptr;
        waitUntil (
            [&editor]
            {
                editor = findComponent<jEngineGUI> ([] (auto&) { return true; });
                return editor != nullptr;
            });
        ASSERT_NE (editor, nullptr);
        play (editor->getEngine());
        program.shutdown();
    }

    struct ListeningDoor : UserDoor
    {
        juce::StringArray heard;
        void notify (const juce::String&, const juce::String& text) override { heard.add (text); }
        // The answer is never given, so whatever depends on it doesn't go on.
        void ask (const UserQuestion& question, Answer) override { heard.add (question.text); }
    };
    std::shared_ptr<ListeningDoor> door = std::make_shared<ListeningDoor>();
    // Has to stay below door: members are initialised in the order of their declaration, and this
    // one installs the door and keeps the former one for the destructor.
    std::shared_ptr<UserDoor> otherDoor = setUserDoor (door);
};
} // namespace

TEST_F (Program, BringsBackWhatPlayedLast)
{
    run (
        [this] (jcEngine& engine)
        {
            EXPECT_GT (engine.getModuleCount (0, jEngineGUI::amps), 0) << "a newcomer hears the first preset";
            engine.setValue ("outputadjustdb", -7.0, true, true);
            EXPECT_TRUE (waitUntil ([this] { return !door->heard.isEmpty(); }));
            EXPECT_TRUE (door->heard[0].startsWith ("No audio device could be opened"));
        });
    // The second start shows that the unsaved change was kept. The third shows that a restored
    // state is kept again, although nobody touched it in between.
    for (const auto* const start : { "second", "third" })
        run (
            [start] (jcEngine& engine)
            {
                EXPECT_EQ ((double) engine.getValue ("outputadjustdb"), -7.0) << start;
                EXPECT_TRUE (engine.isPresetModified()) << "the preset wasn't saved before the " << start << " start";
            });

    // A live preset that can't be read must not stop the start: the first preset comes up, and the
    // damaged file is kept under another name.
    getLivePresetFile().replaceWithText ("damaged");
    run ([] (jcEngine& engine) { EXPECT_GT (engine.getModuleCount (0, jEngineGUI::amps), 0); });
    const auto kept = getSharedFile ("K5_livepreset.damaged");
    EXPECT_TRUE (kept.existsAsFile());
    EXPECT_TRUE (door->heard.joinIntoString ("\n").contains ("It was kept as " + kept.getFullPathName()));
    kept.deleteFile();
}

TEST_F (Program, KeepsWhatIsChosenInACircuitsDialogAsItEnds)
{
    // Looks the circuit up anew in each run, because the engine is another one after a restart.
    const auto findCircuit = [] (jcEngine& engine) -> II_circuit&
    {
        for (auto* const circuit : engine.getModule (0, jEngineGUI::amps, 0)->getCircuits())
            if (circuit->getParameterRaw ("R4").isInt64())
                return *circuit;
        throw std::runtime_error ("The amplifier has no R4");
    };
    juce::String chosen;
    run (
        [&] (jcEngine& engine)
        {
            auto* const window = findComponent<jEngineGUI> ([] (auto&) { return true; });
            auto* const dialog =
                openComponentDialog (schematicElementKind::resistor, { findCircuit (engine), "R4", window, nullptr });
            // The list is recognised by its nine entries. Sending the notification synchronously
            // makes the choice take effect before the label is read.
            findComponent<juce::ComboBox> ([] (auto& list) { return list.getNumItems() == 9; }, dialog)
                ->setText ("10Meg", juce::sendNotificationSync);
            // The dialog is left open on purpose; the program ends with it, and the choice has to
            // be in the live preset all the same.
            chosen = findComponent<juce::Label> ([] (auto& label) { return label.getText().endsWith ("MOhm"); }, dialog)
                         ->getText();
        });
    run (
        [&] (jcEngine& engine)
        {
            EXPECT_EQ (formatResistorValue (toE24ComponentCode (findCircuit (engine).getParameterRaw ("R4"))), chosen);
            EXPECT_TRUE (engine.isPresetModified());
        });
}

TEST_F (Program, AsksBeforeItEndsWithoutItsDataFolder)
{
    const auto folder = getSharedFolder(), away = folder.getSiblingFile ("pulled out");
    run (
        [&] (jcEngine&)
        {
            // From here on the program runs without its data folder. The option written next must
            // not create it again.
            ASSERT_TRUE (folder.moveFileTo (away));
            writeOptionFlag ("bAlwaysOnTopPlugins", true);
            juce::JUCEApplication::getInstance()->systemRequestedQuit();
        });
    EXPECT_FALSE (folder.exists()) << "nothing may be saved where the disk was";
    // Puts the folder back for the tests that follow.
    EXPECT_TRUE (away.moveFileTo (folder));
    EXPECT_TRUE (door->heard[door->heard.size() - 1].endsWith ("isn't there any more."));
}

TEST_F (Program, KeepsTheChoiceOfADeviceEvenIfItCrashesLater)
{
    // Declared outside run(), so that the card is there until the program has ended.
    const SilentCard card;
    const auto file = getSharedFile ("livedevices.xml");
    file.deleteFile();
    run (
        [&file] (jcEngine&)
        {
            findComponent<theWindow> ([] (auto&) { return true; })->say ("audioMidiSettings", {}, {}, {});
            auto* const rates = findComponent<juce::ComboBox> ([] (auto& box) { return box.getText() == "48000 Hz"; });
            ASSERT_NE (rates, nullptr);
            EXPECT_FALSE (file.existsAsFile()) << "the machine's own isn't the player's choice";
            // The ids in this list are the rates in Hz.
            rates->setSelectedId (44100);
            // Checked while the program still runs: if the file were written at the end only, a
            // crash would lose the choice.
            EXPECT_TRUE (waitUntil ([&file] { return file.loadFileAsString().contains ("Rate=\"44100"); }));
        });
    file.deleteFile();
}

TEST_F (Program, ReplacesNothingInADataFolderThatComesAfterItsStart)
{
    const auto folder = getSharedFolder(), away = folder.getSiblingFile ("not yet there");
    const auto devices = getSharedFile ("livedevices.xml"), preset = getLivePresetFile();
    // The text marks both files, so that any overwriting shows at the end.
    for (const auto& file : { devices, preset })
        file.replaceWithText ("of the last evening");
    ASSERT_TRUE (folder.moveFileTo (away));
    // Copied into a string, as the pointer from getenv may not outlast the following setenv.
    const juce::String home = getenv ("HOME");
    setenv ("HOME", "/dev/null", 1); // where the tester's own data folder is named
    {
        theApp program;
        program.initialise ({});
        EXPECT_TRUE (waitUntil ([] { return findComponent<theWindow> ([] (auto&) { return true; }) != nullptr; }));
        // The folder returns after the start, when the program couldn't read these files. Its
        // shutdown must not replace them with the defaults it runs on.
        EXPECT_TRUE (away.moveFileTo (folder));
        setSharedFolder (folder);
        program.shutdown();
    }
    setenv ("HOME", home.toRawUTF8(), 1);
    for (const auto& file : { devices, preset })
    {
        EXPECT_EQ (file.loadFileAsString(), "of the last evening") << file.getFileName();
        file.deleteFile();
    }
}
