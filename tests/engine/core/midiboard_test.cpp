// What stands under the player's feet is what is heard: whatever begins to play begins there.

#include "engine/core/audioprocessorgig.h"
#include "engine/core/enginerig.h"
#include "storage/jpresetmanager.h"
#include <gtest/gtest.h>
#include <thread>

// The tests play two devices: `processor`, whose engine is `engine()`, and `program`, which adds
// gig slots. They share the preset store, so a preset saved from `engine()` can be loaded into a
// slot of `program`.
struct PlayersBoard : testing::Test, EngineRig
{
    // Both numbers lie below 32, where MIDI pairs each controller with a fine one 32 higher. The
    // test of switches uses that: 20 + 32 = 52.
    static constexpr int pedal = 7, footswitch = 20;

    PlayersBoard()
    {
        program.setPlayConfigDetails (2, 2, 48000, 64);
        program.prepareToPlay (48000, 64);
        // With monoize off and the output at 0 dB, the constant 0.5 that step() feeds in comes out
        // as 0.5 times GAIN2, so the tests can compare plain numbers.
        for (auto* rig : { &engine(), &program.getEngine() })
        {
            rig->setValue ("monoize", 0, true, true);
            rig->setValue ("outputadjustdb", 0.0, true, true);
        }
    }
    // The result of findBank() is dereferenced unchecked, so a test must not delete or rename the
    // bank itself.
    ~PlayersBoard() override { store.deleteBank (store.findBank (bank)->path); }

    /** A module that is as loud as the pedal says, and that the switch turns on and off. */
    jcModule* addFollowing (jcEngine& rig, const char* uuid = gainModule)
    {
        // The first insertion only serves to get a complete state tree. The MIDI map is appended
        // to that, and the second insertion builds the module which the tests use from it.
        auto state = rig.insertModule (uuid, 0, 0)->getStateTree ({});
        const auto follow = [] (int controller, const char* name, ControlType type)
        {
            return juce::ValueTree ("one", { { "bIsCC", true },
                                             { "iWhichNoteOrCC", controller },
                                             { "param_map", name },
                                             { "iTargetType", (int) type },
                                             { "fMax", 1.0 } });
        };
        juce::ValueTree map ("midimap");
        // With fMax at 1.0 a pedal value becomes value / 127: 32 gives a gain of about 0.252, so
        // the 0.5 at the input is heard as about 0.126.
        map.appendChild (follow (pedal, "GAIN2", ControlType::continuous), nullptr);
        map.appendChild (follow (footswitch, "MODULE_ENABLE", ControlType::toggle), nullptr);
        state.appendChild (map, nullptr);
        return rig.insertModule (uuid, 0, 0, 0, true, state);
    }

    /** Saves what the engine plays. */
    juce::String save (const char* name) { return engine().savePresetToBank (bank, name, true); }

    /** Plays a block, with what the foot does in it. Returns its loudest and its last sample. */
    std::pair<float, float> step (juce::AudioProcessor& device, const juce::MidiMessage& message = {})
    {
        juce::MidiBuffer messages;
        // A default message is neither of the two kinds, so step (device) plays a block without
        // MIDI. Notes would be dropped here as well; the learning test therefore posts its
        // messages to the engine directly.
        if (message.isController() || message.isProgramChange())
            messages.addEvent (message, 0);
        juce::AudioBuffer<float> block (2, 64);
        for (const int channel : { 0, 1 })
            juce::FloatVectorOperations::fill (block.getWritePointer (channel), 0.5f, 64);
        device.processBlock (block, messages);
        // processBlock() has replaced the input in place. The peak covers both channels, the last
        // sample is the left one's.
        return { block.getMagnitude (0, 64), block.getSample (0, 63) };
    }
    // This sends on channel 3, while other tests move the same pedal on channel 1. The map names
    // no channel, so both have to reach the module.
    std::pair<float, float> step (juce::AudioProcessor& device, int controller, int value)
    {
        return step (device, juce::MidiMessage::controllerEvent (3, controller, value));
    }

