// A module that plays a plug-in of another maker.

#include "common/decibels.h"
#include "engine/core/enginerig.h"
#include "engine/core/signalpath.h"
#include "engine/hosting/jcmodule3rdparty.h"
#include "engine/hosting/loadguard.h"
#include "engine/hosting/testplugin.h"

#include <gtest/gtest.h>
#include <thread>

namespace
{
/** A module on its own. */
struct HostedPlugin : testing::Test, ModuleWorld
{
    // The rate has to be in host before the module is built with it. Modules of one test share
    // that host, so a second call with another rate also changes what the first module finds
    // there.
    std::unique_ptr<jcModule3rdParty> host3rdParty (float rate = 48000.0f, juce::ValueTree state = {})
    {
        host.sampleRate = rate;
        auto archive = std::make_unique<MemoryArchive>();
        archive->add ("meta.xml", "<module name='Plug-in'/>");
        return std::make_unique<jcModule3rdParty> (host, std::move (archive), state, juce::MemoryBlock(),
                                                   jcModule3rdParty::uuid, 0, 2, false);
    }

    // The reference is taken before the move, as the pointer is empty afterwards. It may be used
    // only as long as the module keeps this plug-in.
    static TestPlugin& insert (jcModule3rdParty& module, int inputs = 2, int outputs = 2)
    {
        auto plugin = std::make_unique<TestPlugin> (inputs, outputs);
        auto& inserted = *plugin;
        module.replacePlugin (std::move (plugin));
        return inserted;
    }

    /** Plays a constant and returns the last samples. */
    static std::pair<float, float> play (jcModule3rdParty& module, int count, int channels = 2, float left = 1.0f,
                                         float right = 0.5f)
    {
        // Needs a count of at least 1, since the last sample is read. Both sides are filled even
        // when only one channel is in use, so a test can see whether the right one was left alone.
        stereobuffer block;
        block.allocate (count);
        block.left.fill (left);
        block.right.fill (right);
        block.channelsInUse = channels;
        module.processBlock (block, nullptr, nullptr, nullptr, nullptr, count, channels, false);
        return { block.left[count - 1], block.right[count - 1] };
    }
};
} // namespace

TEST_F (HostedPlugin, PlaysInShortSlicesWithAGainOnEitherSide)
{
    const auto module = host3rdParty();
    EXPECT_EQ (play (*module, 1024), std::pair (1.0f, 0.5f)) << "an empty module changes nothing";

    // The third input has no counterpart in a stereo chain. It stands for a side chain and has to
    // stay silent, which loudestSideChain shows below.
    auto& plugin = insert (*module, 3);
    EXPECT_EQ (plugin.preparedRate, 48000.0);
    play (*module, 1024); // fades in
    EXPECT_EQ (play (*module, 1024), std::pair (1.0f, 0.5f));
    // A block of 1024 samples has to reach the plug-in in slices no longer than it was prepared
    // for, here four of 256.
    EXPECT_EQ (plugin.longestBlock, plugin.preparedLength);
    EXPECT_EQ (plugin.preparedLength, 256);
    EXPECT_EQ (plugin.loudestSideChain, 0.0f);

    // The name is given in small letters here and in capitals further down, and both have to mean
    // the same parameter. The level has to come out as 0.5 within 0.0001, which 10^(-6/20) =
    // 0.5012 would miss.
    module->setParameter ("inputdb", -6.0);
    // Pins the length of the gain ramp to 2400 samples, 50 ms at 48000. In equal steps from 1 to
    // 0.5 the 2399th sample is still at about 0.5002, and the next one arrives at 0.5.
    EXPECT_GT (play (*module, 2399).first, 0.5001f);
    EXPECT_NEAR (play (*module, 1).first, 0.5f, 1e-4f);
    EXPECT_NEAR (play (*module, 1024).first, 0.5f, 1e-4f);
    // A text that is no number must not move the gain. 4800 samples are twice the ramp, so a wrong
    // target would have been reached by then.
    module->setParameter ("OUTPUTDB", "nan");
    EXPECT_NEAR (play (*module, 4800).first, 0.5f, 1e-4f);
    // The ramp is over after 2400 samples, so sample 2401 has to be exactly zero and not merely
    // quiet.
    module->setParameter ("OUTPUTDB", decibels::silence);
    EXPECT_EQ (play (*module, 2401).first, 0.0f);
    EXPECT_EQ (module->getParameter ("INPUTDB"), juce::var (-6.0));

    // The value 1 names no plug-in. It has to be ignored, whereas an empty text unloads the
    // plug-in.
    module->setParameter ("LOAD", 1); // a MIDI pedal that has learned the button for it
    EXPECT_EQ (module->getPluginName(), "Moonstone");
}

