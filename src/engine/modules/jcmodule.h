#pragma once

#include "common/windowowner.h"
#include "engine/core/engineeditor.h"
#include "engine/modules/automationmap.h"
#include "engine/modules/enginelocks.h"
#include "engine/modules/measurementprobe.h"
#include "engine/modules/midimap.h"
#include "engine/modules/modulehost.h"
#include "engine/modules/moduleresampler.h"
#include "engine/modules/processingorder.h"
#include "engine/modules/stereobuffer.h"
#include "storage/simplearchive.h"
#include <atomic>

/** One amplifier, pedal, cabinet or effect in a chain: the circuits that its module archive describes, wired, prepared
    and run block by block. The engine owns it. */
class jcModule : public II_module
{
public:
    /** The circuit states are what saveCircuitStates() wrote. A module without circuits keeps states of its own. */
    jcModule (ModuleHost& engine, std::unique_ptr<jSimpleArchive> moduleArchive, juce::ValueTree moduleState,
              const juce::MemoryBlock& circuitStates, const juce::String& moduleUuid, int defaultResamplePreference,
              int subChain, bool disableWhenOutputAct, bool hasCircuits = true);
    ~jcModule() override;
    jcModule (const jcModule&) = delete;
    jcModule& operator= (const jcModule&) = delete;

    ModuleHost& getEngine() const { return engine; }
    const juce::String& getUuid() const { return moduleUuid; }
    /** Where the module's circuits, pictures and view layouts come from. */
    jSimpleArchive& getArchive() const { return *moduleArchive; }
    juce::String getDisplayText() override { return moduleName; }
    /** The attributes of the archive's "meta.xml". */
    virtual const juce::NamedValueSet& getMetaRecord() const { return metaAttributes; }
    juce::String getMetaAttribute (const juce::String& name) const;
    virtual int getIndexInSubChain() const;

    // Playing. The engine holds its audio lock around a block.

    /** Runs the block in place, in mono or stereo. Side buffers may be null. keepRunning plays through silence. */
    virtual void processBlock (stereobuffer& block, stereobuffer* side1, stereobuffer* side2, stereobuffer* side3,
                               stereobuffer* side4, int sampleCount, int channelCount, bool keepRunning);
    /** Makes the module play for a moment, however quiet it is. Any thread. */
    void wake() { wakeFlag = true; }
    void prepare (bool rebuildAtRate, bool initialise) override;
    /** Prepares for the engine's sample rate and starts from silence. */
    virtual void reprepare();
    /** Starts from silence as it is prepared, while no block plays the module. */
    virtual void restart();
    /** Until it is taken back, no block plays the module: it may be prepared while the sound goes on. */
    void putAside (bool isAside) { setAside = isAside; }
    /** True when neither a sound nor an echo of one is left in it. */
    virtual bool isSilent() const;
    /** For how long it may sound on after the last note. */
    virtual double getTailSeconds() const;
    /** By how many samples of the engine it holds the sound back at the moment. */
    virtual int getDelaySamples() const { return 0; }
    /** Lets go of what is held only for playing. */
    virtual void release() {}
    virtual float getSampleRate() const { return engine.getSampleRate(); }
    /** Beats per minute, for circuits that follow them. Under the analysis lock. */
    void setTempo (float newTempo);

    virtual bool isEnabled() const { return enabledFlag && !brokenFlag; }
    void setEnabled (bool shouldBeEnabled);
    /** False also for a module that steps aside while the output ACT stage plays. */
    virtual bool isActive (bool outputActActive) const;
    bool stepsAsideForOutputAct() const { return disableWhenOutputAct; }
    /** 1 or 2. */
    virtual int getChannelsInUse() const { return channelsInUse; }
    void setChannelsInUse (int channels) override { channelsInUse = juce::jlimit (1, 2, channels); }

