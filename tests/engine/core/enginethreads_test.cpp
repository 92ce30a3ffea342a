/*
 * Plays an engine on one thread while the test thread changes presets, modules and values under
 * it, and checks that blocks neither allocate nor stall. In the first fixture a std::thread calls
 * processBlock() in a loop, with atomics carrying program requests to it and a block count back.
 * The allocation trap is raised around its calls into the processor, so tests clear the counter
 * beforehand and compare it after joining the thread. The second fixture needs no such thread: it
 * stores presets through its rig's engine and plays them from the slots of a second processor.
 */
#include "allocationtrap.h"
#include "engine/core/audioprocessorgig.h"
#include "engine/core/enginerig.h"
#include "engine/hosting/testplugin.h"
#include "folders.h"
#include "storage/jpresetmanager.h"
#include <gtest/gtest.h>
#include <thread>

using allocationtrap::allocations;

// start() and stop() come in pairs, with at most one audio thread at a time. Between them the test
// thread may touch the engine, but has to keep the device alive, since the thread holds a mere
// reference to it.
struct EngineThreads : testing::Test, EngineRig
{
    // A test that fails an ASSERT returns early, so the thread is joined here too, before the
    // members and the rig's processor go. Destroying a std::thread that is still joinable would
    // end the whole program.
    ~EngineThreads() override { stop(); }

    /** An audio device: blocks with the player's MIDI and host automation, on a thread of their own. */
    void start (juce::AudioProcessor& device)
    {
        // Set before the thread exists, or its loop could find false at the first look and end
        // without a block.
        isRunning = true;
        audio = std::thread (
            [this, &device]
            {
                // The buffers are made once and outside the trap, so their own memory isn't
                // counted. clear() keeps the 4096 bytes that are reserved for the messages.
                juce::AudioBuffer<float> block (2, 64);
                juce::MidiBuffer messages;
                messages.ensureSize (4096);
                for (int i = 0; isRunning; ++i)
                {
                    messages.clear();
                    // Controller 7 runs through 0 to 127 and the pitch wheel through 0 to 16383,
                    // so neighbouring blocks bring different values.
                    messages.addEvent (juce::MidiMessage::controllerEvent (1, 7, i % 128), 0);
                    messages.addEvent (juce::MidiMessage::pitchWheel (1, i % 16384), 1);
                    // The exchange takes a request and leaves -1 in one step, so a program number
                    // goes out in a single block, and one that is set meanwhile isn't lost.
                    if (const int program = nextProgram.exchange (-1); program >= 0)
                        messages.addEvent (juce::MidiMessage::programChange (1, program), 2);
                    for (int s = 0; s < 64; ++s)
                        block.setSample (0, s, 0.2f * (float) std::sin (s * 0.1));
                    block.copyFrom (1, 0, block, 0, 0, 64);

                    // The trap covers the host's parameter access and the block, but neither the
                    // building of the messages above nor the pause below.
                    allocationtrap::isSet = true;
                    auto& parameter = *device.getParameters()[4];
                    // Automation moves in hundredths from 0 to 0.99 and then starts over, against
                    // what the test thread sets.
                    parameter.setValue ((float) (i % 100) * 0.01f);
                    parameter.getValue();
                    device.processBlock (block, messages);
                    allocationtrap::isSet = false;
                    ++blocks;
                    // 64 samples last 1.33 ms at 48 kHz, so with this pause blocks can come faster
                    // than in real time, yet leave gaps in which another thread gets at the locks.
                    std::this_thread::sleep_for (std::chrono::microseconds (300));
                }
            });
    }

    void stop()
    {
        // The thread finishes the block it is in before join() returns. A second call finds
        // nothing joinable and does nothing, so tests may stop early and leave the rest to the
        // destructor.
        isRunning = false;
        if (audio.joinable())
            audio.join();
    }

    std::atomic<bool> isRunning{ false };
    // -1 stands for no request. The block count is never set back, so tests compare two readings
    // of it.
    std::atomic<int> nextProgram{ -1 }, blocks{ 0 };
    std::thread audio;
};

