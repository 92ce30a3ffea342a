/*
 * Plays blocks through a complete engine and compares the samples and values that come out with
 * figures worked out by hand. The tests set values or modules on the engine of the rig, then let
 * settle() play until gliding values have arrived, so that the last block shows the final level.
 * Where an exact jump or the very next block matters, they play directly. Some results are
 * delivered by other threads; those are polled with a bounded number of short sleeps, so that a
 * failure ends the test instead of hanging it.
 */
#include "engine/core/enginerig.h"
#include <gtest/gtest.h>
#include <juce_audio_formats/juce_audio_formats.h>
#include <thread>

struct Engine : testing::Test, EngineRig
{
    /** What plays after everything has glided to its place. */
    std::pair<float, float> settle (float left, float right)
    {
        for (int i = 0; i < 100; ++i)
            play (left, right);
        return play (left, right);
    }
};

TEST_F (Engine, PlaysThroughUnchangedWithoutModules)
{
    EXPECT_EQ (play (0.3f, -0.2f), std::pair (0.3f, -0.2f));
    engine().setValue ("monoize", 1, true, true);
    // Both channels get the mean: (0.3 - 0.2) / 2 = 0.05.
    EXPECT_FLOAT_EQ (settle (0.3f, -0.2f).second, 0.05f);
    EXPECT_FLOAT_EQ (play (0.3f, -0.2f, 10000).first, 0.05f) << "a block longer than any buffer";
}

TEST_F (Engine, RecoversFromWhatIsNoSound)
{
    // -1e38 still fits into a float, yet it is silenced like the other two. The exact comparison
    // afterwards shows that no trace of them stays in the engine.
    for (const float broken : { NAN, INFINITY, -1e38f })
        EXPECT_EQ (play (broken, 0.1f).first, 0.0f);
    EXPECT_EQ (settle (0.3f, -0.2f), std::pair (0.3f, -0.2f));
}

TEST_F (Engine, RecoversFromABrokenCircuitAndBrokenSettings)
{
    auto* const module = add (gainModule);
    // The band's gain in the list below would have nothing to act on without the filter.
    engine().setValue ("outputfilter_enable", 1, true, true);
    for (const char* name : { "inputadjustdb", "outputadjustdb", "outputfilter_1_db", "compression_gain_db" })
    {
        // 1e300 is finite as a double but beyond the range of a float, about 3.4e38. Each setting
        // goes back to 0 before the next, so that a failure belongs to the name it reports.
        engine().setValue (name, 1e300, true, true);
        EXPECT_TRUE (std::isfinite (settle (0.3f, 0.3f).first)) << name;
        engine().setValue (name, 0.0, true, true);
    }

    engine().setValue ("outputfilter_enable", 0, true, true);
    engine().setValue ("compression_enable", 1, true, true);
    // This gain, too, is infinite as a float. The output has to become silent while it lasts and
    // has to come back once the gain is sound again.
    module->setParameter ("GAIN2", 1e39);
    EXPECT_NEAR (settle (0.3f, 0.3f).first, 0.0f, 1e-6f);
    module->setParameter ("GAIN2", 1.0);
    // The recovery takes time outside the played blocks, so it is polled for at least 3 s. The
    // negated comparison also goes on waiting while the output is NaN, which "<= 0.1f" would not.
    for (int i = 0; i < 300 && !(settle (0.3f, 0.3f).first > 0.1f); ++i)
        juce::Thread::sleep (10);
    EXPECT_GT (settle (0.3f, 0.3f).first, 0.1f);
}

