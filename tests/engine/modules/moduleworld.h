/*
 * Provides modules that are small enough to reason about, with a host that records instead of
 * acting. ModuleWorld turns short texts into circuit networks, loads them as modules on its
 * TestHost and plays samples through them. The circuits named "test" add, scale and take notes, so
 * a test can read from them what the module asked. Messages that a module posts wait in the host
 * until deliverAll(), which lets a test look at the time in between. Host settings, name and
 * default preset count from the next load() on.
 */
#pragma once

#include "circuit/moduleio.h"
#include "common/soundpause.h"
#include "common/userdoor.h"
#include "engine/modules/offlinehost.h"
#include "storage/memoryarchive.h"
#include <map>

/** out = (InA + InB) x fGain + own, with everything that a module may ask of a circuit written down. */
template <typename T>
class TestCircuit : public standard_digital<T>
{
public:
    explicit TestCircuit (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        // The order sets the numbers: in (0) is InA and in (1) is InB. Networks connect the pins
        // by these names.
        this->nameInputs ({ "InA", "InB" });
        this->nameOutputs ({ "Out" });
    }

    // With a gain of 1 and nothing on InB, the circuit passes InA unchanged, which many tests
    // compare against.
    void declareParameters() override { this->declareParameter ("fGain", 1.0, false); }
    // Overwrites a gain that a test has set directly, so such a value lasts until the next
    // parameter change.
    void initFromParameters() override { gain = (T) (double) this->getParameter ("fGain"); }
    // Decided by the type's name, so one class serves both the quick and the slow kind.
    bool needsAsyncRefresh() const override { return this->getTypeName() == "test slow"; }
    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        // Waits before the lock is taken. Waiting for the sound to move on while holding the audio
        // lock would hold up the very thing it waits for.
        for (int i = 0; i < 3 && needsAsyncRefresh(); ++i)
            SoundPause::letSoundMoveOn(); // as if for a fade
        const auto lock = this->lockAudio();
        // Written as "fTempo=90.0", in the order of arrival, so repeated or needless changes show
        // up as well.
        changes.add (name + "=" + value.toString());
        // Reads fGain from the stored parameters and not from value, so a change of another
        // parameter leaves the gain as it was.
        initFromParameters();
        return false;
    }

    // With 0.5 on InA, nothing on InB and a gain of 2 the result is 1.0. The own part is added
    // after the gain, so it sounds even when the input is silent.
    void processMono() override { this->out (0).set ((this->in (0).left + this->in (1).left) * gain + own); }
    void processStereo() override
    {
        this->out (0).set ((this->in (0).left + this->in (1).left) * gain + own,
                           (this->in (0).right + this->in (1).right) * gain + own);
    }

    // Off unless a test turns it on, so ordinary modules have no circuit states to save.
    bool hasState() const override { return keepsState; }
    void getState (juce::MemoryBlock& destination) override { destination = state; }
    void setState (const juce::MemoryBlock& source) override { state = source; }

    // Open to tests, which set them directly and so go past the parameters and the list of
    // changes.
    T gain = 1, own = 0;
    juce::StringArray changes;
    bool keepsState = false;
    juce::MemoryBlock state;
};

// A circuit that takes at least half a second to prepare, for tests that need loading to last.
// Each one in a network adds its own wait.
template <typename T>
class HeavyCircuit final : public TestCircuit<T>
{
public:
    using TestCircuit<T>::TestCircuit;
    void prepareStage3() override { juce::Thread::sleep (500); }
};

/** A view with the controls that a test gives it. */
struct TestView : ModuleView
{
    // Holds a reference to the map, so controls that a test adds later are found too. The map has
    // to outlive the view.
    explicit TestView (std::map<juce::String, ControlRange>& c) : controls (c) {}
    juce::Component& getComponent() override { return component; }
    juce::Component* getOuterComponent() override { return nullptr; }
    void refreshControls() override { ++refreshes; }
    bool needsReload() override { return false; }
    std::optional<ControlRange> findControl (const juce::String& name) override
    {
        // A name that isn't in the map gives an empty optional, which stands for a control that
        // the view doesn't have.
        const auto control = controls.find (name);
        return control == controls.end() ? std::optional<ControlRange>() : control->second;
    }
    void customiseBackground (int) override {}
    void customiseControls (int) override {}
    void customiseSkin (int) override {}

    juce::Component component;
    std::map<juce::String, ControlRange>& controls;
    int refreshes = 0;
};

