#pragma once

#include "engine/core/blockclock.h"
#include "engine/core/cpuloadlist.h"
#include "engine/core/enginesettings.h"
#include "engine/core/enginethreads.h"
#include "engine/core/hostautomation.h"
#include "engine/core/midilearner.h"
#include "engine/core/modulechains.h"
#include "engine/modules/automationlistener.h"
#include "storage/simplearchive.h"

class EngineEditor;
class EngineMatching;
class jAudioProcessor;
class LevelTrim;
class SignalPath;
struct presetinfo;

/** One complete rig: its modules (ModuleChains), the way of the sound through them (SignalPath), the host's hands on
   its knobs (HostAutomation), and the presets that describe it all. A processor owns one, and the standalone program
   one more for each gig slot.

    Everything that panels, controls and circuits want from it goes by name through setValue() and getValue(); presets
    carry the values that are no actions. See EngineLocks for who may hold what. */
class jcEngine final : public automationlistener, public genericlistener, public ModuleHost, private ParameterWork
{
public:
    static constexpr int chainCount = ModuleChains::chainCount;
    static constexpr int subChainCount = ModuleChains::subChainCount;

    /** The processor may be null: then nothing streams, and nobody is told of automation. */
    explicit jcEngine (jAudioProcessor* owner);
    ~jcEngine() override;
    jcEngine (const jcEngine&) = delete;
    jcEngine& operator= (const jcEngine&) = delete;

    // Playing
    void setSampleRate (float newRate) { sampleRate = newRate; }
    float getSampleRate() const override { return sampleRate; }
    int getBlockLength() const override;
    /** Gets everything ready for the sample rate, from silence. */
    void prepare();
    /** Lets modules drop what they hold only for playing. */
    void release();
    /** The parameter thread takes the last sound out of the engine. Until then it isn't ready to play, and silent.
        Callable on the audio thread. */
    void requestRestart();
    bool isReadyToPlay() const { return !isRestartWanted && pedalsAsked == pedalsTaken && !locks.silenced; }
    /** The parameter thread puts the knobs where the player's pedals stand that moved unheard, for an engine that is
        about to play instead of another one, or goes on after all. Until then it isn't ready. Callable on the audio
        thread. */
    void followPedals();
    /** Plays a block with the MIDI that belongs to it. Each array has two pointers, null for a channel that the host
        doesn't have; input and output may be the same. The audio thread's entry. */
    void processBlock (const float* const* inputs, float* const* outputs, int count, const juce::MidiBuffer& midi = {});
    void postMidi (const juce::MidiMessageMetadata& message);
    /** Beats per minute, as the host says them in each block. They hold before those of the preset. Callable on the
       audio thread. */
    void setHostTempo (std::optional<double> beatsPerMinute);
    /** For how long the rig may sound on after the last note. */
    double getTailSeconds() const;
    /** Beats per minute: those of the host, else of the preset. */
    float getTempo() const { return tempo; }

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

    // The chains, by chain, sub-chain and index
    /** Null when the module isn't installed or has no place. An index of -1 appends; with `replace` the module that is
        there goes. A place of -1 is taken from the state. */
    jcModule* insertModule (const juce::String& uuid, int chain, int subChain, int index = -1, bool replace = false,
                            const juce::ValueTree& state = {}, const juce::MemoryBlock& circuitStates = {},
                            std::unique_ptr<jSimpleArchive> archive = nullptr);
    /** A module to insert. What is set on it in `setUp` holds before it plays. */
    struct Insertion
    {
        juce::String uuid;
        int index = -1;
        bool replace = false;
        std::function<void (jcModule&)> setUp{};
    };
    /** One after the other, but heard at once: nobody hears half a split, or an amplifier without its cabinet. False
       when the first one isn't installed; others are left out. */
    bool insertModules (const std::vector<Insertion>& wanted, int chain, int subChain);
    /** The marker of a split takes the other markers of its split with it. */
    void deleteModule (jcModule* module, bool refreshEditor = true);
    bool moveModuleWithinSubChain (int chain, int subChain, int from, int to);
    void clearChains();
    /** Puts a fresh instance in the module's place. */
    void resetModule (jcModule* module);
    jcModule* getModule (int chain, int subChain, int index) const { return chains.getModule (chain, subChain, index); }
    int getModuleCount (int chain, int subChain) const { return chains.getModuleCount (chain, subChain); }
    bool findModule (const jcModule* module, int& chain, int& subChain, int& index) const override
    {
        return chains.findModule (module, chain, subChain, index);
    }
    bool containsModule (const jcModule* module) const { return chains.containsModule (module); }
    bool hasSpeakerModule (int chain, int subChain) const { return chains.hasSpeakerModule (chain, subChain); }
    void assignSplitBranches() { chains.assignSplitBranches(); }
    bool isSplitBranchStart (int chain, int subChain, int index) const
    {
        return chains.isSplitBranchStart (chain, subChain, index);
    }
    juce::Component* getModuleGUI (int chain, int subChain, int index) const;
    juce::Component* createModuleGUI (int chain, int subChain, int index, juce::Component* parent);

