/*
 * Plays MIDI to a running engine and checks which message the learning dialog takes for a control,
 * what its label says meanwhile, and what the module then keeps. A test first points the shared
 * pedal at a module of its own and opens the editor, since learn() goes through both. Each call of
 * learn() is one whole session with the dialog, so a later call for the same control shows what
 * replaces an earlier mapping.
 */
#include "gui/editor/editorfixture.h"
#include "gui/editor/module/midimapping.h"

namespace
{
class MidiLearnTest : public EditorFixture
{
protected:
    struct Played
    {
        juce::MidiMessage message;
        juce::String shown; ///< what the dialog then says
    };

    void play (const juce::MidiMessage& message)
    {
        getEngine().postMidi ({ message.getRawData(), message.getRawDataSize(), 0 });
    }

    /** Opens the dialog for a control, plays the messages one after the other, and closes it. */
    juce::String learn (const char* mapName, ControlType kind, std::initializer_list<Played> messages)
    {
        getPanel (*pedal).say ("create midi mapping", mapName, (int) kind, {});
        for (const auto& [message, shown] : messages)
        {
            play (message);
            // The reference is captured under a new name because a lambda can't capture a
            // structured binding before C++20.
            EXPECT_TRUE (waitUntil (
                [&text = shown] {
                    return findComponent<juce::Label> ([&text] (juce::Label& label)
                                                       { return label.getText() == text; }) != nullptr;
                }))
                << shown;
        }
        press ("Done");
        EXPECT_EQ (findDialog(), nullptr);
        return pedal->getMidiMappingText (mapName);
    }

    jcModule* pedal = nullptr;
};
} // namespace

TEST_F (MidiLearnTest, MapsTheFirstSuitableMessage)
{
    pedal = &add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);

    using Message = juce::MidiMessage;
    const auto waits = "Awaiting MIDI input...", refuses = "MIDI controller must be CC or Note On";
    EXPECT_EQ (learn ("DRIVE", ControlType::continuous, {}), "");
    EXPECT_EQ (learn ("DRIVE", ControlType::continuous, { { Message::pitchWheel (1, 9000), "Pitch Bend" } }),
               "Pitch wheel");
    // A refusal leaves the dialog open, so the CC that follows is still taken.
    EXPECT_EQ (learn ("MODULE_ENABLE", ControlType::toggle,
                      { { Message::pitchWheel (1, 9000), refuses }, { Message::controllerEvent (1, 7, 127), "CC 7" } }),
               "CC (7)");
    // Note 61 takes the place of CC 7 from the call before.
    EXPECT_EQ (learn ("MODULE_ENABLE", ControlType::toggle,
                      { { Message::noteOff (1, 60), waits }, { Message::noteOn (1, 61, 1.0f), "Note 61" } }),
               "Note (61)");

    // Afterwards the modules hear MIDI again.
    play (Message::noteOn (1, 61, 1.0f));
    EXPECT_TRUE (waitUntil ([this] { return !pedal->isEnabled(); }));
}

TEST_F (MidiLearnTest, ATreadleFollowsTheFoot)
{
    pedal = &add ("Heron Wah", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);

    using Message = juce::MidiMessage;
    // Value 40 alone leaves the dialog waiting; 44 from the same controller settles it.
    EXPECT_EQ (learn ("PEDAL", ControlType::continuous,
                      { { Message::controllerEvent (1, 11, 40), "Awaiting MIDI input..." },
                        { Message::controllerEvent (1, 11, 44), "CC 11" } }),
               "CC (11)");
    auto& treadle = getControl (*pedal, "PEDAL");
    for (const int foot : { 127, 0, 64 })
    {
        play (Message::controllerEvent (1, 11, foot));
        // One controller step is 1/127, about 0.008, so the tolerance of 0.01 lets through a
        // deviation of one step but not of two.
        EXPECT_TRUE (waitUntil ([&] { return std::abs (treadle.getNormalisedValue() - foot / 127.0) < 0.01; })) << foot;
        EXPECT_NEAR ((double) pedal->getParameter ("PEDAL"), foot / 127.0, 0.01);
    }
}
