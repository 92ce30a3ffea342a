#pragma once

// Counts what a thread allocates while it must not. To be included by one file of a test program.

#include <atomic>
#include <cstdlib>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define CORVANE_COUNTS_ALLOCATIONS 0
#else
#define CORVANE_COUNTS_ALLOCATIONS 1
#endif

namespace allocationtrap
{
inline thread_local bool isSet = false;
inline std::atomic<int> allocations{ 0 };
} // namespace allocationtrap

#if CORVANE_COUNTS_ALLOCATIONS
// Everything that allocates ends in one of these.
extern "C"
{
    void* __libc_malloc (size_t);
    void* __libc_calloc (size_t, size_t);
    void* __libc_realloc (void*, size_t);

    [[gnu::visibility ("default")]] void* malloc (size_t size)
    {
        allocationtrap::allocations += allocationtrap::isSet;
        return __libc_malloc (size);
    }
    [[gnu::visibility ("default")]] void* calloc (size_t count, size_t size)
    {
        allocationtrap::allocations += allocationtrap::isSet;
        return __libc_calloc (count, size);
    }
    [[gnu::visibility ("default")]] void* realloc (void* data, size_t size)
    {
        allocationtrap::allocations += allocationtrap::isSet;
        return __libc_realloc (data, size);
    }
}
#endif