    // Splits
    /** 2 to 6 opens branch 1 to 5 of a split, 7 merges it, 0 does neither. */
    int getSplitRole() const { return splitRole >= 2 ? splitRole : 0; }
    bool opensSplit() const { return splitRole == 2; }
    bool opensBranch() const { return splitRole >= 2 && splitRole < 7; }
    /** Of a module that opens it, from 0. */
    size_t getBranch() const { return (size_t) splitRole - 2; }
    /** True when the second input takes what enters the chain. */
    bool takesChainInput() const { return splitRole == 1; }
    bool mergesBranches() const { return splitRole == 7; }
    /** How many buffers the module reads: the branches that a merge mixes. */
    int getInputCount() const { return (int) order.getInputs().size(); }

    /** Where the engine found the module when it walked the splits: the role of the last split module up to here, and
        the number of the split (-1 for none). */
    struct SplitPlace
    {
        int context = 0, group = -1;

        /** From 0. */
        bool isOnBranch (int branch) const { return context == branch + 2; }
    };
    SplitPlace splitPlace;

    // Circuits
    std::vector<II_circuit*> getCircuits() const; ///< in the order of their creation
    void refreshProcessRoutine (II_circuit& circuit) override;
    void requestRewire (II_circuit& changedSwitch) override;
    double getFadeSeconds() const override;
    /** Tells the circuits behind changed switches of their new source, and starts what is lost again. The engine calls
        it on the parameter thread. */
    void deliverSwitchNews();

    // Parameters, by the names that the module's controls use
    juce::var getParameter (const juce::String& name) override;
    void setParameter (const juce::String& name, const juce::var& value) { handleParameter (name, value, false); }
    bool handleParameter (const juce::String& name, const juce::var& value, bool refreshView) override;
    bool setParameterOnAllCircuits (const juce::String& name, const juce::var& value, bool refreshView) override;
    void broadcastToCircuits (const juce::String& name, const juce::var& value) override;
    void triggerTrueBypassToggle() override;

    // Parameters by a circuit's own name: those of the first circuit that has it
    juce::var getCircuitParameter (const juce::String& name) const;
    void setCircuitParameter (const juce::String& name, const juce::var& value);

    // Settings that no circuit holds
    bool setStateProperty (const juce::String& name, const juce::var& value) override;
    void removeStatePropertiesMatching (const juce::String& wildcard);
    /** 0 never, 1 upsample, 2 downsample, -1 the catalogue's preference. */
    int getResamplePreference() const;
    void setPreferedResampling (int preference);
    virtual bool isFoldedUp() const { return foldedUp; }
    virtual void setFoldedUp (bool shouldBeFolded) { foldedUp = shouldBeFolded; }

    // Host automation, by slot
    void setAutomationMapping (const juce::String& name, int slot, const juce::var& currentValue);
    void removeAutomationMapping (const juce::String& name);
    /** The slot of a parameter, -1 for none. */
    int getAutomationType (const juce::String& name) const;
    /** False when the module maps no parameter to the slot. */
    bool getAutomationValue (int slot, float& value);
    /** What is nearly the present value is the host's echo of it and changes nothing, unless the host is `exact`. */
    bool setAutomationValue (int slot, float value, bool exact = false);
    /** Remembers a value that the view is about to report to the host, so that its echo changes nothing. */
    void applyHostAutomation (int slot, float value);

    // MIDI
    void setMidiMapping (const juce::String& name, const juce::MidiMessage& learned);
    void removeMidiMapping (const juce::String& name);
    juce::String getMidiMappingText (const juce::String& name) const;
    /** False when it changes nothing here. The module's own switch toggles when a board says "on" again, since some
       can't say anything else. When knobs have followed the pedal to where it stood later, only switches hear it. */
    bool handleMidi (const juce::MidiMessage& message, bool isAgain = false, bool isOvertaken = false);
    /** Puts the knobs that follow pedals where these stand. While nobody hears the module, nothing glides there, and no
        pedal steps on a switch of its own on the way. */
    void followPedals (const std::vector<juce::MidiMessage>& pedals, bool isHeard);

    // State
    /** A copy for a preset. A friendly name that isn't empty becomes the module's. */
    juce::ValueTree getStateTree (const juce::String& friendlyName);
    virtual void saveCircuitStates (juce::MemoryBlock& destination);
    /** The pictures that the player gave the module's view. */
    juce::StringArray getCustomImageNames() const;