TEST_F (Engine, MixesBothChains)
{
    add (gainModule, 0);
    EXPECT_FLOAT_EQ (settle (0.4f, 0.4f).first, 0.4f) << "one chain alone ignores the mix";

    add (gainModule, 1);
    engine().setValue ("monoize", 1, true, true);
    engine().setValue ("chain_mix", 0.25, true, true);
    engine().setValue ("chain_b_invert", 1, true, true);
    // Mono gives (0.4 + 0.2) / 2 = 0.3. Chain A adds 0.75 * 0.3 = 0.225 and the inverted chain B
    // takes away 0.25 * 0.3 = 0.075, which leaves 0.15.
    auto [left, right] = settle (0.4f, 0.2f);
    EXPECT_NEAR (left, 0.15f, 1e-6f);
    EXPECT_NEAR (right, 0.15f, 1e-6f);

    engine().setValue ("chain_b_invert", 0, true, true);
    // Panned fully to the right, chain A is gone from the left and doubled on the right: 0.075 + 2
    // * 0.225 = 0.525.
    engine().setValue ("chain_a_pan", 1.0, true, true);
    std::tie (left, right) = settle (0.4f, 0.2f);
    EXPECT_NEAR (left, 0.075f, 1e-6f) << "only chain B is left";
    EXPECT_NEAR (right, 0.525f, 1e-6f);
}

TEST_F (Engine, LeadsASplitThroughItsBranches)
{
    // The first gain makes 0.5 * 0.8 = 0.4. Branch A passes its opener and a module, 0.5 * 0.5 =
    // 0.25; branch B has its opener's 0.25 alone. The merger adds them, and the last gain doubles
    // the sum: 0.4 * 0.5 * 2 = 0.4.
    add (gainModule, 0, 0, 0.8);
    auto* const opener = add (openerA, 0, 0, 0.5);
    add (gainModule, 0, 0, 0.5);
    add (openerB, 0, 0, 0.25);
    add (merger, 0, 0);
    add (gainModule, 0, 0, 2.0);
    EXPECT_NEAR (settle (0.5f, 0.5f).first, 0.4f * (0.25f + 0.25f) * 2.0f, 1e-5f);

    // A disabled opener loses its gain but still opens the branch: A now has 0.5, so the result is
    // 0.4 * 0.75 * 2 = 0.6.
    opener->setEnabled (false);
    EXPECT_NEAR (settle (0.5f, 0.5f).first, 0.4f * (0.5f + 0.25f) * 2.0f, 1e-5f) << "the way stays the same";

    engine().resetModule (engine().getModule (0, 0, 1));
    EXPECT_EQ (engine().getModuleCount (0, 0), 6) << "a marker is exchanged alone";
    // Index 3 is the second opener. The three gains that stay now stand in a row: 0.5 * 0.8 * 0.5
    // * 2 = 0.4.
    engine().deleteModule (engine().getModule (0, 0, 3));
    ASSERT_EQ (engine().getModuleCount (0, 0), 3) << "all markers go with one, what stands between them stays";
    EXPECT_NEAR (settle (0.5f, 0.5f).first, 0.4f, 1e-5f);
}

TEST_F (Engine, MovesModulesToWhereTheyAreDropped)
{
    std::vector<jcModule*> modules;
    for (int i = 0; i < 3; ++i)
        modules.push_back (add (gainModule));
    // Writes the modules in their present order, with the letters they had at the start. It
    // compares pointers, so a module that was rebuilt instead of moved would be missing from the
    // text.
    const auto order = [&]
    {
        juce::String text;
        for (int i = 0; i < 3; ++i)
            for (size_t m = 0; m < 3; ++m)
                if (engine().getModule (0, 0, i) == modules[m])
                    text << "ABC"[m];
        return text;
    };

    // The target is a gap, counted before the module is taken out: gap 2 lies between B and C, so
    // A lands there and gives BAC. -1 means the front, and 3, the number of modules, means behind
    // the last.
    engine().moveModuleWithinSubChain (0, 0, 0, 2);
    EXPECT_EQ (order(), "BAC");
    engine().moveModuleWithinSubChain (0, 0, 2, -1);
    EXPECT_EQ (order(), "CBA");
    engine().moveModuleWithinSubChain (0, 0, 0, 3);
    EXPECT_EQ (order(), "BAC");
}