// Loads presets and turns values while blocks run, then checks two things: the trap has counted
// nothing, and blocks kept coming during a load that takes long.
TEST_F (EngineThreads, BlocksNeitherAllocateNorWait)
{
    add (gainModule, 0, 0, 0.5);
    add (openerA, 0, 1);
    add (openerB, 0, 1);
    add (merger, 0, 1);
    add (gainModule, 1, 2);
    TestFormat::install();
    engine()
        .insertModule (jcModule3rdParty::uuid, 0, 2)
        ->setParameter ("LOAD", TestPlugin::describe().createIdentifierString());
    // Two states of the same engine, without and with the heavy module. It is deleted again below,
    // so loading the second state later has to build it while blocks are running.
    juce::MemoryBlock state, heavyState;
    processor.getStateInformation (state);
    auto* const late = add (heavy, 1, 2);
    processor.getStateInformation (heavyState);
    engine().deleteModule (late);
    engine().setTunerActive (true);
    engine().setValue ("noisegate", 0.5, true, true);
    // These blocks run on the test thread before the count begins, so whatever the tuner and the
    // gate set up in their first blocks stays out of it.
    for (int i = 0; i < 5; ++i)
        play (0.1f, 0.1f);

#if CORVANE_COUNTS_ALLOCATIONS
    // Provokes an allocation on purpose. If the trap didn't count it, the zero that is expected at
    // the end would prove nothing.
    allocationtrap::isSet = true;
    const auto text = juce::String (12345);
    allocationtrap::isSet = false;
    ASSERT_GT (allocations, 0) << "the trap is set";
#endif
    // Drops what the proof above has counted, while no audio thread runs yet.
    allocations = 0;
    start (processor);
    engine().setValue ("input_learn", 1, true, true);
    for (int i = 0; i < 100; ++i)
    {
        ASSERT_TRUE (engine().setPresetToEngine (state));
        // The module is looked up anew after each load, because a pointer from before the load may
        // no longer be valid.
        engine().getModule (0, 0, 0)->setParameter ("GAIN2", i * 0.01);
        engine().setValue ("outputfilter_2_db", i * 0.1, true, true);
        engine().setValue ("chain_a_delay_ms", i * 0.1, true, true);
        engine().getValue ("cpuusage");
        juce::Thread::sleep (3);
    }
    // At a pause of 0.3 ms, half a second has room for more than a thousand blocks. Blocks that
    // waited for the load would add hardly one, so 30 tells the two apart even on a slow machine.
    const int before = blocks;
    ASSERT_TRUE (engine().setPresetToEngine (heavyState));
    EXPECT_GT (blocks - before, 30) << "no block waits for a preset, which takes half a second here";
    // Joining first makes the audio thread's last count visible here and keeps it from growing
    // during the comparison.
    stop();
    EXPECT_EQ (allocations, 0);
}

// Switches a channel five times while blocks run. Nothing here runs the message loop, so the
// change has to be completed by the engine's own threads.
TEST_F (EngineThreads, ASwitchChangesOverWithoutHelpAndItsNewsTravelAside)
{
    auto* const module = add (fader);
    // Ties the switch of circuit 3 to the module's CHANNEL, so that setting the module's parameter
    // below turns it.
    module->getCircuits()[3]->setParameterMapEntry ("iSwitchIndex", "CHANNEL", true);
    const auto countNews = [&, &behind = ModuleWorld::circuit (*module, 5)]
    {
        // Another thread may be adding to the list, so its size is read under the engine's audio
        // lock.
        const juce::ScopedLock audioLock (engine().getLocks().audio);
        return behind.changes.size();
    };
    start (processor);
    juce::Thread::sleep (20);
    // Cleared after 20 ms of playing, so the count covers the switching and not the start.
    allocations = 0;
    for (int i = 1; i <= 5; ++i)
    {
        const int before = countNews();
        // i % 2 gives 1, 0, 1, 0, 1, so each choice differs from the one before it and has news to
        // bring.
        module->setParameter ("CHANNEL", i % 2);
        // Gives up after 2000 rounds of a millisecond, so news that never arrive fail the check
        // below instead of hanging the test.
        for (int wait = 0; wait < 2000 && countNews() == before; ++wait)
            juce::Thread::sleep (1);
        EXPECT_EQ (countNews(), before + 1);
    }
    stop();
    EXPECT_EQ (allocations, 0) << "the circuit behind heard of it on the audio thread";
    EXPECT_NEAR (play (0.25f, 0.25f, 500).first, 0.25f, 1e-6);
}

