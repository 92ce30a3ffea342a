#include <gtest/gtest.h>
#include <juce_audio_processors/juce_audio_processors.h>
#include <thread>

namespace
{
/** Loads the plug-in that was built, as a host does. */
class Plugin : public testing::Test
{
protected:
    /** The plug-in finds its data like any other, through the player's settings: here those of a player who lives for
     * this test only. */
    static void SetUpTestSuite()
    {
        home.getChildFile (".config/Corvane/InstallationDir").create();
        home.getChildFile (".config/Corvane/InstallationDir")
            .replaceWithText (juce::String::fromUTF8 (CORVANE_BUILD_DIR "/content"));
        setenv ("HOME", home.getFullPathName().toRawUTF8(), 1);
    }
    static void TearDownTestSuite() { home.deleteRecursively(); }

    std::unique_ptr<juce::AudioPluginInstance> load (double rate = 48000.0)
    {
        juce::OwnedArray<juce::PluginDescription> found;
        format.findAllTypesForFile (found, juce::String::fromUTF8 (CORVANE_PLUGIN));
        if (found.isEmpty())
            return nullptr;

        juce::String error;
        auto plugin = format.createInstanceFromDescription (*found[0], rate, 64, error);
        EXPECT_NE (plugin, nullptr) << error;
        return plugin;
    }

    /** Plays a tone and returns the loudest sample of the last block. */
    static float play (juce::AudioPluginInstance& plugin, int blocks, int channels = 2)
    {
        juce::AudioBuffer<float> buffer (channels, 64);
        juce::MidiBuffer midi;
        float peak = 0.0f;
        for (int block = 0; block < blocks; ++block)
        {
            for (int i = 0; i < 64; ++i)
                for (int channel = 0; channel < channels; ++channel)
                    buffer.setSample (channel, i, 0.1f * std::sin (0.1f * (float) (block * 64 + i)));
            plugin.processBlock (buffer, midi);
            peak = buffer.getMagnitude (0, 64);
        }
        return peak;
    }

    inline static const juce::File home = juce::File::createTempFile ("");
    juce::VST3PluginFormat format;
};
} // namespace

TEST_F (Plugin, WithoutItsDataFolderItStillLoadsAndSaysSo)
{
    const auto settings = home.getChildFile (".config/Corvane/InstallationDir");
    const auto data = settings.loadFileAsString();
    settings.deleteFile();
    const auto plugin = load();
    ASSERT_NE (plugin, nullptr);
    juce::MessageManager::getInstance()->runDispatchLoopUntil (200); // a message box would end a host without a desktop
    plugin->prepareToPlay (48000.0, 64);
    play (*plugin, 5);
    EXPECT_TRUE (plugin->hasEditor());
    settings.replaceWithText (data);
}

TEST_F (Plugin, TwoInstancesPlayAndKeepTheirState)
{
    auto first = load(), second = load (96000.0);
    ASSERT_TRUE (first && second);
    EXPECT_EQ (first->getName(), "Corvane");
    EXPECT_TRUE (first->acceptsMidi());
    EXPECT_GE (first->getParameters().size(), 30);

    first->prepareToPlay (48000.0, 64);
    second->prepareToPlay (96000.0, 64);
    EXPECT_GT (play (*first, 50), 0.01f);
    EXPECT_GT (play (*second, 50), 0.01f);

    juce::MemoryBlock state;
    first->getStateInformation (state);
    EXPECT_GT (state.getSize(), 100u);
    second->setStateInformation (state.getData(), (int) state.getSize());
    EXPECT_GT (play (*second, 50), 0.01f);

    first->releaseResources();
    first->prepareToPlay (44100.0, 64);
    EXPECT_GT (play (*first, 50), 0.01f);
    first = nullptr;
    EXPECT_GT (play (*second, 50), 0.01f);
}

TEST_F (Plugin, PlaysInMono)
{
    auto plugin = load();
    ASSERT_NE (plugin, nullptr);
    juce::AudioProcessor::BusesLayout mono;
    mono.inputBuses.add (juce::AudioChannelSet::mono());
    mono.outputBuses.add (juce::AudioChannelSet::mono());
    ASSERT_TRUE (plugin->setBusesLayout (mono));
    plugin->prepareToPlay (48000.0, 64);
    EXPECT_GT (play (*plugin, 50, 1), 0.01f);
}

TEST_F (Plugin, ClosesWhileItPlaysAndPrepares)
{
    for (int i = 0; i < 5; ++i)
    {
        auto plugin = load();
        ASSERT_NE (plugin, nullptr);
        plugin->prepareToPlay (48000.0, 64);
        std::thread audio ([&plugin] { play (*plugin, 200); });
        juce::MemoryBlock state;
        plugin->getStateInformation (state);
        plugin->setStateInformation (state.getData(), (int) state.getSize());
        audio.join();
    }
}
