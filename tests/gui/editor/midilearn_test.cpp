#include "gui/editor/editorfixture.h"
#include "gui/editor/module/midimapping.h"

namespace
{
class MidiLearn : public editorfixture
{
protected:
    /** Opens the dialog for a control, sends the messages one after the other, and closes it. */
    juce::String learn (const char* mapName, controltype kind, std::initializer_list<juce::MidiMessage> messages)
    {
        getPanel (*pedal).say ("create midi mapping", mapName, (int) kind, {});
        for (const auto& message : messages)
        {
            juce::MidiBuffer block;
            block.addEvent (message, 0);
            getEngine().postMidi (block);
            wait (250);
        }
        press ("Done");
        EXPECT_EQ (findDialog(), nullptr);
        return pedal->getMidiMappingText (mapName);
    }

    jcModule* pedal = nullptr;
};
} // namespace

TEST_F (MidiLearn, MapsTheFirstSuitableMessage)
{
    pedal = &add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);

    using message = juce::MidiMessage;
    EXPECT_EQ (learn ("DRIVE", controltype::continuous, {}), "");
    EXPECT_EQ (learn ("DRIVE", controltype::continuous, { message::pitchWheel (1, 9000) }), "Pitch wheel");
    EXPECT_EQ (learn ("MODULE_ENABLE", controltype::toggle,
                      { message::pitchWheel (1, 9000), message::controllerEvent (1, 7, 127) }),
               "CC (7)");
    EXPECT_EQ (
        learn ("MODULE_ENABLE", controltype::toggle, { message::noteOff (1, 60), message::noteOn (1, 61, 1.0f) }),
        "Note (61)");

    // Afterwards the modules hear MIDI again.
    juce::MidiBuffer block;
    block.addEvent (message::noteOn (1, 61, 1.0f), 0);
    getEngine().postMidi (block);
    EXPECT_TRUE (waitUntil ([this] { return !pedal->isEnabled(); }));
}
