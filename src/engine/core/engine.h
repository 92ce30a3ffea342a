#pragma once

#include "dsp/optocompressor.h"
#include "engine/core/chaindelayline.h"
#include "engine/core/cpuloadlist.h"
#include "engine/core/engineaudition.h"
#include "engine/core/enginelimiter.h"
#include "engine/core/enginenoisegate.h"
#include "engine/core/engineoutputfilter.h"
#include "engine/core/enginesettings.h"
#include "engine/core/enginethreads.h"
#include "engine/core/enginetuner.h"
#include "engine/core/gapsmoother.h"
#include "engine/core/leveltrim.h"
#include "engine/matching/enginematching.h"
#include "engine/matching/presetblocks.h"
#include "engine/modules/automationlistener.h"
#include "engine/modules/enginelocks.h"
#include "engine/modules/jcmodule.h"
#include "engine/modules/stereobuffer.h"
#include "storage/simplearchive.h"
#include <juce_audio_processors/juce_audio_processors.h>

class engineeditor;
class jAudioProcessor;

/** One complete rig: two parallel chains of modules, A and B, each of stomps, amps and effects, between an input stage
    (trim, tuner, gate) and an output stage (equaliser, compressor, trim, limiter). A processor owns one, and the
    standalone program one more for each gig slot.

    Everything that panels, controls and circuits want from it goes by name through setValue() and getValue(); presets
    carry the values that are no actions. See enginelocks for who may hold what. */
class jcEngine final : public automationlistener, public genericlistener, public modulehost
{
public:
    static constexpr int chainCount = 2;    ///< A, B
    static constexpr int subChainCount = 3; ///< stomps, amps, effects

    /** The processor may be null: then nothing streams, and nobody is told of automation. */
    explicit jcEngine (jAudioProcessor* owner);
    ~jcEngine() override;
    jcEngine (const jcEngine&) = delete;
    jcEngine& operator= (const jcEngine&) = delete;

    // Playing
    void setSampleRate (float newRate) { sampleRate = newRate; }
    float getSampleRate() const override { return sampleRate; }
    /** Gets everything ready for the sample rate, from silence. */
    void prepare();
    /** Lets modules drop what they hold only for playing. */
    void release();
    /** Plays a block. Each array has two pointers, null for a channel that the host doesn't have; input and output may
        be the same. The audio thread's entry. */
    void processBlock (const float* const* inputs, float* const* outputs, int count);
    void postMidi (const juce::MidiBuffer& messages);
    void postMidi (const juce::MidiMessageMetadata& message);

    // Named values. Any thread but the audio thread.
    /** Actions are carried out; settings take effect and are kept for the preset with `store`, an existing one only
       with `overwrite`. False for an empty name or an action that failed. */
    bool setValue (const juce::String& name, const juce::var& value, bool store, bool overwrite) override;
    juce::var getValue (const juce::String& name) override;
    void say (const juce::String& name, const juce::var& value = {}, const juce::var& = {},
              const juce::var& = {}) override
    {
        setValue (name, value, true, true);
    }
    void resetEngineProperty (const juce::String& name);

    // The chains, by chain, sub-chain and index
    /** Null when the module isn't installed or has no place. An index of -1 appends; with `replace` the module that is
        there goes. A place of -1 is taken from the state. */
    jcModule* insertModule (const juce::String& uuid, int chain, int subChain, int index = -1, bool replace = false,
                            const juce::ValueTree& state = {}, const juce::MemoryBlock& circuitStates = {},
                            std::unique_ptr<jSimpleArchive> archive = nullptr);
    /** The marker of a split takes the other markers of its split with it. */
    void deleteModule (jcModule* module, bool refreshEditor = true);
    bool moveModuleWithinSubChain (int chain, int subChain, int from, int to);
    void clearChains();
    /** Puts a fresh instance in the module's place. */
    void resetModule (jcModule* module);
    jcModule* getModule (int chain, int subChain, int index) const;
    int getModuleCount (int chain, int subChain) const;
    bool findModule (const jcModule* module, int& chain, int& subChain, int& index) const override;
    bool containsModule (const jcModule* module) const;
    bool hasSpeakerModule (int chain, int subChain) const;
    void assignSplitBranches();
    bool isSplitBranchStart (int chain, int subChain, int index) const;
    juce::Component* getModuleGUI (int chain, int subChain, int index) const;
    juce::Component* createModuleGUI (int chain, int subChain, int index, juce::Component* parent);

