/*
 * Loads the built VST3 through JUCE's hosting classes and treats it as different hosts do: with
 * and without its data, with several instances and windows, in mono, while exporting and while
 * closing. The fixture gives the process a home folder of its own, whose settings file leads the
 * plug-in to its content. The helpers load an instance, carry presets in and out through JUCE's
 * state format, and send a tone through it. What the plug-in does by messages gets done while
 * waitForMessages() runs, so tests wait there before they look at windows or at a new preset's
 * sound.
 */
#include "folders.h"
#include "storage/simplearchive.h"
#include "virtualscreen.h"

#include <gtest/gtest.h>
#include <juce_audio_processors/juce_audio_processors.h>
#include <pluginterfaces/vst/ivstaudioprocessor.h>
#include <thread>

namespace Vst = Steinberg::Vst;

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
        // Also creates the folders above the file. The file's whole text is the path of the
        // content.
        settings.create();
        settings.replaceWithText (content.getFullPathName());
        // Has to happen before the first plug-in is loaded and looks for its settings.
        setenv ("HOME", home.getFullPathName().toRawUTF8(), 1);
    }
    static void TearDownTestSuite() { home.deleteRecursively(); }

    // Returns null if the bundle holds no plug-in or can't be started, so the tests check the
    // result before they use it.
    std::unique_ptr<juce::AudioPluginInstance> load (double rate = 48000.0)
    {
        juce::OwnedArray<juce::PluginDescription> found;
        format.findAllTypesForFile (found, getBuildFolder().getChildFile ("bin/orlo_vst.vst3").getFullPathName());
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
        // Serves as input and output at once, as processBlock() works in place.
        juce::AudioBuffer<float> buffer (channels, 64);
        juce::MidiBuffer midi;
        float peak = 0.0f;
        for (int block = 0; block < blocks; ++block)
        {
            // The phase runs on across blocks. A block covers 6.4 radians, just over one full
            // wave, so an unchanged tone shows its crest of 0.1 in each of them.
            for (int i = 0; i < 64; ++i)
                for (int channel = 0; channel < channels; ++channel)
                    buffer.setSample (channel, i, 0.1f * std::sin (0.1f * (float) (block * 64 + i)));
            plugin.processBlock (buffer, midi);
            peak = buffer.getMagnitude (0, 64);
        }
        return peak;
    }

    /** Gives the plug-in a preset as a host does that opens a song. */
    static void restore (juce::AudioPluginInstance& plugin, const juce::MemoryBlock& preset)
    {
        // JUCE's VST3 host keeps a state as XML with the component's part in base64. Wrapping the
        // preset the same way hands its plain bytes to the plug-in.
        juce::XmlElement song ("VST3PluginState");
        song.createNewChildElement ("IComponent")->addTextElement (preset.toBase64Encoding());
        juce::MemoryBlock state;
        juce::AudioProcessor::copyXmlToBinary (song, state);
        plugin.setStateInformation (state.getData(), (int) state.getSize());
    }

    /** What the plug-in says for a song to keep. */
    static juce::MemoryBlock save (juce::AudioPluginInstance& plugin)
    {
        juce::MemoryBlock state, preset;
        plugin.getStateInformation (state);
        // The way back from restore(). A state that can't be read as XML leaves the preset empty.
        if (const auto song = juce::AudioProcessor::getXmlFromBinary (state.getData(), (int) state.getSize()))
            preset.fromBase64Encoding (song->getChildElementAllSubText ("IComponent", {}));
        return preset;
    }

    // Returns null if no parameter has this name.
    static juce::AudioProcessorParameter* findParameter (juce::AudioPluginInstance& plugin, const juce::String& name)
    {
        for (auto* const parameter : plugin.getParameters())
            if (parameter->getName (100) == name)
                return parameter;
        return nullptr;
    }

    std::unique_ptr<juce::AudioPluginInstance> loadWah()
    {
        auto plugin = load();
        juce::MemoryBlock preset;
        const jSimpleArchive starter (content.getChildFile ("presets_packed/Starter.sa").getFullPathName());
        // GoogleTest's ASSERT macros need a function that returns nothing, so a missing preset is
        // reported by an exception.
        if (!starter.loadFileAsData ("7f1c07f0b92a4c6e8dfb20a35f6c1d06/preset.dat", preset))
            throw std::runtime_error ("the preset isn't there");
        restore (*plugin, preset);
        return plugin;
    }

    /** Moves the wah of loadWah(), too. */
    static std::vector<float> exportSong (juce::AudioPluginInstance& plugin, int blockLength)
    {
        // 24 times 1024, so that blocks of 64, 256 and 1024 all fit without a rest.
        constexpr int length = 24576;
        juce::AudioBuffer<float> song (2, length);
        for (int i = 0; i < length; ++i)
            for (const int channel : { 0, 1 })
                song.setSample (channel, i, 0.2f * std::sin (0.03f * (float) i));
        juce::MidiBuffer midi;
        plugin.setNonRealtime (true);
        plugin.prepareToPlay (48000.0, blockLength);
        for (int start = 0; start < length; start += blockLength)
        {
            // Moves the knob at the same samples whatever the block length is. This works as long
            // as the length divides 1024; otherwise some of the moves would be missed.
            if (start % 1024 == 0)
                findParameter (plugin, "Knob 2")->setValue (0.5f + 0.5f * std::sin (0.0002f * (float) start));
            // Refers to the song's own memory, so the plug-in's output replaces the input there.
            juce::AudioBuffer<float> block (song.getArrayOfWritePointers(), 2, start, blockLength);
            plugin.processBlock (block, midi);
        }
        // Ends the export, so the same instance can be prepared for another one.
        plugin.releaseResources();
        return std::vector<float> (song.getReadPointer (0), song.getReadPointer (0) + length);
    }

    // Plug-in and tests share JUCE's message thread, so timers and posted messages wait until this
    // lets them run.
    static void waitForMessages (int milliseconds)
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
    }

    inline static const juce::File content = getBuildFolder().getChildFile ("content");
    // Just a name until the settings file is created beneath it. It must be defined before
    // settings, which is derived from it.
    inline static const juce::File home = juce::File::createTempFile ("");
    inline static const juce::File settings = home.getChildFile (".config/Corvane/InstallationDir");
    juce::VST3PluginFormat format;
};
} // namespace