/** A stand-in for the engine and its editor. Messages to the parameter thread wait until a test delivers them. */
class TestHost : public OfflineHost, private EngineEditor
{
public:
    // A parameter change on its way to a module. The pointer doesn't own the module, so the module
    // has to live until the message is delivered or dropped.
    struct Message
    {
        jcModule* module;
        juce::String name;
        juce::var value;
    };

    void deliverAll()
    {
        // Empties the queue before the first message is handed over. Messages posted meanwhile go
        // into the new queue and wait for the next call, instead of disturbing this loop.
        for (auto& m : std::exchange (messages, {}))
            m.module->setParameterOnAllCircuits (m.name, m.value, true);
    }

    bool getQualityModeIgnoreSR() const override { return alwaysUpsample; }
    void showNotification (const juce::String& text) override { notices.add (text); }
    EngineEditor* getEditor() override { return this; }
    // Just queues the message, whatever the last argument says. The circuits hear of it in
    // deliverAll().
    void postModuleMessage (jcModule& module, const juce::String& name, const juce::var& value, bool) override
    {
        messages.push_back ({ &module, name, value });
    }
    // Lets a module see a value that is still waiting. The answer is a void var if no message for
    // this module and name is queued.
    juce::var findQueuedValue (const jcModule& module, const juce::String& name) const override
    {
        for (auto& m : messages)
            if (m.module == &module && m.name == name)
                return m.value;
        return {};
    }
    void requestSwitchNews() override { ++switchNews; }
    bool setValue (const juce::String& name, const juce::var&, bool, bool) override
    {
        // Adds 1 for this name and 0 for any other. Other values are dropped, though the call
        // still reports success.
        presetChanges += name == "preset_modified";
        return true;
    }
    juce::Result saveModulePreset (jcModule*, const juce::File& file) override
    {
        // Notes the file and writes nothing, so a test can check the path alone.
        savedPreset = file;
        return juce::Result::ok();
    }

    bool alwaysUpsample = false;
    juce::StringArray notices;
    // Atomic, so that they can be counted on one thread and read on another.
    std::atomic<int> switchNews{ 0 }, presetChanges{ 0 };
    std::vector<Message> messages;
    std::map<juce::String, ControlRange> controls;
    juce::File savedPreset;

private:
    juce::Component& getComponent() override { return component; }
    std::unique_ptr<ModuleView> createModuleView (jcModule&, ModuleViewKind, juce::Component*) override
    {
        // All views share the host's map of controls; the caller owns the view.
        return std::make_unique<TestView> (controls);
    }
    void queueModuleGuiUpdate (jcModule&) override {}
    void openRtGui (II_circuit&, const RealtimeDialogTexts&) override {}
    void setRtGuiProgress (const juce::String&, const juce::String&, double, double, double,
                           const juce::String&) override
    {
    }
    void postRtGuiMessage (const juce::String&, const juce::String&) override {}

    juce::Component component;
};

/** A host, and modules made of a few lines of circuit network. */
class ModuleWorld
{
public:
    // Registers the test circuits and puts a recording door in place of the user's, so that
    // questions and notices don't stop a test.
    ModuleWorld()
    {
        // The registry is one for the whole program while a world is made for each test, so a
        // static makes sure that the types are added once.
        static const bool isRegistered = []
        {
            auto& registry = circuitTypeRegistry::getInstance();
            registerIoCircuits (registry);
            registry.add<TestCircuit> ("test", { "", "", "", "200101" });
            registry.add<TestCircuit> ("test slow", { "", "", "", "200101" });
            registry.add<TestCircuit> ("test future", { "", "", "", "300101" });
            registry.add<HeavyCircuit> ("test heavy", { "", "", "", "200101" });
            return true;
        }();
        juce::ignoreUnused (isRegistered);
        previousDoor = setUserDoor (std::make_unique<RecordingDoor> (complaints));
    }
    // Puts the earlier door back while complaints still exists, since the recording door refers to
    // it.
    ~ModuleWorld() { setUserDoor (std::move (previousDoor)); }

