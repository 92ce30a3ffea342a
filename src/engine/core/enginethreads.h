#pragma once

#include "common/soundpause.h"
#include "common/wakesignal.h"
#include "engine/modules/enginelocks.h"
#include "engine/modules/stereobuffer.h"
#include <condition_variable>
#include <deque>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_events/juce_events.h>
#include <mutex>
#include <optional>

class jcModule;

/** Lets the message thread stand still while the views follow a change. The message thread itself passes at once; a
    worker that is asked to end stops waiting. No lock of the engine is held meanwhile. */
class MessageThreadHold
{
public:
    MessageThreadHold()
    {
        if (juce::MessageManager::getInstanceWithoutCreating() != nullptr)
            lock.emplace (juce::Thread::getCurrentThread());
    }

    bool wasGained() const { return !lock || lock->lockWasGained(); }

private:
    std::optional<juce::MessageManagerLock> lock;
};

/** Has the message thread do something and waits for it, under no lock of the engine. A host may hold that thread until
    we return: then, or when this thread is asked to end, the action is dropped after a while, and the answer is false.
 */
bool runOnMessageThread (const std::function<void()>& action);

/** A message on its way to the modules. */
struct PlayedMidi
{
    juce::MidiMessage message;
    juce::uint32 moves = 0; ///< of the player's board by then
    bool isAgain = false;   ///< the board says "on" once more
};

/** What the parameter thread does for its engine. */
class ParameterWork
{
public:
    virtual ~ParameterWork() = default;
    virtual void deliverPendingChanges() = 0;
    virtual void deliverMidi (const PlayedMidi& played) = 0;
    virtual void deliverThreadMessage (jcModule& module, const juce::String& name, const juce::var& value,
                                       bool refreshView) = 0;
    virtual void restartWhenWanted() = 0;
    /** False before the first sound: then a change needn't wait for a fade. */
    virtual bool isHeard() const = 0;
    /** Milliseconds of sound that have been played. */
    virtual double getPlayedTime() const = 0;
};

/** Does for the engine what takes too long where it was asked for: MIDI from the audio thread, and parameters whose
    circuits are analysed anew.

    In real time it follows as soon as it can. In an export, where a second of sound may take a hundredth of one, both
    go in step: a piece of sound waits for whatever was asked for before it, and a change that has to wait for a fade
    gets one piece at a time. So nothing depends on how fast the machine is. */
class jParamThread : public juce::Thread, private SoundPause
{
public:
    jParamThread (ParameterWork& workToDo, EngineLocks& engineLocks);

    /** Has the thread look after whatever is pending. Any thread, also the audio thread. */
    void wakeUp();
    /** The same after a while. Only for the work that the thread is at. */
    void wakeUpIn (int milliseconds) { pauseMs = milliseconds; }

    /** Off: real time, the sound waits for nobody. */
    void setInStep (bool shouldBeInStep)
    {
        if (inStep.exchange (shouldBeInStep) != shouldBeInStep)
            wakeUp(); // what waited for its time is due
    }
    /** In step, before a piece of sound: comes back when everything is done that was asked for, or needs that piece to
        go on. */
    void finish();

    /** Queues a message, or replaces the value of the one that waits for the same module and name. */
    void postMessage (jcModule* module, const juce::String& name, const juce::var& value, bool refreshView);
    /** Names and values that wait for a module, the first one first. */
    std::vector<std::pair<juce::String, juce::var>> getQueuedValues (const jcModule& module) const;
    juce::var findQueuedValue (const jcModule* module, const juce::String& name) const;
    juce::var getDeliveringValue (const jcModule* module, const juce::String& name) const;
    /** Drops what waits for a module that is about to go. */
    void dropQueuedModuleMessage (const jcModule* module);

    /** The audio thread's way in: no lock and no memory. What doesn't fit is lost. */
    void postMidi (const juce::MidiMessageMetadata& message, juce::uint32 moves, bool isAgain);
    /** Drops the MIDI that waits. Under the analysis lock. */
    void dropMidi() { midiDropped = midiPosted.load(); }
    /** Hands the modules the MIDI that waits, up to the first program change. On any thread but the audio thread, under
        the analysis lock. */
    void deliverMidiNow();

    void run() override;

private:
    struct Message
    {
        jcModule* module = nullptr;
        juce::String name;
        juce::var value;
        bool refreshView = false;

        bool isFor (const jcModule* m, const juce::String& n) const { return module == m && name == n; }
    };

    static constexpr int longestPauseMs = 1000;

    bool pause() override;
    double getTime() const override { return inStep ? work.getPlayedTime() : juce::Time::getMillisecondCounterHiRes(); }
    std::optional<PlayedMidi> takeMidi (bool leavesProgramChanges);
    void deliverMidi();
    void deliverMessages();

    ParameterWork& work;
    EngineLocks& locks;

    juce::CriticalSection queueLock;
    std::deque<Message> queue;
    Message delivering;

    juce::AbstractFifo midiFifo{ 1024 };
    std::atomic<juce::uint32> midiPosted{ 0 }, midiDropped{ 0 }; ///< messages since the start
    juce::uint32 midiTaken = 0;
    bool isPresetComing = false; ///< by a program change. Under the analysis lock.
    int pauseMs = longestPauseMs;
    std::array<PlayedMidi, 1024> midi;

    WakeSignal calling;
    std::atomic<juce::uint32> asked{ 0 }; ///< calls of wakeUp()
    std::atomic<bool> inStep{ false };
    std::mutex stepLock; ///< guards what stands below it
    std::condition_variable stepMade;
    juce::uint32 served = 0; ///< of the calls
    bool waitsForSound = false, isSoundComing = false, isLate = false;
};

/** Runs modules whose circuits need time without sound coming in, such as a measurement. The engine is silent during
    each run. */
class jFreeRunningSamplePumpThread : public juce::Thread
{
public:
    explicit jFreeRunningSamplePumpThread (EngineLocks& engineLocks);

    void add (jcModule* module);
    void remove (jcModule* module);

    void run() override;

private:
    static constexpr int blockLength = 1024;
    static constexpr double longestRunMs = 10.0;

    std::vector<jcModule*> getModules() const;
    bool isListed (const jcModule* module) const;

    EngineLocks& locks;
    juce::CriticalSection listLock;
    std::vector<jcModule*> modules;
    stereobuffer scratch;
};
