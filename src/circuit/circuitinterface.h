#pragma once

#include "circuit/genericlistener.h"
#include "circuit/nomodule.h"
#include "circuit/pins.h"
#include "circuit/processroutine.h"
#include "common/optionallock.h"

#include <juce_data_structures/juce_data_structures.h>

#include <array>
#include <atomic>
#include <memory>
#include <utility>
#include <vector>

class CircuitResampler;
class jSimpleArchive;
class RealtimeReport;

/** What a circuit is created with. The module and the archive outlive the circuit; the archive may be null. */
struct CircuitSetup
{
    juce::String typeName{};                 ///< the registered name
    int instanceIndex = 0;                   ///< unique within the module
    juce::ValueTree parameters{ "circuit" }; ///< part of the module's state, shared with it
    jSimpleArchive* archive = nullptr;       ///< the module's archive
    II_module* module = &NoModule::getInstance();
};

/** A place in the module's schematic. */
struct SchematicPosition
{
    float x = 0, y = 0;
};

/** One element of a module's schematic, as modules, panels and other circuits see it: eight inputs, eight outputs, a
    tree of named parameters and a routine for each sample. Everything that doesn't depend on the precision is here. */
class II_circuit : public genericlistener
{
public:
    static constexpr int numPins = 8;
    using NamePairs = std::vector<std::pair<juce::String, juce::String>>;

    II_circuit (const CircuitSetup& setup, bool usesDouble);
    ~II_circuit() override;
    II_circuit (const II_circuit&) = delete;
    II_circuit& operator= (const II_circuit&) = delete;

    // The module writes these while it loads, orders and prepares its circuits.
    double sampleRate = -1;       ///< of this circuit: doubled when it is oversampled; -1 before preparation
    int preparePhase = 0;         ///< 1 to 4 while the module prepares
    processRoutine monoRoutine;   ///< what the module runs for mono blocks
    processRoutine stereoRoutine; ///< what the module runs for stereo blocks
    bool orderMark = false;       ///< already found while the run order is built
    int runPlace = -1;            ///< in the run order; -1 while the circuit has nothing to do
    bool oversampled = false;     ///< runs at twice the module's rate
    bool saggy = true;            ///< follows its supply's sag
    bool simplified = false;
    bool acOnly = false;
    bool obfuscatedUi = false;
    bool usesTempo = false;                   ///< wants to hear of "TEMPO"
    std::atomic<bool> sourceChanged{ false }; ///< a switch whose news is still on its way to the circuits behind it
    int postLowPassKHz = 0;                   ///< above 0: the output is low-passed there
    const bool isDouble;

    // Identity
    const juce::String& getTypeName() const { return origin.typeName; }
    int getInstanceIndex() const { return origin.instanceIndex; }
    II_module* getModule() const { return origin.module; } ///< never null
    jSimpleArchive* getUserData() const { return origin.archive; }
    virtual bool isDigital() const { return false; }
    virtual bool isSpiceCircuit() const { return false; }
    void setSchematicPosition (SchematicPosition newPosition) { schematicPlace = newPosition; }
    SchematicPosition getSchematicPosition() const { return schematicPlace; }

    // Life: initModel and declareParameters once after creation, then whenever the module prepares, for all circuits:
    // stages 1, 2 and 3, then at a known rate applyParameters, then initFromParameters.
    virtual void initModel() {}
    virtual void declareParameters() {}
    virtual void prepareStage1() {}        ///< operating points
    virtual void prepareStage2() {}        ///< loads of the supplies
    virtual void prepareStage3() = 0;      ///< transfer curves
    virtual void applyParameters() = 0;    ///< rebuilds what depends on the sample rate
    virtual void initFromParameters() = 0; ///< takes the state from the parameters, without ramps
    virtual bool needsParameterReapply() const { return false; }
    virtual void reset() {} ///< silence in all memories
    /** For how long the circuit may be silent, in seconds, and still hold a sound that comes back: its echo. What fades
        without a pause doesn't count. */
    virtual double getEchoSeconds() const { return 0; }
    /** For how long what was switched still takes the place of what was heard before, in seconds. */
    virtual double getFadeSeconds() const { return 0; }

    // Samples
    virtual processRoutine getProcessRoutine (bool mono) = 0;
    /** The circuit's own routine behind its oversampling and output low-pass. */
    processRoutine getWrappedProcessRoutine (bool mono);
    void designResamplingFilters();
    /** Where the module's block begins; null is silence. Only input and output circuits look at it. They move on with
        every sample, so each block starts with this. */
    void setSampleBuffers (float* left, float* right);
    /** Copies input 0 to output 0. */
    void processBypass() { outputPins[0].sample = *inputPins[0].source; }