TEST_F (HostedPlugin, FitsItsChannelsToThoseOfTheChain)
{
    // The effect below adds the channel number to each sample, which tells the outputs apart. The
    // input is 1.0 on the left and 0.5 on the right. In the second case both inputs get 1.0, the
    // outputs are 1.0 and 2.0, and their mean 1.5 goes to the left. In the last case the right
    // side becomes 0.5 + 1.
    const struct
    {
        int inputs, outputs, channels;
        std::pair<float, float> heard;
    } cases[] = {
        { 1, 1, 2, { 1.0f, 1.0f } }, // only the left side is heard by it
        { 2, 2, 1, { 1.5f, 0.5f } }, // both sides are averaged, the right one of the block stays
        { 2, 1, 1, { 1.0f, 0.5f } }, //
        { 0, 2, 2, { 0.0f, 1.0f } }, // a generator
        { 2, 0, 2, { 1.0f, 0.5f } }, // a meter
        { 2, 2, 2, { 1.0f, 1.5f } },
    };
    for (const auto& [inputs, outputs, channels, heard] : cases)
    {
        // Each case gets a new module that hasn't played yet, and the exact level is expected by
        // the 100th sample of its first block.
        const auto module = host3rdParty();
        auto& plugin = insert (*module, inputs, outputs);
        plugin.effect = [] (int channel, float sample) { return sample + (float) channel; };
        EXPECT_EQ (play (*module, 100, channels), heard) << inputs << " to " << outputs << " in " << channels;
    }

    auto plugin = std::make_unique<TestPlugin> (TestPlugin::SideBuses());
    // If a second output were mixed in or played on the right, it would show: silence plus 2.0 * 1
    // is 2.0. Hearing 1.0 on both sides means that the first output alone was spread over them.
    plugin->effect = [] (int channel, float sample)
    {
        EXPECT_TRUE (channel == 0 || sample == 0.0f) << "the guitar is no side chain";
        return sample + 2.0f * (float) channel;
    };
    const auto mono = host3rdParty(), module = host3rdParty();
    mono->replacePlugin (std::move (plugin));
    EXPECT_EQ (play (*mono, 100), std::pair (1.0f, 1.0f)) << "its other buses are nobody's";

    // The right output is no number while the left one is sound, and the module has to mute both.
    // The check inside also demands that the plug-in isn't handed such a sample when the input has
    // one.
    insert (*module).effect = [] (int channel, float sample)
    {
        EXPECT_FALSE (std::isnan (sample));
        return channel == 1 ? NAN : sample;
    };
    EXPECT_EQ (play (*module, 100), std::pair (0.0f, 0.0f)) << "half a sound that is none is none";
    // Here the input itself is no number. It is kept from the plug-in but has to come out again,
    // unlike one that the plug-in has made.
    EXPECT_TRUE (std::isnan (play (*module, 100, 2, NAN).first)) << "the engine has to hear what broke in front";
}

TEST_F (HostedPlugin, RunsAtTheRateThatThePlayerPrefers)
{
    // Preference 1 doubles the rate, from 44100 to 88200, but leaves 96000 alone. Preference 2
    // halves it, from 44100 to 22050, but goes no lower when the rate is 22050 already.
    for (const auto& [rate, preference, expected] : { std::tuple (44100.0f, 1, 88200.0),
                                                      { 96000.0f, 1, 96000.0 },
                                                      { 44100.0f, 2, 22050.0 },
                                                      { 22050.0f, 2, 22050.0 } })
    {
        host.alwaysUpsample = true; // the general option is meant for circuits
        const auto module = host3rdParty (rate, { "module", { { "iResamplePreference", preference } } });
        auto& plugin = insert (*module);
        EXPECT_EQ (plugin.preparedRate, expected);
        // 333 is odd and no multiple of 256. At half the rate a block comes to 166.5 samples, so a
        // remainder has to be carried over, and at twice the rate its 666 samples have to be
        // sliced.
        for (int i = 0; i < 20; ++i)
            play (*module, 333);
        EXPECT_NEAR (play (*module, 333).first, 1.0f, 0.1f); // the filters take a little
        EXPECT_LE (plugin.longestBlock, 256);
    }
}

namespace
{
/** A module in a whole engine, with a plug-in that can be installed and removed. */
struct HostedPluginInARig : testing::Test, EngineRig
{
    HostedPluginInARig() { TestFormat::install(); }
    ~HostedPluginInARig() override
    {
        // The plug-ins go while the engine still exists, as this body runs before the base classes
        // are destroyed.
        engine().clearChains();
        // The hook is static, and tests put lambdas into it that refer to their own locals. Left
        // in place, it would be called by the next test with references to variables that are
        // gone.
        TestFormat::whileLoading = [] {};
        // Reading and clearing in one step keeps a failure here from showing up again in the next
        // test.
        EXPECT_FALSE (TestPlugin::wasEverOnOtherThread.exchange (false));
    }

    static juce::String identifier() { return TestPlugin::describe().createIdentifierString(); }
    // Looks the module up anew on each call, so that a test holds no pointer across a change of
    // preset.
    jcModule* getHost() { return engine().getModule (0, 2, 0); }

    /** The level that is heard once nothing fades any more. */
    float listen()
    {
        // The first block lets gain ramps and the fade of a plug-in run out. Only the last sample
        // of the second one is taken.
        play (0.5f, 0.5f, 2048);
        return play (0.5f, 0.5f, 2048).first;
    }

    /** Waits for something that the message thread has to do. */
    template <typename Condition>
    static bool runUntil (Condition&& isDone)
    {
        // Has to run on the message thread, because it handles the messages itself. The condition
        // is called many times and once more at the end, so it must bear repetition. One that
        // plays sound moves the engine on with each call. After about five seconds it gives up.
        for (int i = 0; i < 500 && !isDone(); ++i)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (10);
        return isDone();
    }

    /** A host has threads of its own. */
    template <typename Action>
    static void callFromHost (Action&& action)
    {
        // The message loop goes on while the other thread works. With a plain join, an action that
        // waits for the message thread would wait forever.
        std::atomic<bool> isDone{ false };
        std::thread host (
            [&]
            {
                action();
                // Set last, so that the loop goes on until the action has returned completely.
                isDone = true;
            });
        EXPECT_TRUE (runUntil ([&] { return isDone.load(); }));
        host.join();
    }