    // What modules ask for
    enginelocks& getLocks() override { return locks; }
    bool isAudioStreaming() const override;
    float getHostTempo() override;
    bool getQualityModeIgnoreSR() const override;
    void wakeAllModules() override;
    void startFreeRunning (jcModule* module) override;
    void stopFreeRunning (jcModule* module) override;
    void setSoloModule (jcModule* module) override;
    genericlistener& getListener() override { return *this; }
    void postModuleMessage (jcModule& module, const juce::String& name, const juce::var& value,
                            bool refreshView) override;
    juce::var findQueuedValue (const jcModule& module, const juce::String& name) const override;
    juce::var getDeliveringValue (const jcModule& module, const juce::String& name) const override;
    void requestSwitchNews() override;
    /** Hands module meta values to the modules in front: those of one module, or of all with null. */
    void propagateModuleMeta (const jcModule* module);

    // Host automation
    void beginGesture (int slot) override;
    void valueChanged (int slot, float value) override;
    void endGesture (int slot) override;
    bool isAutomationAvailable() const override { return isPluginInstance(); }
    bool isPluginInstance() const;
    /** Callable on the audio thread, which gets the last value that anybody saw. */
    float getAutomationValue (int slot);
    /** Callable on the audio thread: the modules follow on the parameter thread. */
    void setAutomationValue (int slot, float value);

    // State
    void getPresetFromEngine (juce::MemoryBlock& destination);
    /** False, with everything as it was, when the data are no whole preset. The identifiers become the preset's own
        unless they are empty. While there is an editor, only for who has the message thread. */
    bool setPresetToEngine (const juce::MemoryBlock& preset, const juce::String& bankId = {},
                            const juce::String& presetId = {});
    void resetPresetParameters();
    void clearEverythingRelatedToPreset();
    void setPresetModified (bool isModified) override;
    bool isPresetModified() const { return presetModified; }
    /** Grows with every change to the preset. */
    int getChangeCount() const { return changeCount; }

    // Presets in the store, by identifier
    /** An empty preset identifier loads the bank's first preset. */
    bool loadPreset (const juce::String& bankId, const juce::String& presetId);
    /** Returns the preset's identifier, empty when nothing was saved. */
    juce::String savePresetToBank (const juce::String& bankId, const juce::String& name, bool asNew);
    bool saveOverCurrentPreset();
    bool loadNeighbourPreset (int step);
    bool describePresetOrigin();
    std::pair<juce::String, juce::String> getCurrentPresetIds() const; ///< bank, preset
    juce::String getPresetNameWithModifiedMark() const;
    juce::String getCurrentPresetTitle() const;
    bool isPresetKnown() const { return presetKnown; }
    void writePresetModuleLists (const juce::String& bankId, const juce::String& presetId);
    // The store's own operations
    void deletePreset (const juce::String& bankId, const juce::String& presetId);
    void exportBank (const juce::String& bankId, const juce::File& target);
    void exportPreset (const juce::String& bankId, const juce::String& presetId, const juce::File& target);
    void importBank (const juce::File& archive);
    void importPreset (const juce::String& bankId, const juce::File& archive);

    // Presets of one module, in files
    bool saveModulePreset (jcModule* module, const juce::File& file) override;
    bool loadModulePreset (jcModule* module, const juce::File& file);

    // Tone matching
    /** Ends a recording of the preset's or the instrument's sound that the player sees. With `notify` the editor goes
       on with the result, if the player asked for it. */
    void finishOutputProfiling (bool notify) { finishProfiling (presetMatching, notify); }
    void finishInputProfiling (bool notify) { finishProfiling (instrumentMatching, notify); }

