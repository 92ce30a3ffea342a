/*
 * Checks how a module's parameters move when they are set directly, by host automation or by MIDI,
 * and what they read back. Changes that can't be made at once go as messages through the host, so
 * the tests look at the waiting messages, at the module's answer and at the circuits themselves.
 * The fixture loads one module with a control, GAIN2, whose range a test can exchange to see the
 * same input treated differently. The last test runs these paths on several threads at once.
 */
#include "engine/modules/moduleworld.h"
#include <gtest/gtest.h>
#include <thread>

struct ModuleParameters : testing::Test, ModuleWorld
{
    ModuleParameters()
    {
        host.controls["MODULE_ENABLE"] = { .type = ControlType::toggle };
        host.controls["GAIN2"] = { .type = ControlType::continuous, .fMin = 0, .fMax = 10 };
        module->createGUI (nullptr, true);
    }

    /** Gives the parameter another control. */
    void use (const ControlRange& control) { host.controls["GAIN2"] = control; }

    // Asks the module and not the circuit, so a value that still waits for delivery is seen as
    // well.
    juce::var gain() { return module->getParameter ("GAIN2"); }

    // Loaded before the constructor's body fills in the controls. The base with the host is built
    // earlier and destroyed later than this member, so the module never outlives its host.
    std::unique_ptr<jcModule> module = load (wire());
};

TEST_F (ModuleParameters, TheModulesOwnNames)
{
    EXPECT_EQ (module->getParameter ("module_friendly_name"), juce::var (""));
    // Void until someone sets it, which differs from a value of 0.
    EXPECT_TRUE (module->getParameter ("MODULE_SPECIALIZED_VIEW").isVoid());
    module->setParameter ("MODULE_SPECIALIZED_VIEW", 2);
    EXPECT_TRUE (module->getParameter ("MODULE_SPECIALIZED_VIEW").isInt());

    // The module starts enabled, so writing 1 turns it off and writing 0 turns it on again. The
    // names are found whatever their capitals.
    module->setParameter ("module_enable", 1);
    EXPECT_EQ (module->getParameter ("MODULE_ENABLE"), juce::var (0)) << "toggles whatever the value";
    module->setParameter ("MODULE_ENABLE", 0);
    EXPECT_TRUE (module->isEnabled());

    EXPECT_EQ (module->getResamplePreference(), -1);
    module->setPreferedResampling (2);
    EXPECT_EQ (module->getResamplePreference(), 2);
    // Half of the 44100 that the circuit returns to when the preference goes back to -1.
    EXPECT_EQ (circuit (*module, 2).sampleRate, 22050.0);
    module->setPreferedResampling (-1);
    EXPECT_EQ (module->getResamplePreference(), -1);
    EXPECT_EQ (circuit (*module, 2).sampleRate, 44100.0);
}

TEST_F (ModuleParameters, ChangesThatTakeLongWaitAndReadBackAtOnce)
{
    // The replacement gives the second test circuit the same control name as the first, so one
    // change concerns both a quick circuit and a slow one.
    module = load (network ({ "moduleinput:MODULEINPUT=a", "test:InA=a Out=b", "test slow:InA=b Out=c",
                              "moduleoutput:MODULEOUTPUT=c" })
                       .replace ("GAIN3", "GAIN2"));
    module->setParameter ("GAIN2", 0.5);
    // Even the quick circuit keeps its old gain while the change waits for the slow one, but the
    // module already answers with the new value.
    EXPECT_EQ (circuit (*module, 2).gain, 1.0f);
    EXPECT_EQ (gain(), juce::var (0.5));

    // Carries out the waiting messages, after which both circuits have the gain.
    host.deliverAll();
    EXPECT_EQ (circuit (*module, 2).gain, 0.5f);
    EXPECT_EQ (circuit (*module, 3).gain, 0.5f);
    EXPECT_EQ (gain(), juce::var (0.5));
}