TEST_F (Engine, TellsAnAmplifierOfTheCabinetBehindIt)
{
    auto* const amplifier = add (gainModule);
    amplifier->subscribeModuleMeta ("impedance");
    // Gives the latest change that the amplifier's circuit was told of.
    const auto lastHeard = [&]
    {
        const juce::ScopedLock analysis (engine().getLocks().analysis); // another thread tells it, too
        const auto& heard = ModuleWorld::circuit (*amplifier, 2).changes;
        return heard[heard.size() - 1];
    };

    auto* const cabinet = add (gainModule);
    cabinet->setModuleMeta ("impedance", "8");
    // Moving module 1 to gap 1 leaves the order as it is; afterwards the amplifier must know the
    // impedance that was set behind it.
    engine().moveModuleWithinSubChain (0, 0, 1, 1);
    EXPECT_EQ (lastHeard(), "impedance=8");
    // The value is withdrawn by sending an empty one, so the amplifier doesn't go on with the 8 of
    // a cabinet that has left.
    engine().deleteModule (cabinet);
    EXPECT_EQ (lastHeard(), "impedance=") << "the cabinet is gone";
}

TEST_F (Engine, FallsSilentAndComesBackWithoutAClick)
{
    std::vector<float> heard;
    // Plays short blocks with 0.4 on the left and keeps each left sample, so that steps at the
    // block borders can be checked, too.
    const auto playBlocks = [&] (int blocks)
    {
        for (int b = 0; b < blocks; ++b)
        {
            juce::AudioBuffer<float> block (2, 48);
            block.clear();
            juce::FloatVectorOperations::fill (block.getWritePointer (0), 0.4f, 48);
            processor.processBlock (block, midi);
            heard.insert (heard.end(), block.getReadPointer (0), block.getReadPointer (0) + 48);
        }
    };

    playBlocks (2);
    // 20 blocks are 960 samples, enough to fade out fully; a single one ends the operation in the
    // middle of the fade.
    for (const int length : { 20, 1, 0 }) // blocks; the last one passes between two of them
    {
        juce::WaitableEvent hasBegun, mayEnd;
        // The operation is held by another thread, because this one plays the part of the audio
        // thread and has to go on with blocks meanwhile. The events make sure that it is held
        // during exactly these blocks.
        std::thread worker (
            [&]
            {
                const EngineOperation operation (engine().getLocks());
                hasBegun.signal();
                mayEnd.wait();
            });
        hasBegun.wait();
        playBlocks (length);
        // Silence is demanded after 20 blocks. After fewer, the value is compared with itself, as
        // the fade may have got anywhere.
        EXPECT_EQ (heard.back(), length == 20 ? 0.0f : heard.back());
        mayEnd.signal();
        worker.join();
        playBlocks (20);
        EXPECT_EQ (heard.back(), 0.4f);
    }
    // With steps below 0.004, a way of 0.4 takes more than 100 samples, so a fade has to run on
    // across blocks of 48.
    for (size_t i = 1; i < heard.size(); ++i)
        ASSERT_LT (std::abs (heard[i] - heard[i - 1]), 0.004f) << i;
}

TEST_F (Engine, LimitsWithinTheBlock)
{
    juce::AudioBuffer<float> block (2, 64);
    block.clear();
    // The peak stands in the middle of the block and must be caught there, without waiting for the
    // next block.
    for (int channel : { 0, 1 })
        block.setSample (channel, 40, 0.9f);
    processor.processBlock (block, midi);
    EXPECT_NEAR (block.getSample (0, 40), 0.75f, 1e-5f);
    EXPECT_EQ ((int) engine().getValue ("limitingamount"), 1);

    // The peak called for a gain of 0.75 / 0.9 = 0.833. A following 0.1 must therefore lie between
    // 0.083 and 0.1, already rising but not yet back.
    const float after = play (0.1f, 0.1f).first;
    EXPECT_GT (after, 0.1f * 0.75f / 0.9f);
    EXPECT_LT (after, 0.1f) << "it comes back slowly";
}

TEST_F (Engine, LearnsItsLevels)
{
    engine().setValue ("input_learn", 1, true, true);
    EXPECT_EQ ((int) engine().getValue ("input_learn"), 1);
    // Five seconds are enough for the learning to end by itself, which sets its switch back to 0.
    playSine (200.0, 5.0, 0.1f);
    EXPECT_EQ ((int) engine().getValue ("input_learn"), 0);

    // The learned gain may arrive after the switch has gone back, so it is awaited for up to a
    // second.
    for (int i = 0; i < 100 && (double) engine().getValue ("inputadjustdb") < 19.9; ++i)
        juce::Thread::sleep (10);
    // A level of 0.1 asks for a factor of 10. The expected figure is 8.656 * 2.3026 = 19.93 dB,
    // and the tolerance is narrow enough to tell it from 20.
    EXPECT_NEAR (engine().getValue ("inputadjustdb"), 8.656 * std::log (10.0), 0.05);
    EXPECT_TRUE (engine().isPresetModified());
}

