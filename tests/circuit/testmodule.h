/*
 * Provides the module and the simple circuit that the circuit tests are built on. A test adds
 * circuits, connects their pins by name and calls prepareAll, which leaves each circuit with a
 * mono and a stereo routine that the test then calls for each sample. What circuits ask of the
 * module is mostly counted, stored or written to text lists for later checks, and the remaining
 * requests do nothing. Adder is the usual subject, as it counts its calls and lists the changes it
 * hears of.
 */
#pragma once

#include "circuit/circuitregistry.h"
#include "circuit/standard_digital.h"

#include <map>

/** A module for tests of circuits: it owns and wires circuits, runs them in the order of their creation, and remembers
    what they ask for. */
class TestModule : public II_module
{
public:
    template <class Circuit>
    Circuit& add (const juce::String& typeName = "test")
    {
        /* Instance numbers start at 1. The reference returned stays valid when more circuits are
           added, since the vector moves only the pointers. */
        auto circuit = createCircuitOf<Circuit> (
            { .typeName = typeName, .instanceIndex = int (circuits.size()) + 1, .module = this });
        auto& result = static_cast<Circuit&> (*circuit);
        result.initModel();
        result.declareParameters();
        circuits.push_back (std::move (circuit));
        return result;
    }

    /** Puts an output and an input on a net of their own. */
    void connect (II_circuit& from, const char* output, II_circuit& to, const char* input)
    {
        /* Each cable gets a new name, net1, net2 and so on, so two connections don't share a net
           even if they start from the same output. */
        const auto net = "net" + juce::String (++netCount);
        const int out = from.findOutputPin (output), in = to.findInputPin (input);
        /* A misspelt pin name gives a negative index and stops a debug build here. */
        jassert (out >= 0 && in >= 0);
        to.getInputPin (in).netName = net;
        to.connectInput (from.getOutputPin (out), net);
    }

    void prepareAll (double rate)
    {
        for (auto& circuit : circuits)
        {
            /* The rate has to be set before the filters are designed and the circuit initialised.
               An oversampled circuit sees 96000 when the module runs at 48000. Changing
               oversampled or postLowPassKHz later takes another prepareAll to have its effect. */
            circuit->sampleRate = circuit->oversampled ? 2 * rate : rate;
            circuit->applyParameters();
            circuit->designResamplingFilters();
            circuit->initFromParameters();

            /* Either setting is enough to need the wrapper, which adds the resampling or the
               low-pass around the circuit's own routine. */
            const bool wrapped = circuit->oversampled || circuit->postLowPassKHz > 0;
            const auto fetch = [&] (bool mono)
            { return wrapped ? circuit->getWrappedProcessRoutine (mono) : circuit->getProcessRoutine (mono); };
            circuit->monoRoutine = fetch (true);
            circuit->stereoRoutine = fetch (false);
        }
    }

    /* The order here is the order of creation, which broadcasts follow as well. */
    std::vector<std::unique_ptr<II_circuit>> circuits;
    int netCount = 0;

    /* Circuits hear of parameter changes from the start; a test that wants silence sets streaming
       to false. */
    bool streaming = true, alwaysNotify = false;
    int rewireRequests = 0, preparations = 0, bypassToggles = 0;
    double fadeSeconds = 0;
    juce::StringArray notifications, missing, realtimeCalls;
    /* One store serves parameters, module meta and engine values, so the same name in two of these
       roles shares one value. Reading an unknown name gives a void value and adds an entry for it. */
    std::map<juce::String, juce::var> values;
    juce::CriticalSection audioLock, stateLock;