TEST_F (ModuleParameters, HostAutomationMovesAParameterThroughItsRange)
{
    const ControlRange knob{ .type = ControlType::continuous, .fMin = 0, .fMax = 10, .fLog = 2 };
    const ControlRange selector{ .type = ControlType::positions, .iMin = 0, .iMax = 3 };
    const ControlRange button{ .type = ControlType::toggle };
    const ControlRange push{ .type = ControlType::momentary };
    const ControlRange fixed{ .type = ControlType::continuous, .fMin = 5, .fMax = 5 };
    const struct
    {
        ControlRange control;
        float host;
        // Void where no message is expected, as when a momentary button is let go.
        juce::var parameter;
        // A selector answers with the start of its step: 0.6 of four positions is 2.4, so position
        // 2, which reads back as 2 / 4 = 0.5. At 1.0 the result would be 4 and is held at 3.
        // Buttons give back the host's own number.
        float readBack;
    } cases[] = {
        { knob, 0.5f, 5.0, 0.5f }, // the taper is left out
        { selector, 0.25f, 1, 0.25f }, { selector, 0.6f, 2, 0.5f }, { selector, 0.99f, 3, 0.75f },
        { selector, 1.0f, 3, 0.75f },  { button, 0.5f, 1, 0.5f },   { button, 0.4f, 0, 0.4f },
        { push, 0.9f, 1, 0.9f },       { push, 0.4f, {}, 0.4f },    { fixed, 0.5f, 5.0, 0.5f },
    };
    for (auto& c : cases)
    {
        use (c.control);
        // Mapping anew for each control keeps the last value of the previous case from passing as
        // a repeat.
        module->setAutomationMapping ("GAIN2", 3, 0);
        host.messages.clear();
        EXPECT_TRUE (module->setAutomationValue (3, c.host));
        EXPECT_TRUE (module->setAutomationValue (3, c.host)) << "a repeat";
        // The repeat is accepted but posts no second message.
        EXPECT_LE (host.messages.size(), 1u);
        EXPECT_EQ (host.messages.empty() ? juce::var() : host.messages[0].value, c.parameter) << c.host;

        float value = -1;
        EXPECT_TRUE (module->getAutomationValue (3, value));
        EXPECT_FLOAT_EQ (value, c.readBack);
    }

    use (fixed);
    // Mapped again without a value from the host, so the answer has to come from the parameter's
    // place in its range. With equal ends that would be 0 divided by 0, and 0 is given instead.
    module->setAutomationMapping ("GAIN2", 3, 5);
    float value = -1;
    module->getAutomationValue (3, value);
    EXPECT_EQ (value, 0.0f) << "a range without width";
}

TEST_F (ModuleParameters, TheHostOvertakesItselfButNotThePlayer)
{
    use ({ .type = ControlType::continuous, .fMin = 0, .fMax = 10 });
    module->setAutomationMapping ("GAIN2", 3, 0);
    module->setAutomationValue (3, 0.5f);
    module->setAutomationValue (3, 0.7f); // while the last one still waits
    // The newer host value isn't held back by the older one that still waits; 0.7 of the range 0
    // to 10 is 7.
    EXPECT_NEAR ((double) host.messages.back().value, 7.0, 1e-6);

    host.messages.clear();
    module->applyHostAutomation (3, 0.2f);
    // Stands for a change by the player that still waits. The host's 0.7 that follows is dropped,
    // which leaves a single message.
    host.postModuleMessage (*module, "GAIN2", 2.0, true);
    module->setAutomationValue (3, 0.7f);
    EXPECT_EQ (host.messages.size(), 1u);
}

TEST_F (ModuleParameters, AutomationMapsHoldOneEntryAParameterAndSurviveInPresets)
{
    float value = -1;
    module->setAutomationMapping ("GAIN2", 4, 2.5);
    // A second mapping of the same parameter replaces the first, so number 4 is free again.
    module->setAutomationMapping ("GAIN2", 7, 2.5);
    // A name without a control is ignored, and number 8 stays unmapped.
    module->setAutomationMapping ("no such control", 8, 0);
    EXPECT_FALSE (module->getAutomationValue (4, value));
    EXPECT_FALSE (module->setAutomationValue (8, 1.0f));
    EXPECT_EQ (module->getAutomationType ("GAIN2"), 7);

    module->setParameter ("GAIN2", 4.0);
    const auto reloaded = load (wire(), module->getStateTree ({}));
    // The mapping travels in the state tree. The answer is 4 / 10 from the stored parameter and
    // not 0.25 from the 2.5 given when it was mapped.
    EXPECT_TRUE (reloaded->getAutomationValue (7, value));
    EXPECT_FLOAT_EQ (value, 0.4f) << "the value as loaded";

    reloaded->removeAutomationMapping ("GAIN2");
    EXPECT_EQ (reloaded->getAutomationType ("GAIN2"), -1);

    // Unlike setParameter, which toggles, the host's value says whether the module is on: 0.3
    // turns it off and 0.7 on.
    module->setAutomationMapping ("MODULE_ENABLE", 26, 0);
    module->setAutomationValue (26, 0.3f);
    EXPECT_FALSE (module->isEnabled());
    module->setAutomationValue (26, 0.7f);
    EXPECT_TRUE (module->isEnabled());
}