    /** Circuits: "type[,flag='1' ...]: pin=net pin=net". They are numbered from 1. */
    static juce::String network (const juce::StringArray& circuits)
    {
        // "test:InA=in Out=out" in second place becomes a circuit with SUID 2, stockname "test",
        // the nodemap InA='in' Out='out' and fGain mapped to GAIN2. The text isn't escaped, so it
        // must not hold characters that XML reserves.
        juce::String xml = "<circuitnetwork>";
        for (int i = 0; i < circuits.size(); ++i)
        {
            // All before the first colon is the type with its flags; the first comma parts the
            // two. What follows the comma goes into the tag as it is, so flags bring their own
            // quotes.
            const auto type = circuits[i].upToFirstOccurrenceOf (":", false, false);
            xml << "<circuit SUID='" << i + 1 << "' stockname='" << type.upToFirstOccurrenceOf (",", false, false)
                << "' " << type.fromFirstOccurrenceOf (",", false, false) << "><nodemap";
            for (auto& pin :
                 juce::StringArray::fromTokens (circuits[i].fromFirstOccurrenceOf (":", false, false), false))
                if (pin.isNotEmpty())
                    xml << " " << pin.replace ("=", "='") << "'";
            xml << "/><parametermap fGain='GAIN" << i + 1 << "'/></circuit>";
        }
        return xml + "</circuitnetwork>";
    }

    // One test circuit between input and output. It has number 2 and its gain is called GAIN2.
    // Flags have to start with a comma, as in ",bIsOversampled='1'".
    static juce::String wire (const juce::String& flags = {})
    {
        return network (
            { "moduleinput:MODULEINPUT=in", "test" + flags + ":InA=in Out=out", "moduleoutput:MODULEOUTPUT=out" });
    }

    std::unique_ptr<jcModule> load (const juce::String& circuitNetwork, juce::ValueTree state = {},
                                    const juce::MemoryBlock& circuitStates = {}, int resamplePreference = 0)
    {
        // Builds the module's files in memory, from the name and default preset as they are at
        // this moment.
        auto archive = std::make_unique<MemoryArchive>();
        archive->add ("meta.xml", "<module name='" + name + "' colour='red'/>");
        archive->add ("circuitnetwork.xml", circuitNetwork);
        // Left out while no test has set one, so such modules start from their circuits' own
        // defaults.
        if (defaultPreset.isValid())
            archive->add ("default_preset.vt", defaultPreset);
        auto module = std::make_unique<jcModule> (host, std::move (archive), state, circuitStates, "uuid",
                                                  resamplePreference, 0, false);
        // Prepares the circuits at the host's present rate, so the module that comes back can play
        // at once.
        module->reprepare();
        return module;
    }

    // Finds a circuit by its number in the network, counted from 1. One that isn't a TestCircuit
    // of this sample type, such as the input at number 1, ends in std::bad_cast. The reference is
    // good as long as the module lives, so with a module loaded in the same expression it must be
    // used there.
    template <typename T = float>
    static TestCircuit<T>& circuit (jcModule& module, int suid)
    {
        for (auto* c : module.getCircuits())
            if (c->getInstanceIndex() == suid)
                return dynamic_cast<TestCircuit<T>&> (*c);
        throw std::out_of_range ("no such circuit");
    }

    /** Runs samples through the module in blocks of some length. */
    static std::vector<float> play (
        jcModule& module, std::vector<float> samples, const std::function<int()>& nextLength = [] { return 64; })
    {
        // Moves on by the length of each block, so nextLength has to return at least 1 or the loop
        // would never end. With 150 samples and the usual 64 the blocks are 64, 64 and 22.
        for (size_t start = 0; start < samples.size();)
        {
            const int length = std::min (nextLength(), (int) (samples.size() - start));
            stereobuffer block;
            // The block points into the samples, so the module's output replaces them in place.
            // They are the function's own copy, and the caller's stay as they were.
            block.left.referTo (samples.data() + start, length);
            module.processBlock (block, nullptr, nullptr, nullptr, nullptr, length, 1, false);
            start += (size_t) length;
        }
        return samples;
    }

    TestHost host;
    juce::String name = "Wire";
    // Invalid until a test sets it, and load() then leaves the preset out.
    juce::ValueTree defaultPreset;
    juce::StringArray complaints;

private:
    struct RecordingDoor : UserDoor
    {
        explicit RecordingDoor (juce::StringArray& texts) : heard (texts) {}
        void notify (const juce::String& title, const juce::String& text) override { heard.add (title + ": " + text); }
        // Notes the question as "title: text" and answers -1 at once, before the call returns, so
        // nobody waits for a user. The answer may be an empty function.
        void ask (const UserQuestion& question, Answer whenAnswered) override
        {
            notify (question.title, question.text);
            if (whenAnswered)
                whenAnswered (-1);
        }
        juce::StringArray& heard;
    };

    std::shared_ptr<UserDoor> previousDoor;
};
