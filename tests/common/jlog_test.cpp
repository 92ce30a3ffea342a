// The log of a program without a window, and the window that it tells.

#include "common/jlog/jlogrecord.h"

#include <cstring>
#include <gtest/gtest.h>
#include <juce_events/juce_events.h>

namespace
{
// The window's end of the log. It listens on the port where the log looks for its window, gathers
// the records that arrive on the connection's thread, and hands them over through take().
class LogWindow : private juce::InterprocessConnectionServer
{
public:
    LogWindow()
    {
        for (int i = 0; i < 100 && !isOpen; ++i) // another checkout may be testing its own
            if (isOpen = beginWaitingForSocket (19741, "127.0.0.1"); !isOpen)
                juce::Thread::sleep (100);
    }
    ~LogWindow() override { close(); }

    void close()
    {
        // The server's thread sets line in createConnectionObject(), so it must have stopped
        // before line is cleared.
        stop();
        line = nullptr;
    }

    /** Waits for the records that came up to now and a number of further ones. */
    std::vector<jLogRecord> take (size_t count)
    {
        for (int i = 0; i < 500; ++i)
        {
            {
                const juce::ScopedLock sl (lock);
                // All records are handed over, even if more than count have come, so the tests
                // check the exact size themselves.
                if (records.size() >= count)
                    return std::exchange (records, {});
            }
            juce::Thread::sleep (10);
        }
        // After 500 rounds of 10 ms, about five seconds, the empty result makes the caller's check
        // of the size fail.
        return {};
    }

    bool isOpen = false;

private:
    struct Connection : juce::InterprocessConnection
    {
        // With false the callbacks come on the connection's own thread, as no message loop runs
        // here. That is why records needs the lock.
        explicit Connection (LogWindow& w) : juce::InterprocessConnection (false, 0xf2b49e2c), window (w) {}
        // Disconnects while this class is still whole, so that no callback reaches a
        // half-destroyed object.
        ~Connection() override { disconnect(); }
        void connectionMade() override {}
        void connectionLost() override {}
        void messageReceived (const juce::MemoryBlock& message) override
        {
            jLogRecord record;
            // A message of another size leaves the function here, before the copy could read past
            // its end.
            ASSERT_EQ (message.getSize(), 548u);
            std::memcpy (static_cast<void*> (&record), message.getData(), sizeof (record));
            const juce::ScopedLock sl (window.lock);
            window.records.push_back (record);
        }
        LogWindow& window;
    };

    juce::InterprocessConnection* createConnectionObject() override
    {
        if (line != nullptr) // another program that is running here looks for its window
            return nullptr;
        // The server only works with the pointer; line owns the connection.
        line = std::make_unique<Connection> (*this);
        return line.get();
    }

    juce::CriticalSection lock;
    std::vector<jLogRecord> records;
    std::unique_ptr<Connection> line;
};
} // namespace

TEST (Log, ReachesItsWindowAndEndsWithIt)
{
    LogWindow window;
    ASSERT_TRUE (window.isOpen);

    jLogLine (juce::String::repeatedString ("x", 400));
    // Eleven records introduce the program, and the 400 letters follow in three pieces of 150, 150
    // and 100. Only the first piece carries a line number.
    auto records = window.take (14);
    ASSERT_EQ (records.size(), 14u);
    EXPECT_STREQ (records[0].text.data(), "Sending process: Established connection!");
    EXPECT_TRUE (juce::String (records[1].text.data()).startsWith ("User name: "));
    EXPECT_TRUE (juce::String (records[10].text.data()).startsWith ("__DATE__: "));
    const int letters[] = { 150, 150, 100 };
    for (size_t i = 0; i < 3; ++i)
    {
        const auto& record = records[11 + i];
        EXPECT_EQ (juce::String::fromUTF8 (record.text.data()).length(), letters[i]);
        EXPECT_EQ (record.line > 0, i == 0);
        EXPECT_EQ (record.sequence, i);
        EXPECT_STREQ (record.thread.data(), "T = 0");
    }

    {
        const jLogScope outer ("work", LogKind::majorScope);
        jLogLine ("inside", LogKind::line);
    }
    records = window.take (3);
    ASSERT_EQ (records.size(), 3u);
    EXPECT_STREQ (records[0].text.data(), "-> Entering Major scope   [ work ]");
    EXPECT_EQ (records[1].depth, records[0].depth + 1);
    EXPECT_EQ (records[2].depth, records[0].depth);
    EXPECT_TRUE (juce::String (records[2].text.data()).endsWith (" clock cycles."));

    window.close();
    const auto begin = juce::Time::getMillisecondCounter();
    for (int i = 0; i < 100; ++i)
        jLogLine ("nobody listens");
    // Without a window, a line may not wait for one: 30 ms each would already use up the time.
    EXPECT_LT (juce::Time::getMillisecondCounter() - begin, 3000u);
}
