#pragma once

#include <memory>
#include <new>
#include <vector>

#include "dsp/fftsimd.h"

/** Allocator that puts values on the boundary the four-lane transform wants. */
template <typename T>
struct FftAllocator
{
    using value_type = T;

    T* allocate (std::size_t count)
    {
        if (auto* block = fftAlignedMalloc (count * sizeof (T)))
            return static_cast<T*> (block);

        throw std::bad_alloc();
    }

    void deallocate (T* block, std::size_t) { fftAlignedFree (block); }

    bool operator== (const FftAllocator&) const { return true; }
};

/** Signals and spectra for the four-lane transform. */
using FftBuffer = std::vector<float, FftAllocator<float>>;

struct FftSetupDeleter
{
    void operator() (fftSetup* setup) const { fftDestroySetup (setup); }
};

/** An owned setup of the four-lane transform. */
using FftSetupPointer = std::unique_ptr<fftSetup, FftSetupDeleter>;
