// What a host expects of a plug-in besides its sound: exports, bypass, and to hear of changes.

#include "engine/core/enginerig.h"
#include <gtest/gtest.h>

// The tests share two ways to move one gain: the host's volume parameter and MIDI controller 7.
struct HostedEngine : testing::Test, EngineRig
{
    /** A module whose gain follows the host's volume, and MIDI. */
    jcModule* addFollowing (int chain = 0)
    {
        // The maps are added to the state of a plain module, and the module that is returned is
        // inserted from that extended state. Both map the full range of the source to a GAIN2 from
        // 0 to 1.
        auto state = add (gainModule, chain)->getStateTree ({});
        juce::ValueTree automation ("automationmap"), controllers ("midimap");
        automation.appendChild (
            { "one", { { "automation_type", 4 }, { "param_map", "GAIN2" }, { "fMin", 0.0 }, { "fMax", 1.0 } } },
            nullptr);
        controllers.appendChild ({ "one",
                                   { { "bIsCC", true },
                                     { "iWhichNoteOrCC", 7 },
                                     { "param_map", "GAIN2" },
                                     { "fMin", 0.0 },
                                     { "fMax", 1.0 } } },
                                 nullptr);
        state.appendChild (automation, nullptr);
        state.appendChild (controllers, nullptr);
        return engine().insertModule (gainModule, chain, 0, 0, true, state);
    }

    // Index 4 is also the automation_type in the map above, which is what links this parameter to
    // GAIN2.
    juce::AudioProcessorParameter& volume() { return *processor.getParameters()[4]; }
};

TEST_F (HostedEngine, ExportsHearEveryChangeInItsPlace)
{
    addFollowing();
    // In an export nobody listens in real time, so a value that is set before a block must be
    // complete in that block. The live counterpart further down may arrive late.
    processor.setNonRealtime (true);
    for (int i = 0; i < 200; ++i)
    {
        const float value = 0.25f + 0.5f * (float) (i % 7) / 7.0f;
        volume().setValue (value);
        ASSERT_FLOAT_EQ (play (0.5f, 0.5f).first, 0.5f * value) << "block " << i;
    }

    // A long block hears its MIDI one after the other.
    juce::AudioBuffer<float> block (2, 640);
    for (int i = 0; i < 640; ++i)
        for (const int channel : { 0, 1 })
            block.setSample (channel, i, 0.5f);
    // Ten controller values, 64 samples apart in one block. The last sample of each stretch must
    // show its own value: for i = 3, sample 255 is 0.5 * 30 / 127, about 0.118.
    for (int i = 0; i < 10; ++i)
        midi.addEvent (juce::MidiMessage::controllerEvent (1, 7, 10 * i), 64 * i);
    processor.processBlock (block, midi);
    for (int i = 0; i < 10; ++i)
        EXPECT_NEAR (block.getSample (0, 64 * i + 63), 0.5f * (float) (10 * i) / 127.0f, 1e-6f) << i;
}

// While playing live, a slow movement is passed on in fewer steps than the host makes, but its
// last value must still arrive.
TEST_F (HostedEngine, AKnobThatMovesSlowlyCostsFewStepsAndArrives)
{
    auto* const module = addFollowing();
    // The test circuit keeps a list of the changes it was given, and the length of that list is
    // the cost measured here.
    auto& circuit = dynamic_cast<TestCircuit<float>&> (*module->getCircuits()[1]);
    play (0.5f, 0.5f);
    volume().setValue (0.3f);
    const auto arrives = [&] (double gain)
    {
        // Waits up to five seconds without playing a block or running the message loop, so the
        // value has to arrive by another thread.
        for (int i = 0; i < 500 && std::abs ((double) module->getParameter ("GAIN2") - gain) > 1e-6; ++i)
            juce::Thread::sleep (10);
        return std::abs ((double) module->getParameter ("GAIN2") - gain) < 1e-6;
    };
    ASSERT_TRUE (arrives (0.3f));

    const auto begin = juce::Time::getMillisecondCounter();
    const int before = circuit.changes.size();
    float value = 0.3f;
    for (int i = 0; i < 100; ++i)
    {
        volume().setValue (value += 0.0012f);
        play (0.5f, 0.5f);
        juce::Thread::sleep (3);
    }
    EXPECT_TRUE (arrives (value));
    // 100 movements of 0.0012 add up to 0.12. The limit grows with the time that has passed, so a
    // slow machine doesn't fail: after 600 ms it is 14 + 20 = 34 changes.
    EXPECT_LE (circuit.changes.size() - before, 14 + (int) (juce::Time::getMillisecondCounter() - begin) / 30);
}