    // Pins and wiring
    OutputPin& getOutputPin (int index) { return outputPins[static_cast<size_t> (index)]; }
    InputPin& getInputPin (int index) { return inputPins[static_cast<size_t> (index)]; }
    bool setPinNetName (const juce::String& pinName, const juce::String& netName);
    /** Plugs an output of some circuit into every input of this one that is on the given net. */
    void connectInput (OutputPin& upstream, const juce::String& netName);
    virtual void connectionsComplete() {}
    bool isPinUnconnected (int index, bool isOutput) const;
    bool isPinConnected (const juce::String& pinName) const;
    bool hasInputPin (const juce::String& pinName) const { return findInputPin (pinName) >= 0; }
    bool hasOutputPin (const juce::String& pinName) const { return findOutputPin (pinName) >= 0; }
    int findInputPin (const juce::String& pinName) const;  ///< -1 for none
    int findOutputPin (const juce::String& pinName) const; ///< -1 for none
    const juce::String& getInputPinName (int index) const { return inputPins[static_cast<size_t> (index)].name; }
    const juce::String& getOutputPinName (int index) const { return outputPins[static_cast<size_t> (index)].name; }
    const juce::String& getInputNetName (int index) const { return inputPins[static_cast<size_t> (index)].netName; }
    const juce::String& getOutputNetName (int index) const { return outputPins[static_cast<size_t> (index)].netName; }
    /** The circuit and the name of the pin that feed an input; false when nothing does. */
    bool getInputSource (int index, II_circuit*& circuit, juce::String& pinName) const;
    /** Appends the circuits that feed this one and aren't marked yet, and marks them. Module inputs stay out.
        True when nothing was appended and a module input feeds this circuit. */
    bool collectUpstreamCircuits (std::vector<II_circuit*>& workList);
    /** The one input that counts when the run order is built, or -1 for all of them. */
    virtual int getUpstreamInputFilter() { return -1; }

    // Questions between circuits: "outz", "InZ", "Vdrop" ...
    virtual juce::var getOutputProperty (int outputIndex, const juce::String& property);
    virtual juce::var getInputProperty (int inputIndex, const juce::String& property);
    juce::var getOutputPropertyByPinName (const juce::String& pinName, const juce::String& property);
    juce::var getUpstreamOutputProperty (int inputIndex, const juce::String& property);
    std::vector<juce::var> getDownstreamInputProperties (int outputIndex, const juce::String& property);
    /** Tells every circuit that listens to an output: parameterChanged ("<meta>", value). Ends in a feedback loop. */
    void sendMetaDownstream (const juce::var& value);

    // Parameters. A name may lead through child nodes: "amp:stage-fGain".
    /** Handles one changed value. True when the module has to build its run order again. */
    virtual bool parameterChanged (const juce::String& name, const juce::var& value);
    virtual bool acceptsParameter (const juce::String& /*name*/) { return true; }
    /** True when a change takes long, so that the module hands it to the engine's worker. */
    virtual bool needsAsyncRefresh() const { return false; }
    juce::ValueTree getParameterTree() const { return origin.parameters; }
    void declareParameter (const juce::String& name, const juce::var& value, bool overwrite);
    void removeParameter (const juce::String& name);
    bool setParameter (const juce::String& name, const juce::var& value, bool transform);
    /** The stored value. Circuits answer their read-outs here. */
    virtual juce::var getParameterRaw (const juce::String& name);
    /** The stored value after the parameter's transformation. */
    juce::var getParameter (const juce::String& name);
    void reapplyStoredParameters();
    std::pair<juce::ValueTree, juce::Identifier> resolveParameterPath (const juce::String& path);
    juce::ValueTree getParameterNode (const juce::String& path) { return resolveParameterPath (path).first; }

    // Parameters under the names that the module's controls use. Other threads read these lists without a lock, so
    // whoever edits them in a module that plays holds the engine (EngineHold).
    bool isMappedName (const juce::String& externalName) const;
    bool setMappedParameter (const juce::String& externalName, const juce::var& value);
    juce::var readMappedParameter (const juce::String& externalName);
    NamePairs getParameterMap() const; ///< (parameter, external name)
    void setParameterMapEntry (const juce::String& parameter, const juce::String& externalName, bool replace);
    juce::String getMappedName (const juce::String& parameter) const;
    NamePairs getParameterTransformations() const; ///< (parameter, expression in x)
    void setParameterTransformation (const juce::String& parameter, const juce::String& expression, bool replace);
    juce::String getParameterTransformation (const juce::String& parameter) const;

    // State that parameters can't hold
    virtual bool hasState() const { return false; }
    virtual void getState (juce::MemoryBlock& /*destination*/) {}
    virtual void setState (const juce::MemoryBlock& /*source*/) {}

