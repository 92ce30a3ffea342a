/*
 * Shows a failed check to whoever is there and does what they choose: go on, ignore that place
 * from then on, or quit, which under a debugger becomes a stop in it. Ignored places are
 * remembered by file and line until the program ends. The lock covers only that set and isn't held
 * while the question is open, so other threads can still report.
 */
#include "common/jlog/jlog.h"
#include "common/userdoor.h"

#include <csignal>
#include <juce_gui_basics/juce_gui_basics.h>
#include <set>

void jLogProblem (const juce::String& text, const std::source_location& where)
{
    static juce::CriticalSection lock;
    static std::set<std::pair<juce::String, int>> ignored;
    const auto place = std::make_pair (juce::String (where.file_name()), (int) where.line());
    {
        const juce::ScopedLock sl (lock);
        if (ignored.count (place) > 0)
            return;
    }

    const auto* const thread = juce::Thread::getCurrentThread();
    const auto threadName = thread != nullptr ? thread->getThreadName() : juce::String ("main");
    const auto report = "The program may have encountered a problem in thread " + threadName.quoted() + ":\n" +
                        place.first + " (on line " + juce::String (place.second) + ")\n\n" + text + "\n\n";
    if (!juce::Desktop::getInstance().getDisplays().displays.isEmpty())
        juce::SystemClipboard::copyTextToClipboard (report);

    const bool isWatched = juce::juce_isRunningUnderDebugger();
    if (isWatched && threadName.equalsIgnoreCase ("rt")) // which can't wait for an answer
    {
        std::raise (SIGTRAP);
        return;
    }

    // These are the indices of the buttons below, so both have to keep the same order.
    enum Answer
    {
        ignoreOnce,
        ignoreAlways,
        giveUp
    };
    // Shared with the callback, which may outlive this call. -1 means that there is no answer yet.
    const auto chosen = std::make_shared<std::atomic<int>> (-1);
    const auto answered = std::make_shared<juce::WaitableEvent>();
    askUser ({ "Plugin Scanner",
               report +
                   "\n\nThe text has been copied into the clipboard!\n\nYes = Ignore once\nNo = Ignore always\n"
                   "Cancel = " +
                   (isWatched ? "Debug" : "Quit"),
               { "Yes", "No", "Cancel" } },
             [chosen, answered] (int button)
             {
                 *chosen = std::max (button, (int) ignoreOnce); // closed without an answer
                 answered->signal();
             });
    // The message thread must go on dispatching, or windows would stand still; other threads can
    // simply wait. If the dispatch loop is told to quit, the answer stays -1 and the problem
    // passes as ignored once.
    if (juce::MessageManager::existsAndIsCurrentThread())
        while (*chosen < 0 && juce::MessageManager::getInstance()->runDispatchLoopUntil (20))
            ;
    else
        answered->wait();

    // Giving up without a debugger ends the process on the spot: _Exit() runs no destructors or
    // exit handlers.
    if (*chosen == ignoreAlways)
    {
        const juce::ScopedLock sl (lock);
        ignored.insert (place);
    }
    else if (*chosen == giveUp && isWatched)
        std::raise (SIGTRAP);
    else if (*chosen == giveUp)
        std::_Exit (1);
}