// A reset on a host thread meets a change of resampling on this one, twenty times, with blocks
// running beside both. The measure is the time that the change takes.
TEST_F (EngineThreads, ResamplingThatIsChosenWhileTheHostStartsAnewSilencesNothing)
{
    auto* const module = add (gainModule);
    start (processor);
    juce::Thread::sleep (20);
    for (int i = 0; i < 20; ++i)
    {
        std::thread host ([this] { processor.reset(); });
        // The clock starts once the host thread is launched, so the two calls may overlap in
        // either order and only the second is timed.
        const auto begin = std::chrono::steady_clock::now();
        module->setPreferedResampling (i % 2);
        const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - begin;
        host.join();
        EXPECT_LT (taken.count(), 1.0) << "nobody waits for blocks that don't come";
    }
}

TEST_F (EngineThreads, TheTempoTravelsAsideToo)
{
    // Raises the tempo by 0.1 whenever it is asked, so the engine finds a new one to pass on at
    // each query. From 60 it takes about twenty queries to get beyond 62.
    struct Accelerando : juce::AudioPlayHead
    {
        juce::Optional<PositionInfo> getPosition() const override
        {
            PositionInfo position;
            position.setBpm (tempo += 0.1);
            return position;
        }
        mutable double tempo = 60.0;
    } host;
    auto& circuit = *add (gainModule)->getCircuits()[1];
    circuit.usesTempo = true;
    circuit.setParameterMapEntry ("fTempo", "TEMPO", true);
    processor.setPlayHead (&host);
    allocations = 0;
    start (processor);
    for (int wait = 0; wait < 2000 && !((double) circuit.getParameterRaw ("fTempo") > 62.0); ++wait)
        juce::Thread::sleep (1);
    stop();
    // The play head is a local of this test while the processor belongs to the fixture, so it is
    // taken out before it goes, and after the thread that may ask it has ended.
    processor.setPlayHead (nullptr);
    EXPECT_GT ((double) circuit.getParameterRaw ("fTempo"), 62.0);
    EXPECT_EQ (allocations, 0);
}

// Destroys a processor while a preset, a free-running module and a program change may all be under
// way.
TEST_F (EngineThreads, EndsQuicklyWhateverGoesOn)
{
    const auto bank = jPresetManager::getInstance().createBank ("Bank");
    add (gainModule);
    const auto preset = engine().savePresetToBank (bank, "One", true);

    for (int i = 0; i < 20; ++i)
    {
        auto other = std::make_unique<jAudioProcessor>();
        other->prepareToPlay (48000.0, 64);
        ASSERT_TRUE (other->getEngine().loadPreset ({ bank, preset }));
        other->getEngine().startFreeRunning (other->getEngine().getModule (0, 0, 0));

        start (*other);
        nextProgram = 0; // its preset waits for this thread, which is about to end the engine
        // Waits from 0 to 19 ms, so the end falls into a different moment of the work each time.
        // In the first round the thread may stop before it has sent the program change.
        juce::Thread::sleep (i);
        // The audio thread refers to the processor, so it has to end before the processor is
        // destroyed.
        stop();

        const auto begin = juce::Time::getMillisecondCounter();
        other.reset();
        EXPECT_LT (juce::Time::getMillisecondCounter() - begin, 1000u);
    }
}

