// The rig changes while the player is in the middle of something: the host or a MIDI program change loads a preset.

#include "gui/editor/editorfixture.h"
#include "gui/editor/title/aboutmodal.h"
#include "gui/framework/dialogs/messagedialogs.h"

#include <atomic>
#include <thread>

namespace
{
// Each test puts modules into the engine, opens the editor and then replaces the rig underneath
// it. What is watched is which windows close, which stay, and when the old panels are deleted. The
// last test does it with a second thread in the part of the host.
class RigChange : public EditorFixture
{
};
} // namespace

TEST_F (RigChange, ClosesWhatWasOpenedForAModule)
{
    add ("Verdell", jEngineGUI::stomps);
    // The preset holds just the one pedal, so each load below ends with the same list but with a
    // new module and a new panel.
    juce::MemoryBlock preset;
    getEngine().getPresetFromEngine (preset);
    open();
    editor->setShownView (0, jEngineGUI::stomps);

    // Each entry pairs the name shown when a check fails with the action that opens something for
    // the pedal it is given.
    const std::pair<const char*, std::function<void (jcModule&)>> things[] = {
        { "its menu", [this] (jcModule& pedal) { openMenu (pedal); } },
        { "a menu below it",
          [this] (jcModule& pedal)
          {
              openMenu (pedal);
              clickMenuLine ("Quality mode...");
          } },
        { "a file chooser",
          [this] (jcModule& pedal) {
              choose (pedal, { "Module presets...", "Load..." });
          } },
        { "a question", [] (jcModule& pedal) { getPanel (pedal).customizeBackgroundImage (true, true); } },
        { "a menu of pictures", [] (jcModule& pedal) { getPanel (pedal).customizeKnobs (true, true); } },
        { "the colour field", [] (jcModule& pedal) { getPanel (pedal).customizeColour(); } },
        { "MIDI learning", [this] (jcModule& pedal) { getPanel (pedal).say ("create midi mapping", "DRIVE", 0, {}); } },
        { "the picker that replaces it", [this] (jcModule& pedal) { choose (pedal, { "Replace this module..." }); } },
        { "a look inside", [this] (jcModule& pedal) { choose (pedal, { "Tweak schematic..." }); } },
        { "the hand that moves it", [this] (jcModule& pedal) { choose (pedal, { "Move this module..." }); } },
        { "a question about the preset",
          [this] (jcModule&) { openDialog<mindlessQuestionDialog> ("clearcurrentpreset"); } },
    };
    // The name open hides the fixture's open() inside this loop: here it is the action of the
    // entry.
    for (const auto& [name, open] : things)
    {
        // The module is looked up afresh in each round, because the load at the end of the round
        // before has replaced it.
        open (*getEngine().getModule (0, jEngineGUI::stomps, 0));
        wait (50);
        // Some of these things are dialogs of the editor and others, such as popup menus, are
        // modal components of JUCE, so both are asked.
        const auto isOpen = [this]
        { return findDialog() != nullptr || juce::Component::getNumCurrentlyModalComponents() > 0; };
        EXPECT_TRUE (isOpen()) << name;

        ASSERT_TRUE (getEngine().setPresetToEngine (preset));
        wait (50);
        // The same question as before the load: it was true then, so a false now means that the
        // load closed the thing and not that it never opened.
        EXPECT_FALSE (isOpen()) << name;
        EXPECT_EQ (list (jEngineGUI::stomps), "Verdell") << name;
        // The new panel has to be visible without another call of setShownView.
        EXPECT_TRUE (getEngine().getModule (0, jEngineGUI::stomps, 0)->getGUI()->isShowing()) << name;
    }
}

