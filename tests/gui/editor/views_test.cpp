// The views of the chains, and the panels in them.

#include "gui/editor/editorfixture.h"

namespace
{
// Most tests fill a chain, open the editor and act with the mouse, then compare parameters or
// positions on the screen. Changes that arrive through the message loop are waited for with
// waitUntil. A few tests drive the editor by its own calls instead, and EditorSize checks plain
// arithmetic without any window.
class Views : public EditorFixture
{
};
} // namespace

TEST_F (Views, ShowWhatPlaysAndTurnItsKnobs)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    // The last argument puts this pedal into the second chain, the one that "stomps_b" shows.
    auto& other = add ("Coal Hole", jEngineGUI::stomps, 1);
    open();
    mouse.click (getTitleControl ("stomps_a"));
    ASSERT_TRUE (waitUntil ([&] { return pedal.getGUI() != nullptr && pedal.getGUI()->isShowing(); }));

    // The knob is set to the middle so that the drag has room upwards. The panel is refreshed by
    // hand, so the drag starts from 0.5 and not from an older value.
    pedal.setParameter ("DRIVE", 0.5);
    getPanel (pedal).refreshControls();
    mouse.moveTo (getControl (pedal, "DRIVE"));
    mouse.press();
    mouse.moveBy (0, -30);
    EXPECT_TRUE (waitUntil ([&] { return (double) pedal.getParameter ("DRIVE") > 0.55; }));
    mouse.release();

    mouse.click (getTitleControl ("stomps_b"));
    ASSERT_TRUE (waitUntil ([&] { return other.getGUI() != nullptr && other.getGUI()->isShowing(); }));
    EXPECT_FALSE (pedal.getGUI()->isShowing());
}