    // Measuring
    void setTestOutput (int outputIndex) { testOutput = outputIndex; } ///< -1 for none
    void configureTestSweep (int outputIndex, double amplitude, int length, double startHz, double rate);
    void configureTestBuffer (int outputIndex, std::span<const double> samples, double amplitude);
    void processWithTestBuffer();
    void processWithTestSweep();

    // What circuits and their panels ask of the module most.
    void notifyModule() { getModule()->prepare (true, true); }
    void refreshModulePanel() { getModule()->refreshGUI(); }
    void setModuleParameter (const juce::String& name, const juce::var& value, bool refreshView, bool moduleLevel)
    {
        moduleLevel ? getModule()->handleParameter (name, value, refreshView)
                    : getModule()->setParameterOnAllCircuits (name, value, refreshView);
    }
    juce::var getModuleParameter (const juce::String& name) { return getModule()->getParameter (name); }
    juce::var getEngineValue (const juce::String& name) { return getModule()->getEngineValue (name); }
    void setEngineValue (const juce::String& name, const juce::var& value)
    {
        getModule()->setEngineValue (name, value);
    }
    genericlistener* getEngineListener() { return getModule()->getEngineListener(); }
    void startFreeRunning() { getModule()->startFreeRunning(); }
    void stopFreeRunning() { getModule()->stopFreeRunning(); }
    void setSolo (bool shouldBeSolo) { getModule()->setSolo (shouldBeSolo); }
    juce::Result createFolderModule (const juce::String& name) { return getModule()->createFolderModule (name); }
    juce::Component* getGuiComponent() { return getModule()->getGuiParentComponent(); } ///< to parent dialogs on
    void customiseBackground (int index) { getModule()->customiseBackground (index); }
    void customiseControls (int index) { getModule()->customiseControls (index); }
    void customiseSkin (int index) { getModule()->customiseSkin (index); }
    void setTextAndVectorColour (juce::uint32 argb)
    {
        getModule()->setStateProperty ("text_and_vector_colour", juce::String::toHexString (argb));
    }

    // Dialogs while the circuit works for a long time. An attached dialog gets command messages 50 to 53 and then reads
    // what it shows with the two functions below; without one the editor shows its own.
    void attachRealtimeDialog (juce::Component* dialog);
    void showRealtimeDialog (const RealtimeDialogTexts& texts);
    void setRealtimeProgress (const juce::String& id, const juce::String& header, double from, double to,
                              const juce::String& unit);
    void updateRealtimeProgress (const juce::String& id, double value, int everyNthCall);
    void showRealtimeMessage (const juce::String& id, const juce::String& text);
    struct RealtimeState
    {
        juce::String text, unit;
        double from = 0, to = 0, value = 0;
    };
    RealtimeState getRealtimeDialogState() const;
    bool takeRealtimeMessage (juce::String& title, juce::String& text);

    // Schematic
    /** Makes the circuit's panel of the schematic: Panel (type name, this circuit, arguments ...). A circuit that was
        shown locked stays locked. */
    template <class Panel, class... Arguments>
    std::unique_ptr<Panel> createCircuitPanel (bool locked, Arguments&&... arguments)
    {
        lockedInSchematic = lockedInSchematic || locked;
        return std::make_unique<Panel> (origin.typeName, this, std::forward<Arguments> (arguments)...);
    }
    bool isLockedInSchematic() const { return lockedInSchematic; }

protected:
    /** Taken while changing what the routines read: auto lock = this->lockAudio(); */
    [[nodiscard]] OptionalLock lockAudio() const { return OptionalLock (engineAudioLock); }

    /** The pair that feeds an input, and the pair that an output offers, for the sample loop. */
    const SamplePair& in (int index) const { return *inputPins[static_cast<size_t> (index)].source; }
    SamplePair& out (int index) { return outputPins[static_cast<size_t> (index)].sample; }

    void nameInputs (std::initializer_list<const char*> names);
    void nameOutputs (std::initializer_list<const char*> names);

    float* leftBuffer = nullptr;
    float* rightBuffer = nullptr;

private:
    /** Taken around each access to the parameter tree. */
    [[nodiscard]] OptionalLock lockState() const { return OptionalLock (getModule()->getStateLock()); }
    CircuitResampler& getResampler();
    juce::var transformed (const juce::String& name, const juce::var& raw);

    std::array<InputPin, numPins> inputPins;
    std::array<OutputPin, numPins> outputPins;

    CircuitSetup origin;
    juce::CriticalSection* engineAudioLock;

    NamePairs parameterMap;
    NamePairs transformations;
    SchematicPosition schematicPlace;
    bool lockedInSchematic = false;
    int testOutput = -1;
    std::unique_ptr<CircuitResampler> resampler; ///< only in circuits that are oversampled or low-passed
    std::unique_ptr<RealtimeReport> dialogReport;
};