// Loads a preset by program change and watches how long the message thread is held up meanwhile.
TEST_F (EngineThreads, AProgramChangeLeavesTheWindowAlone)
{
    const auto bank = jPresetManager::getInstance().createBank ("Heavy");
    add (heavy);
    engine().savePresetToBank (bank, "One", true);
    // With the chains empty, a module count of 1 later can come from nothing but the preset that
    // the program change brings.
    engine().clearChains();
    engine().setValue ("bank_uuid", bank, true, true);

    start (processor);
    nextProgram = 0;
    juce::uint32 longest = 0;
    for (int i = 0; i < 2000 && engine().getModuleCount (0, 0) == 0; ++i)
    {
        // Each round hands the message loop one millisecond, and the longest round is kept. The
        // heavy module takes about half a second to load, so a load on this thread would show up
        // as a round above the limit of 400 ms.
        const auto begin = juce::Time::getMillisecondCounter();
        juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
        longest = std::max (longest, juce::Time::getMillisecondCounter() - begin);
    }
    EXPECT_EQ (engine().getModuleCount (0, 0), 1);
    EXPECT_LT (longest, 400u);

    // Another one was asked for while the first was on its way, by who needs the same locks.
    nextProgram = 0;
    // After 50 ms the heavy load is probably still on its way when the empty preset is asked for.
    // The second of message loop afterwards is longer than that load, so if it still arrived late,
    // the count would show it.
    juce::Thread::sleep (50);
    engine().setPresetToEngine ({});
    juce::MessageManager::getInstance()->runDispatchLoopUntil (1000);
    EXPECT_EQ (engine().getModuleCount (0, 0), 0);
}

// Deletes modules right after they were set free-running, given messages and, in every second
// round, soloed, so that each of these must let go of them.
TEST_F (EngineThreads, ForgetsDeletedModules)
{
    start (processor);
    for (int i = 0; i < 200; ++i)
    {
        auto* const module = add (gainModule);
        engine().startFreeRunning (module);
        engine().postModuleMessage (*module, "GAIN2", 0.5, false);
        engine().postModuleMessage (*module, "another", 0.5, false);
        if (i % 2 == 0)
            engine().setSoloModule (module);
        engine().deleteModule (module);
        EXPECT_TRUE (engine().findQueuedValue (*module, "GAIN2").isVoid()); // only the address counts
    }
    stop();
    // No module is left, so the input has to come through unchanged. A solo that outlived its
    // module could silence it, and the first call gives fades time to end.
    play (0.25f, 0.25f, 500);
    EXPECT_EQ (play (0.25f, 0.25f).first, 0.25f);
}

// Two engines are at work: the rig's own makes and stores the presets, and the one under test
// loads them by their ids through the shared preset manager.
struct Gig : testing::Test, EngineRig
{
    struct Window : juce::Component
    {
        // Commands that are posted to a component arrive through the message loop, so tests run
        // the loop before they look at this list.
        void handleCommandMessage (int command) override { commands.add (command); }
        juce::Array<int> commands;
    };

    Gig()
    {
        bank = jPresetManager::getInstance().createBank ("Gig");
        for (double gain : { 0.5, 0.25 })
        {
            // Without this the second preset would hold both modules. As it is, presets[0] has a
            // gain of 0.5 and presets[1] one of 0.25, which turns the input of 0.4 into 0.2 and
            // 0.1.
            engine().clearEverythingRelatedToPreset();
            add (gainModule, 0, 0, gain);
            presets.add (engine().savePresetToBank (bank, juce::String (gain), true));
        }
        gig.getEngine().setValue ("monoize", 0, true, true);
        gig.prepareToPlay (48000.0, 64);
        gig.setMainWindow (&window);
        gig.setGigMode (true);
    }

    /** Plays a second and returns the last sample. */
    float playSecond (int program = -1)
    {
        juce::AudioBuffer<float> block (2, 480);
        for (int i = 0; i < 100; ++i)
        {
            // Filled anew for each block, because processing writes its output over the input. 100
            // blocks of 480 samples make one second at 48 kHz.
            for (int channel : { 0, 1 })
                juce::FloatVectorOperations::fill (block.getWritePointer (channel), 0.4f, 480);
            juce::MidiBuffer messages;
            if (i == 0 && program >= 0)
                messages.addEvent (juce::MidiMessage::programChange (1, program), 0);
            gig.processBlock (block, messages);
            if (i == 1)
                afterTwoBlocks = block.getSample (0, 479);
        }
        return block.getSample (0, 479);
    }

    juce::String bank;
    juce::StringArray presets;
    jAudioProcessorGigEnabled gig;
    Window window;
    float afterTwoBlocks = 0.0f; ///< 20 ms
};