    /** A preset whose plug-in halves the sound. */
    juce::MemoryBlock makePreset()
    {
        // On the message thread the parameter loads the plug-in before it returns, which is why
        // newest can be used in the next line.
        engine().insertModule (jcModule3rdParty::uuid, 0, 2)->setParameter ("LOAD", identifier());
        // Set on the plug-in itself and not through the module, so it survives only if the state
        // of the plug-in is saved. It tells a plug-in with its settings, 0.5 * 0.5 = 0.25, from a
        // new one at 0.5.
        TestPlugin::newest->gain = 0.5f;
        juce::MemoryBlock preset;
        engine().getPresetFromEngine (preset);
        return preset;
    }
};
} // namespace

TEST_F (HostedPluginInARig, KeepsTheSettingsOfAPluginThatIsMissing)
{
    const auto preset = makePreset();
    EXPECT_NEAR (listen(), 0.25f, 1e-4f);

    // The format is there but without its plug-in. The module has to let the sound through
    // unchanged, at 0.5.
    TestFormat::install (false);
    ASSERT_TRUE (engine().setPresetToEngine (preset));
    EXPECT_NEAR (listen(), 0.5f, 1e-4f);
    EXPECT_TRUE (runUntil ([&] { return circuits.complaints.joinIntoString ({}).contains ("was not found"); }));
    // Saved while the plug-in is missing, so its settings can only come from what the module has
    // kept of the first preset.
    juce::MemoryBlock savedWithoutIt;
    engine().getPresetFromEngine (savedWithoutIt);

    TestFormat::install();
    ASSERT_TRUE (engine().setPresetToEngine (savedWithoutIt));
    EXPECT_NEAR (listen(), 0.25f, 1e-4f);

    // They belong to this plug-in alone.
    getHost()->setParameter ("LOAD", "Test-Another-1-2");
    // Choosing another identifier in between has to drop the kept settings. The plug-in comes back
    // with a gain of 1, hence 0.5 instead of 0.25.
    getHost()->setParameter ("LOAD", identifier());
    EXPECT_NEAR (listen(), 0.5f, 1e-4f);
    // With an empty text nothing may remain to be saved, neither state nor identifier nor name.
    getHost()->setParameter ("load", "");
    juce::MemoryBlock settings;
    getHost()->saveCircuitStates (settings);
    EXPECT_TRUE (settings.isEmpty());
    EXPECT_FALSE (getHost()->getStateTree ({}).hasProperty ("identifier"));
    EXPECT_TRUE (getHost()->getPluginName().isEmpty());
}

TEST_F (HostedPluginInARig, APluginIsTheSameInAnotherFolder)
{
    // The identifier string contains a hash of the path, so it differs from that of the installed
    // plug-in. The module has to find that one by the other parts.
    auto elsewhere = TestPlugin::describe();
    elsewhere.fileOrIdentifier = "/gone/Moonstone.test";
    auto* const module = engine().insertModule (jcModule3rdParty::uuid, 0, 2);
    for (const bool isListed : { false, true })
    {
        // In the second round the list holds an entry for the old path, and it must not be
        // preferred to the plug-in that can be loaded.
        if (isListed) // by a scan before it was moved
            getSharedPluginList().addType (elsewhere);
        module->setParameter ("LOAD", elsewhere.createIdentifierString());
        EXPECT_EQ (module->getPluginName(), "Moonstone");
        module->setParameter ("LOAD", "");
    }

    // With another ID even an equal name must not match, or a preset would open the wrong plug-in.
    elsewhere.uniqueId = 0x1235;
    module->setParameter ("LOAD", elsewhere.createIdentifierString());
    EXPECT_EQ (module->getPluginName(), "") << "another one of the same name";
}

TEST_F (HostedPluginInARig, APluginThatCrashedTheProgramWaitsForThePlayer)
{
    const auto preset = makePreset();
    // The note is there while a plug-in is at risk of crashing. A program that ends meanwhile
    // leaves it behind, and the next load from a preset finds it.
    const auto note = LoadGuard::getNote (identifier());
    EXPECT_TRUE (note.exists()) << "it may crash when it plays first";
    engine().insertModule (jcModule3rdParty::uuid, 0, 2)->setParameter ("LOAD", identifier());
    // The note belongs to the identifier and not to one instance, so removing one of two plug-ins
    // may not remove it.
    engine().deleteModule (getHost());
    EXPECT_TRUE (note.exists()) << "there is another one";
    engine().clearChains();
    const auto isOver = [&] { return !note.exists(); };
    // The note goes only once the message loop runs, so the test has to wait for it.
    EXPECT_TRUE (runUntil (isOver));

    note.create(); // the program has left it
    ASSERT_TRUE (engine().setPresetToEngine (preset));
    EXPECT_TRUE (getHost()->getPluginName().isEmpty());
    EXPECT_TRUE (runUntil ([&] { return circuits.complaints.joinIntoString ({}).contains ("left out"); }));

    // A choice by hand counts as consent and loads in spite of the note. The level of 0.25 shows
    // that the settings from the preset were kept while the plug-in was left out.
    getHost()->setParameter ("LOAD", identifier());
    EXPECT_NEAR (listen(), 0.25f, 1e-4f);
    EXPECT_TRUE (runUntil (isOver));
    // A new preparation brings the note back until the message loop has run again.
    processor.prepareToPlay (96000.0, 64);
    EXPECT_FALSE (isOver()) << "each preparation may be the last one";
    EXPECT_TRUE (runUntil (isOver));
    processor.releaseResources();
    EXPECT_TRUE (isOver()) << "some hosts end without freeing it";
}

