#pragma once

#include "common/jlog/jlogrecord.h"
#include <atomic>
#include <deque>
#include <juce_events/juce_events.h>

/** Sends what waits to the log window. It looks for that once; when it isn't there or goes away, the log is over. */
class logThread : public juce::Thread, public juce::DeletedAtShutdown
{
public:
    logThread();
    ~logThread() override;

    void run() override;
    bool isConnected() const { return connected; }
    void connectionIsLost() { connected = false; }

private:
    bool connect (juce::InterprocessConnection& connection);
    bool sendNext (juce::InterprocessConnection& connection);

    std::atomic<bool> connected{ false };
    juce::WeakReference<logThread>::Master masterReference;
    friend class juce::WeakReference<logThread>;
};

/** What the whole program shares. */
struct LogState
{
    juce::CriticalSection lock;
    std::deque<jLogRecord> queue;
    juce::uint32 sequence = 0;
    bool isDisabled = false;
    juce::WeakReference<logThread> thread;
};
LogState& getLogState();