    // The editor and the program around it
    juce::AudioProcessorEditor* createEditor();
    engineeditor* getEditor() override;
    jSimpleArchive& getArchive() { return skinArchive; }
    void showNotification (const juce::String& text) override;
    void requestAudioMidiSettings();
    void requestToggleGigMode();
    void setTunerActive (bool shouldListen) { tuner.setActive (shouldListen); }

    // MIDI learn: keeps the next controller, note or pitch wheel message, and every other message from the modules.
    void setMidiLearn (bool shouldLearn);
    std::optional<juce::MidiMessage> getLearnedMidi() const;

private:
    friend class jParamThread;
    friend class jFreeRunningSamplePumpThread;
    friend struct enginemessages;
    friend struct enginequeries;

    enum streamingrouting
    {
        normal = 0,
        clean = 1, ///< past the chains
        mute = 2,
        pickupProfiling = 3
    };

    // The audio thread
    void playBlock (const float* const* inputs, float* const* outputs, int offset, int count);
    void processChains (int count, int channels);
    void adjustInput (float* left, float* right, int count);
    void runInputAct (float* left, float* right, int count);
    void playChains (int count, int channels);
    void runChain (int chain, stereobuffer& ownBuffer, int count, int channels);
    void openSplit (const stereobuffer& source, int count);
    void mergeBranches (jcModule& merge, bool plays, int count, int channels);
    void mixChains (int count);
    void adjustOutput (float* left, float* right, int count);

    // The parameter thread
    void deliverThreadMessage (jcModule* module, const juce::String& name, const juce::var& value, bool refreshView);
    void deliverMidi (const juce::MidiMessage& message);
    void deliverPendingChanges();

    void recoverSound();
    juce::AudioProcessorParameter* findHostParameter (int slot) const;
    void loadPresetFromCurrentBank (int index);
    /** Lets a setting take effect without keeping it. */
    void applySetting (const juce::String& name, const juce::var& value);
    /** Lets everything follow the settings as they are. */
    void applyAllSettings();
    void startAudition (const juce::String& folder, const juce::String& name);
    void toggleLearning (leveltrim& trim);
    void setStreamingRouting (int mode);
    enginematching* findMatching (const juce::Uuid& recordId);
    void beginProfiling (enginematching& matching, bool followUp);
    void finishProfiling (enginematching& matching, bool notify);
    void computeMatch (enginematching& matching);
    juce::var getProfilingProgress (enginematching& matching);
    void loadInstrumentProfile (const juce::String& name);
    void setInstrumentName (const juce::String& name);
    void offerInstrumentProfile();
    void withEditor (std::function<void (engineeditor&)> action);

    struct newmodule
    {
        std::unique_ptr<jcModule> module;
        int chain = -1, subChain = -1;
    };
    newmodule createModule (const juce::String& uuid, int chain, int subChain, const juce::ValueTree& state,
                            const juce::MemoryBlock& circuitStates, std::unique_ptr<jSimpleArchive> archive = nullptr);
    jcModule* placeModule (newmodule created, int index, bool replace);

    using subchain = std::vector<std::unique_ptr<jcModule>>;

    static bool isPlace (int chain, int subChain);
    /** As settings and panels call it: "StompsA" to "EffectsB". */
    static juce::String getSubChainName (int chain, int subChain);
    template <typename Action>
    void forEachModule (Action&& action) const
    {
        for (const auto& chain : subChains)
            for (const auto& list : chain)
                for (const auto& module : list)
                    action (*module);
    }
    /** Those of both run lists. They stay alive while the caller holds the analysis lock. */
    std::vector<jcModule*> getPlayingModules() const;
    void forgetModule (jcModule* module);
    void chainsChanged (bool refreshEditor = true);
    void rebuildRunLists();
    void setSubChainEnabled (int chain, int subChain, bool shouldBeEnabled);
    void refreshChainView (int chain = -1, int subChain = -1);

    std::vector<presetblock> describePreset();
    void composePreset (const std::vector<presetblock>& blocks, const juce::String& bankId,
                        const juce::String& presetId);
    void keepAbsentModule (const presetblock& record);

    enginelocks locks;
    jAudioProcessor* const owner;
    enginesettings settings;
    std::atomic<float> sampleRate{ -1.0f };
    std::atomic<bool> closing{ false };

