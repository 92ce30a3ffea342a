/*
 * Drives gig mode from outside, with mouse clicks, menu choices and messages, and judges it by the
 * level that arrives at the sound card and by what the controls show. The fixture makes a bank
 * whose presets differ in output level, so that the loudness tells which rig plays. A slot is
 * filled through the browser and sounds once it is clicked or requested by MIDI; while none plays,
 * the rig of the editor is heard. The preset manager is shared with the program, so a test that
 * deletes or saves presets changes what the slots and the browser find.
 */
#include "app/standalone/windowfixture.h"

#include "gui/act/mixerio_forced.h"
#include "gui/editor/browser/bankstrip.h"
#include "gui/editor/browser/presetstrip.h"

namespace
{
/** A bank of presets that do nothing but turn the sound down. */
class GigMode : public WindowFixture
{
protected:
    // Saving stores what the engine is set to at that moment, so the level is set before each
    // save. The order matters: presets[0] is -6 dB, presets[1] -12 dB and presets[2] -18 dB. Back
    // at 0 dB, the rig of the editor plays at full level when the program opens.
    GigMode()
    {
        bank = jPresetManager::getInstance().createBank ("Gig");
        for (const double dB : { -6.0, -12.0, -18.0 })
        {
            getEngine().setValue ("outputadjustdb", dB, true, true);
            presets.add (getEngine().savePresetToBank (bank, juce::String (dB) + " dB", true));
        }
        getEngine().setValue ("outputadjustdb", 0.0, true, true);
        openProgram();
    }

    // The manager is a singleton that outlives the test, so the bank has to be removed here. It is
    // looked up by its id because deleteBank wants a path; if it is gone already, nothing happens.
    ~GigMode() override
    {
        if (const auto made = jPresetManager::getInstance().findBank (bank))
            jPresetManager::getInstance().deleteBank (made->path);
    }

    gigPanel& getPanel() const
    {
        return *findComponent<gigPanel> ([] (auto&) { return true; }, editor.get());
    }
    // The index counts from 0, while messages to the player count from 1. If the control is of
    // another type, the cast to a reference throws std::bad_cast.
    gigSlot& getSlot (int index) const
    {
        return dynamic_cast<gigSlot&> (*getPanel().findControl ("slot_" + juce::String (index)));
    }
    bool isOpen() const
    {
        return findComponent<gigPanel> ([] (auto&) { return true; }, editor.get()) != nullptr;
    }

    // The card has to be open before the click, else the program answers with a message and shows
    // no panel. Throwing ends the test here, before getPanel() could dereference a null pointer.
    void openGigMode()
    {
        openSoundCard();
        mouse.click (getTitleControl ("gigmode"));
        if (!waitUntil ([this] { return isOpen(); }))
            throw std::runtime_error ("There is no gig panel");
    }

    /** Clicks an empty slot and picks a preset for it. */
    void load (int slot, int preset)
    {
        mouse.click (getSlot (slot));
        auto& strip = getRow<bankstrip> ([] (bankstrip& row) { return row.getValue ("bankname") == "Gig"; });
        if ((int) strip.getValue ("unfold") != 1) // that of what plays is open already
        {
            mouse.doubleClick (strip);
            wait (600); // else the next click is a part of it
        }
        mouse.doubleClick (
            getRow<presetstrip> ([&] (presetstrip& row) { return row.getPreset().id == presets[preset]; }));
        // Later clicks are meant for the panel, so the browser has to be gone before this returns.
        if (!waitUntil ([this] { return findDialog() == nullptr; }))
            throw std::runtime_error ("The browser stays open");
    }
    // Rows appear some time after a click, hence the wait. The reference belongs to the browser
    // and is valid only as long as the row exists, so use it at once.
    template <typename Strip, typename Condition>
    static Strip& getRow (Condition isWanted)
    {
        if (!waitUntil ([&] { return findComponent<Strip> (isWanted) != nullptr; }))
            throw std::runtime_error ("The browser doesn't show what is wanted");
        return *findComponent<Strip> (isWanted);
    }