TEST_F (ModuleParameters, MidiMovesWhatItWasMappedTo)
{
    using Midi = juce::MidiMessage;
    const ControlRange knob{ .type = ControlType::continuous, .fMin = 0, .fMax = 10 };
    const ControlRange taperedKnob{ .type = ControlType::continuous, .fMin = 0, .fMax = 10, .fLog = 2 };
    const ControlRange selector{ .type = ControlType::positions, .iMin = 0, .iMax = 3 };
    const ControlRange button{ .type = ControlType::toggle };
    const auto note = Midi::noteOn (1, 60, 0.5f), scene = Midi::controllerEvent (1, 20, 85);
    const struct
    {
        ControlRange control;
        Midi learned;
        std::vector<Midi> played;
        // A controller covers the range with its 128 values, so 64 on the plain knob gives 64 /
        // 127 * 10 = 5.0394, and the tapered one 2.7228, as MIDI follows the taper that host
        // automation leaves out. Notes step instead: from 1 the selector reaches 3 after two and
        // wraps to 0 after three. The scene value 85 means position 2 however often it comes. The
        // channel doesn't matter, a release does nothing, and a note can't move a knob.
        double expected;
    } cases[] = {
        { knob, Midi::controllerEvent (1, 7, 0), { Midi::controllerEvent (5, 7, 127) }, 10.0 },
        { knob, Midi::controllerEvent (1, 7, 0), { Midi::controllerEvent (1, 7, 64) }, 5.0394 },
        { knob, Midi::controllerEvent (1, 7, 0), { Midi::controllerEvent (1, 8, 64) }, 1.0 },
        { taperedKnob, Midi::controllerEvent (1, 7, 0), { Midi::controllerEvent (1, 7, 64) }, 2.7228 },
        { knob, Midi::pitchWheel (1, 0), { Midi::pitchWheel (1, 8192) }, 5.0003 },
        { button, Midi::controllerEvent (1, 20, 0), { Midi::controllerEvent (1, 20, 63) }, 0.0 },
        { button, Midi::controllerEvent (1, 20, 0), { Midi::controllerEvent (1, 20, 64) }, 1.0 },
        { button, scene, { scene, scene }, 1.0 },
        { selector, scene, { scene, scene, scene }, 2.0 },
        { button, Midi::noteOff (1, 60), { note }, 0.0 },
        { button, Midi::noteOff (1, 60), { note, note }, 1.0 },
        { selector, note, { note, note }, 3.0 },
        { selector, note, { note, note, note }, 0.0 },
        { selector, note, { Midi::noteOn (1, 60, (juce::uint8) 0), Midi::noteOff (1, 60) }, 1.0 },
        { knob, note, { note }, 1.0 },
    };
    for (size_t i = 0; i < std::size (cases); ++i)
    {
        use (cases[i].control);
        // The common starting point: steps and toggles count from 1, and an ignored message shows
        // as 1.
        module->setParameter ("GAIN2", 1.0);
        module->setMidiMapping ("GAIN2", cases[i].learned);
        for (auto& message : cases[i].played)
            module->handleMidi (message);
        EXPECT_NEAR ((double) gain(), cases[i].expected, 0.001) << "case " << i;
    }
    // The text belongs to the mapping of the last case, which replaced those before it.
    EXPECT_EQ (module->getMidiMappingText ("GAIN2"), "Note (60)");
}