    juce::CriticalSection* getEngineAudioLock() override { return &audioLock; }
    juce::CriticalSection* getStateLock() override { return &stateLock; }
    /* Each hold needs a release on the same thread. A thread may hold the lock more than once. */
    void holdEngine() override { audioLock.enter(); }
    void releaseEngine() override { audioLock.exit(); }
    void prepare (bool, bool) override { ++preparations; }
    /* Nothing is rewired: the request is counted, and "outz" goes out downstream before the call
       returns. */
    void requestRewire (II_circuit& changedSwitch) override
    {
        ++rewireRequests;
        changedSwitch.sendMetaDownstream ("outz");
    }
    double getFadeSeconds() const override { return fadeSeconds; }
    /* Fetches the plain routines whatever the circuit's oversampling; the wrapped ones are chosen
       in prepareAll. */
    void refreshProcessRoutine (II_circuit& circuit) override
    {
        circuit.monoRoutine = circuit.getProcessRoutine (true);
        circuit.stereoRoutine = circuit.getProcessRoutine (false);
    }
    void setChannelsInUse (int) override {}
    juce::var getParameter (const juce::String& name) override { return values[name]; }
    /* Accepts each name, so a test can't learn from the result whether a parameter is known. */
    bool handleParameter (const juce::String& name, const juce::var& value, bool) override
    {
        values[name] = value;
        return true;
    }
    /* Goes through each circuit's own name mapping, unlike broadcastToCircuits. The answers of the
       circuits are ignored. */
    bool setParameterOnAllCircuits (const juce::String& name, const juce::var& value, bool) override
    {
        for (auto& circuit : circuits)
            circuit->setMappedParameter (name, value);
        return true;
    }
    /* Calls the circuits directly: the value isn't stored in their trees, and whether audio is
       streaming makes no difference. */
    void broadcastToCircuits (const juce::String& name, const juce::var& value) override
    {
        for (auto& circuit : circuits)
            circuit->parameterChanged (name, value);
    }
    bool setStateProperty (const juce::String& name, const juce::var& value) override
    {
        return handleParameter (name, value, false);
    }
    void triggerTrueBypassToggle() override { ++bypassToggles; }
    bool notifiesAlways() const override { return alwaysNotify; }
    void setNotifiesAlways (bool shouldNotify) override { alwaysNotify = shouldNotify; }
    void setModuleMeta (const juce::String& name, const juce::var& value) override { values[name] = value; }
    void subscribeModuleMeta (const juce::String&) override {}
    void requestModuleMeta() override {}
    bool isAudioStreaming() const override { return streaming; }
    juce::var getEngineValue (const juce::String& name) override { return values[name]; }
    void setEngineValue (const juce::String& name, const juce::var& value) override { values[name] = value; }
    genericlistener* getEngineListener() override { return nullptr; }
    void startFreeRunning() override {}
    void stopFreeRunning() override {}
    void setSolo (bool) override {}
    juce::String getDisplayText() override { return "Test"; }
    juce::Result createFolderModule (const juce::String&) override { return juce::Result::ok(); }
    void reportMissing (const juce::String& what) override { missing.add (what); }
    void showNotification (const juce::String& text) override { notifications.add (text); }
    juce::Component* getGuiParentComponent() override { return nullptr; }
    void refreshGUI() override {}
    void customiseBackground (int) override {}
    void customiseControls (int) override {}
    void customiseSkin (int) override {}
    void showRealtimeDialog (II_circuit&, const RealtimeDialogTexts& texts) override
    {
        /* Only the id is kept; the tests tell dialogs apart by it. */
        realtimeCalls.add ("dialog " + texts.id);
    }
    void showRealtimeProgress (const juce::String& id, const juce::String& header, double value, double from, double to,
                               const juce::String& unit) override
    {
        /* Whole numbers appear without decimals, as in "progress a,Header,0,0,100,%". An empty
           unit leaves a comma at the end. */
        realtimeCalls.add ("progress " + id + "," + header + "," + juce::String (value) + "," + juce::String (from) +
                           "," + juce::String (to) + "," + unit);
    }
    void showRealtimeMessage (const juce::String& id, const juce::String& text) override
    {
        realtimeCalls.add ("message " + id + "," + text);
    }
};

/** A circuit with many pins that adds its inputs 0 and 1 and multiplies by a parameter, for tests of the framework. */
template <typename T>
class Adder : public standard_digital<T>
{
public:
    explicit Adder (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        /* Pins are numbered in this order, so InA is 0, InB is 1 and Side is 2. "Side" names an
           input as well as an output, which are looked up separately. this-> is needed because the
           base class depends on T. */
        this->nameInputs ({ "InA", "InB", "Side" });
        this->nameOutputs ({ "Out", "Side", "Extra" });
    }

    void declareParameters() override { this->declareParameter ("fFactor", 1.0, false); }
    /* This is the one place in the class that sets factor, so a new fFactor has to come through
       here to be heard. */
    void initFromParameters() override { factor = static_cast<T> (double (this->getParameter ("fFactor"))); }
    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        /* Recorded before the base class handles it, with the value as text: a double of 3 reads
           "fFactor=3.0". */
        changes.add (name + "=" + value.toString());
        return standard_digital<T>::parameterChanged (name, value);
    }
    /* With the same signal on both inputs and a factor of 1 the output is twice the input. Side
       isn't added. */
    void processMono() override
    {
        ++calls;
        this->out (0).set ((this->in (0).left + this->in (1).left) * factor);
    }
    void processStereo() override
    {
        ++calls;
        this->out (0).set ((this->in (0).left + this->in (1).left) * factor,
                           (this->in (0).right + this->in (1).right) * factor);
    }

    /* Goes up by one for each run of the routine, so an oversampled circuit counts two for each
       sample of the module. */
    int calls = 0;
    T factor = 1;
    juce::StringArray changes;
};
