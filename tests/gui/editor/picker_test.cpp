// Choosing a module, and carrying it to its place.

#include "gui/editor/editorfixture.h"
#include "gui/editor/picker/moduleselect.h"
#include "gui/editor/picker/moduleselectoverlay.h"

namespace
{
// Drives the picker with the mouse as a player would, and compares the chains before and after. A
// module chosen for a view that holds others is first carried by an overlay until a click puts it
// down.
class Picker : public EditorFixture
{
protected:
    void show (int viewKind)
    {
        mouse.click (getTitleControl (viewKind == jEngineGUI::stomps ? "stomps_a" : "amps_a"));
        // Inside a helper a failed ASSERT ends only the helper and not the test that called it.
        ASSERT_TRUE (waitUntil ([&] { return editor->isCurrentView (0, viewKind); }));
    }

    /** Brings the module's row into view. */
    moduleunit& findRow (const juce::String& name)
    {
        auto* const picker = findDialog<moduleselect>();
        // Throws both when no picker is open and when it has no such row. Some tests call this
        // without using the result, simply to check that a module is or isn't listed.
        auto* const row =
            picker == nullptr
                ? nullptr
                : findComponent<moduleunit> ([&] (moduleunit& unit) { return unit.getModuleName() == name; }, picker);
        if (row == nullptr)
            throw std::runtime_error ((name + " isn't in the picker").toStdString());
        // The mouse clicks at a place on the screen, so the row has to be scrolled into the
        // visible part first.
        row->findParentComponentOfClass<juce::Viewport>()->setViewPosition (0, row->getY());
        return *row;
    }

    void choose (const juce::String& name)
    {
        openDialog<moduleselect> ("modulepicker");
        mouse.click (findRow (name));
    }

    /** How loud a tone comes out, after everything has settled. */
    float play()
    {
        juce::AudioBuffer<float> block (2, 512);
        juce::MidiBuffer noMidi;
        float peak = 0;
        for (int i = 0; i < 200; ++i)
        {
            // The phase runs on over the blocks, as i * 512 + sample never starts again, so there
            // are no clicks at their borders. A step of 0.05 radians is about 382 Hz at 48 kHz.
            for (int sample = 0; sample < block.getNumSamples(); ++sample)
                for (int channel = 0; channel < 2; ++channel)
                    block.setSample (channel, sample, 0.2f * (float) std::sin (0.05 * (i * 512 + sample)));
            processor->processBlock (block, noMidi);
            // Counts only blocks 151 to 199. The 151 before them, about 1.6 s at 48 kHz, pass
            // without being measured while fades and loading come to an end.
            if (i > 150)
                peak = std::max (peak, block.getMagnitude (0, 512));
        }
        return peak;
    }
};
} // namespace

TEST_F (Picker, CarriesAPedalBetweenTwoOthers)
{
    add ("Verdell", jEngineGUI::stomps);
    auto& last = add ("Ridgeford", jEngineGUI::stomps);
    processor->setPlayConfigDetails (2, 2, 48000.0, 512);
    processor->prepareToPlay (48000.0, 512);
    // Makes sure that sound comes through at all; otherwise the silence at the end would prove
    // nothing.
    EXPECT_GT (play(), 0.01f);

    open();
    show (jEngineGUI::stomps);
    choose ("Coal Hole");
    ASSERT_NE (findDialog<moduleselectoverlay>(), nullptr);
    // A click on a module puts the carried one in front of it, hence between the two.
    mouse.moveTo (*last.getGUI());
    mouse.press();
    mouse.release();
    EXPECT_EQ (findDialog(), nullptr);
    ASSERT_EQ (list (jEngineGUI::stomps), "Verdell, Coal Hole, Ridgeford");

    getEngine().getModule (0, jEngineGUI::stomps, 1)->setParameter ("LEVEL", 0.0);
    // Every check plays the tone anew, so a change that takes a moment is given time to arrive.
    EXPECT_TRUE (waitUntil ([this] { return play() < 0.001f; })) << "the signal goes through the new pedal";
    processor->releaseResources();
}

TEST_F (Picker, FillsAnEmptyViewAtOnceAndReplaces)
{
    open();
    show (jEngineGUI::amps);
    choose ("Jackdaw 15");
    EXPECT_EQ (findDialog(), nullptr);
    // With nothing in the view there is no place to choose, so no overlay follows. The cabinet
    // comes along with the amplifier.
    EXPECT_EQ (list (jEngineGUI::amps), "Jackdaw 15, Cabinet");

    editor->requestReplaceModule (*getEngine().getModule (0, jEngineGUI::amps, 0));
    mouse.click (findRow ("Meridian 30"));
    EXPECT_EQ (findDialog(), nullptr);
    // Only the amplifier is exchanged; the cabinet behind it stays.
    EXPECT_EQ (list (jEngineGUI::amps), "Meridian 30, Cabinet");
}