TEST_F (ModuleParameters, AControllerSaysWhetherTheModuleShallPlay)
{
    const auto press = juce::MidiMessage::controllerEvent (1, 20, 127);
    for (const auto type : { ControlType::toggle, ControlType::momentary })
    {
        host.controls["MODULE_ENABLE"] = { .type = type };
        module->setMidiMapping ("MODULE_ENABLE", press);
        // Repeated values are in the list on purpose: a second 127 has to leave the module on,
        // where a toggle would turn it off. The border lies between 63 and 64.
        for (const int value : { 127, 127, 0, 0, 63, 64, 127 })
        {
            module->handleMidi (juce::MidiMessage::controllerEvent (1, 20, value));
            EXPECT_EQ (module->isEnabled(), value >= 64) << value;
        }
        // The list above ends with 127, so the module is on here. With true as the second argument
        // the same press toggles it, first off and then on.
        for (const bool isOn : { false, true }) // a board that can't say anything else
        {
            module->handleMidi (press, true);
            EXPECT_EQ (module->isEnabled(), isOn);
        }
        module->setMidiMapping ("MODULE_ENABLE", juce::MidiMessage::noteOn (1, 60, 1.0f));
        module->handleMidi (juce::MidiMessage::noteOn (1, 60, 1.0f));
        EXPECT_FALSE (module->isEnabled());
        // Notes toggle as well; this second one turns the module on again for the next control
        // type.
        module->handleMidi (juce::MidiMessage::noteOn (1, 60, 1.0f));
    }
}

TEST_F (ModuleParameters, EverythingThatAPedalWasMappedToFollows)
{
    host.controls["GAIN1"] = host.controls["GAIN2"];
    const auto pedal = juce::MidiMessage::controllerEvent (1, 1, 127);
    // One message may have several targets, so the module must not stop at the first mapping that
    // fits.
    for (const char* const control : { "GAIN1", "GAIN2", "MODULE_ENABLE" })
        module->setMidiMapping (control, pedal);
    // The 0 also disables the module, and the 127 after it still has to reach all three, so MIDI
    // is heard while the module is off.
    for (const int value : { 0, 127 })
    {
        module->handleMidi (juce::MidiMessage::controllerEvent (1, 1, value));
        EXPECT_EQ ((double) module->getParameter ("GAIN1"), value == 0 ? 0.0 : 10.0);
        EXPECT_EQ ((double) gain(), value == 0 ? 0.0 : 10.0);
        EXPECT_EQ (module->isEnabled(), value != 0);
    }
}

TEST_F (ModuleParameters, MidiPlaysOnWhilePresetsAreSavedAndTheHostLooks)
{
    const auto wheel = juce::MidiMessage::controllerEvent (1, 1, 127);
    module->setMidiMapping ("GAIN2", wheel);
    module->setAutomationMapping ("GAIN2", 3, 1.0);

    std::atomic<bool> isDone{ false };
    // The action is copied into the thread, as the parameter is gone when this lambda returns.
    // isDone is held by reference and has to outlive the threads.
    const auto untilDone = [&isDone] (auto action)
    {
        return std::thread (
            [&isDone, action]
            {
                for (int i = 0; !isDone; ++i)
                    action (i);
            });
    };
    // One thread plays MIDI and one reads as the host would, both without taking a lock here. The
    // third rewires and plays under the audio lock.
    std::thread threads[] = {
        untilDone ([&] (int i) { module->handleMidi (juce::MidiMessage::controllerEvent (1, 1, i % 128)); }),
        untilDone (
            [&] (int)
            {
                float value = 0;
                module->getAutomationValue (3, value);
                gain();
            }),
        untilDone (
            [&] (int)
            {
                // Held over both calls, so that nothing else that takes the audio lock comes
                // between the rewiring and the playing.
                const juce::ScopedLock block (host.locks.audio);
                module->requestRewire (*module->getCircuits()[0]);
                play (*module, std::vector<float> (64, 0.5f));
            }),
    };
    for (int i = 0; i < 500; ++i)
    {
        // Lasts until the end of the round and so covers saving, mapping and preparing together.
        const EngineOperation saving (host.locks);
        // An expectation and not an assertion, since leaving the test early would destroy running
        // threads and end the whole program.
        EXPECT_TRUE (module->getStateTree ({}).getChildWithName ("midimap").isValid());
        // Goes through the numbers 0 to 30, so the mapping that the host thread reads keeps coming
        // and going.
        module->setAutomationMapping ("GAIN2", i % 31, 1.0);
        module->reprepare();
    }
    // Has to come before the joins, as the threads run until they see it.
    isDone = true;
    for (auto& thread : threads)
        thread.join();
}
