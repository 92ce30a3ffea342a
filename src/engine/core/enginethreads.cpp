#include "engine/core/enginethreads.h"

#include "engine/modules/jcmodule.h"

bool runOnMessageThread (const std::function<void()>& action)
{
    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
    {
        action();
        return true;
    }

    struct Errand
    {
        juce::CriticalSection lock;
        bool isDropped = false;
        juce::WaitableEvent isDone;
    };
    const auto sent = std::make_shared<Errand>();
    const bool isPosted = juce::MessageManager::callAsync (
        [sent, &action]
        {
            const juce::ScopedLock lock (sent->lock);
            if (!sent->isDropped)
                action();
            sent->isDone.signal();
        });

    const auto* const thread = juce::Thread::getCurrentThread();
    const auto begin = juce::Time::getMillisecondCounter();
    while (isPosted && juce::Time::getMillisecondCounter() - begin < 3000 &&
           (thread == nullptr || !thread->threadShouldExit()))
        if (sent->isDone.wait (10))
            return true;

    const juce::ScopedLock lock (sent->lock); // once begun, it comes to its end
    sent->isDropped = true;
    return sent->isDone.wait (0);
}

jParamThread::jParamThread (ParameterWork& workToDo, EngineLocks& engineLocks)
    : juce::Thread ("jParamThread"), work (workToDo), locks (engineLocks)
{
}

void jParamThread::postMessage (jcModule* module, const juce::String& name, const juce::var& value, bool refreshView)
{
    {
        const juce::ScopedLock sl (queueLock);
        const auto waiting =
            std::find_if (queue.begin(), queue.end(), [&] (const Message& m) { return m.isFor (module, name); });
        if (waiting != queue.end())
            waiting->value = value;
        else
            queue.push_back ({ module, name, value, refreshView });
    }
    wakeUp();
}

std::vector<std::pair<juce::String, juce::var>> jParamThread::getQueuedValues (const jcModule& module) const
{
    std::vector<std::pair<juce::String, juce::var>> values;
    const juce::ScopedLock sl (queueLock);
    for (const auto& message : queue)
        if (message.module == &module)
            values.emplace_back (message.name, message.value);
    return values;
}

juce::var jParamThread::findQueuedValue (const jcModule* module, const juce::String& name) const
{
    const juce::ScopedLock sl (queueLock);
    for (const auto& message : queue)
        if (message.isFor (module, name))
            return message.value;
    return {};
}

juce::var jParamThread::getDeliveringValue (const jcModule* module, const juce::String& name) const
{
    const juce::ScopedLock sl (queueLock);
    return delivering.isFor (module, name) ? delivering.value : juce::var();
}

void jParamThread::dropQueuedModuleMessage (const jcModule* module)
{
    const juce::ScopedLock sl (queueLock);
    std::erase_if (queue, [module] (const Message& m) { return m.module == module; });
}

void jParamThread::postMidi (const juce::MidiMessageMetadata& message, juce::uint32 moves, bool isAgain)
{
    if (message.numBytes < 1 || message.numBytes > 3) // longer ones need memory
        return;

    {
        const auto place = midiFifo.write (1);
        if (place.blockSize1 == 0)
            return;
        midi[(size_t) place.startIndex1] = { message.getMessage(), moves, isAgain };
    }
    ++midiPosted;
    wakeUp();
}

void jParamThread::run()
{
    useForThisThread();
    while (!threadShouldExit())
    {
        calling.wait (std::exchange (pauseMs, longestPauseMs));
        if (threadShouldExit())
            return;
        const auto calls = asked.load();
        work.deliverPendingChanges();
        deliverMidi();
        deliverMessages();
        work.restartWhenWanted();

        const std::scoped_lock lock (stepLock);
        served = calls;
        stepMade.notify_all();
    }
}

// In step with the sound

void jParamThread::wakeUp()
{
    ++asked;
    calling.wake();
}

void jParamThread::finish()
{
    // A preset may need the message thread, which the host may hold until we return.
    constexpr std::chrono::seconds patience{ 10 };

    std::unique_lock lock (stepLock);
    const auto isDone = [this] { return waitsForSound || served == asked; };
    if (std::exchange (isSoundComing, false)) // else the change began to wait after the last piece
    {
        waitsForSound = false;
        stepMade.notify_all();
    }
    if (isLate)
        isLate = !isDone();
    else
        isLate = !stepMade.wait_for (lock, patience, isDone);
    isSoundComing = waitsForSound;
}