TEST_F (Picker, SplitsNoWayOfASplitChain)
{
    for (const auto* const name : { "Splitter Two Ways [1]", "Verdell", "Splitter Two Ways [2]", "Splitter Two Ways" })
        add (name, jEngineGUI::stomps);
    open();
    show (jEngineGUI::stomps);
    const auto before = list (jEngineGUI::stomps);
    // Place 1 is the Verdell between the two numbered markers, so it lies within one way of the
    // split. Another splitter must not go there, and the chain stays as it was.
    editor->requestReplaceModule (*getEngine().getModule (0, jEngineGUI::stomps, 1));
    mouse.click (findRow ("Splitter Two Ways"));
    EXPECT_EQ (list (jEngineGUI::stomps), before);
}

TEST_F (Picker, PutsNothingDownWhereItHasNoPlace)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    auto& amplifier = add ("Jackdaw 15", jEngineGUI::amps);
    open();
    // Whatever the place, the click must end the carrying and leave both chains unchanged.
    const auto drop = [&] (juce::Component& place)
    {
        mouse.click (place);
        EXPECT_EQ (findDialog(), nullptr);
        EXPECT_EQ (list (jEngineGUI::amps), "Jackdaw 15");
        EXPECT_EQ (list (jEngineGUI::stomps), "Verdell");
    };

    // This message starts the carrying directly, without the list of the picker.
    editor->say ("Select a module", "Coal Hole", {}, {}); // a pedal, carried over an amplifier
    drop (*amplifier.getGUI());

    show (jEngineGUI::stomps);
    editor->say ("Select a module", "Coal Hole", {}, {});
    drop (*editor->getTitleBar());

    // The second click of a double click in the list isn't meant for what lies below.
    openDialog<moduleselect> ("modulepicker");
    // The first click chooses the module and brings up the overlay. The second must not put it
    // down, so the overlay is still there afterwards.
    mouse.doubleClick (findRow ("Coal Hole"));
    EXPECT_NE (findDialog<moduleselectoverlay>(), nullptr);
    EXPECT_EQ (list (jEngineGUI::stomps), "Verdell");
    mouse.moveTo (*pedal.getGUI());
    // A right click gives up the carrying, even over a pedal where a left click would place the
    // module.
    mouse.press (juce::ModifierKeys::rightButtonModifier);
    mouse.release();
    EXPECT_EQ (findDialog(), nullptr);
    EXPECT_EQ (list (jEngineGUI::stomps), "Verdell");
}

TEST_F (Picker, MovesAModuleToWhereItsMarkIs)
{
    auto& first = add ("Verdell", jEngineGUI::stomps);
    add ("Ridgeford", jEngineGUI::stomps);
    auto& last = add ("Coal Hole", jEngineGUI::stomps);
    open();
    show (jEngineGUI::stomps);

    const auto move = [&] (const jcModule& module, juce::Component& place)
    {
        // Starts a move without the menu. The overlay gets the panel of the module that is already
        // in the chain, and the catalogue's entry for it by its uuid.
        auto* const overlay = new moduleselectoverlay (*editor, &getPanel (module), &editor->getArchive());
        overlay->setupMove (*moduleCatalogue::getInstance().findByUuid (module.getUuid()));
        mouse.click (place);
    };
    move (first, *last.getGUI());
    EXPECT_EQ (list (jEngineGUI::stomps), "Ridgeford, Verdell, Coal Hole");
    // Place 0 is asked of the engine because the first move has changed who stands there: it is
    // now Ridgeford, and the last pedal goes in front of it.
    move (last, *getEngine().getModule (0, jEngineGUI::stomps, 0)->getGUI());
    EXPECT_EQ (list (jEngineGUI::stomps), "Coal Hole, Ridgeford, Verdell");
}

TEST_F (Picker, LeadsToAKindOfPedalBeforeAndBehindTheAmplifier)
{
    open();
    for (const auto* const view : { "stomps_a", "effects_a" })
    {
        mouse.click (getTitleControl (view));
        wait (300);
        auto& picker = openDialog<moduleselect> ("modulepicker");
        press ("Reverb");
        // True for a row of the wanted kind whose top is exactly at the top of the visible part,
        // which shows that the button scrolled to the start of that kind.
        const auto isFirst = [] (moduleunit& unit)
        {
            return unit.getKind() == "Reverb" &&
                   unit.getY() == unit.findParentComponentOfClass<juce::Viewport>()->getViewPositionY();
        };
        EXPECT_NE (findComponent<moduleunit> (isFirst, &picker), nullptr) << view;
        picker.closeDone();
    }
}

TEST_F (Picker, ShowsAllModulesByCategory)
{
    open();
    new moduleselect (*editor, nullptr, &editor->getArchive(), -1, false, -1);
    // The list begins with the amplifiers. Choosing a category exchanges the rows, so what was
    // found before must be missing afterwards, and the other way round.
    findRow ("Jackdaw 15");
    EXPECT_THROW (findRow ("Verdell"), std::runtime_error);
    press ("Pedals");
    findRow ("Verdell");
    EXPECT_THROW (findRow ("Jackdaw 15"), std::runtime_error);
}