    // What modules ask for
    EngineLocks& getLocks() override { return locks; }
    bool isAudioStreaming() const override;
    bool isExport() const override;
    const SongClock& getSong() const override { return song; }
    bool getQualityModeIgnoreSR() const override;
    void wakeAllModules() override { chains.wakeAll(); }
    void startFreeRunning (jcModule* module) override;
    void stopFreeRunning (jcModule* module) override;
    void setSoloModule (jcModule* module) override;
    genericlistener& getListener() override { return *this; }
    void postModuleMessage (jcModule& module, const juce::String& name, const juce::var& value,
                            bool refreshView) override;
    juce::var findQueuedValue (const jcModule& module, const juce::String& name) const override;
    juce::var getDeliveringValue (const jcModule& module, const juce::String& name) const override;
    std::vector<std::pair<juce::String, juce::var>> getQueuedValues (const jcModule& module) const override;
    void requestAlignment() override { paramThread.wakeUp(); }
    void requestSwitchNews() override;
    void reprepareAside (jcModule& module) override;

    // Host automation
    void beginGesture (int slot) override { automation.beginGesture (slot); }
    void valueChanged (int slot, float value) override { automation.valueChanged (slot, value); }
    void endGesture (int slot) override { automation.endGesture (slot); }
    bool isAutomationAvailable() const override { return isPluginInstance(); }
    bool isPluginInstance() const;
    /** Callable on the audio thread. */
    float getAutomationValue (int slot) const { return automation.getValue (slot); }
    /** Callable on the audio thread: the modules follow on the parameter thread. */
    void setAutomationValue (int slot, float value);
    /** Lets the host know of values that it didn't ask for. Message thread. */
    void tellAutomationNews() { automation.tellNews(); }
    /** The host asks by itself. */
    void dropAutomationNews() { automation.dropNews(); }
    void requestAutomationRefresh() override;

    // State
    void getPresetFromEngine (juce::MemoryBlock& destination);
    /** False, with everything as it was, when the data are no whole preset. The identifiers become the preset's own
        unless they are empty. While there is an editor, only for who has the message thread. */
    bool setPresetToEngine (const juce::MemoryBlock& preset, const PresetIds& ids = {});
    void resetPresetParameters();
    void clearEverythingRelatedToPreset();
    void setPresetModified (bool isModified) override;
    bool isPresetModified() const { return presetModified; }
    /** Grows with every change to the preset. */
    int getChangeCount() const { return changeCount; }

    // Presets in the store, by identifier
    /** Without an identifier of its own it is the bank's first preset. */
    bool loadPreset (const PresetIds& ids);
    /** Returns the preset's identifier, empty when nothing was saved. */
    juce::String savePresetToBank (const juce::String& bankId, const juce::String& name, bool asNew);
    bool saveOverCurrentPreset();
    bool loadNeighbourPreset (int step);
    bool describePresetOrigin();
    PresetIds getCurrentPresetIds();
    juce::String getPresetNameWithModifiedMark();
    juce::String getCurrentPresetTitle();
    bool isPresetKnown() const { return presetKnown; }
    // The store's own operations
    void deletePreset (const PresetIds& ids);
    void exportBank (const juce::String& bankId, const juce::File& target);
    void exportPreset (const PresetIds& ids, const juce::File& target);
    /** The callback tells on the message thread whether something was imported: the player may be asked first. */
    void importBank (const juce::File& archive, std::function<void (bool)> done = {});
    void importPreset (const juce::String& bankId, const juce::File& archive, std::function<void (bool)> done = {});