// A change to the slow module takes effect after a fixed number of blocks, not of milliseconds.
TEST_F (HostedEngine, ExportsDontDependOnHowLongOtherPluginsTake)
{
    auto* const module = add (slow);
    processor.setNonRealtime (true);
    play (0.5f, 0.5f);
    module->setParameter ("GAIN2", 0.5);
    EXPECT_EQ (play (0.5f, 0.5f).first, 0.5f);
    juce::Thread::sleep (300);
    // Three blocks after the change still have the old gain and the fourth has the new one, 0.5 *
    // 0.5. The sleep of 300 ms after the first block brings it no earlier.
    for (const float expected : { 0.5f, 0.5f, 0.25f })
        EXPECT_EQ (play (0.5f, 0.5f).first, expected);
}

// The host's parameter and a controller drive the same target in turns, and the one that moved
// last must win.
TEST_F (HostedEngine, AutomationMovesWhatAControllerHasMoved)
{
    auto state = addFollowing()->getStateTree ({});
    // Adds a second pair to both maps: host parameter 26 and controller 20, both for
    // MODULE_ENABLE.
    for (const char* const map : { "automationmap", "midimap" })
        state.getChildWithName (map).appendChild ({ "one",
                                                    { { "automation_type", 26 },
                                                      { "param_map", "MODULE_ENABLE" },
                                                      { "bIsCC", true },
                                                      { "iWhichNoteOrCC", 20 },
                                                      { "iTargetType", map[0] == 'm' ? 3 : 0 },
                                                      { "fMax", 1.0 } } },
                                                  nullptr);
    auto* const module = engine().insertModule (gainModule, 0, 0, 0, true, state);
    processor.setNonRealtime (true);
    auto& enable = *processor.getParameters()[26];
    const auto turn = [this] (int controller, int value)
    {
        midi.addEvent (juce::MidiMessage::controllerEvent (1, controller, value), 0);
        return play (0.5f, 0.5f).first;
    };
    for (int i = 0; i < 3; ++i)
    {
        // The controller left the volume at 1 in the round before, so 0.5 is a real change again.
        // Had the host's parameter not followed the controller, it would still hold 0.5 and the
        // repeated value could pass unnoticed.
        volume().setValue (0.5f);
        enable.setValue (1.0f);
        EXPECT_EQ (play (0.5f, 0.5f).first, 0.25f);
        EXPECT_EQ (turn (7, 127), 0.5f);
        EXPECT_EQ (volume().getValue(), 1.0f);
        turn (20, 0);
        EXPECT_FALSE (module->isEnabled());
        EXPECT_EQ (enable.getValue(), 0.0f);
    }

    enable.setValue (1.0f);
    play (0, 0);
    // The module is on from 64 upwards. The repeated 127 shows that the controller sets the state
    // and doesn't toggle it.
    for (const int value : { 127, 127, 0, 63, 64, 65, 100, 127, 90 })
    {
        turn (20, value);
        EXPECT_EQ (module->isEnabled(), value >= 64) << value;
    }
}

// A module in a section that is off still follows the host's parameter, but doesn't write its own
// value back to it.
TEST_F (HostedEngine, ASectionThatIsSwitchedOffMovesNoKnobOfTheHost)
{
    auto* const module = addFollowing();
    processor.setNonRealtime (true);
    volume().setValue (0.5f);
    play (0.5f, 0.5f);
    engine().setValue ("bEnableStompsA", 0, true, true);
    play (0.5f, 0.5f);
    EXPECT_EQ (volume().getValue(), 0.5f);
    volume().setValue (0.25f);
    play (0.5f, 0.5f);
    EXPECT_EQ (volume().getValue(), 0.25f);
    EXPECT_EQ ((double) module->getParameter ("GAIN2"), 0.25);

    // Chain 1 is not switched off, so its new module, with a gain of 1, sets the parameter that
    // the module in chain 0 has to leave alone.
    addFollowing (1);
    play (0.5f, 0.5f);
    EXPECT_EQ (volume().getValue(), 1.0f) << "the host sees what is heard";
}