    /** Plays until that is so, and a while longer. Returns the loudest sample on the way there, and the last one. */
    std::pair<float, float> playUntil (juce::AudioProcessor& device, const std::function<bool (float last)>& isSo)
    {
        float loudest = 0, last = 0;
        // If the condition never comes true, this ends after 5000 blocks without a failure of its
        // own; the caller has to check what is returned.
        for (int i = 0, after = 0; i < 5000 && after < 160; ++i)
        {
            const auto [peak, end] = step (device);
            loudest = std::max (loudest, peak);
            last = end;
            // Once the condition has held it isn't asked again. That block counts as 1, so 159
            // more follow, about 0.2 s, in which a late change would still show in the result.
            after = after > 0 || isSo (last) ? after + 1 : 0;
            // Work that was posted to the message thread, on which the tests run, gets its turn
            // between the blocks.
            juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
        }
        return { loudest, last };
    }
    float playUntil (juce::AudioProcessor& device, float level)
    {
        // The tolerance only decides when the waiting ends. The returned sample is from 159 blocks
        // later, so a level that was merely passed through doesn't count.
        return playUntil (device, [level] (float last) { return std::abs (last - level) < 1e-6f; }).second;
    }

    // The order of these members matters: `bank` is created through `store`.
    jPresetManager& store = jPresetManager::getInstance();
    const juce::String bank = store.createBank ("Feet");
    jAudioProcessorGigEnabled program;
};

TEST_F (PlayersBoard, APresetThatThePlayerChoosesBeginsWhereThePedalStands)
{
    addFollowing (engine());
    const auto loud = save ("Loud"), other = save ("Other");
    // The state is taken before the pedal moves, so it holds the gain at which 0.5 is heard.
    juce::MemoryBlock state;
    processor.getStateInformation (state);
    // The order of presets in the bank isn't taken for granted. If "Loud" is at 0, it is program 0
    // and the arrow has to go +1 to reach "Other"; if it is at 1, the arrow goes -1.
    const int index = store.getPresetIdAt (bank, 0) == loud ? 0 : 1;

    // What the player calls up starts at the pedal's 0 and stays silent, though it was saved loud.
    // What the host restores comes back as it was saved, at 0.5.
    const struct
    {
        const char* name;
        std::function<void()> choose;
        float heard;
    } cases[] = {
        { "by mouse", [&] { engine().loadPreset ({ bank, loud }); }, 0.0f },
        { "by the arrows", [&] { engine().loadNeighbourPreset (index == 0 ? 1 : -1); }, 0.0f },
        { "by a program change", [&] { step (processor, juce::MidiMessage::programChange (1, index)); }, 0.0f },
        { "by the host", [&] { processor.setStateInformation (state.getData(), (int) state.getSize()); }, 0.5f },
    };
    step (processor, pedal, 0);
    EXPECT_EQ (playUntil (processor, 0.0f), 0.0f);
    for (const auto& [name, choose, heard] : cases)
    {
        // Another address at this place means that the new preset has arrived. The old pointer is
        // only compared and not dereferenced, since its module may be gone by then.
        const auto* const before = engine().getModule (0, 0, 0);
        choose();
        const auto [loudest, last] =
            playUntil (processor, [&] (float) { return engine().getModule (0, 0, 0) != before; });
        // The peak also covers the change itself, so a single loud sample between two silent
        // presets fails here.
        EXPECT_EQ (loudest, heard) << name;
        EXPECT_EQ (last, heard) << name;
    }

    processor.setNonRealtime (true);
    engine().loadPreset ({ bank, loud });
    EXPECT_EQ (playUntil (processor, 0.5f), 0.5f) << "an export sounds the same each time";
    // The second round must begin at 0.5 again although the first one left the pedal at 32:
    // releasing and preparing between them forgets the foot.
    for (int i = 0; i < 2; ++i)
    {
        std::atomic<bool> isDone{ false };
        // The song plays on its own thread while this one keeps dispatching messages, so a block
        // that waits for the message thread can't hang the test.
        std::thread song (
            [&]
            {
                const auto playOn = [&]
                {
                    for (int block = 0; block < 100; ++block)
                        step (processor);
                    return step (processor).second;
                };
                const auto choose = [&]
                {
                    step (processor, juce::MidiMessage::programChange (1, index));
                    return playOn();
                };
                // These checks have to stay EXPECTs. An ASSERT would leave the lambda before
                // isDone is set, and the loop below would wait forever.
                EXPECT_EQ (choose(), 0.5f) << "each time";
                step (processor, pedal, 32);
                engine().getModule (0, 0, 0)->setEnabled (false);
                // 64 dB is a factor of about 1585, and 1e38 times that is beyond the largest
                // float, about 3.4e38.
                for (const auto& [name, value] :
                     { std::pair ("pickup_rms_enabled", 1.0), { "pickup_rms", 1e38 }, { "inputadjustdb", 64.0 } })
                    engine().setValue (name, value, true, true);
                playOn(); // that is no sound: everything starts anew
                // Starting anew must not forget the pedal: 0.5 * 32 / 127 is about 0.126, whereas
                // the saved preset alone would give 0.5.
                EXPECT_FLOAT_EQ (choose(), 0.5f * 32 / 127) << "where the song has moved it";
                isDone = true;
            });
        while (!isDone)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
        song.join();
        processor.releaseResources();
        processor.prepareToPlay (48000, 64);
    }
}