    // Chains
    std::array<std::array<subchain, subChainCount>, chainCount> subChains;
    std::array<std::array<bool, subChainCount>, chainCount> subChainEnabled{};
    std::array<std::vector<jcModule*>, chainCount> runLists; ///< the modules of the enabled sub-chains, in order
    bool anyModuleTakesChainInput = false;
    std::atomic<jcModule*> soloModule{ nullptr };
    std::atomic<bool> hasSwitchNews{ false };

    /** Those of the preset that aren't installed here, each with its place in its sub-chain. They play no part, but
        whoever saves must not lose them. */
    struct absentmodule
    {
        presetblock record;
        int index;
    };
    std::vector<absentmodule> absentModules;

    // Preset
    std::atomic<int> changeCount{ 0 };
    std::atomic<bool> presetModified{ false }, presetApplying{ false }, presetKnown{ false };
    juce::CriticalSection textLock;
    juce::String presetOrigin, tuningStandard{ "Standard: E2 A2 D3 G3 B3 E4" };
    juce::String instrumentName; ///< of the profile that was saved or loaded last

    // Input stage
    std::atomic<bool> monoize{ true };
    /** Brings the player's pickup to the level that the modules are made for. */
    struct pickuplevel
    {
        std::atomic<bool> enabled{ false };
        std::atomic<double> rms{ standardPickupRms };
        float getScale() const { return enabled ? (float) (rms / 0.707) : 1.0f; }
    } pickup;
    leveltrim inputTrim{ 0.0 }, outputTrim{ 3.0 };
    enginetuner tuner;
    enginenoisegate noiseGate;

    enginematching instrumentMatching{ enginematching::place::instrument, locks.audio };
    enginematching presetMatching{ enginematching::place::preset, locks.audio };

    // Mix
    std::atomic<int> routing{ normal };
    struct chainmix
    {
        float level = 0.5f, pan = 0.5f;
        std::array<float, 2> applied{ 0.5f, 0.5f }; ///< the gain of each channel at the end of the last block

        float getGain (int channel) const { return level * (2.0f * (channel == 0 ? 1.0f - pan : pan)); }
    };
    std::array<chainmix, chainCount> mix;
    bool invertB = false;
    std::array<chaindelayline, chainCount> delays;

    // Output stage
    engineoutputfilter outputFilter;
    simpleOptoCompressor compressor;
    std::atomic<double> compressionDb{ 0.0 };
    enginelimiter limiter;
    gapsmoother gaps;
    engineaudition audition;

    /** Longer blocks are played in pieces, so that no buffer has to grow. */
    static constexpr int longestBlock = 4096;
    stereobuffer input, main, chainB, splitSource, dryInput;
    std::array<stereobuffer, 5> branches;

    // Meters
    struct levels
    {
        std::atomic<float> rawInput{ 0.0f }, input{ 0.0f }, lastInput{ 0.0f }, output{ 0.0f };
    } meters;
    std::atomic<bool> isSoundBroken{ false };
    juce::uint32 lastRecoveryMs = 0;
    cpuloadlist cpuLoad;

    // Host automation: what the host wants, and what it was last told
    static constexpr int maxSlots = 128;
    struct automationslot
    {
        std::atomic<float> value{ 0.0f };
        std::atomic<juce::uint32> written{ 0 }, delivered{ 0 };
        std::atomic<bool> gestureOpen{ false };
    };
    std::array<automationslot, maxSlots> automation;
    std::atomic<bool> automationStale{ false };
    std::atomic<juce::Thread::ThreadID> audioThread{ nullptr };

    enum class midilearn
    {
        off,
        waiting,
        captured
    };
    std::atomic<midilearn> midiLearn{ midilearn::off };
    std::array<juce::uint8, 3> learnedMidi{};

    jSimpleArchive skinArchive;
    juce::Component::SafePointer<juce::AudioProcessorEditor> editor;

    jFreeRunningSamplePumpThread samplePump{ *this };
    jParamThread paramThread{ *this };
};

/** Processors and gig slots make and free their engines only through these. */
jcEngine* createEngine (jAudioProcessor* owner);
void deleteEngine (jcEngine* engine);