TEST_F (Engine, RoutesPastTheChains)
{
    add (gainModule, 0, 0, 0.5);
    // The clean way leads past the module that would halve the signal.
    engine().say ("GlobalClean", 1);
    EXPECT_FLOAT_EQ (settle (0.4f, 0.4f).first, 0.4f);
    engine().say ("global_streaming_routing_mute_toggle");
    EXPECT_EQ (settle (0.4f, 0.4f).first, 0.0f);
    EXPECT_EQ (engine().getValue ("global_streaming_routing_mute_notification").toString(),
               "Global mute is currently active.");
    // Lifting the mute leads back through the chains, not to the clean way chosen before it: 0.4 *
    // 0.5 = 0.2.
    engine().say ("global_streaming_routing_mute_toggle");
    EXPECT_FLOAT_EQ (settle (0.4f, 0.4f).first, 0.2f);
}

TEST_F (Engine, ClosesItsGateBehindTheLastNote)
{
    engine().setValue ("noisegate", 1.0, true, true);
    playSine (300.0, 0.5, 0.5f);
    EXPECT_GT ((double) engine().getValue ("noisegate_opened_coeff"), 0.9);
    playSine (300.0, 1.0, 0.0f);
    EXPECT_LT ((double) engine().getValue ("noisegate_opened_coeff"), 1e-3);
    // So low a setting counts as no gate at all. The coefficient is 1 at once, without a block
    // being played.
    engine().setValue ("noisegate", 0.004, true, true);
    EXPECT_EQ ((int) engine().getValue ("noisegate_opened_coeff"), 1);

    // At a new rate it hears a soft tone like one that was set there.
    EngineRig other;
    // One engine gets its gate before the change of rate, the other after it. Both must reckon
    // with the new rate, so their coefficients have to be exactly equal.
    engine().setValue ("noisegate", 1.0, true, true);
    processor.prepareToPlay (192000.0, 64);
    other.processor.prepareToPlay (192000.0, 64);
    other.engine().setValue ("noisegate", 1.0, true, true);
    playSine (300.0, 0.5, 0.01f);
    other.playSine (300.0, 0.5, 0.01f);
    const double opened = engine().getValue ("noisegate_opened_coeff");
    EXPECT_EQ (opened, (double) other.engine().getValue ("noisegate_opened_coeff"));
    // Equal values would prove little if both gates were fully open or shut, so the tone is chosen
    // to leave them in between.
    EXPECT_TRUE (opened > 0.1 && opened < 0.9) << opened;
}

TEST_F (Engine, TunesStrings)
{
    // The cents follow from 1200 * log2 (hz / note). 110.5 against 110 gives 7.85, and 440 against
    // a reference of 442 gives -7.85. 50.1 is reported as 50Hz rather than as a G 1 that is 38
    // cents sharp, while 61.74 is still a note.
    struct
    {
        double hz, reference;
        const char* note;
        double cents;
    } const cases[] = {
        { 440.0, 440.0, "A 4", 0.0 },   { 82.41, 440.0, "E 2", 0.0 }, { 110.5, 440.0, "A 2", 7.85 },
        { 440.0, 442.0, "A 4", -7.85 }, { 50.1, 440.0, "50Hz", 0.0 }, { 61.74, 440.0, "B 1", 0.13 },
    };

    EXPECT_EQ (engine().getValue ("tuner_note").toString(), "...");
    engine().setTunerActive (true);
    for (const auto& c : cases)
    {
        engine().setValue ("a_reference", c.reference, true, true);
        playSine (c.hz, 2.0);
        EXPECT_EQ (engine().getValue ("tuner_note").toString(), c.note) << c.hz;
        EXPECT_NEAR (engine().getValue ("tuner_cents"), c.cents, 0.1) << c.hz;
        EXPECT_GT ((double) engine().getValue ("tuner_lock"), 0.9) << c.hz;
    }
}