TEST_F (Views, ATreadleFollowsTheHandUpAndDown)
{
    auto& wah = add ("Starling Wah", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    wait (100);
    const auto before = (double) wah.getParameter ("PEDAL");
    mouse.moveTo (getControl (wah, "PEDAL"));
    mouse.press();
    // The hand goes 20 pixels up and later 60 down, which leaves it 40 below its start. The value
    // must therefore first rise above the starting value and then fall below it within a single
    // press.
    mouse.moveBy (30, -20);
    EXPECT_TRUE (waitUntil ([&] { return (double) wah.getParameter ("PEDAL") > before + 0.1; }));
    mouse.moveBy (0, 60);
    EXPECT_TRUE (waitUntil ([&] { return (double) wah.getParameter ("PEDAL") < before - 0.1; }));
    mouse.release();
}

TEST_F (Views, ALearnedKeyIsSeenSavedAndToldToTheHost)
{
    // This first module serves only to give a state tree. With the automation map added to it, the
    // tree goes into the module that is inserted in its place.
    auto state = add ("Part Song", jEngineGUI::stomps).getStateTree ({});
    juce::ValueTree map ("automationmap");
    // Ties KEY, with a range from 0 to 11, to the number 4, the index of the host parameter that
    // is read further down.
    map.appendChild ({ "one", { { "automation_type", 4 }, { "param_map", "KEY" }, { "fMin", 0.0 }, { "fMax", 11.0 } } },
                     nullptr);
    state.appendChild (map, nullptr);
    const auto uuid = moduleCatalogue::getInstance().getUuidByName ("Part Song");
    getEngine().deleteModule (getEngine().getModule (0, jEngineGUI::stomps, 0));
    auto& harmoniser = *getEngine().insertModule (uuid, 0, jEngineGUI::stomps, 0, true, state);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    processor->prepareToPlay (48000, 480);
    // Plays 100 blocks of 480 samples, which is one second at 48000 Hz. The phase is kept from
    // block to block, so the module hears one steady tone.
    const auto playSecond = [this] (double hz)
    {
        juce::AudioBuffer<float> block (2, 480);
        juce::MidiBuffer midi;
        double phase = 0;
        for (int count = 0; count < 100; ++count)
        {
            for (int i = 0; i < 480; ++i, phase += juce::MathConstants<double>::twoPi * hz / 48000)
                for (const int channel : { 0, 1 })
                    block.setSample (channel, i, 0.3f * (float) std::sin (phase));
            processor->processBlock (block, midi);
        }
    };

    const auto* const knob = &getControl (harmoniser, "KEY");
    // The knob must be seen at 0 first, so that the learned values are known to be changes.
    ASSERT_TRUE (waitUntil ([&] { return knob->isShowing() && knob->getMapping().value == juce::var (0); }));
    wait (500);                                                              // the panel comes to rest
    // Keys are counted in semitones: from 110 Hz to 155.563 Hz is six of them, and 5 + 6 = 11.
    for (const auto& [hz, key] : { std::pair{ 110.0, 5 }, { 155.563, 11 } }) // A, then D sharp
    {
        playSecond (hz);
        mouse.click (getControl (harmoniser, "LEARN"));
        // A lambda can't capture a structured binding in C++17, so the key is copied into a name
        // of its own.
        EXPECT_TRUE (waitUntil ([&, expected = key] { return knob->getMapping().value == juce::var (expected); }))
            << hz;
    }
    EXPECT_EQ (harmoniser.getParameter ("KEY"), juce::var (11));
    EXPECT_EQ (harmoniser.getParameter ("KEY_NAME"), juce::var ("D#"));
    // The host sees the value scaled to its range: 11 out of 0 to 11 is 1.
    EXPECT_TRUE (waitUntil ([this] { return processor->getParameters()[4]->getValue() == 1; }));

    juce::MemoryBlock saved;
    processor->getStateInformation (saved);
    // A second processor reads the saved state and runs at another sample rate, so the key must
    // come from the state and not from anything learned here.
    jAudioProcessor other;
    other.setStateInformation (saved.getData(), (int) saved.getSize());
    other.prepareToPlay (96000, 480);
    EXPECT_EQ (other.getEngine().getModule (0, jEngineGUI::stomps, 0)->getParameter ("KEY_NAME"), juce::var ("D#"));
}

TEST_F (Views, TheFirstAmplifierBringsItsCabinet)
{
    open();
    // Goes through the editor's own message, as the cabinet is expected from an insertion by the
    // player. The new module lands at the front of the chain.
    const auto insert = [this] (const char* name)
    { editor->say ("Insert UUID", moduleCatalogue::getInstance().getUuidByName (name), 0, {}); };
    insert ("Jackdaw 15");
    EXPECT_EQ (list (jEngineGUI::amps), "Jackdaw 15, Cabinet");
    // The second amplifier goes before the first and brings no second cabinet.
    insert ("Meridian 30");
    EXPECT_EQ (list (jEngineGUI::amps), "Meridian 30, Jackdaw 15, Cabinet");

    editor->setShownView (0, jEngineGUI::stomps);
    insert ("Verdell");
    insert ("Fork"); // its parts come with it
    EXPECT_EQ (list (jEngineGUI::stomps), "Fork [1], Fork [2], Fork, Verdell");
}

TEST_F (Views, KnowWhatLiesAtAPoint)
{
    std::vector<jcModule*> pedals;
    // Six pedals have the indexes 0 to 5 and make a row long enough to scroll.
    for (const auto* const name : { "Verdell", "Coal Hole", "Ridgeford", "Bucket Line", "Tin Tank", "Skyhook" })
        pedals.push_back (&add (name, jEngineGUI::stomps));
    open();
    editor->setShownView (0, jEngineGUI::stomps);

    const auto& second = *pedals[1]->getGUI();
    const auto middle = editor->getLocalArea (&second, second.getLocalBounds()).getCentre();
    const auto spot = editor->findModuleAtPoint (middle, false);
    EXPECT_EQ (spot.module, pedals[1]);
    EXPECT_EQ (spot.index, 1);
    // The marker for index 1 is a line two pixels wide at the left edge of the second pedal, where
    // a module inserted there would begin.
    const auto marker = editor->getInsertMarkerBounds (*editor, 1, false);
    EXPECT_EQ (marker.getX(), editor->getLocalArea (&second, second.getLocalBounds()).getX());
    EXPECT_EQ (marker.getWidth(), 2);

    // Below the pedals lies none of them, and near the right edge the view scrolls on.
    EXPECT_EQ (editor->findModuleAtPoint ({ middle.x, editor->getHeight() - 5 }, false).index, 6);
    // With true as the last argument a call near the edge also scrolls the view. After 200 of them
    // the second pedal's right edge has passed the place where its middle was.
    for (int i = 0; i < 200; ++i)
        editor->findModuleAtPoint ({ editor->getWidth() - 5, middle.y }, true);
    EXPECT_LT (editor->getLocalArea (&second, second.getLocalBounds()).getRight(), middle.x);
}

TEST_F (Views, AreDrawnAnewForAHostThatWantsThemLarger)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    const auto size = editor->getLocalBounds(), panel = pedal.getGUI()->getLocalBounds();

    openDialog<jpseudomodaldialog> ("about"); // what the player does there comes first
    editor->setScaleFactor (1.2f);
    // The new scale is held back while the dialog is open and takes effect only after it has been
    // closed.
    EXPECT_EQ (editor->getLocalBounds(), size);
    press ("Close");
    EXPECT_TRUE (waitUntil ([&] { return editor->getWidth() > size.getWidth(); }));
    // Two pixels of tolerance leave room for rounding.
    EXPECT_NEAR (pedal.getGUI()->getWidth(), panel.getWidth() * 1.2, 2.0);
    EXPECT_TRUE (pedal.getGUI()->isShowing());

    choose (pedal, { "Module presets...", "Save..." });
    editor->setScaleFactor (1.0f);
    EXPECT_GT (editor->getWidth(), size.getWidth()) << "nor does a file chooser go";
    press ("Cancel");
    // Back at a scale of 1, the size must be exactly the first one, with no rounding left over.
    EXPECT_TRUE (waitUntil ([&] { return editor->getLocalBounds() == size; }));
}

