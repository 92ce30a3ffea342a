/*
 * Runs the thread that sends the queued records to a log window over a socket. run() connects
 * once, which also queues notes about the program, and then sends one record after another until
 * the connection fails or the thread is asked to stop and the queue is empty. At the end it clears
 * the queue and disables the log, so that jLogLine() returns at once.
 */
#include "common/jlog/logthread.h"

#include "common/buildinfo.h"
#include "common/machinesettings.h"
#include <csignal>

namespace
{
constexpr int port = 19741;

class jLogSendInterprocessConnection : public juce::InterprocessConnection
{
public:
    // With true, JUCE calls back on the message thread, which is why the flag behind
    // connectionIsLost() is atomic. The number heads each message, and both ends must use the same
    // one.
    explicit jLogSendInterprocessConnection (logThread& owner)
        : juce::InterprocessConnection (true, 0xf2b49e2c), thread (owner)
    {
    }
    // Has to happen in this class, before its part of the object is gone, as a callback could
    // still arrive.
    ~jLogSendInterprocessConnection() override { disconnect(); }

    void connectionMade() override {}
    void connectionLost() override { thread.connectionIsLost(); }
    void messageReceived (const juce::MemoryBlock&) override {}

private:
    logThread& thread;
};

bool send (juce::InterprocessConnection& connection, const jLogRecord& record)
{
    // The bytes go out as they lie in memory, so a change to jLogRecord changes what the window
    // receives.
    return connection.sendMessage ({ &record, sizeof (record) });
}

/** "Jan 23 2024" */
juce::String getBuildDay()
{
    // The date is a number like 240123: 240123 / 10000 is 24, 2401 % 100 is 1, less one because
    // JUCE counts months from 0, and the rest is day 23.
    const int date = getBuildDate();
    return juce::Time (2000 + date / 10000, date / 100 % 100 - 1, date % 100, 0, 0).formatted ("%b %d %Y");
}
} // namespace

LogState& getLogState()
{
    static LogState state;
    return state;
}

logThread::logThread() : juce::Thread ("logger") {}

logThread::~logThread()
{
    // Comes before the stop, because the thread still sends what is queued when it is asked to
    // end. The stop comes before the lock, which the thread needs to finish.
    jLogNote ("jLog thread shutting down. Messages will end...");
    stopThread (2000);
    auto& state = getLogState();
    const juce::ScopedLock lock (state.lock);
    state.isDisabled = true;
    masterReference.clear();
}

void logThread::run()
{
    // A window that closes while we write must not end the program.
    sigset_t brokenPipe;
    sigemptyset (&brokenPipe);
    sigaddset (&brokenPipe, SIGPIPE);
    // This holds for the log thread alone. Writing to a closed socket then fails as an ordinary
    // error.
    pthread_sigmask (SIG_BLOCK, &brokenPipe, nullptr);

    jLogSendInterprocessConnection connection (*this);
    connected = connect (connection);
    while (sendNext (connection))
        ;

    auto& state = getLogState();
    const juce::ScopedLock lock (state.lock);
    // The empty queue also releases those who still wait in waitUntilSent().
    state.queue.clear();
    state.isDisabled = true;
}

bool logThread::connect (juce::InterprocessConnection& connection)
{
    const auto otherHost = readMachineSetting ("LogHost");
    // This machine gets 100 ms to answer; the host from the settings, if there is one, gets a
    // second.
    if (!connection.connectToSocket ("127.0.0.1", port, 100) &&
        (otherHost.isEmpty() || !connection.connectToSocket (otherHost, port, 1000)))
        return false;

    // Sent directly and not through the queue, so it arrives ahead of the lines that wait there.
    jLogRecord announcement;
    jLogRecord::write (announcement.text, "Sending process: Established connection!");
    if (!send (connection, announcement))
        return false;

    // Each goes ahead of the last one, so they arrive from the end.
    const auto program = juce::File::getSpecialLocation (juce::File::currentApplicationFile).getFullPathName();
    const auto host = juce::File::getSpecialLocation (juce::File::hostApplicationPath).getFullPathName();
    for (const auto& note :
         { "__DATE__: " + getBuildDay(), "STELMAR_APP_BUILD_DATE_STRING: " + juce::String (getBuildDate()),
           "Juce version: " + juce::SystemStats::getJUCEVersion(), juce::String ("Release build"),
           juce::String ("64 bit build"), juce::String ("Linux"),
           "Juce reports OS as: " + juce::SystemStats::getOperatingSystemName(), "currentApplicationFile: " + program,
           "hostApplicationPath: " + host, "User name: " + juce::SystemStats::getLogonName() })
        jLogNote (note);
    return true;
}

/** Waits for something to send. False when the log is over. */
bool logThread::sendNext (juce::InterprocessConnection& connection)
{
    auto& state = getLogState();
    jLogRecord record;
    {
        const juce::ScopedLock lock (state.lock);
        if (!connected)
            return false;
        // A copy: the record stays queued until it is sent, so that waitUntilSent() keeps waiting
        // for it. The queue is looked at before threadShouldExit(), so that a stop doesn't lose
        // what is left.
        if (!state.queue.empty())
            record = state.queue.front();
        else if (threadShouldExit())
            return false;
        else
        {
            // Without this nobody could queue anything during the wait. A notify() that comes just
            // before wait() isn't lost, as the event stays set.
            const juce::ScopedUnlock noLock (state.lock);
            wait (1000);
            return true;
        }
    }
    if (!send (connection, record))
        return false;

    const juce::ScopedLock lock (state.lock);
    // Looked up by number: if note 8 went to the front while 7 was being sent, taking off the
    // front would lose 8 and send 7 twice.
    const auto sent = std::find_if (state.queue.begin(), state.queue.end(),
                                    [&] (const jLogRecord& r) { return r.sequence == record.sequence; });
    if (sent != state.queue.end()) // a note may have gone ahead of it
        state.queue.erase (sent);
    return true;
}