TEST_F (PlayersBoard, AKnobDoesntGoBackToWhereThePedalWasWhenThePresetWasCalled)
{
    addFollowing (engine(), heavy);
    save ("Heavy");
    const auto* const before = engine().getModule (0, 0, 0);
    juce::MidiBuffer played;
    // Program 0 is the only preset in the bank. The pedal moves one sample behind it in the same
    // block, so all three positions arrive while the preset is still being called.
    played.addEvent (juce::MidiMessage::programChange (1, 0), 0);
    for (const int foot : { 127, 100, 0 })
        played.addEvent (juce::MidiMessage::controllerEvent (1, pedal, foot), 1);
    juce::AudioBuffer<float> block (2, 64);
    block.clear();
    processor.processBlock (block, played);
    step (processor, footswitch, 0);
    juce::Thread::sleep (100); // the preset is on its way
    juce::MemoryBlock saved;
    // Saving the state in the middle of loading must not disturb what the foot does to the preset
    // that is on its way.
    processor.getStateInformation (saved);
    playUntil (processor, [&] (float) { return engine().getModule (0, 0, 0) != before; });

    auto& after = *engine().getModule (0, 0, 0);
    // An empty list means that the new circuit was told of no change after it was built: 127 and
    // 100 never reached it, it simply began at 0.
    EXPECT_EQ (dynamic_cast<TestCircuit<float>&> (*after.getCircuits()[1]).changes.joinIntoString (" "), "");
    EXPECT_EQ ((double) after.getParameter ("GAIN2"), 0.0);
    EXPECT_FALSE (after.isEnabled()) << "what was pressed meanwhile counts";
}

TEST_F (PlayersBoard, APresetThatComesTooLateTakesNoPedalAway)
{
    addFollowing (engine());
    const PresetIds late{ bank, save ("Late") }, chosen{ bank, save ("Chosen") };
    std::thread loader;
    {
        // The lock holds back the late preset on its thread. This thread can load the chosen one
        // meanwhile, because a JUCE critical section lets its owner enter again.
        const juce::ScopedLock analysis (engine().getLocks().analysis);
        loader = std::thread ([&] { engine().loadPreset (late); });
        juce::Thread::sleep (100); // by then it waits for the lock
        engine().loadPreset (chosen);
        step (processor, pedal, 0);
    }
    // Joining has to wait until the scope above has released the lock, or the loader could never
    // finish.
    loader.join();
    EXPECT_EQ (playUntil (processor, 0.0f), 0.0f);
    // The late preset is done last, but the later choice counts.
    EXPECT_EQ (engine().getCurrentPresetIds().preset, chosen.preset);
}

TEST_F (PlayersBoard, AGigSlotBeginsWhereThePedalStands)
{
    for (const char* const kind : { gainModule, slow })
    {
        engine().clearChains();
        addFollowing (engine(), kind);
        const auto preset = save (kind);
        program.setGigMode (true);
        program.getEngine().clearChains();
        // Both slots hold the same preset, so a difference between them can only come from the
        // pedal, the switch or the change of slots.
        for (const int slot : { 0, 1 })
            ASSERT_TRUE (program.loadGigSlot (slot, { bank, preset }));

        const auto select = [&] (int slot) { step (program, juce::MidiMessage::programChange (1, slot)); };
        step (program, pedal, 127);
        select (0);
        EXPECT_FLOAT_EQ (playUntil (program, 0.5f), 0.5f);
        step (program, pedal, 0);
        EXPECT_NEAR (playUntil (program, 0.0f), 0.0f, 1e-9f);
        select (1);
        // These 200 blocks last about 0.27 s. The slot was saved loud, so each peak would show if
        // it began with its saved gain before it heard of the pedal.
        for (int i = 0; i < 200; ++i)
            ASSERT_NEAR (step (program).first, 0.0f, 1e-9f) << "nothing bursts in";
        // The foot goes down from 100 to 1, so whichever slot got which message, the end must be
        // 0.5 / 127, about 0.004.
        for (int foot = 100; foot > 0; --foot)
        {
            if (foot == 80) // it is on its way while the slot changes
                program.selectGigSlot (0);
            step (program, pedal, foot);
        }
        EXPECT_NEAR (playUntil (program, 0.5f / 127), 0.5f / 127, 1e-6f);

        const auto isOn = [this] (int slot) { return program.getSlot (slot).engine->getModule (0, 0, 0)->isEnabled(); };
        // Only slot 0 plays now, so only its module may go off. The pedal's position is shared by
        // the slots, the switch is not.
        step (program, footswitch, 0);
        playUntil (program, [&] (float) { return !isOn (0); });
        EXPECT_FALSE (isOn (0));
        select (1);
        EXPECT_NEAR (playUntil (program, 0.5f / 127), 0.5f / 127, 1e-6f);
        EXPECT_TRUE (isOn (1)) << "a switch is a slot's own";
        // Leaving gig mode and waiting for 0.5 gives the next kind of module the same start.
        program.setGigMode (false);
        playUntil (program, 0.5f);
    }
}