TEST_F (Gig, ChangesSlotsInAMoment)
{
    ASSERT_TRUE (gig.loadGigSlot (3, { bank, presets[0] }));
    ASSERT_TRUE (gig.loadGigSlot (1, { bank, presets[1] }));
    EXPECT_FLOAT_EQ (playSecond(), 0.4f);
    // No slot 8 has been loaded, so the program change leaves the sound as it was.
    EXPECT_FLOAT_EQ (playSecond (8), 0.4f);

    EXPECT_NEAR (playSecond (3), 0.2f, 5e-4f) << "as near as the equaliser rounds a steady value";
    // Two blocks are 20 ms, a fifth of the fade, so a fifth of 0.2 is heard.
    EXPECT_NEAR (afterTwoBlocks, 0.04f, 2e-3f) << "the first slot fades in over a tenth of a second";
    EXPECT_NEAR (playSecond (1), 0.1f, 2e-4f);
    EXPECT_NEAR (afterTwoBlocks, 0.1f, 1e-3f) << "the next ones are there in a moment";
    EXPECT_TRUE (gig.getGigValue ("M_BISPLAYINGGIGSLOT"));
    EXPECT_EQ (gig.getSlot (1).engine->getCurrentPresetIds().preset, presets[1])
        << "no other preset was loaded over it";
    juce::MessageManager::getInstance()->runDispatchLoopUntil (200);
    EXPECT_TRUE (window.commands.contains (42));
    // Slot 5 is empty: the request must neither unload slot 1 nor load anything over it.
    playSecond (5);
    juce::MessageManager::getInstance()->runDispatchLoopUntil (200);
    EXPECT_EQ (gig.getSlot (1).engine->getCurrentPresetIds().preset, presets[1]) << "an empty slot changes nothing";

    // Asked for while another one plays, and gone before it could.
    gig.selectGigSlot (3);
    gig.clearGigSlot (3);
    // Clearing the slot that was asked for makes the request fall back to the one that plays.
    EXPECT_EQ (gig.getRequestedSlot(), 1);
    gig.setGigMode (false);
    EXPECT_FLOAT_EQ (playSecond (1), 0.4f) << "a program change is for what the player sees";
    gig.clearGigSlot (1);
    EXPECT_FLOAT_EQ (playSecond(), 0.4f);
    EXPECT_EQ (gig.getSlotChangeCount (1), -1);
}

// Slots keep their own tempo beside the main engine, whose 120 stays untouched throughout.
TEST_F (Gig, EachSlotKeepsTheTempoOfItsPreset)
{
    for (const double tempo : { 90.0, 140.0 })
    {
        engine().setValue ("tempoChanged", tempo, true, true);
        presets.add (engine().savePresetToBank (bank, juce::String (tempo), true));
    }
    ASSERT_TRUE (gig.loadGigSlot (0, { bank, presets[2] }));
    ASSERT_TRUE (gig.loadGigSlot (1, { bank, presets[3] }));
    const auto getTempi = [&]
    {
        return std::vector{ gig.getEngine().getTempo(), gig.getSlot (0).engine->getTempo(),
                            gig.getSlot (1).engine->getTempo() };
    };
    EXPECT_EQ (getTempi(), (std::vector{ 120.0f, 90.0f, 140.0f }));

    playSecond (1);
    // Slot 1 is playing, so the heard engine is that slot's, and the change from 140 to 100
    // reaches neither slot 0 nor the main engine.
    gig.getEngine().getHeardEngine().setValue ("tempoChanged", 100.0, true, true); // as the title bar does
    EXPECT_EQ (getTempi(), (std::vector{ 120.0f, 90.0f, 100.0f }));

    // The rig's engine was left at 140, so 120 shows that loading an empty preset sets the tempo
    // back.
    EXPECT_TRUE (engine().setPresetToEngine ({}));
    EXPECT_EQ (engine().getTempo(), 120.0f) << "a preset of old that stores none";
}