TEST_F (Engine, KeepsSettingsAndForgetsActions)
{
    // A setting without a name is refused.
    EXPECT_FALSE (engine().setValue ({}, 1, true, true));
    EXPECT_EQ ((double) engine().getValue ("chain_mix"), 0.5);
    // Names are matched without regard to case, so this changes "chain_mix".
    engine().say ("CHAIN_MIX", 0.3);
    EXPECT_EQ ((double) engine().getValue ("chain_mix"), 0.3);

    engine().setValue ("a panel's own", 3, true, false);
    // With false as the last argument a value is stored where there is none yet; the 3 that is
    // there stays.
    engine().setValue ("a panel's own", 4, true, false);
    EXPECT_EQ ((int) engine().getValue ("a panel's own"), 3);

    engine().say ("outputfilter_3_db", 7.0);
    engine().say ("outputfilter_3_hz", 700.0);
    // The reset brings back the band's own frequency as well as its gain. Being an action, it
    // leaves no value behind under its name.
    engine().say ("outputfilter_reset");
    EXPECT_EQ ((double) engine().getValue ("outputfilter_3_db"), 0.0);
    EXPECT_EQ ((double) engine().getValue ("outputfilter_3_hz"), 600.0);
    EXPECT_TRUE (engine().getValue ("outputfilter_reset").isVoid());

    // The text reads as a number that isn't one. It must end as 0, or it would spoil each sample
    // that is multiplied by it.
    engine().say ("inputadjustdb", "nan");
    EXPECT_EQ (play (0.3f, 0.3f).first, 0.3f);
    EXPECT_EQ ((double) engine().getValue ("inputadjustdb"), 0.0);
}

TEST_F (Engine, NewPresetsStartWithTheSavedPickup)
{
    engine().say ("pickup_rms", 0.5);
    engine().say ("pickup_rms_enabled", 1);
    // The input is scaled by the ratio of the pickup's level to 0.707: 0.3 * 0.5 / 0.707 = 0.212.
    EXPECT_NEAR (settle (0.3f, 0.3f).first, 0.3 * 0.5 / 0.707, 1e-5);
    engine().say ("save_pickup_rms_default");
    // Clearing puts the saved default in place, here the 0.5 from above.
    engine().clearEverythingRelatedToPreset();
    EXPECT_EQ ((double) engine().getValue ("pickup_rms"), 0.5);
    EXPECT_TRUE (circuits.complaints.isEmpty());

    // A folder in the file's place can't be replaced, whoever runs the test.
    const auto option = getSharedFolder().getChildFile ("K5_default_pickup_rms.txt");
    ASSERT_TRUE (option.deleteFile());
    option.getChildFile ("inner").create();
    engine().say ("save_pickup_rms_default");
    EXPECT_EQ (circuits.complaints.size(), 1);
    option.deleteRecursively();
}

TEST_F (Engine, AuditionsRecordings)
{
    // Writes 4800 mono samples of one constant value, a tenth of a second at 48 kHz.
    const auto save = [] (const char* name, float peak)
    {
        juce::AudioBuffer<float> clip (1, 4800);
        juce::FloatVectorOperations::fill (clip.getWritePointer (0), peak, 4800);
        const auto file = getSharedFolder().getChildFile (name);
        // An output stream appends to a file that exists, so an old one has to go first.
        file.deleteFile();
        std::unique_ptr<juce::AudioFormatWriter> writer (
            juce::WavAudioFormat().createWriterFor (new juce::FileOutputStream (file), 48000.0, 1, 24, {}, 0));
        writer->writeFromAudioSampleBuffer (clip, 0, 4800);
    };
    save ("loud.wav", 0.9f);
    save ("silent.wav", 0.0f);

    engine().say ("audition", "loud.wav");
    EXPECT_EQ ((int) engine().getValue ("audition"), 1);
    // The right input is 0, so what is heard on the right comes from the recording.
    EXPECT_NEAR (play (0.1f, 0.0f).second, 0.125f, 1e-3f);
    // The lowest float as a gain in decibels must lead to exact silence.
    engine().say ("audition_gain", -3.4028234663852886e38);
    EXPECT_EQ (play (0.1f, 0.0f).second, 0.0f);
    engine().say ("audition_gain", 0.0);
    engine().say ("audition", "loud.wav");
    EXPECT_EQ ((int) engine().getValue ("audition"), 0) << "the same name again stops it";

    // A clip without any peak gives no level to go by; it must still come out as 0.
    engine().say ("audition", "silent.wav");
    EXPECT_EQ (play (0.1f, 0.0f).second, 0.0f);
    // This block alone is as long as the clip.
    play (0.0f, 0.0f, 4800);
    EXPECT_EQ ((int) engine().getValue ("audition"), 0) << "it has played to its end";
}