TEST_F (HostedPluginInARig, APluginThatCrashedTheProgramComesBackWithOneClick)
{
    makePreset();
    // A second instance in the same section. It has a gain of 1, so both together still give 0.25.
    engine().insertModule (jcModule3rdParty::uuid, 0, 2)->setParameter ("LOAD", identifier());
    juce::MemoryBlock preset;
    engine().getPresetFromEngine (preset);
    engine().clearChains();
    const auto note = LoadGuard::getNote (identifier());
    ASSERT_TRUE (runUntil ([&] { return !note.exists(); }));

    struct : UserDoor
    {
        void notify (const juce::String&, const juce::String&) override {}
        void ask (const UserQuestion& question, Answer whenAnswered) override
        {
            // Answers within the call itself, as if the player had clicked at once. The module has
            // to bear an answer before ask has returned. indexOf gives -1 if the button has
            // another label, and then nothing is tried again.
            texts.add (question.text);
            whenAnswered (question.buttons.indexOf ("Try it again"));
        }
        juce::StringArray texts;
    } player;
    // The door doesn't own the player, which lives on this stack, so the former door has to be put
    // back before the test ends.
    const auto before = setUserDoor ({ std::shared_ptr<void>(), &player });
    note.create();
    ASSERT_TRUE (engine().setPresetToEngine (preset));
    // The preset has to be in place without waiting for the answer. The plug-ins follow from the
    // message loop.
    EXPECT_TRUE (getHost()->getPluginName().isEmpty());
    EXPECT_TRUE (runUntil ([&] { return getHost()->getPluginName() == "Moonstone"; }));
    EXPECT_NEAR (listen(), 0.25f, 1e-4f) << "with its settings";
    EXPECT_EQ (engine().getModule (0, 2, 1)->getPluginName(), "Moonstone");
    ASSERT_EQ (player.texts.size(), 1) << "once for both";
    EXPECT_TRUE (player.texts[0].contains ("the plug-in \"Moonstone\""));
    setUserDoor (before);
}

TEST_F (HostedPluginInARig, LoadsWhileTheRestPlaysOn)
{
    // Brings 0.5 down to 0.25, the level that the bounds at the end, 0.18 and 0.27, are set
    // around.
    add (gainModule, 0, 0, 0.5);
    engine().insertModule (jcModule3rdParty::uuid, 0, 2);
    listen();

    std::atomic<bool> isPlaying{ true };
    float quietest = 1.0f, loudest = 0.0f;
    // This thread alone writes quietest and loudest. They need no lock, because they are read only
    // after the join.
    std::thread audio (
        [&]
        {
            while (isPlaying)
            {
                const float level = play (0.5f, 0.5f).first;
                quietest = std::min (quietest, level);
                loudest = std::max (loudest, level);
                juce::Thread::sleep (1);
            }
        });

    // The parameter thread asks for it, and the message thread has something else to do.
    TestFormat::whileLoading = [] { juce::Thread::sleep (300); };
    engine().postModuleMessage (*getHost(), "LOAD", identifier(), false);
    // The test itself is the message thread. While it sleeps nothing can be loaded, so the name
    // has to be empty still, although the request was posted long ago.
    juce::Thread::sleep (500);
    EXPECT_TRUE (getHost()->getPluginName().isEmpty());
    EXPECT_TRUE (runUntil ([&] { return getHost()->getPluginName() == "Moonstone"; }));
    // Changes the rate from 48000 to 96000 while the other thread plays, so the new preparation
    // must not be heard either.
    getHost()->setPreferedResampling (1);
    EXPECT_EQ (TestPlugin::newest->preparedRate, 96000.0);
    juce::Thread::sleep (50);

    isPlaying = false;
    audio.join();
    EXPECT_GT (quietest, 0.18f) << "a plug-in fades in, but nothing falls silent";
    EXPECT_LT (loudest, 0.27f);
}

TEST_F (HostedPluginInARig, FollowsAHostWithThreadsOfItsOwn)
{
    const auto preset = makePreset();
    engine().clearChains();
    int loads = 0;
    // Loading that takes a while and makes the processor report a change shows whether the waiting
    // host thread and the message thread block each other.
    TestFormat::whileLoading = [&]
    {
        ++loads;
        processor.stateChanged(); // which the message thread tells the host later
        juce::Thread::sleep (100);
    };
    // The call may return only when the message thread has loaded the plug-in, and it has to do so
    // once, not again for the reported change.
    callFromHost ([&] { processor.setStateInformation (preset.getData(), (int) preset.getSize()); });
    EXPECT_EQ (loads, 1);
    EXPECT_NEAR (play (0.5f, 0.5f, 1024).first, 0.25f, 1e-4f) << "it is there from the first block on";

    // Another gain than in the preset, so that the level at the end, 0.5 * 0.25 = 0.125, proves
    // that saving from a foreign thread took the present state.
    TestPlugin::newest->gain = 0.25f;
    juce::MemoryBlock saved;
    callFromHost ([&] { engine().getPresetFromEngine (saved); });
    callFromHost (
        [&]
        {
            processor.releaseResources();
            processor.prepareToPlay (96000.0, 64);
        });
    EXPECT_EQ (TestPlugin::newest->preparedRate, 96000.0);

    // One that lets the message thread wait until we return gets its plug-in later.
    std::thread ([&] { engine().setPresetToEngine (saved); }).join();
    EXPECT_TRUE (runUntil ([&] { return getHost()->getPluginName().isNotEmpty(); }));
    EXPECT_NEAR (listen(), 0.125f, 1e-4f);
}

