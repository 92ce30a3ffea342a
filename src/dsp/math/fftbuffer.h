#pragma once

#include <memory>
#include <new>
#include <vector>

#include "dsp/math/fftsimd.h"

/** Allocator that puts floats on the boundary the four-lane transform wants. */
struct FftAllocator
{
    using value_type = float;

    float* allocate (std::size_t count)
    {
        if (auto* block = fftAlignedMalloc (count * sizeof (float)))
            return static_cast<float*> (block);

        throw std::bad_alloc();
    }

    void deallocate (float* block, std::size_t) { fftAlignedFree (block); }

    bool operator== (const FftAllocator&) const { return true; }
};

/** Signals and spectra for the four-lane transform. */
using FftBuffer = std::vector<float, FftAllocator>;

struct FftSetupDeleter
{
    void operator() (fftSetup* setup) const { fftDestroySetup (setup); }
};

/** An owned setup of the four-lane transform. */
using FftSetupPointer = std::unique_ptr<fftSetup, FftSetupDeleter>;