    // Values that neighbours tell each other: circuits publish some and subscribe to those of the module behind.
    void setModuleMeta (const juce::String& name, const juce::var& value) override;
    void subscribeModuleMeta (const juce::String& name) override;
    void requestModuleMeta() override;
    juce::var getModuleMeta (const juce::String& name) const; ///< void when no circuit publishes it
    juce::StringArray getMetaSubscriptions() const;

    // View. Message thread only.
    virtual juce::Component* getGUI() const;
    virtual juce::Component* createGUI (juce::Component* parent, bool automaticKind);
    void deleteGUI();
    juce::Component* getGuiParentComponent() override;
    void refreshGUI() override;

    // Plug-ins of other makers
    /** True for a module that plays one, also while there is none in it. */
    virtual bool hostsPlugin() const { return false; }
    /** The plug-in's window, or a list of its parameters; null without a plug-in. The caller owns it, but the module
        deletes it before the plug-in goes. */
    virtual juce::Component* createPluginEditor() { return nullptr; }
    virtual juce::String getPluginName() const { return {}; }

    // Measuring
    virtual void setTestSignal (int circuitIndex, int outputIndex, double amplitude, int length, double startHz,
                                double rate);
    virtual void setTestSetting (int circuitIndex, int outputIndex, std::span<const double> samples, double amplitude);
    virtual void addProbe (int circuitIndex, int outputIndex, measurementProbe& probe);
    virtual void clearProbes();
    virtual void runTestMeasurement (int sampleCount, bool useStoredBuffer);

    // What circuits reach through their module
    juce::CriticalSection* getEngineAudioLock() override;
    juce::CriticalSection* getStateLock() override { return &moduleLock; }
    void holdEngine() override;
    void releaseEngine() override;
    bool notifiesAlways() const override { return notifyAlways; }
    void setNotifiesAlways (bool shouldNotify) override { notifyAlways = shouldNotify; }
    bool isAudioStreaming() const override { return engine.isAudioStreaming(); }
    juce::var getEngineValue (const juce::String& name) override { return engine.getValue (name); }
    void setEngineValue (const juce::String& name, const juce::var& value) override;
    genericlistener* getEngineListener() override { return &engine.getListener(); }
    void startFreeRunning() override { engine.startFreeRunning (this); }
    void stopFreeRunning() override { engine.stopFreeRunning (this); }
    void setSolo (bool shouldBeSolo) override { engine.setSoloModule (shouldBeSolo ? this : nullptr); }
    /** Where the presets of this kind of module lie; an empty File when its name makes no folder. */
    juce::File getPresetFolder();
    juce::Result createFolderModule (const juce::String& name) override;
    void showNotification (const juce::String& text) override { engine.showNotification (text); }
    void reportMissing (const juce::String& what) override { engine.reportMissing (what); }
    void customiseBackground (int index) override;
    void customiseControls (int index) override;
    void customiseSkin (int index) override;
    void showRealtimeDialog (II_circuit& circuit, const RealtimeDialogTexts& texts) override;
    void showRealtimeProgress (const juce::String& id, const juce::String& header, double value, double from, double to,
                               const juce::String& unit) override;
    void showRealtimeMessage (const juce::String& id, const juce::String& text) override;

protected:
    juce::var getStateProperty (const juce::String& name, const juce::var& valueWhenAbsent = {}) const;
    /** Keeps a value as it is; void removes it. */
    void keepStateProperty (const juce::String& name, const juce::var& value);
    /** Sets a parameter while no block plays the module. The next restart() brings it to rest there. */
    virtual void placeParameter (const juce::String& name, const juce::var& value);
    /** Writes into a copy of the state what a change will store there. */
    virtual void writeParameter (juce::ValueTree& copy, const juce::String& name, const juce::var& value) const;
    /** What the player prefers, as far as the engine's rate allows it. */
    ResampleMode chooseResampleMode (bool upsamplesAtAnyRate) const;

private:
    /** Makes the view's controls ask again when another thread has changed something. */
    struct ViewRefresher : juce::Timer
    {
        explicit ViewRefresher (jcModule& m) : module (m) {}
        void timerCallback() override;

        jcModule& module;
        std::atomic<bool> isDue{ false };
    };