    // What is heard at 0 dB. The factors in the tests are 10^(dB / 20): 0.501 for -6 dB, 0.251 for
    // -12 dB and 0.126 for -18 dB.
    static constexpr float full = SoundCard::toneLevel;
    juce::String bank;
    juce::StringArray presets;
};
} // namespace

TEST_F (GigMode, NeedsASoundCard)
{
    window->say ("toggle_gigmode", {}, {}, {});
    // Comparing the joined text also proves that this was the one message.
    EXPECT_EQ (door->heard.joinIntoString ("\n"), "Please select an audio interface to enable gig mode.");
    EXPECT_FALSE (isOpen());
}

TEST_F (GigMode, PlaysWhatIsClickedWhileEverythingElseGoesOn)
{
    openGigMode();
    listen (300);
    EXPECT_NEAR (listen().quietest, full, 0.01f);

    // Listening spans both loads. The quietest moment is checked because even a short gap would
    // lower it, which the loudest one wouldn't show.
    SoundCard::opened->startListening();
    load (0, 0);
    load (5, 1);
    EXPECT_NEAR (SoundCard::opened->getHeard().quietest, full, 0.01f) << "loading never interrupts";

    mouse.click (getSlot (0));
    wait (300);
    EXPECT_NEAR (listen().loudest, full * 0.501f, 0.01f);
    mouse.click (getSlot (5));
    wait (50);
    EXPECT_NEAR (listen().loudest, full * 0.251f, 0.01f) << "there in a moment";
    // Slot 5 still plays at -12 dB while slot 3 is filled, so the level must not move to that of
    // preset 2.
    load (3, 2);
    EXPECT_NEAR (listen().quietest, full * 0.251f, 0.01f);

    // The footswitch
    player.getMidiMessageCollector().addMessageToQueue (
        juce::MidiMessage::programChange (1, 3).withTimeStamp (juce::Time::getMillisecondCounterHiRes() * 0.001));
    wait (100);
    // The program number is the index of the slot, so program 3 brings the -18 dB preset that was
    // loaded into slot 3.
    EXPECT_NEAR (listen().loudest, full * 0.126f, 0.01f);
    EXPECT_EQ (getGig().getRequestedSlot(), 3);

    // The cross of the one that plays
    auto& slot = getSlot (3);
    // The point is 30 pixels from the right edge and 25 below the top. A press there empties the
    // slot, where a click on the slot itself would play it.
    mouse.moveTo (slot, { slot.getWidth() - 30, 25 });
    mouse.press();
    mouse.release();
    wait (300);
    EXPECT_EQ (getGig().getSlot (3).engine, nullptr);
    EXPECT_NEAR (listen().quietest, full, 0.01f) << "the rig of the editor plays";

    // Without a slot that plays, the level would be full already and the check after leaving would
    // prove nothing.
    mouse.click (getSlot (0));
    wait (300);
    press ("Exit Gig Mode");
    EXPECT_TRUE (waitUntil ([this] { return !isOpen(); }));
    wait (300);
    EXPECT_NEAR (listen().quietest, full, 0.01f);
    EXPECT_FALSE ((int) getTitleControl ("gigmode").getValue ("gigmode"));
    EXPECT_NE (getGig().getSlot (0).engine, nullptr) << "the slots stay loaded";

    // The editor changes and saves the preset that slot 0 holds; the engine of the slot has to
    // follow without being loaded again.
    getEngine().loadPreset ({ bank, presets[0] });
    getEngine().setValue ("outputadjustdb", -9.0, true, true);
    getEngine().saveOverCurrentPreset();
    EXPECT_EQ ((double) getGig().getSlot (0).engine->getValue ("outputadjustdb"), -9.0) << "as it was saved last";
}