TEST (EditorSize, FollowsTheOptionTheDesktopAndTheScreen)
{
    // Takes the chosen option, the scale of the desktop and the screen's size, then the window and
    // scale that must come out.
    const auto expect = [] (double option, double desktop, juce::Point<int> screen, int width, int height, double scale)
    {
        const auto size = EditorSize::fit (option, desktop, screen.x, screen.y);
        EXPECT_EQ (size.width, width);
        EXPECT_EQ (size.height, height);
        EXPECT_DOUBLE_EQ (size.scale, scale);
    };
    // 0.8 * 1.25 = 1.0, which gives the plain size of 750 by 800.
    expect (0.8, 1.25, { 1920, 1080 }, 750, 800, 1.0);
    // The width is 750 * 1.5 = 1125. The height would be 1200, but only seven eighths of the
    // screen may be used: 900 * 0.875 = 787.5, rounded to 788.
    expect (1.5, 1.0, { 1440, 900 }, 1125, 788, 1.5);
    // The screen has room enough, yet the option counts only up to 2: 2 * 1.25 = 2.5, and 750 *
    // 2.5 = 1875.
    expect (3.0, 1.25, { 6000, 4000 }, 1875, 2000, 2.5);
    // 2 * 2 = 4 would be 3000 pixels wide. The screen's width sets the scale instead, 1920 / 750 =
    // 2.56, and the height is 2000 * 0.875 = 1750.
    expect (2.0, 2.0, { 1920, 2000 }, 1920, 1750, 2.56);
    // The height may be 720 * 0.875 = 630. The scale falls from 2 to about 1.61, so that about 390
    // unscaled pixels of height remain.
    expect (2.0, 1.0, { 1280, 720 }, 1211, 630, 1211.0 / 750); // a whole pedal
}

