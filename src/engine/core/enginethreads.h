#pragma once

#include "engine/modules/enginelocks.h"
#include "engine/modules/stereobuffer.h"
#include <deque>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_events/juce_events.h>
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

/** What the parameter thread does for its engine. */
class ParameterWork
{
public:
    virtual ~ParameterWork() = default;
    virtual void deliverPendingChanges() = 0;
    virtual void deliverMidi (const juce::MidiMessage& message) = 0;
    virtual void deliverMessage (jcModule& module, const juce::String& name, const juce::var& value,
                                 bool refreshView) = 0;
};

/** Does for the engine what takes too long where it was asked for: MIDI from the audio thread, and parameters whose
    circuits are analysed anew. */
class jParamThread : public juce::Thread
{
public:
    jParamThread (ParameterWork& workToDo, EngineLocks& engineLocks);

    /** Queues a message, or replaces the value of the one that waits for the same module and name. */
    void postMessage (jcModule* module, const juce::String& name, const juce::var& value, bool refreshView);
    juce::var findQueuedValue (const jcModule* module, const juce::String& name) const;
    juce::var getDeliveringValue (const jcModule* module, const juce::String& name) const;
    /** Drops what waits for a module that is about to go. */
    void forgetModule (const jcModule* module);

    /** The audio thread's way in: no lock and no memory. What doesn't fit is lost. */
    void postMidi (const juce::uint8* data, int size);
    /** Drops the MIDI that waits. Under the analysis lock. */
    void dropMidi() { midiDropped = midiPosted.load(); }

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

    void deliverMidi();
    void deliverMessages();

    ParameterWork& work;
    EngineLocks& locks;

    juce::CriticalSection queueLock;
    std::deque<Message> queue;
    Message delivering;

    using ShortMessage = std::array<juce::uint8, 3>;
    juce::AbstractFifo midiFifo{ 1024 };
    std::atomic<juce::uint32> midiPosted{ 0 }, midiDropped{ 0 }; ///< messages since the start
    juce::uint32 midiTaken = 0;
    std::array<ShortMessage, 1024> midi;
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