TEST_F (Plugin, LoadsQuietlyWithoutItsDataAndPlaysOnceThatIsThere)
{
    // Without the settings file the plug-in can't know where its content is.
    settings.deleteFile();
    juce::MemoryBlock preset;
    const jSimpleArchive starter (content.getChildFile ("presets_packed/Starter.sa").getFullPathName());
    ASSERT_TRUE (starter.loadFileAsData (starter.getTopLevelFolders()[0] + "/preset.dat", preset));

    const auto plugin = load();
    ASSERT_NE (plugin, nullptr);
    restore (*plugin, preset);
    auto saved = save (*plugin);
    // Cuts off whatever follows the preset's own bytes, which must be the same as before.
    saved.setSize (preset.getSize()); // JUCE adds something of its own
    EXPECT_EQ (saved, preset) << "a song that is saved now loses nothing";
    plugin->prepareToPlay (48000.0, 64);
    waitForMessages (300);
    EXPECT_EQ (VirtualScreen::countWindows(), 0) << "a host may have no desktop that could show a message box";
    EXPECT_NEAR (play (*plugin, 100), 0.1f, 0.001f) << "there is nothing to play through";

    // Puts the settings back, which later tests need as well. The plug-in is already loaded and
    // has to find its data now, with the editor being opened.
    settings.replaceWithText (content.getFullPathName());
    const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditorIfNeeded());
    ASSERT_NE (editor, nullptr);
    waitForMessages (300);
    // Any clear departure from the tone's own peak of 0.1 shows that something is processing it.
    EXPECT_GT (std::abs (play (*plugin, 1000) - 0.1f), 0.01f);
}