// Takes the ends of each knob from the panel's own layout and checks that a stored value far
// outside is brought back to the nearer end.
TEST_F (Gig, NoFileTurnsAKnobBeyondItsEnd)
{
    const auto panel = juce::parseXML (getSourceFolder().getChildFile ("content/gui/shared/gigpanel.xml"));
    int ends = 0;
    for (const auto* knob : panel->getChildWithTagNameIterator ("jControlFilmstrip"))
        for (const auto& [end, beyond] : { std::pair ("fMin", -1e9), { "fMax", 1e9 } })
        {
            const auto name = knob->getStringAttribute ("MapName");
            juce::XmlElement file ("gig");
            file.setAttribute (name, beyond);
            ASSERT_TRUE (gig.setGigFromXml (file));
            EXPECT_EQ ((double) gig.getGigValue (name), knob->getDoubleAttribute (end)) << name;
            ++ends;
        }
    // Seven knobs with two ends each. The count also fails if the layout has no such elements,
    // when the loop would pass without checking anything.
    EXPECT_EQ (ends, 14);

    ASSERT_TRUE (gig.loadGigSlot (0, { bank, presets[0] }));
    // 15 dB is a factor of about 5.6, which would take 0.4 * 0.5 = 0.2 to 1.12.
    EXPECT_EQ (playSecond (0), 1.0f) << "15 dB more are full scale, and not more";
}

TEST_F (Gig, TravelsAsXml)
{
    EXPECT_EQ (gig.createGigXml()->getNumChildElements(), 0);
    gig.loadGigSlot (2, { bank, presets[0] });
    gig.setGigValue ("m_ls_freq", 80.0);
    const auto xml = gig.createGigXml();
    EXPECT_EQ (xml->getStringAttribute ("m_ls_freq"), "80.0");

    constexpr int repetitions = 2000; // each of which would take a moment to load
    // All 2001 entries name slot 2, and the last alone names presets[1], so the last must win.
    // Loading them one by one would have to take less than 5 ms each to stay within the limit
    // below.
    for (int i = 0; i <= repetitions; ++i)
    {
        auto* const next = xml->createNewChildElement ("slot");
        next->setAttribute ("bank_suid", bank);
        next->setAttribute ("preset_suid", presets[i == repetitions ? 1 : 0]);
        next->setAttribute ("slot_number", 2);
    }
    xml->createNewChildElement ("slot")->setAttribute ("slot_number", 9);
    xml->createNewChildElement ("slot")->setAttribute ("slot_number", 5); // with no preset

    // Moved away from 80, so finding 80 again proves that it came from the file. It is then asked
    // for in capitals, so the case of a name doesn't matter.
    gig.setGigValue ("m_ls_freq", 60.0);
    const auto start = juce::Time::getMillisecondCounter();
    EXPECT_TRUE (gig.setGigFromXml (*xml));
    EXPECT_LT (juce::Time::getMillisecondCounter() - start, 10000u);
    EXPECT_EQ ((double) gig.getGigValue ("M_LS_FREQ"), 80.0);
    EXPECT_EQ (gig.getSlot (2).getPresetIds().preset, presets[1]);
    EXPECT_EQ (gig.getSlot (5).engine, nullptr);

    // The tag differs from "gig", so the file is refused before slot 2 is given up.
    EXPECT_FALSE (gig.setGigFromXml (juce::XmlElement ("preset")));
    EXPECT_NE (gig.getSlot (2).engine, nullptr) << "a wrong file takes nothing away";
}

// The slot follows its preset to the new bank, and a gig that was stored before the move, and
// still names the old bank, finds it there too.
TEST_F (Gig, KeepsItsPresetsWhenTheyMoveToAnotherBank)
{
    ASSERT_TRUE (gig.loadGigSlot (2, { bank, presets[0] }));
    const auto before = gig.createGigXml();
    auto& store = jPresetManager::getInstance();
    const auto otherBank = store.createBank ("Other");
    ASSERT_TRUE (store.copyOrMovePreset ({ bank, presets[0] }, otherBank, "", true));

    EXPECT_EQ (gig.createGigXml()->getChildByName ("slot")->getStringAttribute ("bank_suid"), otherBank);
    EXPECT_TRUE (gig.setGigFromXml (*before));
    EXPECT_EQ (gig.getSlot (2).getPresetIds(), (PresetIds{ otherBank, store.getPresetIdAt (otherBank, 0) }));
    EXPECT_NEAR (playSecond (2), 0.2f, 5e-4f);
}