TEST_F (Views, TheWheelTurnsNoKnobThatOnlyComesBelowTheMouse)
{
    for (int i = 0; i < 5; ++i)
        add ("Jackdaw 15", jEngineGUI::amps);
    auto& amplifier = *getEngine().getModule (0, jEngineGUI::amps, 1);
    open();
    wait (100);
    auto& knob = getControl (amplifier, "GAIN_PRIMARY");
    auto& view = *knob.findParentComponentOfClass<juce::Viewport>();
    const auto getGain = [&amplifier] { return (double) amplifier.getParameter ("GAIN_PRIMARY"); };
    const auto before = getGain();

    // One turn from the top tells how far a notch scrolls, and the positions below are worked out
    // from that.
    mouse.turnWheel (view, -0.25f);
    const int notch = view.getViewPositionY(),
              top = view.getViewedComponent()->getLocalPoint (&knob, juce::Point<int>()).y;
    // If the view didn't scroll at all, the rest of the test would prove nothing.
    ASSERT_GT (notch, 0);
    // The knob now lies 100 pixels plus one notch below the view's top, while the mouse waits at
    // the height of 100 plus half a knob.
    view.setViewPosition (0, top - 100 - notch); // one more brings the knob to the mouse
    mouse.moveTo (view,
                  { view.getLocalPoint (&knob, knob.getLocalBounds().getCentre()).x, 100 + knob.getHeight() / 2 });
    // The first notch brings the knob under the resting mouse. The second comes while it is there
    // and must still scroll the view, to top - 100 + notch.
    for (const int notches : { 1, 2 })
    {
        mouse.turnWheel (-0.25f);
        EXPECT_EQ (view.getViewPositionY(), top - 100 + (notches - 1) * notch);
    }
    EXPECT_EQ (getGain(), before);

    // This time the mouse itself moves onto the knob, so the wheel turns the knob and the view
    // stays where it was.
    mouse.turnWheel (knob, -0.25f); // the hand has gone there
    EXPECT_TRUE (waitUntil ([&] { return getGain() < before; }));
    EXPECT_EQ (view.getViewPositionY(), top - 100 + notch);

    // Over a button the wheel scrolls the view by one more notch.
    mouse.turnWheel (getControl (amplifier, "MODULE_ENABLE"), -0.25f); // a button has nothing to turn
    EXPECT_EQ (view.getViewPositionY(), top - 100 + 2 * notch);
}

TEST_F (Views, AFileIsChosenInTheMiddleOfWhatIsSeen)
{
    // Ten loaders make the chain larger than the view, so the middle of the chain and the middle
    // of the window are different places.
    for (int i = 0; i < 10; ++i)
        add ("Impulse Loader", jEngineGUI::effects);
    open();
    editor->setShownView (0, jEngineGUI::effects);
    wait (100);
    mouse.click (getControl (*getEngine().getModule (0, jEngineGUI::effects, 0), "FILE"));
    ASSERT_NE (findDialog(), nullptr);
    // The dialog is measured against the editor and not against the chain that scrolls in it.
    EXPECT_EQ (findDialog()->getBounds().getCentre(), editor->getLocalBounds().getCentre());
}

TEST_F (Views, AnotherRigIsSeenFromItsBeginning)
{
    for (int i = 0; i < 5; ++i)
        add ("Jackdaw 15", jEngineGUI::amps);
    juce::MemoryBlock preset;
    getEngine().getPresetFromEngine (preset);
    open();
    wait (100);
    // The viewport is fetched once and used after the load too, so it has to outlive the panels in
    // it.
    auto& view =
        *getEngine().getModule (0, jEngineGUI::amps, 0)->getGUI()->findParentComponentOfClass<juce::Viewport>();
    view.setViewPosition (0, 300);
    add ("Jackdaw 15", jEngineGUI::amps);
    wait (100);
    EXPECT_EQ (view.getViewPositionY(), 300) << "the same rig, with one more";
    // The preset was saved before the sixth amplifier was added. Loading it brings another rig,
    // which is shown from the top, while adding a module left the position alone.
    ASSERT_TRUE (getEngine().setPresetToEngine (preset));
    wait (100);
    EXPECT_EQ (view.getViewPositionY(), 0);
}