TEST_F (HostedPluginInARig, IsPreparedForTheBlocksThatItGets)
{
    makePreset();
    // Kept across the preparations below, which have to reuse the plug-in and not load a new one.
    auto& plugin = *TestPlugin::newest;
    getHost()->setPreferedResampling (2); // at half the rate
    // At half the rate 512 samples come to 256, and a single one comes to half a sample. In both
    // cases the plug-in has to be told the length that it really gets, with no room to spare.
    for (const int length : { 512, 1 })
    {
        processor.releaseResources();
        processor.setRateAndBufferSizeDetails (48000.0, length);
        processor.prepareToPlay (48000.0, length);
        plugin.longestBlock = 0;
        play (0.5f, 0.5f, length);
        EXPECT_EQ (plugin.longestBlock, plugin.preparedLength) << length;
    }
    // The last preparation was for one sample, so this block has to be cut into slices of the
    // prepared length.
    play (0.5f, 0.5f, 512);
    EXPECT_LE (plugin.longestBlock, plugin.preparedLength) << "a host that doesn't keep its word";
}

TEST_F (HostedPluginInARig, AHostThatStartsAnewWaitsForNoWindow)
{
    makePreset();
    EXPECT_NEAR (listen(), 0.25f, 1e-4f);
    // The join keeps the message thread busy, so reset has to return without waiting for it.
    std::thread ([&] { processor.reset(); }).join();
    // The engine has to play on without the plug-in meanwhile. As no message is handled in this
    // loop, the level can only go to the dry 0.5 and not back to 0.25.
    for (int i = 0; i < 200 && play (0.5f, 0.5f).first < 0.49f; ++i) // the message thread has no time for the plug-in
        juce::Thread::sleep (5);
    EXPECT_EQ (play (0.5f, 0.5f).first, 0.5f);
    EXPECT_TRUE (runUntil ([&] { return std::abs (listen() - 0.25f) < 1e-4f; }));

    genericlistener program; // which starts a gig slot anew once it is left
    // With a listener the engine reports that it isn't ready until the plug-in is back, instead of
    // playing without it.
    processor.hostCommandListener = &program;
    std::thread ([&] { processor.reset(); }).join();
    juce::Thread::sleep (100);
    EXPECT_FALSE (engine().isReadyToPlay()) << "chosen again, it would play without its plug-in";
    EXPECT_TRUE (runUntil ([&] { return engine().isReadyToPlay(); }));
    // The listener is a local of this test and must be taken out before it is gone.
    processor.hostCommandListener = nullptr;
}

TEST_F (HostedPluginInARig, HearsTheSongAndWhetherItIsExported)
{
    engine().insertModule (jcModule3rdParty::uuid, 0, 2)->setParameter ("LOAD", identifier());
    auto& plugin = *TestPlugin::newest;
    engine().setValue ("tempoChanged", 90.0, true, true);
    // One second at 90 beats per minute is 1.5 quarters. The plug-in is told where its slice
    // begins, and a slice of 256 samples is 0.008 quarters long, which the tolerance of 0.01
    // allows for.
    play (0, 0, 48000);
    EXPECT_EQ (plugin.song.getBpm(), 90.0) << "without a host the title bar decides";
    EXPECT_TRUE (plugin.song.getIsPlaying());
    EXPECT_NEAR (*plugin.song.getPpqPosition(), 1.5, 0.01) << "it counts on within a block";
    EXPECT_FALSE (plugin.isNonRealtime());

    struct : juce::AudioPlayHead
    {
        juce::Optional<PositionInfo> getPosition() const override { return position; }
        PositionInfo position;
    } host;
    host.position.setBpm (120.0);
    host.position.setPpqPosition (17.0);
    host.position.setPpqPositionOfLastBarStart (16.0);
    host.position.setTimeInSamples (1000);
    processor.setPlayHead (&host);
    processor.setNonRealtime (true);
    play (0, 0, 128);
    // The position isn't marked as playing, so it must not be counted on, however long the block
    // is.
    EXPECT_EQ (plugin.song.getPpqPosition(), 17.0) << "a host that stands still";
    // Leaves only tempo and seconds, while the full position is kept for later. 8.5 seconds at 120
    // beats per minute, or two a second, are 17 quarters, and the bar that holds them began at 16.
    const auto whole = std::exchange (host.position, {});
    host.position.setBpm (120.0);
    host.position.setTimeInSeconds (8.5);
    play (0, 0);
    EXPECT_EQ (plugin.song.getPpqPosition(), 17.0) << "one that counts no beats";
    EXPECT_EQ (plugin.song.getPpqPositionOfLastBarStart(), 16.0);
    host.position = whole;
    host.position.setIsPlaying (true);
    getHost()->setPreferedResampling (1);
    // The last 64 samples make the final slice begin at exactly 80000. At 120 beats per minute a
    // quarter takes 24000 samples, so it begins at 17 + 3.33 = 20.33, in the bar that began at 16
    // + 4 = 20.
    play (0, 0, 80000 + 64);
    EXPECT_TRUE (plugin.isNonRealtime());
    EXPECT_EQ (plugin.song.getBpm(), 120.0);
    EXPECT_NEAR (*plugin.song.getPpqPosition(), 17.0 + 80000.0 / 24000.0, 1e-9);
    EXPECT_EQ (plugin.song.getPpqPositionOfLastBarStart(), 20.0);
    // The plug-in runs at twice the rate, so 81000 samples of the host are 162000 of its own.
    EXPECT_EQ (plugin.song.getTimeInSamples(), 2 * (1000 + 80000)) << "in the plug-in's own samples";
    // The play head is a local as well, and the processor must not ask it once it is gone.
    processor.setPlayHead (nullptr);
}

