/*
 * On POSIX systems this holds flock locks through a descriptor that stays open as long as the
 * object, so its closing gives the lock back. On Windows nothing is locked and each request
 * answers false. An object is good for one request, because lock() expects no handle from before.
 */
#include "common/filelock.h"

#if JUCE_WINDOWS

FileLock::~FileLock() = default;
bool FileLock::share (const juce::File&) { return false; }
bool FileLock::own (const juce::File&) { return false; }
bool FileLock::own (const juce::File&, int) { return false; }
bool FileLock::tryToOwn (const juce::File&) { return false; }

#else

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

FileLock::~FileLock()
{
    if (handle >= 0)
        close (handle);
}

bool FileLock::share (const juce::File& file) { return lock (file, LOCK_SH); }
bool FileLock::own (const juce::File& file) { return lock (file, LOCK_EX); }
bool FileLock::tryToOwn (const juce::File& file) { return lock (file, LOCK_EX | LOCK_NB); }

bool FileLock::own (const juce::File& file, int longestMs)
{
    bool isOwned = tryToOwn (file);
    // Only a lock held elsewhere is worth another try; a failed open ends this at once. With
    // longestMs 50 it sleeps at 0, 20 and 40, so 60 ms in all.
    for (int waited = 0; !isOwned && errno == EWOULDBLOCK && waited < longestMs; waited += 20)
    {
        juce::Thread::sleep (20);
        // The file is open since tryToOwn(), so only the flock is repeated.
        isOwned = flock (handle, LOCK_EX | LOCK_NB) == 0;
    }
    return isOwned;
}

bool FileLock::lock (const juce::File& file, int operation)
{
    jassert (handle < 0);
    handle = open (file.getFullPathName().toRawUTF8(), O_RDONLY | O_CLOEXEC);

    int result = -1;
    // A signal can interrupt a flock that waits, which says nothing about the lock, so it is asked
    // again.
    do
        result = handle >= 0 ? flock (handle, operation) : -1;
    while (result != 0 && errno == EINTR && handle >= 0);
    return result == 0;
}

#endif