TEST_F (GigMode, TheInputMixerActsOnWhatIsHeard)
{
    openGigMode();
    load (0, 0);
    mouse.click (getSlot (0));
    auto& mixer = *findComponent<mixerio_panel> ([] (auto&) { return true; }, &openDialog<mixerio_forced> ("mixer_in"));
    EXPECT_TRUE (waitUntil ([&mixer] { return mixer.ask ("jControl", "tuner_note") == "E 5"; }));
    mixer.say ("jControl", "inputadjustdb", -6.0);
    wait (100);
    // The -6 dB of the preset and the -6 dB at the input add up to -12 dB, a factor of 0.251.
    EXPECT_NEAR (listen().loudest, full * 0.251f, 0.01f);
    EXPECT_EQ ((double) getEngine().getValue ("inputadjustdb"), 0.0) << "the rig of the editor stays as it is";

    mixer.say ("jControl", "record_new_profile");
    EXPECT_TRUE (waitUntil ([this] { return (double) getEngine().getValue ("pickupprofileprogress") > 0.0; }))
        << "the instrument is recorded while a slot plays";
    getEngine().finishInputProfiling (false);

    getGig().clearGigSlot (0);
    wait (500); // its controls ask on
    // With the slot empty, the same open mixer has to act on the rig of the editor. That has 0 dB
    // at its output, so -12 dB at the input gives 0.251 again.
    mixer.say ("jControl", "inputadjustdb", -12.0);
    wait (100);
    EXPECT_NEAR (listen().loudest, full * 0.251f, 0.01f);
}

TEST_F (GigMode, TheTitleNamesWhatIsHeard)
{
    // The name ends at the "^", so a longer name with the same beginning doesn't match. isEdited
    // says whether the rig of the editor is heard: saving over the preset and stepping through
    // presets are enabled just then.
    const auto isTitled = [this] (const juce::String& name, bool isEdited)
    {
        return waitUntil (
            [&]
            {
                return getTitleControl ("current_preset_name").getMapping().value.toString().startsWith (name + "^") &&
                       getTitleControl ("savecurrentpreset").isEnabled() == isEdited &&
                       getTitleControl ("PRESETSTEP").isEnabled() == isEdited;
            });
    };
    getEngine().loadPreset ({ bank, presets[1] });
    openGigMode();
    load (0, 0);
    EXPECT_TRUE (isTitled ("-12 dB", true));
    mouse.click (getSlot (0));
    EXPECT_TRUE (isTitled ("-6 dB", false));

    // A slot that plays what was deleted can be saved anew.
    jPresetManager::getInstance().deletePreset ({ bank, presets[0] });
    EXPECT_TRUE (isTitled ("Unknown name", false));
    mouse.click (getTitleControl ("presetmanager"));
    press ("Save as new preset");
    EXPECT_TRUE (isTitled ("Preset with no name", false));
    // The deleted preset was the first of the bank and the new one takes its place. The slot now
    // refers to it, while the editor keeps its own preset.
    EXPECT_EQ (getGig().getSlot (0).getPresetIds().preset, jPresetManager::getInstance().getPresetIdAt (bank, 0));
    EXPECT_EQ (getEngine().getCurrentPresetIds().preset, presets[1]);

    // Whoever loads a preset wants to hear it.
    mouse.doubleClick (getRow<presetstrip> ([&] (presetstrip& row) { return row.getPreset().id == presets[2]; }));
    EXPECT_TRUE (isTitled ("-18 dB", true));
    // -1 means that no slot is requested, so the editor is heard.
    EXPECT_EQ (getGig().getRequestedSlot(), -1);
}