namespace
{
/** The plug-in holds the sound back by 100 of its samples. */
struct ALookAheadInARig : HostedPluginInARig
{
    // Runs after the constructor of the base, and the destructor of the base takes the hook out
    // again.
    ALookAheadInARig() { TestFormat::whileLoading = lookAhead<>; }

    jcModule* load (int chain, int subChain)
    {
        auto* const module = engine().insertModule (jcModule3rdParty::uuid, chain, subChain);
        module->setParameter ("LOAD", identifier());
        return module;
    }

    template <size_t length = 100>
    static void lookAhead()
    {
        // A ring for each channel, with a place of its own because the effect is called for one
        // channel at a time. The exchange hands out what was stored length calls ago. With 100,
        // the first sample comes out at the 101st call, and zeros come before it.
        TestPlugin::newest->effect = [line = std::array<std::array<float, length>, 2>(),
                                      place = std::array<size_t, 2>()] (int channel, float sample) mutable
        {
            auto& oldest = line[(size_t) channel][place[(size_t) channel]++ % length];
            return std::exchange (oldest, sample);
        };
        // Counted in samples of the plug-in. When it runs at twice the rate, 100 of them are only
        // 50 for the host.
        TestPlugin::newest->setLatencySamples (length);
    }

    /** When and how loud an impulse is heard first. */
    std::pair<int, float> findImpulse (bool isBypassed = false)
    {
        const auto playOn = [&] (juce::AudioBuffer<float>& block)
        { isBypassed ? processor.processBlockBypassed (block, midi) : processor.processBlock (block, midi); };
        // The silence lets older sound and ramps run out first. The impulse is the first sample of
        // the block, so the index found is the delay itself. Delays of 640 or more aren't found
        // and give -1, so this doesn't suit the tests with 4000 samples.
        juce::AudioBuffer<float> silence (2, 4800), block (2, 640);
        silence.clear();
        block.clear();
        playOn (silence);
        block.setSample (0, 0, 0.5f);
        block.setSample (1, 0, 0.5f);
        playOn (block);
        for (int i = 0; i < 640; ++i)
            if (const float heard = block.getSample (0, i); std::abs (heard) > 1e-3f)
                return { i, heard };
        return { -1, 0.0f };
    }

    /** When an impulse is heard that comes as the first sound. */
    std::vector<int> begin (juce::AudioProcessor& rig)
    {
        // No silence comes first, because the start itself is tested. Each loud sample is
        // collected and not just the first, so a branch or chain that begins at another time shows
        // as a second entry.
        juce::AudioBuffer<float> block (2, 1200);
        block.clear();
        block.setSample (0, 300, 0.5f);
        block.setSample (1, 300, 0.5f);
        rig.processBlock (block, midi);
        std::vector<int> heard;
        for (int i = 0; i < block.getNumSamples(); ++i)
            if (std::abs (block.getSample (0, i)) > 1e-3f)
                heard.push_back (i);
        return heard;
    }

    bool isTold (int samples)
    {
        // The latency is reported by the message thread, so this also lets a change take effect
        // before a test measures it.
        return runUntil ([&] { return processor.getLatencySamples() == samples; });
    }
};
} // namespace

TEST_F (ALookAheadInARig, LetsEverythingWait)
{
    add (gainModule, 1, 0);
    add (openerA, 0, 1);
    add (openerB, 0, 1);
    add (merger, 0, 1);
    add (gainModule, 0, 2);
    const auto [undelayed, level] = findImpulse();
    EXPECT_EQ (processor.getLatencySamples(), 0);

    auto* const inBranch = load (0, 1);
    // The module was added behind the merger, at place 3. At place 1 it stands between the two
    // openers, within the first branch.
    engine().moveModuleWithinSubChain (0, 1, 3, 1);
    EXPECT_TRUE (isTold (100));
    // The level has to be the same as before. If a branch or chain came early, its part alone
    // would be found, sooner and at another level.
    EXPECT_EQ (findImpulse(), std::pair (undelayed + 100, level)) << "the other branch and chain B come with it";
    load (0, 2);
    EXPECT_TRUE (isTold (200));
    EXPECT_EQ (findImpulse(), std::pair (undelayed + 200, level));
    // Bypassed, the modules add no delay or gain of their own. What remains is the reported
    // latency of 200 and the input level.
    EXPECT_EQ (findImpulse (true), std::pair (200, 0.5f)) << "as the host expects it";
    // A module that is switched off no longer counts, so 200 falls to the 100 of the other one.
    inBranch->setParameter ("MODULE_ENABLE", 0);
    EXPECT_TRUE (isTold (100));
    EXPECT_EQ (findImpulse(), std::pair (undelayed + 100, level));

    engine().clearChains();
    EXPECT_TRUE (isTold (0));
}

TEST_F (ALookAheadInARig, NothingWaitsForBranchesThatAreGone)
{
    add (openerA);
    add (openerB);
    const int undelayed = findImpulse().first;
    load (0, 0);
    // The split opens in one section and is merged in the next, so switching off either section
    // breaks it in another way.
    add (merger, 0, 1);
    EXPECT_TRUE (isTold (100));
    EXPECT_EQ (findImpulse().first, undelayed + 100);
    // Takes the openers away together with the plug-in.
    engine().setValue ("bEnableStompsA", 0, true, true);
    EXPECT_TRUE (isTold (0));
    EXPECT_EQ (findImpulse().first, undelayed);
    engine().setValue ("bEnableStompsA", 1, true, true);
    EXPECT_TRUE (isTold (100));
    // Takes only the merger away. The plug-in is still switched on, but its branch leads nowhere,
    // so its latency must not be reported.
    engine().setValue ("bEnableAmpsA", 0, true, true);
    EXPECT_TRUE (isTold (0)) << "without its end a split isn't heard";
    EXPECT_EQ (findImpulse().first, undelayed);
}

