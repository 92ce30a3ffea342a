#pragma once

#include "circuit/genericlistener.h"
#include "engine/modules/songclock.h"
#include <juce_data_structures/juce_data_structures.h>

class EngineEditor;
class jcModule;
struct EngineLocks;

/** What a module needs of the engine that it plays in. The engine implements it; a test brings a small one of its own.
 */
class ModuleHost
{
public:
    virtual ~ModuleHost() = default;

    virtual EngineLocks& getLocks() = 0;

    virtual float getSampleRate() const = 0;
    /** Modules play blocks of this length, but for what is left over at the end. */
    virtual int getBlockLength() const = 0;
    virtual bool isAudioStreaming() const = 0;
    /** True while nobody listens: what plays may take its time. */
    virtual bool isExport() const = 0;
    /** The audio thread's. */
    virtual const SongClock& getSong() const = 0;

    /** The player's option to upsample modules at every sample rate. */
    virtual bool getQualityModeIgnoreSR() const = 0;

    /** False and -1 in all three when the module is in no chain. */
    virtual bool findModule (const jcModule* module, int& chain, int& subChain, int& index) const = 0;

    /** Lets every module play its next block, however quiet it is. */
    virtual void wakeAllModules() = 0;

    virtual void setPresetModified (bool isModified) = 0;

    /** Shows a notice in the editor, else in a message box. Any thread but the audio thread. */
    virtual void showNotification (const juce::String& text) = 0;
    /** Tells the player what the rig plays without, once for each preset. Any thread, under any lock. */
    virtual void reportMissing (const juce::String& what) = 0;

    /** Null while no editor is open. Message thread only. */
    virtual EngineEditor* getEditor() = 0;

    // The parameter thread: changes that take too long for the thread that asks for them.

    /** Queues a change, or replaces the value of the one that waits for this module and name. It comes back through
        jcModule::setParameterOnAllCircuits(). */
    virtual void postModuleMessage (jcModule& module, const juce::String& name, const juce::var& value,
                                    bool refreshView) = 0;
    /** The value that waits, or void. */
    virtual juce::var findQueuedValue (const jcModule& module, const juce::String& name) const = 0;
    /** The value that is being delivered at this moment, or void. */
    virtual juce::var getDeliveringValue (const jcModule& module, const juce::String& name) const = 0;
    /** The names and values that wait for a module, the first one first. */
    virtual std::vector<std::pair<juce::String, juce::var>> getQueuedValues (const jcModule& module) const = 0;

    /** Has the parameter thread ask the modules anew by how much they hold the sound back. Any thread may ask. */
    virtual void requestAlignment() = 0;

    /** Has the parameter thread call jcModule::deliverSwitchNews() of every module. Any thread may ask. */
    virtual void requestSwitchNews() = 0;

    /** Prepares a module again while another one like it plays in its place. */
    virtual void reprepareAside (jcModule& module) = 0;

    /** Has the parameter thread ask the modules anew what the slots of the host's automation stand at. */
    virtual void requestAutomationRefresh() = 0;

    // What circuits ask of the engine through their module.

    virtual juce::var getValue (const juce::String& name) = 0;
    virtual bool setValue (const juce::String& name, const juce::var& value, bool store, bool overwrite) = 0;
    virtual genericlistener& getListener() = 0;
    virtual void startFreeRunning (jcModule* module) = 0;
    virtual void stopFreeRunning (jcModule* module) = 0;
    /** Null ends solo. */
    virtual void setSoloModule (jcModule* module) = 0;
    virtual juce::Result saveModulePreset (jcModule* module, const juce::File& file) = 0;
};
