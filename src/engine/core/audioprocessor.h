#pragma once

#include "circuit/genericlistener.h"
#include "engine/core/alignmentdelay.h"
#include "engine/core/gigslotengine.h"
#include "engine/core/midiboard.h"
#include "engine/modules/stagefade.h"
#include <atomic>
#include <optional>

/** One slot of host automation. What it drives is up to the modules that play. */
class AudioProcessorParameterCorvane : public juce::AudioProcessorParameter
{
public:
    AudioProcessorParameterCorvane (jAudioProcessor& owner, int slotIndex) : processor (owner), slot (slotIndex) {}

    float getValue() const override;
    void setValue (float newValue) override;
    float getDefaultValue() const override { return 1.0f; }
    juce::String getName (int maximumLength) const override;
    juce::String getLabel() const override { return {}; }
    /** What the player types in the host's field. What is no number changes nothing. */
    float getValueForText (const juce::String& text) const override;

private:
    jAudioProcessor& processor;
    const int slot;
};

/** The boundary to the world that plays: plug-in hosts, and the audio device of the standalone program. It owns one
    engine and hands everything on to it. */
class jAudioProcessor : public juce::AudioProcessor, private juce::AsyncUpdater
{
public:
    jAudioProcessor();
    ~jAudioProcessor() override;

    jcEngine& getEngine() const { return *mainHolder.engine; }

    const juce::String getName() const override { return "Corvane"; }
    void prepareToPlay (double newSampleRate, int maximumBlockSize) override;
    void releaseResources() override;
    void reset() override;
    void processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override;
    void processBlockBypassed (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override;
    using juce::AudioProcessor::processBlock;
    using juce::AudioProcessor::processBlockBypassed;
    double getTailLengthSeconds() const override;
    bool acceptsMidi() const override { return true; }
    bool producesMidi() const override { return false; }
    bool isBusesLayoutSupported (const BusesLayout& layouts) const override;
    juce::AudioProcessorEditor* createEditor() override;
    bool hasEditor() const override { return true; }
    int getNumPrograms() override { return 0; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram (int) override {}
    const juce::String getProgramName (int) override { return {}; }
    void changeProgramName (int, const juce::String&) override {}
    void getStateInformation (juce::MemoryBlock& destination) override;
    void setStateInformation (const void* data, int size) override;

    /** Any thread but the audio thread: a state that is saved now isn't the one that was saved last. The host hears of
        it when the hand has let go: some hosts load the state anew then, which would end a drag. */
    void stateChanged();

    /** Any thread: lets the host know by how many samples the sound comes late. */
    void followDelay (int samples);

    /** The engine that the player hears. */
    virtual jcEngine& getHeardEngine() const { return getEngine(); }
    /** Lets the player hear the engine of the editor. */
    virtual void playMainEngine() {}

    /** True between prepareToPlay() and releaseResources(). */
    bool isPrepared() const { return prepared; }

    /** While off, what the host says on this thread about its parameters doesn't reach the engine: it would be the
        engine's echo. Automation that comes on another thread meanwhile does. */
    void setParametersActive (bool shouldListen)
    {
        echoingThread = shouldListen ? nullptr : juce::Thread::getCurrentThreadId();
    }
    bool areParametersActive() const { return echoingThread != juce::Thread::getCurrentThreadId(); }

    /** Lets the output of a gig slot fade out, or in again. */
    void setFadingOut (bool shouldFadeOut) { fadingOut = shouldFadeOut; }

    /** Asks the standalone program to save what plays. */
    void requestAutosave();

    /** The standalone program's command interface: "autosave", "audioMidiSettings", "toggle_gigmode". Null in a
        plug-in. The program sets it while the engine's threads are at work, which only look whether it is there. */
    std::atomic<genericlistener*> hostCommandListener{ nullptr };

    MidiBoard board;

protected:
    void playEngine (jcEngine& engine, stereobuffer& block, int count, const juce::MidiBuffer& midi = {});

    GigSlotEngine mainHolder;
    std::atomic<double> sampleRate{ -1.0 };
    std::atomic<bool> prepared{ false }, fadingOut{ false };
    std::atomic<juce::Thread::ThreadID> echoingThread{ nullptr };

private:
    /** Tells the host that the state has changed, once the player's hands rest. */
    struct HostNews : juce::Timer
    {
        explicit HostNews (jAudioProcessor& p) : processor (p) {}
        void tellSoon();
        void timerCallback() override;

        jAudioProcessor& processor;
    };

    void handleAsyncUpdate() override;
    bool takeWaitingState();
    void playSwitched (juce::AudioBuffer<float>& buffer, const juce::MidiBuffer& midi, bool isBypassed);
    std::optional<double> getHostTempo() const;

    /** A state that waits for the message thread, or for the modules. */
    std::optional<juce::MemoryBlock> waitingState;
    bool isStateLeft = false; ///< to the message thread
    juce::CriticalSection waitingStateLock;
    std::atomic<bool> isDataMissing{ false };

    std::atomic<bool> isWhole{ false };    ///< built, and not being taken down
    std::atomic<bool> isStateNew{ false }; ///< and the host doesn't know
    std::atomic<int> delay{ 0 };           ///< in samples, as the host knows it or soon will
    HostNews hostNews{ *this };
    bool autosaveBusy = false;

    StageSwitch bypass;
    AlignmentDelay detour; ///< what passes the rig by comes as late as what it plays
    stereobuffer bypassed; ///< room for a block
    bool isAsleep = false; ///< after the bypass, when everything has rung out
};