TEST_F (Engine, MeasuresItsLoadOnlySinceTheLastQuestion)
{
    play (0, 0); // the first block has nothing to compare with
    // Asking empties the record, so the answer below covers the ten blocks and nothing before
    // them.
    engine().getValue ("cpuusage");
    for (int i = 0; i < 10; ++i)
        play (0, 0);
    const auto loads = engine().getValue ("cpuusage");
    ASSERT_TRUE (loads.isBinaryData());
    ASSERT_EQ (loads.getBinaryData()->getSize(), 10 * sizeof (float));
    const auto* const first = (const float*) loads.getBinaryData()->getData();
    EXPECT_LT (*std::min_element (first, first + 10), 0.05f) << "blocks that are asked for at once aren't hard work";
    // With no block since, the answer is still binary data, but empty.
    EXPECT_EQ (engine().getValue ("cpuusage").getBinaryData()->getSize(), 0u);
}

TEST_F (Engine, FollowsMidiAndTheHost)
{
    auto* const module = add (gainModule);
    juce::ValueTree map ("automationmap");
    // Links GAIN2 to the host's parameter at index 4, over the range from 0 to 2. The module's
    // gain of 1 therefore shows as 0.5.
    map.appendChild (
        { "one", { { "automation_type", 4 }, { "param_map", "GAIN2" }, { "fMin", 0.0 }, { "fMax", 2.0 } } }, nullptr);
    auto state = module->getStateTree ({});
    state.appendChild (map, nullptr);
    engine().insertModule (gainModule, 0, 0, 0, true, state);

    auto& parameter = *processor.getParameters()[4];
    EXPECT_EQ (processor.getParameters().size(), 31);
    EXPECT_EQ (parameter.getName (100), "Volume");
    EXPECT_FLOAT_EQ (parameter.getValue(), 0.5f) << "as the module stands";
    // Values above 1 are cut to 1, and a comma serves as a decimal point. "25 %" gives 0.5, which
    // is where the parameter stands at that moment.
    for (const auto& [typed, value] : { std::pair ("0.25", 0.25f), { "7", 1.0f }, { "0,75", 0.75f }, { "25 %", 0.5f } })
        EXPECT_FLOAT_EQ (parameter.getValueForText (typed), value) << typed;
    // 0.25 of the range from 0 to 2 is a gain of 0.5, so 0.4 comes out as 0.2. The change reaches
    // the module a little later, hence the polling.
    parameter.setValue (0.25f);
    EXPECT_FLOAT_EQ (parameter.getValue(), 0.25f);
    for (int i = 0; i < 100 && std::abs (play (0.4f, 0.4f).first - 0.2f) > 0.01f; ++i)
        juce::Thread::sleep (5);
    EXPECT_NEAR (play (0.4f, 0.4f).first, 0.2f, 1e-6f);

    engine().setMidiLearn (true);
    // Learning passes over the end of a note and takes the first event that fits, the controller.
    // The note behind it in the same block must not replace it.
    midi.addEvent (juce::MidiMessage::noteOff (1, 60), 0);
    midi.addEvent (juce::MidiMessage::controllerEvent (1, 7, 127), 1);
    midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 2);
    play (0, 0);
    ASSERT_TRUE (engine().getLearnedMidi());
    EXPECT_TRUE (engine().getLearnedMidi()->isControllerOfType (7));
}
