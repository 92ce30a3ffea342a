#include "app/standalone/soundthread.h"

#include "common/childprocess.h"
#include <csignal>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

namespace
{
constexpr int priority = 20; ///< more than RealtimeKit gives nobody

void giveWay (int)
{
    const sched_param none{};
    sched_setscheduler (0, SCHED_OTHER | SCHED_RESET_ON_FORK, &none);
}

/** A thread that never pauses, since its sound server has gone, say, would hold up everything else: the system warns it
    after this time. After the longest one it ends the program. */
void limitTime (rlim_t longest)
{
    constexpr rlim_t warning = 100000; // microseconds
    std::signal (SIGXCPU, giveWay);
    rlimit limit{};
    getrlimit (RLIMIT_RTTIME, &limit);
    limit.rlim_max = std::min (limit.rlim_max, longest);
    limit.rlim_cur = std::min (limit.rlim_cur, warning);
    setrlimit (RLIMIT_RTTIME, &limit);
}

/** The service that desktops have for players who may not do it themselves. */
void askRealtimeKit (pid_t thread)
{
    limitTime (200000); // it takes no more
    ChildProcess request;
    const juce::String service ("org.freedesktop.RealtimeKit1");
    const auto started = request.start ({ "/usr/bin/dbus-send", "--system", "--print-reply", "--reply-timeout=2000",
                                          "--dest=" + service, "/" + service.replaceCharacter ('.', '/'),
                                          service + ".MakeThreadRealtimeWithPID", "uint64:" + juce::String (getpid()),
                                          "uint64:" + juce::String (thread), "uint32:" + juce::String (priority) });
    char answer[1000];
    while (started.wasOk() && request.isRunning())
        request.read (answer, sizeof answer, 100);
}
} // namespace

void putThisThreadFirst()
{
    constexpr int mostTries = 4; // RealtimeKit refuses for a while when much was asked for
    thread_local int tries = mostTries;
    if ((sched_getscheduler (0) & ~SCHED_RESET_ON_FORK) != SCHED_OTHER)
        tries = mostTries;
    else if (tries > 0)
    {
        --tries;
        limitTime (RLIM_INFINITY);
        const sched_param first{ priority };
        if (sched_setscheduler (0, SCHED_RR | SCHED_RESET_ON_FORK, &first) != 0)
            juce::Thread::launch ([thread = gettid()] { askRealtimeKit (thread); });
    }
}
