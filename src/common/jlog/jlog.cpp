/*
 * Puts log lines into a queue that a thread of its own sends to the log window. jLogLine() cuts
 * the text into records, starts that thread when there is none, and then waits for the queue to
 * empty, while jLogNote() puts a note at the front and returns. jLogScope tells a line at each end
 * of a block and raises its thread's depth in between. The lock in the shared state guards the
 * queue and the sequence numbers.
 */
#include "common/jlog/jlog.h"

#include "common/jlog/logthread.h"

#ifdef __x86_64__
#include <x86intrin.h>
#endif

namespace
{
/** A thread that tells something: they are numbered as they come. */
struct Teller
{
    const juce::String name = "T = " + juce::String (count++);
    int depth = 0;

    inline static std::atomic<int> count{ 0 };
};

Teller& getTeller()
{
    // Made when a thread first tells something, so the numbers follow the first messages, not the
    // starts of the threads.
    static thread_local Teller thisThread;
    return thisThread;
}

juce::int64 readCycles()
{
#ifdef __x86_64__
    return (juce::int64) __rdtsc();
#else
    return juce::Time::getHighResolutionTicks();
#endif
}

jLogRecord makeRecord (const juce::String& text, LogKind kind)
{
    jLogRecord record;
    record.depth = getTeller().depth;
    record.kind = kind;
    jLogRecord::write (record.text, text);
    jLogRecord::write (record.thread, getTeller().name);
    return record;
}

// Not to be called with the lock held, since the log thread needs it to take a record out of the
// queue.
void waitUntilSent()
{
    auto& state = getLogState();
    const auto isSent = [&]
    {
        const juce::ScopedLock lock (state.lock);
        return state.queue.empty() || state.thread == nullptr || !state.thread->isConnected();
    };
    // The limit keeps a window that has stopped reading from holding up the program for good.
    for (int i = 0; i < 100000 && !isSent(); ++i)
        juce::Thread::yield();
}

juce::String getScopeWord (LogKind kind) { return kind == LogKind::majorScope ? "Major scope" : "scope"; }
} // namespace

void jLogLine (const juce::String& text, LogKind kind, const std::source_location& where)
{
    constexpr int longestPiece = 150;
    auto& state = getLogState();
    {
        const juce::ScopedLock lock (state.lock);
        if (state.isDisabled)
            return;

        int start = 0;
        // 400 characters become three pieces, from 0, 150 and 300; only the first has the line
        // number, the others -1. An empty text still makes one record.
        do
        {
            auto record = makeRecord (text.substring (start, start + longestPiece), kind);
            record.line = start == 0 ? (int) where.line() : -1;
            const juce::String file (where.file_name());
            std::copy_n (file.toRawUTF8(), std::min (file.getNumBytesAsUTF8(), record.file.size()),
                         record.file.begin());
            record.sequence = state.sequence++;
            state.queue.push_back (record);
            start += longestPiece;
        } while (start < text.length());

        // Still under the lock, so two threads can't both start one. It isn't deleted here because
        // juce::DeletedAtShutdown does that.
        if (state.thread == nullptr)
        {
            state.thread = new logThread();
            state.thread->startThread();
        }
        state.thread->notify();
    }
    waitUntilSent();
}

void jLogNote (const juce::String& text)
{
    auto& state = getLogState();
    const juce::ScopedLock lock (state.lock);
    auto record = makeRecord (text, LogKind::note);
    record.sequence = state.sequence++;
    state.queue.push_front (record);
}

jLogScope::jLogScope (const juce::String& scopeName, LogKind scopeKind, const std::source_location& where)
    : name (scopeName), kind (scopeKind), place (where), startCycles (readCycles())
{
    jLogLine ("-> Entering " + getScopeWord (kind) + "   [ " + name + " ]", kind, place);
    // Raised after the entry line and lowered before the exit line, so both have the same depth.
    ++getTeller().depth;
}

jLogScope::~jLogScope()
{
    // Both clocks are read first, so that making and sending the exit line doesn't count.
    const double milliseconds = juce::Time::getMillisecondCounterHiRes() - startMs;
    const auto cycles = readCycles() - startCycles;
    --getTeller().depth;

    auto text = "<- Leaving " + getScopeWord (kind) + "   [ " + name + " ]";
    if (kind == LogKind::majorScope)
        text << " Time: " << milliseconds << " ms. = " << cycles << " clock cycles.";
    jLogLine (text, kind, place);
}