    struct probeEntry
    {
        measurementProbe* probe;
        II_circuit* circuit;
        int outputIndex;
        bool isActive;
    };

    // Loading
    void loadCircuitNetwork();
    std::unique_ptr<II_circuit> createCircuit (const juce::XmlElement& element, const juce::ValueTree& defaultPreset);
    juce::ValueTree getCircuitState (const juce::String& typeName, int suid, const juce::ValueTree& defaultPreset);
    void connectCircuits();
    /** The last one first, since a circuit may rely on those before it. */
    void deleteCircuits();
    int findSplitRole() const;
    void restoreCircuitStates (const juce::MemoryBlock& source);
    void takeMapsOutOfState();

    // Playing
    struct Preparation
    {
        explicit Preparation (jcModule& module);

        const juce::ScopedLock analysis;
        std::optional<EngineOperation> operation;
    };
    static void initialiseCircuit (II_circuit& circuit);
    void rebuildOrderWhenNeeded();
    void bindBuffers (const ModuleResampler::Channels& block, std::initializer_list<stereobuffer*> sides, bool mono);
    void trackEnvelope (const stereobuffer& block, int count, int channelCount, float& envelope) const;
    bool isQuiet() const;
    int getEchoLength() const;
    void startSilent();

    // Parameters
    bool setModuleValue (const juce::String& name, const juce::var& value);
    std::optional<MappingTarget> findMappingTarget (const juce::String& name) const;
    std::vector<midiMapEntry> findMidiEntries (const juce::MidiMessage& message) const;
    std::optional<automationMapEntry> readAutomationSlot (int slot);
    void storeAutomationValue (int slot, float value, bool isPlayers);
    void tellHost (const juce::String& name = {});
    void chooseUserImpulses();
    void tellEditor (std::function<void (EngineEditor&)> message);

    ModuleHost& engine;
    const std::unique_ptr<jSimpleArchive> moduleArchive;
    const juce::String moduleUuid;
    juce::String moduleName;
    juce::NamedValueSet metaAttributes;
    const int subChain;
    const bool disableWhenOutputAct;
    const int defaultResamplePreference;
    std::atomic<int> resamplePreference;

    /** Guards what stands below it. The last lock of all: whoever holds it takes no lock of the engine. */
    mutable juce::CriticalSection moduleLock;
    juce::ValueTree moduleState; ///< the parameters of all circuits are children of it
    std::vector<automationMapEntry> automationMap;
    std::vector<midiMapEntry> midiMap;
    std::vector<std::pair<juce::String, juce::var>> moduleMetaValues;
    juce::StringArray metaSubscriptions;

    std::vector<std::unique_ptr<II_circuit>> circuits;
    ProcessingOrder order;
    float tempo = 120.0f;
    int splitRole = 0;

    std::atomic<bool> needsRebuild{ true };
    std::atomic<bool> wakeFlag{ false };
    std::atomic<bool> isLost{ false };     ///< what it plays is no number any more: silent until it has started again
    std::atomic<bool> brokenFlag{ false }; ///< for good: the circuits don't lead from an input to an output
    std::atomic<bool> enabledFlag{ true };
    std::atomic<bool> foldedUp{ false };
    std::atomic<bool> notifyAlways{ false };
    std::atomic<int> channelsInUse{ 1 };

    ModuleResampler resampler;
    float inputEnvelope = 0, outputEnvelope = 0;
    float envelopeDecay = 0; ///< a sample
    bool isRinging = false;  ///< since it fell asleep there was a sound that hasn't died away
    int echoLeft = 0;        ///< samples for which it may still hold a sound after that
    int awakeLeft = 0;       ///< samples for which it plays, however quiet it is
    std::atomic<bool> setAside{ false };

    std::vector<probeEntry> probes;
    std::vector<std::unique_ptr<Preparation>> holds; ///< of circuits that change what they play

    std::unique_ptr<ModuleView> moduleGui;
    ViewRefresher refresher{ *this };
    WindowOwner<juce::FileChooser> impulseChooser;
    const std::shared_ptr<jcModule*> self = std::make_shared<jcModule*> (this); ///< for messages that may come too late
};