TEST_F (HostedEngine, ModulesFollowTheTempoOfHostOrPreset)
{
    struct PlayHead : juce::AudioPlayHead
    {
        juce::Optional<PositionInfo> getPosition() const override
        {
            PositionInfo position;
            position.setBpm (tempo);
            return position;
        }
        double tempo = 90.0;
    } host;

    auto& circuit = *add (gainModule)->getCircuits()[1];
    circuit.usesTempo = true;
    circuit.setParameterMapEntry ("fTempo", "TEMPO", true);
    const auto getTempo = [&] { return (double) circuit.getParameterRaw ("fTempo"); };

    processor.setNonRealtime (true);
    // With no play head the preset's tempo counts. Once there is one, the preset can't override
    // it, as the same call shows further down.
    engine().setValue ("tempoChanged", 140.0, true, true);
    play (0, 0);
    EXPECT_EQ (getTempo(), 140.0);
    processor.setPlayHead (&host);
    for (const double tempo : { 90.0, 91.0, 60.0 })
    {
        host.tempo = tempo;
        play (0, 0);
        EXPECT_EQ (getTempo(), tempo);
    }
    engine().setValue ("tempoChanged", 140.0, true, true);
    play (0, 0);
    EXPECT_EQ (getTempo(), 60.0) << "the host decides";
    // The play head is local and the processor outlives it, so it is taken out here.
    processor.setPlayHead (nullptr);
}

// No block runs between the request and the saving, so the state has to include values that are
// still waiting. Requests alternate between the host's parameter and a posted message.
TEST_F (HostedEngine, AStateHoldsWhatWasAskedForJustBefore)
{
    const auto* const module = addFollowing();
    EngineRig other;
    for (int i = 0; i < 200; ++i)
    {
        const double value = 0.25 + 0.5 * (i % 7) / 7.0;
        if (i % 2 == 0)
            volume().setValue ((float) value);
        else
            engine().postModuleMessage (const_cast<jcModule&> (*module), "GAIN2", value, false);

        juce::MemoryBlock state;
        processor.getStateInformation (state);
        other.processor.setStateInformation (state.getData(), (int) state.getSize());
        ASSERT_NEAR ((double) other.engine().getModule (0, 0, 0)->getParameter ("GAIN2"), value, 1e-3) << i;
    }
}

// Goes into bypass and out again with a delay line in the path, looking at the largest step
// between neighbouring samples.
TEST_F (HostedEngine, BypassFadesAndBringsNoOldSoundBack)
{
    add (gainModule, 0, 0, 0.25);
    engine().setValue ("chain_a_delay_ms", 5.0, true, true); // holds 240 samples
    const auto playOn = [&] (float level, bool isBypassed, int blocks)
    {
        float last = 0.0f, largestStep = 0.0f;
        for (int i = 0; i < blocks; ++i)
        {
            juce::AudioBuffer<float> block (2, 64);
            for (int s = 0; s < 64; ++s)
                for (const int channel : { 0, 1 })
                    block.setSample (channel, s, level);
            if (isBypassed)
                processor.processBlockBypassed (block, midi);
            else
                processor.processBlock (block, midi);
            for (int s = 0; s < 64; ++s)
            {
                // The very first sample has no predecessor in this call, so it isn't compared with
                // the initial zero.
                if (i > 0 || s > 0)
                    largestStep = std::max (largestStep, std::abs (block.getSample (0, s) - last));
                last = block.getSample (0, s);
            }
        }
        return std::pair (last, largestStep);
    };

    EXPECT_NEAR (playOn (0.4f, false, 200).first, 0.1f, 1e-4f);
    const auto [bypassed, stepOut] = playOn (0.4f, true, 100);
    EXPECT_EQ (bypassed, 0.4f);
    // The output climbs from 0.1 to 0.4. With steps below 0.002 that takes at least 150 samples,
    // so it can't jump.
    EXPECT_LT (stepOut, 0.002f);
    playOn (0.0f, true, 100);
    // The delay was full of sound when bypass began. If that were kept, it would come out here,
    // after 100 bypassed blocks of silence.
    const auto [played, stepIn] = playOn (0.0f, false, 100);
    EXPECT_EQ (played, 0.0f);
    EXPECT_LT (stepIn, 1e-6f);

    playOn (0.4f, false, 200);
    processor.reset();
    EXPECT_EQ (playOn (0.0f, false, 100), std::pair (0.0f, 0.0f)) << "a host that starts anew hears nothing old";
}

TEST_F (HostedEngine, AModuleThatPlaysAloneIsNeverLouderThanFullScale)
{
    auto* const module = add (gainModule, 0, 0, 10.0);
    engine().setValue ("outputadjustdb", 60.0, true, true); // as a preset may say
    module->setSolo (true);                                 // past the limiter
    // 0.3 times a gain of 10 and 60 dB would be 3000. Both signs are tried, since both ends have
    // to be held.
    for (int i = 0; i < 1000; ++i)
        for (const float level : { 0.3f, -0.3f })
            EXPECT_LE (std::abs (play (level, level).first), 1.0f);
    EXPECT_EQ (play (0.3f, 0.3f).first, 1.0f);
    module->setSolo (false);
}