TEST_F (RigChange, TheSoundGoesOnWhileOldPanelsAreTakenDown)
{
    // Counts deleted panels in two groups, told apart by whether an operation on the engine is
    // still counted in the locks at that moment. A panel that goes meanwhile would make the sound
    // wait for the work of taking it down.
    struct Witness : juce::ComponentListener
    {
        explicit Witness (const EngineLocks& l) : locks (l) {}
        // JUCE calls this from the component's destructor, so the count is read at the very moment
        // the panel goes.
        void componentBeingDeleted (juce::Component&) override { (locks.operations == 0 ? afterwards : meanwhile)++; }

        const EngineLocks& locks;
        int meanwhile = 0, afterwards = 0;
    } seen (getEngine().getLocks());

    // A listener belongs to one panel only, so each new panel has to be watched again.
    const auto watch = [&] (jcModule& module) { getPanel (module).addComponentListener (&seen); };
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    juce::MemoryBlock preset;
    getEngine().getPresetFromEngine (preset);
    open();
    editor->setShownView (0, jEngineGUI::stomps);

    watch (pedal);
    // After this call the reference pedal must not be used any more. The lines below therefore ask
    // the engine for the module again.
    getEngine().setPresetToEngine (preset);
    watch (*getEngine().getModule (0, jEngineGUI::stomps, 0));
    getEngine().resetModule (getEngine().getModule (0, jEngineGUI::stomps, 0));
    watch (*getEngine().getModule (0, jEngineGUI::stomps, 0));
    getEngine().deleteModule (getEngine().getModule (0, jEngineGUI::stomps, 0));
    // Three panels were watched: one goes with the load, one with the reset and one with the
    // deletion. The counts are read without waiting, so each panel must be gone before its call
    // returns.
    EXPECT_EQ (seen.meanwhile, 0);
    EXPECT_EQ (seen.afterwards, 3);
}

TEST_F (RigChange, LeavesOtherDialogsAlone)
{
    add ("Verdell", jEngineGUI::stomps);
    juce::MemoryBlock preset;
    getEngine().getPresetFromEngine (preset);
    open();
    // This dialog belongs to no module, so the load has no reason to close it.
    openDialog<AboutModal> ("about");
    getEngine().setPresetToEngine (preset);
    wait (50);
    EXPECT_NE (findDialog(), nullptr);
}

// Nothing is expected in words here: the test passes if the editor and the thread of the host get
// through their work without a crash or a deadlock.
TEST_F (RigChange, TheEditorOpensAndClosesWhilePresetsLoadAndSoundPlays)
{
    processor->setPlayConfigDetails (2, 2, 48000.0, 512);
    processor->prepareToPlay (48000.0, 512);
    getEngine().setValue ("LOAD_PRESET_FROM_CURRENT_BANK", 0, false, true);
    // Written by the test's thread and read by the host's, hence atomic.
    std::atomic<bool> hasEnded{ false };
    std::thread host (
        [&]
        {
            juce::AudioBuffer<float> block (2, 512);
            for (int i = 0; !hasEnded; ++i)
            {
                juce::MidiBuffer midi;
                // A program change comes with each fortieth block: block 0 asks for program 0,
                // block 40 for 1, and block 320 for 0 again. With 5 ms of sleep a block, they are
                // at least 200 ms apart.
                if (i % 40 == 0)
                    midi.addEvent (juce::MidiMessage::programChange (1, i / 40 % 8), 0);
                for (int sample = 0; sample < 512; ++sample)
                    for (const int channel : { 0, 1 })
                        block.setSample (channel, sample, 0.1f * (float) std::sin (0.05 * sample));
                processor->processBlock (block, midi);
                juce::Thread::sleep (5);
            }
        });

    for (int i = 0; i < 10; ++i)
    {
        open();
        mouse.click (getTitleControl (i % 2 == 0 ? "stomps_a" : "amps_b"));
        // The window stays for 0, 20, 40, 60 or 80 ms, so that it closes at different moments of a
        // load.
        wait (20 * (i % 5));
        close();
    }
    hasEnded = true;
    // The thread uses variables of this function and the processor, so it must have ended before
    // the resources are released and the function returns.
    host.join();
    processor->releaseResources();
}
