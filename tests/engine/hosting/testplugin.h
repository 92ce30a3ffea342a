/*
 * Gives tests a plug-in whose sound and treatment they can inspect, and a format that creates it
 * without any file. TestFormat::install writes the shared list, has it loaded and registers the
 * format with it; a plug-in created from that list is then a TestPlugin. Tests reach it through
 * TestPlugin::newest, change its gain or effect, and read what the host's calls have left in its
 * fields. The thread flag and the loading hook are static, so they outlast a single plug-in and
 * carry over from one test to the next.
 */
#pragma once

#include "engine/hosting/jknownpluginlist.h"
#include "storage/sharedfolder.h"

/** A plug-in without a file. It multiplies by its one setting, and remembers how it was treated. */
class TestPlugin : public juce::AudioPluginInstance
{
public:
    explicit TestPlugin (int inputs = 2, int outputs = 2)
    {
        setPlayConfigDetails (inputs, outputs, 44100.0, 1024);
        newest = this;
    }
    /** Mono, with a side chain and a second output. */
    struct SideBuses
    {
    };
    // The empty tag type picks this constructor. Four mono buses make two input and two output
    // channels, where the default constructor would have stereo.
    explicit TestPlugin (SideBuses)
        : juce::AudioPluginInstance (BusesProperties()
                                         .withInput ("In", juce::AudioChannelSet::mono())
                                         .withInput ("Side chain", juce::AudioChannelSet::mono())
                                         .withOutput ("Out", juce::AudioChannelSet::mono())
                                         .withOutput ("Other", juce::AudioChannelSet::mono()))
    {
    }
    ~TestPlugin() override { checkThread(); }

    // Works in place: a sample of 0.4 with the default effect and a gain of 0.5 becomes 0.2. It
    // doesn't check the thread, as blocks may come from any.
    void processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer&) override
    {
        longestBlock = std::max (longestBlock, buffer.getNumSamples());
        // Without a play head, or when it knows no position, the last known one stays.
        if (const auto* const host = getPlayHead())
            song = host->getPosition().orFallback (song);
        // Measured before the loop below, which overwrites the inputs with the output. Channels 0
        // and 1 count as the main input, so with two inputs this stays 0.
        for (int c = 2; c < getTotalNumInputChannels(); ++c)
            loudestSideChain = std::max (loudestSideChain, buffer.getMagnitude (c, 0, buffer.getNumSamples()));
        for (int c = 0; c < buffer.getNumChannels(); ++c)
            for (int i = 0; i < buffer.getNumSamples(); ++i)
                buffer.setSample (c, i, effect (c, buffer.getSample (c, i)) * gain);
    }
    void prepareToPlay (double rate, int longest) override
    {
        checkThread();
        preparedRate = rate;
        preparedLength = longest;
    }
    // A rate of 0 tells a test that the plug-in is not prepared; preparedLength keeps its last
    // value.
    void releaseResources() override
    {
        checkThread();
        preparedRate = 0.0;
    }
    void reset() override { ++resets; }
    // The state is the gain as plain text without a closing zero: a gain of 0.5 gives the three
    // bytes "0.5". The size that comes with the data is therefore needed to read it back.
    void getStateInformation (juce::MemoryBlock& destination) override
    {
        checkThread();
        const auto text = juce::String (gain.load());
        destination.replaceAll (text.toRawUTF8(), text.getNumBytesAsUTF8());
    }
    void setStateInformation (const void* data, int size) override
    {
        checkThread();
        // Text that is no number gives a gain of 0, which silences the plug-in.
        gain = juce::String::fromUTF8 (static_cast<const char*> (data), size).getFloatValue();
    }
    void fillInPluginDescription (juce::PluginDescription& d) const override { d = describe(); }

    const juce::String getName() const override { return "Moonstone"; }
    double getTailLengthSeconds() const override { return 0.0; }
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }
    juce::AudioProcessorEditor* createEditor() override { return nullptr; }
    bool hasEditor() const override { return false; }
    int getNumPrograms() override { return 1; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram (int) override {}
    const juce::String getProgramName (int) override { return {}; }
    void changeProgramName (int, const juce::String&) override {}

    // The format name must equal TestFormat::getName, and the identifier must end in ".test", for
    // the format manager to find the format that creates it.
    static juce::PluginDescription describe()
    {
        juce::PluginDescription d;
        d.name = "Moonstone";
        d.manufacturerName = "Tidewater";
        d.pluginFormatName = "Test";
        d.fileOrIdentifier = "/plugins/Moonstone.test";
        d.uniqueId = 0x1234;
        return d;
    }

    std::function<float (int channel, float sample)> effect = [] (int, float sample) { return sample; };
    std::atomic<float> gain{ 1.0f };
    int longestBlock = 0, preparedLength = 0;
    float loudestSideChain = 0.0f;
    juce::AudioPlayHead::PositionInfo song; ///< at the beginning of the last block
    std::atomic<double> preparedRate{ 0.0 };
    int resets = 0;

    // Set by the constructor that takes channel counts, which is the one the format uses. It does
    // not own the plug-in.
    inline static TestPlugin* newest = nullptr;
    inline static std::atomic<bool> wasEverOnOtherThread{ false };

private:
    // The flag is raised here and nothing in this class lowers it, so a test that relies on it has
    // to clear it first. Without a message manager, any thread counts as another one.
    static void checkThread()
    {
        if (!juce::MessageManager::existsAndIsCurrentThread())
            wasEverOnOtherThread = true;
    }
};

