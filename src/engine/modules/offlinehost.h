/*
 * Answers a module's questions with fixed values or with the public fields, which the owner sets.
 * Changes go straight back into the module on the calling thread, so nothing is ever queued and
 * the questions about waiting values get void. Requests to a parameter thread do nothing.
 */
#pragma once

#include "common/userdoor.h"
#include "engine/modules/enginelocks.h"
#include "engine/modules/jcmodule.h"

/** The engine's part for a module that plays on its own, without an engine: for tools and tests. Changes that the
   engine would leave to its parameter thread are made at once. */
class OfflineHost : public ModuleHost
{
public:
    EngineLocks& getLocks() override { return locks; }
    float getSampleRate() const override { return sampleRate; }
    int getBlockLength() const override { return blockLength; }
    bool isAudioStreaming() const override { return streaming; }
    // Nobody listens in real time, so modules may take as long as they need.
    bool isExport() const override { return true; }
    const SongClock& getSong() const override { return song; }
    bool getQualityModeIgnoreSR() const override { return false; }
    bool findModule (const jcModule*, int& chain, int& subChain, int& index) const override
    {
        chain = subChain = index = -1;
        return false;
    }
    void wakeAllModules() override {}
    void setPresetModified (bool) override {}
    void showNotification (const juce::String& text) override { notifyUser (text); }
    void reportMissing (const juce::String& what) override { notifyUserLater ("Corvane", "Missing: " + what); }
    // Callers must cope with null here, as they do when the engine has no editor open.
    EngineEditor* getEditor() override { return nullptr; }
    void postModuleMessage (jcModule& module, const juce::String& name, const juce::var& value, bool refresh) override
    {
        // The module has taken the value before this returns, unlike with a queue; a caller that
        // holds a lock still holds it during the change.
        module.setParameterOnAllCircuits (name, value, refresh);
    }
    juce::var findQueuedValue (const jcModule&, const juce::String&) const override { return {}; }
    juce::var getDeliveringValue (const jcModule&, const juce::String&) const override { return {}; }
    std::vector<std::pair<juce::String, juce::var>> getQueuedValues (const jcModule&) const override { return {}; }
    void requestAlignment() override {}
    void requestSwitchNews() override {} // whoever plays the module looks for them
    // No other module plays in its place meanwhile, so the caller must not play this one until it
    // returns.
    void reprepareAside (jcModule& module) override { module.reprepare(); }
    void requestAutomationRefresh() override {}
    juce::var getValue (const juce::String&) override { return {}; }
    // Reports success but keeps nothing: getValue() still gives void afterwards.
    bool setValue (const juce::String&, const juce::var&, bool, bool) override { return true; }
    genericlistener& getListener() override { return listener; }
    void startFreeRunning (jcModule*) override {}
    void stopFreeRunning (jcModule*) override {}
    void setSoloModule (jcModule*) override {}
    juce::Result saveModulePreset (jcModule*, const juce::File&) override
    {
        return juce::Result::fail ("There is no engine.");
    }

    // The getters read these fields directly. Changing one tells the module nothing, and the song
    // stands still unless the owner calls its beginBlock() and advance().
    EngineLocks locks;
    SongClock song;
    float sampleRate = 44100.0f;
    int blockLength = 512;
    bool streaming = true; ///< off: circuits only take note of a change

private:
    genericlistener listener;
};