bool jParamThread::pause()
{
    // The host may have stopped in the middle, or other plug-ins take their time.
    constexpr std::chrono::milliseconds glance{ 10 };
    constexpr int longestPause = 200;

    if (!work.isHeard())
        return false;
    if (!inStep)
    {
        juce::Thread::sleep (1);
        return true;
    }

    std::unique_lock lock (stepLock);
    waitsForSound = true;
    isSoundComing = false;
    stepMade.notify_all();
    for (int i = 0; i < longestPause && waitsForSound && inStep && work.isHeard(); ++i)
        stepMade.wait_for (lock, glance);
    if (std::exchange (waitsForSound, false) && work.isHeard())
        inStep = false;
    return true;
}

// What was asked for

/** Takes the next message that is still meant for the modules that play. Under the analysis lock: whoever loads a
   preset drops what was played to the old one. */
std::optional<PlayedMidi> jParamThread::takeMidi (bool leavesProgramChanges)
{
    for (;;)
    {
        int start, count, unused;
        midiFifo.prepareToRead (1, start, count, unused, unused);
        if (count == 0)
            return {};
        const auto played = midi[(size_t) start];
        const bool isDropped = static_cast<int> (midiTaken - midiDropped) < 0;
        if (!isDropped && leavesProgramChanges && played.message.isProgramChange())
            return {};
        midiFifo.finishedRead (1);
        ++midiTaken;
        if (!isDropped)
            return played;
    }
}

void jParamThread::deliverMidiNow()
{
    if (isPresetComing) // the rest is meant for it
        return;
    while (const auto played = takeMidi (true))
        work.deliverMidi (*played);
}

void jParamThread::deliverMidi()
{
    while (!threadShouldExit())
    {
        const juce::ScopedLock analysis (locks.analysis);
        const auto played = takeMidi (false);
        isPresetComing = played && played->message.isProgramChange();
        if (!played)
            return;
        std::optional<juce::ScopedUnlock> noLock;
        if (isPresetComing) // it loads a preset, and waits for the message thread to close the views
            noLock.emplace (locks.analysis);
        work.deliverMidi (*played);
    }
}

void jParamThread::deliverMessages()
{
    while (!threadShouldExit())
    {
        // A netlist stage may take a while to follow. Only this lock is held meanwhile: it keeps the module alive, and
        // blocks go on playing. Whoever deletes a module holds it too, so no message can be on its way to a dead one.
        const juce::ScopedLock analysis (locks.analysis);
        {
            const juce::ScopedLock sl (queueLock);
            if (queue.empty())
                return;
            delivering = std::move (queue.front());
            queue.pop_front();
        }
        // Only this thread writes `delivering`, so it may read it without the lock.
        work.deliverThreadMessage (*delivering.module, delivering.name, delivering.value, delivering.refreshView);

        // Once the lock is free the module may go, and another one take its place in memory.
        const juce::ScopedLock sl (queueLock);
        delivering = {};
    }
}

jFreeRunningSamplePumpThread::jFreeRunningSamplePumpThread (EngineLocks& engineLocks)
    : juce::Thread ("jFreeRunningSamplePumpThread"), locks (engineLocks)
{
    scratch.left.allocate (blockLength);
    scratch.right.allocate (blockLength);
    scratch.channelsInUse = 1;
}

void jFreeRunningSamplePumpThread::add (jcModule* module)
{
    {
        const juce::ScopedLock sl (listLock);
        if (std::find (modules.begin(), modules.end(), module) == modules.end())
            modules.push_back (module);
    }
    notify();
}

void jFreeRunningSamplePumpThread::remove (jcModule* module)
{
    const juce::ScopedLock sl (listLock);
    std::erase (modules, module);
}

std::vector<jcModule*> jFreeRunningSamplePumpThread::getModules() const
{
    const juce::ScopedLock sl (listLock);
    return modules;
}

bool jFreeRunningSamplePumpThread::isListed (const jcModule* module) const
{
    const juce::ScopedLock sl (listLock);
    return std::find (modules.begin(), modules.end(), module) != modules.end();
}

void jFreeRunningSamplePumpThread::run()
{
    while (!threadShouldExit())
    {
        const auto listed = getModules();
        if (listed.empty())
        {
            wait (5000);
            continue;
        }

        for (auto* module : listed)
        {
            const EngineOperation operation (locks);

            // It may be deleted while this thread waits for the locks. Several blocks at a time, since on a busy
            // machine each pause between them may take longer than they do.
            const auto end = juce::Time::getMillisecondCounterHiRes() + longestRunMs;
            while (!threadShouldExit() && isListed (module) && juce::Time::getMillisecondCounterHiRes() < end)
            {
                scratch.left.fill (0.0f);
                module->processBlock (scratch, nullptr, nullptr, nullptr, nullptr, blockLength, 1, true);
            }
        }
        wait (1);
    }
}