/** Makes test plug-ins for the shared list, once they are installed. */
class TestFormat : public juce::AudioPluginFormat
{
public:
    // With false the list is written empty, so that the plug-in is unknown though its format is
    // there. It may be called repeatedly.
    static void install (bool isInstalled = true)
    {
        juce::XmlElement list ("KNOWNPLUGINS");
        if (isInstalled)
            list.addChildElement (TestPlugin::describe().createXml().release());
        list.writeTo (getSharedFile ("VST_plugins_64bit.xml"));
        loadSharedPluginList();

        // The format has to be added once to each list. A weak reference turns null when its list
        // is deleted, so a new list is recognised even if it lands at the same address.
        static juce::WeakReference<jKnownPluginList> known; // deleted with the list that it belongs to
        const juce::ScopedLock lock (sharedPluginListLock);
        if (known != &getSharedPluginList())
            getSharedPluginList().formatManager.addFormat (new TestFormat);
        known = &getSharedPluginList();
    }

    juce::String getName() const override { return "Test"; }
    void findAllTypesForFile (juce::OwnedArray<juce::PluginDescription>&, const juce::String&) override {}
    bool fileMightContainThisPluginType (const juce::String& file) override { return file.endsWith (".test"); }
    juce::String getNameOfPluginFromIdentifier (const juce::String& file) override { return file; }
    bool pluginNeedsRescanning (const juce::PluginDescription&) override { return false; }
    bool doesPluginStillExist (const juce::PluginDescription& d) override
    {
        // A test makes a plug-in vanish by giving it an identifier that begins with "/gone".
        return !d.fileOrIdentifier.startsWith ("/gone");
    }
    bool canScanForPlugins() const override { return false; }
    bool isTrivialToScan() const override { return true; }
    juce::StringArray searchPathsForPlugins (const juce::FileSearchPath&, bool, bool) override { return {}; }
    juce::FileSearchPath getDefaultLocationsToSearch() override { return {}; }
    bool requiresUnblockedMessageThreadDuringCreation (const juce::PluginDescription&) const override { return false; }

    /** What a plug-in does while it is loaded. */
    inline static std::function<void()> whileLoading = [] {};

private:
    // Answers before it returns. The hook runs after the plug-in is made and before the callback
    // gets it, and also when there is none; then the callback receives null and an empty error
    // text.
    void createPluginInstance (const juce::PluginDescription& description, double, int,
                               PluginCreationCallback callback) override
    {
        auto plugin = doesPluginStillExist (description) ? std::make_unique<TestPlugin>() : nullptr;
        whileLoading();
        callback (std::move (plugin), {});
    }
};