TEST_F (GigMode, ADoubleClickReachesNoSlotBelowTheBrowser)
{
    openGigMode();
    load (0, 0);
    wait (600); // else it is a double click
    mouse.click (getSlot (1));
    // Slots 0 and 1 are left out because they are filled in this test. Taking 20 pixels off each
    // side keeps the click well inside a slot.
    const auto isBelow = [this] (const juce::Component& part)
    {
        const auto place = part.getScreenBounds().getCentre();
        for (int i = 2; i < jAudioProcessorGigEnabled::slotCount; ++i)
            if (getSlot (i).getScreenBounds().reduced (20).contains (place))
                return true;
        return false;
    };
    auto& row = getRow<presetstrip> ([&] (presetstrip& r) { return isBelow (*r.findControl ("load")); });
    mouse.moveTo (*row.findControl ("load"));
    // The first click loads the preset and closes the browser; the second hits the same place,
    // where now an empty slot lies. If that slot took it, a browser would open again.
    ASSERT_TRUE (mouse.clickAgainWhen ([this] { return findDialog() == nullptr; }));
    wait (100);
    EXPECT_EQ (findDialog(), nullptr) << "the slot below asks for a preset";
    EXPECT_NE (getGig().getSlot (1).engine, nullptr);
}

TEST_F (GigMode, GoesOnWhileTheDiskOfThePresetsComesBack)
{
    openGigMode();
    load (0, 0);
    auto& store = jPresetManager::getInstance();
    // Renaming the folder stands for a disk that is taken out and put back.
    const auto data = getSharedFolder(), away = data.getSiblingFile ("away");
    ASSERT_TRUE (data.moveFileTo (away));
    store.getChangeCount(); // notices it
    ASSERT_TRUE (away.moveFileTo (data));
    getSlot (0).renderControl();
    EXPECT_FALSE (store.isRead()) << "which takes minutes on a slow one: nobody could click on anything";
}

TEST_F (GigMode, EndsAlsoWhenTheSoundCardIsGone)
{
    openGigMode();
    // The button that needs a card to enter the mode has to leave it without one, and without a
    // message.
    devices.closeAudioDevice();
    mouse.click (getTitleControl ("gigmode"));
    EXPECT_TRUE (waitUntil ([this] { return !isOpen(); }));
    EXPECT_TRUE (door->heard.isEmpty()) << door->heard.joinIntoString ("\n");
}

TEST_F (GigMode, SurvivesInFiles)
{
    openGigMode();
    load (1, 0);
    load (2, 1);
    getPanel().say ("jControl", "m_ls_db", 3.0, {});
    const auto folder = getDataFolder().getChildFile ("presets/gigs");
    chooseFromMenu ("File", "Save gig");
    // The name is given with .txt, yet the gig is saved as set1.xml.
    chooseFile (folder.getChildFile ("set1.txt"));
    const auto saved = folder.getChildFile ("set1.xml");
    ASSERT_TRUE (saved.existsAsFile());

    const auto wrong = folder.getChildFile ("wrong.xml");
    // One text is XML with the wrong root, the other can't be parsed. Both have to be refused
    // before the loaded slots are touched.
    for (const auto* const text : { "<preset/>", "no XML at all" })
    {
        wrong.replaceWithText (text);
        chooseFromMenu ("File", "Load gig");
        chooseFile (wrong);
        EXPECT_TRUE (door->heard[door->heard.size() - 1].contains ("is not a gig file"));
        EXPECT_NE (getGig().getSlot (1).engine, nullptr);
    }

    // Slot 1 and the knob are changed so that loading set1.xml has something to bring back.
    getGig().clearGigSlot (1);
    getPanel().say ("jControl", "m_ls_db", -3.0, {});
    // Slot 2 loses its preset. Saving warns of it and loading leaves the slot empty; both messages
    // call it 3.
    jPresetManager::getInstance().deletePreset ({ bank, presets[1] });
    chooseFromMenu ("File", "Save gig");
    chooseFile (folder.getChildFile ("set2.xml"));
    EXPECT_TRUE (door->heard[door->heard.size() - 1].endsWith ("when you load it: 3"));
    chooseFromMenu ("File", "Load gig");
    chooseFile (saved);
    EXPECT_EQ (getGig().getSlot (1).getPresetIds().preset, presets[0]);
    EXPECT_EQ ((double) getPanel().getValue ("m_ls_db"), 3.0) << "the knob shows it";
    EXPECT_EQ (getGig().getSlot (2).engine, nullptr);
    EXPECT_TRUE (door->heard[door->heard.size() - 1].endsWith ("These slots stay empty: 3"));
}
