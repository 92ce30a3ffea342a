#pragma once

#include <juce_core/juce_core.h>

/** A program that runs beside ours, with all that it writes. Unlike juce::ChildProcess it never takes a crash for an
   end, and nobody has to wait for its next word. */
class ChildProcess
{
public:
    ChildProcess() = default;
    /** Lets it run on. */
    ~ChildProcess();
    ChildProcess (const ChildProcess&) = delete;
    ChildProcess& operator= (const ChildProcess&) = delete;

    /** Once. The first word is the path of the program. */
    [[nodiscard]] juce::Result start (const juce::StringArray& words);

    /** Takes what the program has written to its output and its error output. Waits for it, but not longer than that.
        Returns the number of bytes. */
    int read (char* buffer, int size, int milliseconds);

    bool isRunning();
    /** True once it has ended by itself and was content. A host that takes the ends of all programs for itself doesn't
        let us know. */
    bool hasSucceeded() const { return isOver && wasContent; }
    /** It has no chance to tidy up. */
    void kill();

private:
    void takeEnd (int options);

    int process = -1, output = -1;
    bool isOver = false, wasContent = false;
};
