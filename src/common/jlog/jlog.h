#pragma once

#include <juce_core/juce_core.h>
#include <source_location>

// What a program without a window does, told to a log window on this machine as it happens. Without one the first line
// switches the log off for good, and from then on it costs next to nothing.

enum class LogKind
{
    line = 0,
    scope = 1,
    note = 3,    ///< of the log itself
    problem = 4, ///< a check inside the program that failed
    majorScope = 6
};

/** Tells a line and waits until it is sent, so that the last one before a crash arrives. Any thread. */
void jLogLine (const juce::String& text, LogKind kind = LogKind::line,
               const std::source_location& where = std::source_location::current());

/** Tells something about the log itself, ahead of what waits. */
void jLogNote (const juce::String& text);

/** Tells when a block of code begins and ends; for a major one also how long it took. */
class jLogScope
{
public:
    explicit jLogScope (const juce::String& scopeName, LogKind scopeKind = LogKind::scope,
                        const std::source_location& where = std::source_location::current());
    ~jLogScope();
    jLogScope (const jLogScope&) = delete;
    jLogScope& operator= (const jLogScope&) = delete;

private:
    const juce::String name;
    const LogKind kind;
    const std::source_location place;
    const double startMs = juce::Time::getMillisecondCounterHiRes();
    const juce::int64 startCycles;
};

/** Asks whoever watches what to do about a check that failed: to ignore it once or always, or to quit. The report is in
    the clipboard then. */
void jLogProblem (const juce::String& text, const std::source_location& where = std::source_location::current());