TEST_F (Plugin, WhatItHasToSayWaitsForItsEditor)
{
    const auto plugin = load();
    ASSERT_NE (plugin, nullptr);
    // Seven bytes that are no preset, so the plug-in has something to complain about.
    restore (*plugin, { "damaged", 7 });
    waitForMessages (300);
    EXPECT_EQ (VirtualScreen::countWindows(), 0);

    const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditorIfNeeded());
    ASSERT_NE (editor, nullptr);
    editor->addToDesktop (0);
    editor->setVisible (true);
    waitForMessages (1000);
    EXPECT_EQ (VirtualScreen::countWindows(), 2) << "the editor and the notice";
}

TEST_F (Plugin, AWindowLivesOnWhenThatOfAnotherTrackCloses)
{
    // Both instances live in one process and share the code of one loaded library, along with
    // whatever it keeps for all its windows.
    const auto plugin = load(), other = load();
    ASSERT_TRUE (plugin && other);
    std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditorIfNeeded()),
        othersEditor (other->createEditorIfNeeded());
    for (auto* const window : { editor.get(), othersEditor.get() })
    {
        window->addToDesktop (0);
        window->setVisible (true);
    }
    waitForMessages (300);
    othersEditor = nullptr;

    plugin->prepareToPlay (48000.0, 64);
    juce::AudioBuffer<float> block (2, 64);
    // A program change makes the plug-in go to another preset while its own window is still open.
    juce::MidiBuffer midi (juce::MidiMessage::programChange (1, 0));
    plugin->processBlock (block, midi);
    waitForMessages (1000);
    EXPECT_GT (std::abs (play (*plugin, 1000) - 0.1f), 0.01f) << "the views of a new preset need its messages";
}

TEST_F (Plugin, OpensWhereNoWindowManagerRuns)
{
    const std::string desktop = getenv ("DISPLAY");
    // Takes the place of the usual display until the end of the test. The plug-in lives in the
    // inner scope, so it is gone before this screen is.
    const VirtualScreen bare;
    if (const auto plugin = load())
    {
        // Must be asked before the editor exists, since its creation is what has to make the name
        // known to the display.
        EXPECT_FALSE (VirtualScreen::knows ("WM_PROTOCOLS"));
        const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditorIfNeeded());
        EXPECT_TRUE (VirtualScreen::knows ("WM_PROTOCOLS")) << "its first window would end the host";
    }
    // Later tests open their windows on the usual display again.
    setenv ("DISPLAY", desktop.c_str(), 1);
}

TEST_F (Plugin, GrowsWithTheDesktopButNotBeyondTheScreen)
{
    const auto plugin = load();
    ASSERT_NE (plugin, nullptr);
    const std::unique_ptr<juce::AudioProcessorEditor> editor (plugin->createEditorIfNeeded());
    ASSERT_NE (editor, nullptr);
    editor->addToDesktop (0);
    editor->setVisible (true);
    waitForMessages (300);
    // The width on this desktop at its first scale is the measure for the one after scaling.
    const auto width = editor->getWidth();

    editor->setScaleFactor (1.5f);
    waitForMessages (300);
    EXPECT_NEAR (editor->getWidth(), 1.5 * width, 1.0);
    EXPECT_LT (editor->getHeight(), 1200);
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
    // The state passes between instances that run at different rates.
    second->setStateInformation (state.getData(), (int) state.getSize());
    EXPECT_GT (play (*second, 50), 0.01f);

    first->releaseResources();
    // Prepares the same instance again at another rate, without restoring its state.
    first->prepareToPlay (44100.0, 64);
    EXPECT_GT (play (*first, 50), 0.01f);
    // Closing one instance must leave the other playing.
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
    // The buffer has one channel here, to match the layout.
    EXPECT_GT (play (*plugin, 50, 1), 0.01f);
}