    // Presets of one module, in files
    juce::Result saveModulePreset (jcModule* module, const juce::File& file) override;
    bool loadModulePreset (jcModule* module, const juce::File& file);

    // Tone matching
    /** Ends a recording of the preset's or the instrument's sound that the player sees. With `notify` the editor goes
       on with the result, if the player asked for it. */
    void finishOutputProfiling (bool notify);
    void finishInputProfiling (bool notify);

    // The editor and the program around it
    juce::AudioProcessorEditor* createEditor();
    EngineEditor* getEditor() override;
    jSimpleArchive& getArchive() { return skinArchive; }
    void showNotification (const juce::String& text) override;
    void reportMissing (const juce::String& what) override;
    void requestAudioMidiSettings();
    void requestToggleGigMode();
    /** The engine that the player hears: in gig mode another one than that of the editor. */
    jcEngine& getHeardEngine();
    bool isHeardByPlayer() { return &getHeardEngine() == this; }
    /** Takes the place of the gig slot that plays, if one does. */
    void playInsteadOfSlots();
    void setTunerActive (bool shouldListen);
    /** The tuner and the recording of the player's instrument go on while another engine plays. The audio thread. */
    void listen (const float* const* inputs, int count);

    // MIDI learn: keeps the controller, note or pitch wheel that the player moves, and all MIDI from the modules.
    // Pedals that moved meanwhile are followed afterwards.
    void setMidiLearn (bool shouldLearn);
    std::optional<juce::MidiMessage> getLearnedMidi() const { return midiLearner.getLearned(); }
    /** Why the program hears no board, for the player. Empty when it does, and in hosts. */
    juce::String explainMissingMidi() const;

private:
    struct messagetable; ///< the names that setValue() knows
    struct querytable;   ///< the names that getValue() answers from what the engine does at this moment

    // The parameter thread
    void deliverPendingChanges() override;
    void deliverMidi (const PlayedMidi& played) override;
    void deliverThreadMessage (jcModule& module, const juce::String& name, const juce::var& value,
                               bool refreshView) override;
    void restartWhenWanted() override;
    bool isHeard() const override { return hasPlayed && !isRestartWanted && isAudioStreaming(); }
    double getPlayedTime() const override { return playedTime; }

    void takePedals();
    std::vector<juce::MidiMessage> fetchPedals (juce::uint32 after);
    void finishChanges();
    void playPiece (const float* const* inputs, float* const* outputs, int count, bool waitsForOthers);
    void setTempo (double beatsPerMinute);
    void restart();
    void recoverSound();
    /** Lets whatever plays beside slow plug-ins wait for them. Any thread but the audio thread. */
    void alignChains();
    void tellWhatIsMissing();
    void loadPresetFromCurrentBank (int index);
    /** Lets a setting take effect without keeping it. */
    void applySetting (const juce::String& name, const juce::var& value);
    /** Lets everything follow the settings as they are. */
    void applyAllSettings();
    void resetEngineProperty (const juce::String& name);
    void startAudition (const juce::String& folder, const juce::String& name);
    void toggleLearning (LevelTrim& trim);
    void setStreamingRouting (int mode);
    EngineMatching* findMatching (const juce::Uuid& recordId);
    void beginProfiling (EngineMatching& matching, bool followUp);
    void finishProfiling (EngineMatching& matching, bool notify);
    void computeMatch (EngineMatching& matching);
    juce::var getProfilingProgress (EngineMatching& matching);
    void loadInstrumentProfile (const juce::String& name);
    void setInstrumentName (const juce::String& name);
    void offerInstrumentProfile();
    void withEditor (std::function<void (EngineEditor&)> action);

