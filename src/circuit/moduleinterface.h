#pragma once

#include <juce_core/juce_core.h>

class II_circuit;
class genericlistener;

namespace juce
{
class Component;
}

/** The texts of a dialog that a circuit opens while it works for a long time. An empty button label shows no button. */
struct RealtimeDialogTexts
{
    juce::String id{}, title{}, text{};
    juce::String button1{}, button2{}, button3{};
};

/** What a circuit may ask of the module that owns it, and through it of the engine and the editor. The module
    implements it; where it has no engine, view or editor, an operation does nothing and answers void, false or null. */
class II_module
{
public:
    virtual ~II_module() = default;

    // Locks
    /** The lock that block processing holds. Circuits hold it while they change what their routines read. */
    virtual juce::CriticalSection* getEngineAudioLock() = 0;
    /** Guards the module's state, which the parameters of all circuits are part of: a preset may be saved while a knob
        moves. Held for one access at a time, and never while another lock is taken. */
    virtual juce::CriticalSection* getStateLock() = 0;
    /** Silences the engine and keeps its blocks out until release: counter first, then the audio lock. Use EngineHold.
     */
    virtual void holdEngine() = 0;
    virtual void releaseEngine() = 0;

    // Preparation and run order
    virtual void prepare (bool rebuildAtRate, bool initialise) = 0;
    /** For a switch that chose another input: rebuilds the run order before the next block, and has the circuits behind
        the switch told on the parameter thread that another impedance feeds them, which may take them a while. May be
        called from a per-sample routine. */
    virtual void requestRewire (II_circuit& changedSwitch) = 0;
    /** Until all circuits have faded into what was switched, in seconds. */
    virtual double getFadeSeconds() const { return 0; }
    /** Fetches a circuit's routines again, after it chose others. The caller holds the audio lock. */
    virtual void refreshProcessRoutine (II_circuit& circuit) = 0;
    virtual void setChannelsInUse (int channels) = 0;

    // Parameters of the whole module
    virtual juce::var getParameter (const juce::String& name) = 0;
    virtual bool handleParameter (const juce::String& name, const juce::var& value, bool refreshView) = 0;
    virtual bool setParameterOnAllCircuits (const juce::String& name, const juce::var& value, bool refreshView) = 0;
    virtual void broadcastToCircuits (const juce::String& name, const juce::var& value) = 0;
    virtual bool setStateProperty (const juce::String& name, const juce::var& value) = 0;
    virtual void triggerTrueBypassToggle() = 0;
    /** True when circuits are told of changes also while no audio is streaming. */
    virtual bool notifiesAlways() const = 0;
    virtual void setNotifiesAlways (bool shouldNotify) = 0;

    // Values that neighbouring modules tell each other
    virtual void setModuleMeta (const juce::String& name, const juce::var& value) = 0;
    virtual void subscribeModuleMeta (const juce::String& name) = 0;
    virtual void requestModuleMeta() = 0;

    // Engine
    virtual bool isAudioStreaming() const = 0;
    virtual juce::var getEngineValue (const juce::String& name) = 0;
    virtual void setEngineValue (const juce::String& name, const juce::var& value) = 0;
    virtual genericlistener* getEngineListener() = 0;
    /** Runs this module on the engine's sample pump, without an audio device. */
    virtual void startFreeRunning() = 0;
    virtual void stopFreeRunning() = 0;
    /** On: the engine runs only this module. Off: it runs all again. */
    virtual void setSolo (bool shouldBeSolo) = 0;

    // Texts, files and the view
    virtual juce::String getDisplayText() = 0;
    /** Saves the module as a module preset in the folder of its kind: "module presets/<display text without
        " Player">/<name>.k4module" in the shared folder. What no file name can hold is left out of the name, and older
        files stay. */
    virtual juce::Result createFolderModule (const juce::String& name) = 0;
    virtual void showNotification (const juce::String& text) = 0;
    /** For what a circuit can't find and plays without, such as "the cabinet X". The player hears of it once. */
    virtual void reportMissing (const juce::String& what) = 0;
    virtual juce::Component* getGuiParentComponent() = 0;
    virtual void refreshGUI() = 0;
    virtual void customiseBackground (int index) = 0;
    virtual void customiseControls (int index) = 0;
    virtual void customiseSkin (int index) = 0;

    // The editor's dialog for a circuit at work
    virtual void showRealtimeDialog (II_circuit& circuit, const RealtimeDialogTexts& texts) = 0;
    /** A range from -1 to -1 keeps the range that is shown. */
    virtual void showRealtimeProgress (const juce::String& id, const juce::String& header, double value, double from,
                                       double to, const juce::String& unit) = 0;
    virtual void showRealtimeMessage (const juce::String& id, const juce::String& text) = 0;
};

/** Keeps the engine silent and its blocks out for the lifetime of this object. A circuit without a module passes null.
 */
class EngineHold
{
public:
    explicit EngineHold (II_module* moduleToHold) : module (moduleToHold)
    {
        if (module != nullptr)
            module->holdEngine();
    }

    ~EngineHold()
    {
        if (module != nullptr)
            module->releaseEngine();
    }

    EngineHold (const EngineHold&) = delete;
    EngineHold& operator= (const EngineHold&) = delete;

private:
    II_module* module;
};
