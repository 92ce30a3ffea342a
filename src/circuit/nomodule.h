/*
 * Answers every module operation with a fixed reply, so circuit code can call its module without
 * testing for null. What it returns can still be null, such as the locks, the listener and the
 * parent component, and callers have to allow for that. It has no data of its own, so one instance
 * can serve many circuits.
 */
#pragma once

#include "circuit/moduleinterface.h"

/** Stands in for the module of a circuit that has none, so that no circuit has to ask whether it has one: it does
    nothing, answers void, false or null, and passes notices on to the player. */
class NoModule final : public II_module
{
public:
    /* Returns the interface type, so callers use it like any other module. The caller doesn't own
       the object and must not delete it. */
    static II_module& getInstance();

    /* Null means there is nothing to lock, so test the pointer before entering it. */
    juce::CriticalSection* getEngineAudioLock() override { return nullptr; }
    juce::CriticalSection* getStateLock() override { return nullptr; }
    /* An EngineHold on this object is valid but keeps no block out. */
    void holdEngine() override {}
    void releaseEngine() override {}
    void prepare (bool, bool) override {}
    void requestRewire (II_circuit&) override {}
    void refreshProcessRoutine (II_circuit&) override {}
    void setChannelsInUse (int) override {}
    juce::var getParameter (const juce::String&) override { return {}; }
    bool handleParameter (const juce::String&, const juce::var&, bool) override { return false; }
    bool setParameterOnAllCircuits (const juce::String&, const juce::var&, bool) override { return false; }
    void broadcastToCircuits (const juce::String&, const juce::var&) override {}
    bool setStateProperty (const juce::String&, const juce::var&) override { return false; }
    void triggerTrueBypassToggle() override {}
    bool notifiesAlways() const override { return false; }
    void setNotifiesAlways (bool) override {}
    void setModuleMeta (const juce::String&, const juce::var&) override {}
    void subscribeModuleMeta (const juce::String&) override {}
    void requestModuleMeta() override {}
    bool isAudioStreaming() const override { return false; }
    juce::var getEngineValue (const juce::String&) override { return {}; }
    void setEngineValue (const juce::String&, const juce::var&) override {}
    genericlistener* getEngineListener() override { return nullptr; }
    void startFreeRunning() override {}
    void stopFreeRunning() override {}
    void setSolo (bool) override {}
    /* A fixed text, where most other getters answer void, false or null. */
    juce::String getDisplayText() override { return "Corvane"; }
    juce::Result createFolderModule (const juce::String&) override
    {
        /* A failure rather than silence, since an ok would tell the caller that a file had been
           written. */
        return juce::Result::fail ("There is no module.");
    }
    void showNotification (const juce::String& text) override;
    /* Dropped, unlike the text given to showNotification. */
    void reportMissing (const juce::String&) override {}
    juce::Component* getGuiParentComponent() override { return nullptr; }
    void refreshGUI() override {}
    void customiseBackground (int) override {}
    void customiseControls (int) override {}
    void customiseSkin (int) override {}
    void showRealtimeDialog (II_circuit&, const RealtimeDialogTexts&) override {}
    void showRealtimeProgress (const juce::String&, const juce::String&, double, double, double,
                               const juce::String&) override
    {
    }
    void showRealtimeMessage (const juce::String&, const juce::String&) override {}
};