    struct NewModule
    {
        std::unique_ptr<jcModule> module;
        int chain = -1, subChain = -1;
    };
    NewModule createModule (const juce::String& uuid, int chain, int subChain, const juce::ValueTree& state,
                            const juce::MemoryBlock& circuitStates, std::unique_ptr<jSimpleArchive> archive = nullptr,
                            std::optional<float> itsTempo = {});
    bool hasPlugins() const;
    void waitForPlugins() const;
    jcModule* placeModule (NewModule created, int index, bool replace);
    void forgetModule (jcModule& module);
    std::vector<std::unique_ptr<jcModule>> removeAllModules();
    void chainsChanged (bool refreshEditor = true);
    void setSubChainEnabled (int chain, int subChain, bool shouldBeEnabled);
    void refreshChainViewIfShown (int chain = -1, int subChain = -1);
    /** Hands module meta values to the modules in front: those of one module, or of all with null. */
    void propagateModuleMeta (const jcModule* module);

    std::vector<PresetBlock> describePreset();
    void askPlugins();
    std::optional<presetinfo> findCurrentPreset();
    void writePresetModuleLists (const PresetIds& ids);
    bool loadPreset (const PresetIds& ids, int load);
    /** Where the knobs that follow pedals stand in a preset that begins to play. */
    enum class Knobs
    {
        asSaved,
        underFoot
    };
    bool setPresetToEngine (const juce::MemoryBlock& preset, const PresetIds& ids, int load, Knobs knobs);
    bool setPresetToEngineCompose (const std::vector<PresetBlock>& blocks, int load, Knobs knobs);

    EngineLocks locks;
    jAudioProcessor* const owner;
    EngineSettings settings;
    std::atomic<float> sampleRate{ -1.0f };
    std::atomic<bool> closing{ false };
    std::atomic<float> tempo{ (float) standardTempo };
    std::atomic<bool> followsHost{ false }; ///< which says the tempo
    std::atomic<bool> hasPlayed{ false };   ///< since the last start from silence
    static constexpr int pieceLength = 64;
    int pieceStart = 0;                  ///< samples of the present piece that have been played
    std::atomic<double> playedTime{ 0 }; ///< milliseconds
    SongClock song;

    ModuleChains chains{ locks };
    const std::unique_ptr<SignalPath> path; ///< so that few have to know what it is made of
    HostAutomation automation{ owner, chains, locks };
    std::atomic<bool> hasSwitchNews{ false }, isAutomationStale{ false }, isTempoNew{ false }, isRestartWanted{ false };
    std::atomic<bool> isMoreMissing{ false };
    std::atomic<juce::uint32> pedalsAsked{ 0 }, pedalsTaken{ 0 }; ///< calls of followPedals()
    juce::uint32 movesFollowed = 0; ///< of the player's board, by the knobs. Under the analysis lock.
    std::atomic<juce::uint32> movesBeforeExport{ 0 };

    // Preset
    std::atomic<int> changeCount{ 0 };
    std::atomic<int> lastLoad{ 0 }; ///< counts what was asked for
    int playingLoad = 0;            ///< the one that plays. Under the analysis lock.
    std::atomic<bool> presetModified{ false }, presetApplying{ false }, presetKnown{ false };
    std::atomic<int> describedStore{ -1 }; ///< its change count when the origin was described
    juce::CriticalSection textLock;
    juce::StringArray missing, untoldMissing; ///< of the present preset
    juce::String presetName, presetOrigin, tuningStandard{ "Standard: E2 A2 D3 G3 B3 E4" };
    juce::String instrumentName; ///< of the profile that was saved or loaded last

    CpuLoadList cpuLoad;
    BlockClock clock;
    juce::uint32 lastRecoveryMs = 0;

    MidiLearner midiLearner;

    jSimpleArchive skinArchive;
    juce::Component::SafePointer<juce::AudioProcessorEditor> editor;

    jFreeRunningSamplePumpThread samplePump{ locks };
    jParamThread paramThread{ *this, locks };
};

/** Processors and gig slots make and free their engines only through these. */
jcEngine* createEngine (jAudioProcessor* owner);
void deleteEngine (jcEngine* engine);