TEST_F (PlayersBoard, ASlotThatWasOnlyAskedForTakesNoPedalAway)
{
    addFollowing (engine(), slow);
    const auto preset = save ("Slow");
    program.setGigMode (true);
    for (const int slot : { 0, 1 })
        ASSERT_TRUE (program.loadGigSlot (slot, { bank, preset }));
    program.selectGigSlot (0);
    step (program, pedal, 127);
    EXPECT_FLOAT_EQ (playUntil (program, 0.5f), 0.5f);

    // Slot 1 is asked for and given up again before it takes over. The pedal's message falls in
    // between and must still reach slot 0, or that would stay at 0.5.
    program.selectGigSlot (1);
    step (program, pedal, 0); // while it gets ready
    program.selectGigSlot (0);
    EXPECT_NEAR (playUntil (program, 0.0f), 0.0f, 1e-9f);
}

TEST_F (PlayersBoard, TheFootRestsAtLastWhateverWasChosenMeanwhile)
{
    addFollowing (engine());
    const auto preset = save ("Loud");
    std::atomic<bool> isDone{ false };
    std::thread audio (
        [&]
        {
            // Each sweep goes from 100 down to 1. After isDone the current sweep is still
            // finished, and only then does the foot come to rest at 0.
            for (int foot = 0; !isDone || foot % 100 != 0; ++foot)
            {
                const juce::ScopedLock lock (program.getCallbackLock()); // as the sound card's player does
                step (program, pedal, 100 - foot % 100);
                std::this_thread::sleep_for (std::chrono::microseconds (300));
            }
            const juce::ScopedLock lock (program.getCallbackLock());
            step (program, pedal, 0);
        });
    for (int i = 0; i < 40; ++i)
    {
        // Three turns out of four are in gig mode; the fourth leaves it and loads into the
        // program's own engine. Turn 39 is such a fourth one, so the test ends outside gig mode.
        program.setGigMode (i % 4 != 3);
        program.loadGigSlot (i % 2, { bank, preset });
        program.selectGigSlot (i % 2);
        if (i % 4 == 3)
            program.getEngine().loadPreset ({ bank, preset });
        juce::Thread::sleep (5);
    }
    isDone = true;
    audio.join();
    EXPECT_NEAR (playUntil (program, 0.0f), 0.0f, 1e-9f);
}

TEST_F (PlayersBoard, ASwitchStandsWhereItsControllerSays)
{
    const struct
    {
        const char* name;
        std::vector<int> said;
        int other;                      ///< a controller that speaks right behind
        // One sign for each message. A repeated 127 latches in the program, giving on, off, on,
        // but simply means on in a host. A repeated 85 doesn't latch in either.
        const char *inProgram, *inHost; ///< whether the module plays after each message
    } boards[] = {
        { "is momentary, or latches", { 127, 0, 127, 0 }, 30, "+-+-", "+-+-" },
        { "only says 127", { 127, 127, 127 }, 30, "+-+", "+++" },
        { "says whole scenes", { 85, 85, 85 }, 30, "+++", "+++" },
        { "a pedal with fine steps", { 126, 127, 127, 127 }, footswitch + 32, "++++", "++++" },
    };
    genericlistener shell;
    // The listener is local to this test while `program` belongs to the fixture, so the pointer is
    // cleared at the end.
    program.hostCommandListener = &shell;
    const auto play = [&] (jAudioProcessor& device, const std::vector<int>& said, int other)
    {
        auto* const module = addFollowing (device.getEngine());
        std::string heard;
        for (const int value : said)
        {
            step (device, footswitch, value);
            step (device, other, (int) heard.size());
            // The pedal serves as a marker: once GAIN2 has gone from 0.5 to 0, the switch's
            // message, which was sent before it, has been handled too.
            module->setParameter ("GAIN2", 0.5);
            step (device, pedal, 0);
            for (int i = 0; i < 5000 && (double) module->getParameter ("GAIN2") != 0.0; ++i) // it comes behind
                juce::Thread::sleep (1);
            heard += module->isEnabled() ? '+' : '-';
        }
        // The switch is left at 0, so that the first message of the next board is a fresh press.
        step (device, footswitch, 0);
        return heard;
    };
    for (const auto& [name, said, other, inProgram, inHost] : boards)
    {
        EXPECT_EQ (play (program, said, other), inProgram) << name;
        for (const bool isExport : { false, true })
        {
            processor.setNonRealtime (isExport);
            EXPECT_EQ (play (processor, said, other), inHost) << name;
        }
    }
    program.hostCommandListener = nullptr;
}