TEST_F (HostedEngine, AModuleThatPlaysAloneIsHeardWithoutAnInstrument)
{
    auto* const module = add (gainModule);
    module->setSolo (true);
    for (int i = 0; i < 5000; ++i)
        play (0.0f, 0.0f); // until any other module rests
    // The circuit now makes a sound of its own. It must be heard in the next block, although
    // thousands of silent ones went before.
    dynamic_cast<TestCircuit<float>&> (*module->getCircuits()[1]).own = 0.5f;
    EXPECT_EQ (play (0.0f, 0.0f).first, 0.5f);
    module->setSolo (false);
}

TEST_F (HostedEngine, AChannelThatIsChosenWhileNothingPlaysIsHeard)
{
    auto& channel = *add (fader)->getCircuits()[3];
    EXPECT_EQ (play (0.5f, 0.5f).first, 0.5f);
    for (const int choice : { 1, 0 })
    {
        channel.setParameter ("iSwitchIndex", choice, true);
        // The reset has to finish the switch, because the first block afterwards is expected at
        // full level with no fade.
        processor.reset();
        EXPECT_EQ (play (0.5f, 0.5f).first, 0.5f) << choice;
    }
}

TEST_F (HostedEngine, AChainStaysDelayedWhenTheHostStartsAnew)
{
    add (gainModule, 0);
    add (gainModule, 1);
    engine().setValue ("chain_mix", 1.0, true, true); // chain B alone is heard
    engine().setValue ("chain_b_delay_ms", 10.0, true, true);
    processor.reset();
    int silentBlocks = 0; // of 64 samples
    while (silentBlocks < 100 && play (0.5f, 0.5f).first == 0.0f)
        ++silentBlocks;
    // 10 ms are 480 samples, or seven and a half blocks. The last sample of the eighth block is
    // number 511 and already has sound, so seven are silent.
    EXPECT_EQ (silentBlocks, 7);
}

// Follows which changes the listener is told of. Its own, and those it has meanwhile picked up by
// asking for the state, are not reported.
TEST_F (HostedEngine, TheHostHearsOnTimeOfChangesThatItDidNotMake)
{
    struct Host : juce::AudioProcessorListener
    {
        void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float value) override
        {
            values[index] = value;
        }
        void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details) override
        {
            changes += details.nonParameterStateChanged;
        }
        std::map<int, float> values;
        int changes = 0;
    } host;
    const auto listen = [&]
    {
        // Starts from an empty record, then gives the message loop 350 ms, in which delayed news
        // must arrive. Several changes made shortly before count as one.
        host = {};
        juce::MessageManager::getInstance()->runDispatchLoopUntil (350);
        return host.changes;
    };

    // Lets news from the setup pass before the listener is added.
    listen();
    processor.addListener (&host);
    addFollowing()->setParameter ("GAIN2", 0.5);
    EXPECT_EQ (listen(), 1);
    juce::MemoryBlock state;
    processor.getStateInformation (state);
    EXPECT_EQ (listen(), 0) << "it has just asked";
    engine().clearEverythingRelatedToPreset();
    EXPECT_EQ (listen(), 1);
    engine().setPresetToEngine (state); // as the player chooses another preset
    EXPECT_EQ (listen(), 1);
    // The preset brings GAIN2 back to 0.5, and the host is told so through the mapped parameter 4
    // and no other.
    EXPECT_EQ (host.values, (std::map<int, float>{ { 4, 0.5f } }));
    processor.setStateInformation (state.getData(), (int) state.getSize());
    EXPECT_EQ (listen(), 0) << "it is the host's own";
    volume().setValue (0.75f);
    EXPECT_EQ (listen(), 0);

    // Some hosts load the state anew when they hear of a change, which would end a drag.
    const std::unique_ptr<juce::AudioProcessorEditor> editor (processor.createEditorIfNeeded());
    // The modifiers are global to JUCE, so they are kept here and put back below. While the left
    // button counts as pressed the news is held, and it follows on release.
    const auto noButton = juce::ModifierKeys::currentModifiers;
    juce::ModifierKeys::currentModifiers = noButton.withFlags (juce::ModifierKeys::leftButtonModifier);
    engine().setPresetModified (true);
    EXPECT_EQ (listen(), 0);
    juce::ModifierKeys::currentModifiers = noButton;
    EXPECT_EQ (listen(), 1);
    engine().setPresetModified (true);
    // 50 ms are too short for the news to go out, so it is still waiting when the host loads a
    // state, which makes it void.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
    processor.setStateInformation (state.getData(), (int) state.getSize());
    EXPECT_EQ (listen(), 0) << "the host has loaded another one meanwhile";
    processor.removeListener (&host);
}
