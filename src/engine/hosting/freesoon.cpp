#include "engine/hosting/freesoon.h"

#include <juce_events/juce_events.h>
#include <map>
#include <vector>

#if JUCE_LINUX
#include <sys/eventfd.h>
#include <unistd.h>
#endif

namespace
{
class Leavers : private juce::AsyncUpdater, private juce::DeletedAtShutdown
{
public:
    ~Leavers() override
    {
        clearSingletonInstance();
        juce::MessageManager::getInstance()->setCurrentThreadAsMessageThread(); // the one that there was has ended
        while (!rounds.empty())
            endRound (rounds.begin()->first);
        things.clear();
    }

    void add (std::shared_ptr<void> thing)
    {
        {
            const juce::ScopedLock sl (lock);
            things.push_back (std::move (thing));
        }
        triggerAsyncUpdate();
    }

    JUCE_DECLARE_SINGLETON (Leavers, false)

private:
    using Things = std::vector<std::shared_ptr<void>>;

    /** Windows that were to close have done so: their messages came first. */
    void handleAsyncUpdate() override
    {
        int round = -1;
#if JUCE_LINUX
        round = eventfd (1, EFD_CLOEXEC); // can be read at once, but the present round doesn't know it
        if (round >= 0)
            juce::LinuxEventLoop::registerFdCallback (round, [this] (int ended) { endRound (ended); });
#endif
        {
            const juce::ScopedLock sl (lock);
            std::swap (rounds[round], things);
        }
        if (round < 0)
            endRound (round);
    }

    void endRound (int round)
    {
        const auto freed = std::move (rounds[round]);
        rounds.erase (round);
#if JUCE_LINUX
        if (round >= 0)
        {
            juce::LinuxEventLoop::unregisterFdCallback (round);
            close (round);
        }
#endif
    }

    juce::CriticalSection lock;
    Things things;
    std::map<int, Things> rounds; ///< by the event that each one waits for
};

JUCE_IMPLEMENT_SINGLETON (Leavers)
} // namespace

void freeSoon (std::shared_ptr<void> thing) { Leavers::getInstance()->add (std::move (thing)); }
