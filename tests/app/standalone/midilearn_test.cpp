/*
 * Starts MIDI learning for one knob and removes the obstacles one by one, first the missing input,
 * then the missing audio device, checking that the hint changes each time.
 */
#include "app/standalone/windowfixture.h"

struct ProgramLearnsMidi : WindowFixture
{
};

TEST_F (ProgramLearnsMidi, ItSaysWhyNoneIsHeard)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    openProgram();
    editor->setShownView (0, jEngineGUI::stomps);
    getPanel (pedal).say ("create midi mapping", "DRIVE", 0, {});
    // Finds the hint by how its text begins, polling because it changes some time after its cause.
    const auto isShown = [] (const char* beginning)
    {
        return waitUntil (
            [beginning]
            {
                return findComponent<juce::Label> ([beginning] (juce::Label& label)
                                                   { return label.getText().startsWith (beginning); }) != nullptr;
            });
    };
    EXPECT_TRUE (isShown ("No MIDI input is ticked."));
    devices.chooseMidiInput ({ "Pedal board", "24-0" }, true);
    EXPECT_TRUE (isShown ("No audio device plays, so no MIDI is heard"));
    openSoundCard();
    EXPECT_TRUE (isShown ("Please activate the MIDI controller"));
}