TEST_F (PlayersBoard, ASectionThatIsSwitchedOffHearsIt)
{
    auto* const module = addFollowing (engine());
    engine().setValue ("bEnableStompsA", 0, true, true);
    processor.setNonRealtime (true); // so that blocks wait for what they bring
    // Both controllers go to 127 and then to 0, so the module must have followed the second round
    // although its section is off.
    for (const int value : { 127, 0 })
        for (const int controller : { pedal, footswitch })
            step (processor, controller, value);
    step (processor);
    EXPECT_FALSE (module->isEnabled());
    EXPECT_EQ ((double) module->getParameter ("GAIN2"), 0.0);
}

TEST_F (PlayersBoard, ThePlayerMeansWhatHeReallyMoves)
{
    using Message = juce::MidiMessage;
    const auto cc = [] (int controller, int value) { return Message::controllerEvent (1, controller, value); };
    // What was heard before learning is the reference for a move. The cases share the engine too,
    // so the second one finds controller 11 at 63, where the first one left it.
    step (processor, 11, 63); // one that trembles where it stands
    step (processor, 12, 127);
    step (processor, 13, 127); // a switch that only knows how to press
    const struct
    {
        const char* name;
        std::vector<Message> played;
        juce::String learned;
    } cases[] = {
        { "a switch", { cc (11, 64), cc (11, 63), cc (12, 126), cc (12, 127), cc (20, 127) }, "20" },
        { "a pedal that moves slowly", { cc (11, 64), cc (11, 65), cc (11, 66) }, "11" },
        { "a pedal that nobody has heard before", { cc (14, 40), cc (14, 41), cc (15, 70), cc (14, 43) }, "14" },
        { "a switch that only knows how to press", { cc (13, 127) }, "13" },
        { "a pedal with fine steps", { cc (16, 40), cc (48, 3), cc (16, 40), cc (48, 90), cc (16, 44) }, "16" },
        { "what stops synthesisers", { cc (120, 0), cc (123, 0), cc (127, 127) }, "" },
        { "a program change", { cc (0, 0), cc (32, 5), cc (0, 127), Message::programChange (1, 5) }, "" },
        { "a note behind a bank",
          { cc (0, 1), cc (32, 0), Message::noteOff (1, 60), Message::noteOn (1, 61, 1.0f) },
          "note" },
    };
    for (const auto& [name, played, expected] : cases)
    {
        engine().setMidiLearn (true);
        for (const auto& message : played)
            engine().postMidi ({ message.getRawData(), message.getRawDataSize(), 0 });
        const auto learned = engine().getLearnedMidi();
        EXPECT_EQ (!learned                  ? juce::String()
                   : learned->isController() ? juce::String (learned->getControllerNumber())
                                             : juce::String ("note"),
                   expected)
            << name;
        engine().setMidiLearn (false);
    }
}

TEST_F (PlayersBoard, WhatMovesWhileItLearnsIsHeardAfterwards)
{
    auto* const module = addFollowing (engine());
    step (processor, pedal, 0);
    EXPECT_EQ (playUntil (processor, 0.0f), 0.0f);
    module->setParameter ("GAIN2", 0.5);
    // The switch comes first because it must leave the knob alone: the pedal's old 0 may not
    // override the 0.5 set by hand. Then the pedal says 0 during learning, and that has to arrive
    // once learning ends.
    for (const auto& [controller, heard] : { std::pair (footswitch, 0.25f), { pedal, 0.0f } })
    {
        engine().setMidiLearn (true);
        step (processor, controller, 0);
        EXPECT_EQ (playUntil (processor, 0.25f), 0.25f);
        engine().setMidiLearn (false);
        EXPECT_EQ (playUntil (processor, heard), heard) << "of a knob that was turned by hand";
    }
    EXPECT_TRUE (module->isEnabled()) << "nobody presses a switch for it";
}
