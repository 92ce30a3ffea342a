#pragma once

#include <cerrno>
#include <ctime>
#include <semaphore.h>

/** Wakes a thread without a lock: the audio thread may call, and never waits for the one that it wakes. */
class WakeSignal
{
public:
    WakeSignal() { sem_init (&calls, 0, 0); }
    ~WakeSignal() { sem_destroy (&calls); }
    WakeSignal (const WakeSignal&) = delete;
    WakeSignal& operator= (const WakeSignal&) = delete;

    void wake() { sem_post (&calls); }

    /** Comes back once somebody has called since the last time, or after a while. */
    void wait (int milliseconds)
    {
        timespec end{};
        clock_gettime (CLOCK_MONOTONIC, &end);
        end.tv_sec += milliseconds / 1000;
        end.tv_nsec += milliseconds % 1000 * 1000000L;
        if (end.tv_nsec >= 1000000000L)
        {
            ++end.tv_sec;
            end.tv_nsec -= 1000000000L;
        }
        while (sem_clockwait (&calls, CLOCK_MONOTONIC, &end) != 0 && errno == EINTR) {}
        while (sem_trywait (&calls) == 0) {} // one waking serves all of them
    }

private:
    sem_t calls;
};