/** As Ardour does on its mono tracks. */
TEST_F (Plugin, PlaysInMonoWhereTheHostBringsTwoChannelsAllTheSame)
{
    const auto plugin = load();
    ASSERT_NE (plugin, nullptr);
    ASSERT_TRUE (plugin->setBusesLayout ({ { juce::AudioChannelSet::mono() }, { juce::AudioChannelSet::mono() } }));
    plugin->prepareToPlay (48000.0, 64);

    // Reaches the VST3 interface behind JUCE's instance, so that the test can fill in the process
    // data itself and offer more channels than the layout has.
    struct : juce::ExtensionsVisitor
    {
        void visitVST3Client (const VST3Client& client) override
        {
            // A successful query adds a reference to the processor, which the release() after the
            // last block gives back.
            client.getIComponentPtr()->queryInterface (Vst::IAudioProcessor_iid, (void**) &processor);
        }
        Vst::IAudioProcessor* processor = nullptr;
    } inside;
    plugin->getExtensions (inside);
    ASSERT_NE (inside.processor, nullptr);

    juce::AudioBuffer<float> buffer (2, 64);
    Vst::AudioBusBuffers bus;
    // Two channels, although mono was agreed on above.
    bus.numChannels = 2;
    bus.channelBuffers32 = const_cast<float**> (buffer.getArrayOfWritePointers());
    Vst::ProcessData data;
    data.numSamples = 64;
    data.numInputs = data.numOutputs = 1;
    // Input and output are the same bus, so the plug-in works in place.
    data.inputs = data.outputs = &bus;
    for (int block = 0; block < 50; ++block)
    {
        // The second channel is silent in each block, and the first carries the signal.
        buffer.clear();
        std::fill_n (buffer.getWritePointer (0), 64, 0.1f);
        inside.processor->process (data);
    }
    inside.processor->release();
    // A plug-in that averaged both channels would return 0.05.
    EXPECT_NEAR (buffer.getSample (0, 63), 0.1f, 0.001f);
}

TEST_F (Plugin, ExportsAreTheSameEachTimeInAllBlocksAndLanguages)
{
    const auto plugin = loadWah();
    const auto first = exportSong (*plugin, 64);
    // Makes sure that the comparisons below don't just find silence equal to silence.
    EXPECT_GT (*std::max_element (first.begin(), first.end()), 0.01f);
    // The length of the first export comes again, which shows that an instance starts afresh each
    // time. The samples must be equal to the last bit.
    for (const int blockLength : { 64, 256, 1024 })
        EXPECT_TRUE (exportSong (*plugin, blockLength) == first) << blockLength;

    // In Turkish, "i" and "I" are different letters. The machine needn't know the language.
    const auto languages = home.getChildFile ("languages");
    languages.createDirectory();
    // Builds the language in the test's home folder, where LOCPATH then tells the C library to
    // look.
    const auto make = "localedef -i tr_TR -f UTF-8 " + languages.getChildFile ("tr_TR.UTF-8").getFullPathName();
    EXPECT_EQ (std::system (make.toRawUTF8()), 0);
    setenv ("LOCPATH", languages.getFullPathName().toRawUTF8(), 1);
    EXPECT_NE (setlocale (LC_ALL, "tr_TR.UTF-8"), nullptr);
    unsetenv ("LOCPATH");
    // Loads the plug-in anew, so that its preset is read under the Turkish rules too, where
    // numbers have a decimal comma.
    EXPECT_TRUE (exportSong (*loadWah(), 64) == first);
    // The language holds for the whole process, so it has to be put back for the tests that
    // follow.
    setlocale (LC_ALL, "C");
}

TEST_F (Plugin, ClosesWhileItPlaysAndPrepares)
{
    // Several rounds give the two threads different chances to meet.
    for (int i = 0; i < 5; ++i)
    {
        auto plugin = load();
        ASSERT_NE (plugin, nullptr);
        plugin->prepareToPlay (48000.0, 64);
        // Plays on a second thread while this one saves and restores the state, which a plug-in
        // has to bear from a host.
        std::thread audio ([&plugin] { play (*plugin, 200); });
        juce::MemoryBlock state;
        plugin->getStateInformation (state);
        plugin->setStateInformation (state.getData(), (int) state.getSize());
        // The thread uses the plug-in by reference, so it must end before the plug-in is destroyed
        // at the end of the round. No messages are handled in between, so closing has to cope with
        // work that is still waiting.
        audio.join();
    }
}