TEST_F (ALookAheadInARig, BothChainsAndAllBranchesOfAPresetBeginTogether)
{
    add (gainModule, 1, 0);
    add (openerA, 0, 1);
    add (openerB, 0, 1);
    add (merger, 0, 1);
    juce::MemoryBlock without, with;
    processor.getStateInformation (without);
    const auto change = [&] (const juce::MemoryBlock& preset)
    {
        // Lets the former preset fall silent, so that what begin finds comes from the new one.
        play (0, 0, 4800);
        EXPECT_TRUE (engine().setPresetToEngine (preset));
        return begin (processor);
    };
    const auto undelayed = change (without);
    ASSERT_EQ (undelayed.size(), 1u);
    load (0, 1);
    engine().moveModuleWithinSubChain (0, 1, 3, 1);
    processor.getStateInformation (with);
    // Goes back and forth twice, so that each preset also follows the other after a full change
    // and not only the state that was built by hand.
    for (int i = 0; i < 2; ++i)
    {
        EXPECT_EQ (change (with), std::vector{ undelayed[0] + 100 });
        EXPECT_EQ (change (without), undelayed);
    }

    // A second processor that hasn't been prepared has to know the latency from the state alone.
    jAudioProcessor song;
    song.setStateInformation (with.getData(), (int) with.getSize());
    EXPECT_EQ (song.getLatencySamples(), 100) << "a host may ask before it says its rate";
    song.prepareToPlay (48000.0, 64);
    EXPECT_EQ (begin (song), std::vector{ undelayed[0] + 100 });
}

TEST_F (ALookAheadInARig, AChainThatIsSwitchedOnSilencesNoOther)
{
    add (gainModule, 0, 0);
    load (1, 0);
    // Only the reported number changes. The effect still holds back 100 samples, but the other
    // chain has to be held back by 4000.
    TestPlugin::newest->setLatencySamples (4000);
    EXPECT_TRUE (isTold (4000));
    // First the chain with the plug-in is switched, then the other. 9600 samples without it are
    // more than the 4000 of the delay, so it starts empty when it comes back.
    for (const char* chain : { "bEnableStompsB", "bEnableStompsA" })
    {
        engine().setValue (chain, 0, true, true);
        play (0.5f, 0.5f, 9600);
        engine().setValue (chain, 1, true, true);
        float quietest = 1.0f;
        for (int i = 0; i < 200; ++i)
            quietest = std::min (quietest, play (0.5f, 0.5f).first);
        EXPECT_GT (quietest, 0.45f) << chain;
    }
}

TEST_F (ALookAheadInARig, WhatWasHeardPlaysOnUntilItHasSomethingToPlay)
{
    TestFormat::whileLoading = lookAhead<4000>;
    auto* const module = engine().insertModule (jcModule3rdParty::uuid, 0, 0);
    listen();
    const auto expectNoHole = [&] (const char* afterwards, int blocks = 200)
    {
        // The range from 0.299 to 0.501 covers the two right levels: 0.5 without the plug-in, and
        // later 0.5 * 1.6 * 0.5 = 0.4 with it. The gain module alone would give 0.8 and the
        // plug-in alone 0.25, so both fail, as does silence.
        for (int i = 0; i < blocks; ++i)
            ASSERT_NEAR (play (0.5f, 0.5f).first, 0.4f, 0.101f) << afterwards << ", block " << i;
    };
    for (const char* choice : { "chosen", "chosen anew" })
    {
        // The second round replaces a plug-in that is already playing with a new one, whose delay
        // of 4000 samples is empty again.
        module->setParameter ("LOAD", identifier());
        expectNoHole (choice);
    }
    for (const int blocks : { 200, 30, 70, 200 }) // also before it has anything to play, and while it fades in
        for (const char* position : { "off", "on" })
        {
            module->setParameter ("MODULE_ENABLE", 0);
            expectNoHole (position, blocks);
        }

    add (gainModule, 0, 0, 1.6); // which isn't heard without the plug-in behind it
    TestPlugin::newest->gain = 0.5f;
    ASSERT_TRUE (isTold (4000));
    listen();
    for (const auto& [control, value] : { std::pair ("bEnableStompsA", 0),
                                          { "bEnableStompsA", 1 },
                                          { "global_streaming_routing", (int) SignalPath::clean },
                                          { "global_streaming_routing", (int) SignalPath::normal } })
    {
        engine().setValue (control, value, true, true);
        expectNoHole (control);
    }

    const auto bypass = [this] (int blocks)
    {
        juce::AudioBuffer<float> block (2, 64 * blocks);
        for (const int channel : { 0, 1 })
            juce::FloatVectorOperations::fill (block.getWritePointer (channel), 0.5f, 64 * blocks);
        processor.processBlockBypassed (block, midi);
    };
    // In samples these are 12800, 64, 1920, 4480 and 12800. Against a delay of 4000 the switch
    // comes long after it has filled, before it has, and shortly after.
    for (const int blocks : { 200, 1, 30, 70, 200 })
    {
        bypass (blocks);
        expectNoHole ("back from the host's bypass", blocks);
    }
    bypass (200);
    // The dry sound may stand in only until the delay has filled, even if that happens in the
    // middle of a block. Held to the end of it, the level would be 0.5.
    EXPECT_NEAR (play (0.5f, 0.5f, 9600).first, 0.4f, 1e-4f) << "and no longer, however long a block is";
}

