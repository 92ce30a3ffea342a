#include "app/standalone/soundthread.h"

#include "common/childprocess.h"
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

namespace
{
constexpr double pauseBetweenTries = 10; // seconds

/** The service that desktops have for players who may not do it themselves. It could let the thread run before all
    others, too, but only in a program that is ended as soon as a thread works for a fifth of a second without a pause.
    Each thread for which the sound waits counts, so a plug-in that loads its samples would be enough. */
void askRealtimeKit (pid_t thread)
{
    ChildProcess request;
    const juce::String service ("org.freedesktop.RealtimeKit1");
    const auto started =
        request.start ({ "/usr/bin/dbus-send", "--system", "--print-reply", "--reply-timeout=2000", "--dest=" + service,
                         "/" + service.replaceCharacter ('.', '/'), service + ".MakeThreadHighPriorityWithPID",
                         "uint64:" + juce::String (getpid()), "uint64:" + juce::String (thread), "int32:-11" });
    char answer[1000];
    while (started.wasOk() && request.isRunning())
        request.read (answer, sizeof answer, 100);
}

bool runBeforeAllOthers()
{
    rlimit longestWork{}; // somebody else's: plug-ins and the programs that they start would have it, too
    getrlimit (RLIMIT_RTTIME, &longestWork);
    const sched_param first{ 20 };
    return longestWork.rlim_cur == RLIM_INFINITY && sched_setscheduler (0, SCHED_RR | SCHED_RESET_ON_FORK, &first) == 0;
}

double getSeconds (clockid_t clock)
{
    timespec time{};
    clock_gettime (clock, &time);
    return (double) time.tv_sec + 1e-9 * (double) time.tv_nsec;
}
} // namespace

void putThisThreadFirst()
{
    struct Look
    {
        double time = getSeconds (CLOCK_MONOTONIC), worked = getSeconds (CLOCK_THREAD_CPUTIME_ID);
    };
    thread_local Look last;
    thread_local double nextTry = 0;
    thread_local int requests = 4; // RealtimeKit refuses for a while when much was asked for

    const Look now, before = std::exchange (last, now);
    if ((sched_getscheduler (0) & ~SCHED_RESET_ON_FORK) != SCHED_OTHER)
    {
        if (now.worked - before.worked < 0.9 * (now.time - before.time))
            return;
        const sched_param none{};
        sched_setscheduler (0, SCHED_OTHER | SCHED_RESET_ON_FORK, &none);
        nextTry = now.time + pauseBetweenTries;
    }
    if (now.time < nextTry)
        return;
    nextTry = now.time + pauseBetweenTries;
    if (!runBeforeAllOthers() && getpriority (PRIO_PROCESS, 0) >= 0 && requests-- > 0)
        juce::Thread::launch ([thread = gettid()] { askRealtimeKit (thread); });
}