TEST_F (ALookAheadInARig, ASplitThatIsSwitchedOnAgainBringsNoOldSoundBack)
{
    add (openerA, 0, 1);
    load (0, 1);
    add (openerB, 0, 1);
    add (merger, 0, 1);
    // Again only the report changes, so the branch without the plug-in is the one that has to be
    // held back by 4000 samples.
    TestPlugin::newest->setLatencySamples (4000);
    EXPECT_TRUE (isTold (4000));
    play (0.5f, 0.5f, 9600);
    engine().setValue ("bEnableAmpsA", 0, true, true);
    // While the section is off, silence replaces the 0.5 that was played before. A delay that kept
    // its content over the switch would bring that 0.5 back.
    play (0, 0, 9600);
    engine().setValue ("bEnableAmpsA", 1, true, true);
    for (int i = 0; i < 100; ++i)
        ASSERT_NEAR (play (0, 0).first, 0.0f, 1e-6f) << i;
}

TEST_F (ALookAheadInARig, ASectionThatASplitLeavesComesBackWithoutAHole)
{
    TestFormat::whileLoading = lookAhead<4000>;
    // The plug-in stands in front of the opener, so the section that is switched holds both the
    // delay and the start of the split.
    load (0, 0);
    add (openerA);
    add (merger, 0, 1);
    for (const int isOn : { 0, 1 })
    {
        engine().setValue ("bEnableStompsA", isOn, true, true);
        for (int i = 0; i < 200; ++i)
            ASSERT_GT (play (0.5f, 0.5f).first, 0.3f) << isOn << ", block " << i;
    }
}

TEST_F (ALookAheadInARig, TheBranchesOfASplitFillAtTheSameTime)
{
    TestFormat::whileLoading = lookAhead<4000>;
    for (const char* opener : { openerA, openerB })
    {
        add (opener);
        load (0, 0);
    }
    add (merger);
    EXPECT_TRUE (isTold (4000));
    const float heard = play (0.5f, 0.5f, 9600).first;
    engine().setValue ("bEnableStompsA", 0, true, true);
    // Makes sure that the two states differ in level, or the comparison after switching on would
    // prove nothing.
    EXPECT_NE (play (0.5f, 0.5f, 9600).first, heard);
    engine().setValue ("bEnableStompsA", 1, true, true);
    // 4800 samples suffice for one delay of 4000 and a fade, but not for two that fill one after
    // the other, which would take 8000.
    EXPECT_NEAR (play (0.5f, 0.5f, 4800).first, heard, 1e-4f);
}

TEST_F (ALookAheadInARig, AHostThatStopsToHearOfItHearsNothingNew)
{
    // Twice the rate turns 100 samples of the plug-in into 50 of the host.
    load (0, 2)->setPreferedResampling (1);
    EXPECT_TRUE (isTold (50));
    processor.releaseResources();
    // Gives a late report the time to arrive, as none is wanted here.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (200);
    EXPECT_EQ (processor.getLatencySamples(), 50) << "or it would stop for it again, and again";

    int told = 0;
    callFromHost (
        [&]
        {
            processor.prepareToPlay (96000.0, 64);
            // Read on the same thread right after the preparation, so it can't have been left to a
            // later message. At 96000 the plug-in isn't run any faster, hence 100 instead of 50.
            told = processor.getLatencySamples();
        });
    EXPECT_EQ (told, 100) << "it asks at once, and not always on the message thread";
}

TEST_F (ALookAheadInARig, TheChainsOfTheProgramWaitToo)
{
    genericlistener program;
    processor.hostCommandListener = &program;
    add (gainModule, 0, 0);
    add (gainModule, 1, 0);
    const auto [undelayed, level] = findImpulse();
    load (0, 2);
    // Waits for the sound itself and not for a reported latency. Each try plays silence and a new
    // impulse.
    EXPECT_TRUE (runUntil ([&] { return findImpulse() == std::pair (undelayed + 100, level); }));

    listen();
    for (const int samples : { 4000, 1000000, 0 }) // the second can't be waited for
    {
        TestPlugin::newest->setLatencySamples (samples);
        float quietest = 1.0f;
        for (int i = 0; i < 1000; ++i)
        {
            // Lets the message about the new latency arrive between blocks, so the change happens
            // while sound is playing.
            if (i < 10)
                juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
            quietest = std::min (quietest, play (0.5f, 0.5f).first);
        }
        EXPECT_GT (quietest, 0.499f) << samples;
    }
    processor.hostCommandListener = nullptr;
}

TEST_F (ALookAheadInARig, TheHostSwitchesItItself)
{
    auto state = load (0, 2)->getStateTree ({});
    // Ties the parameter of the host with index 26, the one that is set below, to the switch of
    // the module.
    state.appendChild (
        { "automationmap",
          {},
          { { "one", { { "automation_type", 26 }, { "param_map", "MODULE_ENABLE" }, { "fMax", 1.0 } } } } },
        nullptr);
    engine().insertModule (jcModule3rdParty::uuid, 0, 2, 0, true, state);
    // Looked up after the insertion, because the module made from the state has loaded a plug-in
    // of its own.
    TestPlugin::newest->setLatencySamples (100);
    processor.setNonRealtime (true);
    for (const bool isOn : { true, false, true })
    {
        processor.getParameters()[26]->setValue (isOn ? 1.0f : 0.0f);
        // The new value of the parameter takes effect with a block, and the report follows from
        // the message loop, which gets only 50 ms.
        play (0, 0);
        juce::MessageManager::getInstance()->runDispatchLoopUntil (50);
        EXPECT_EQ (processor.getLatencySamples(), isOn ? 100 : 0) << "at once: a second is long in an export";
    }
}
