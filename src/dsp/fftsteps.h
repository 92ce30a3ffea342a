#pragma once

#include "dsp/fftsimd.h"

/** The inner loops of the four-lane transform, as they run fastest on a kind of processor. */
struct FftSteps
{
    /** Joins `radix` sequences to one, or splits them again. `length` is that of the short ones, `rowSize` the floats
        in a row of the long ones. */
    using Step = void (*) (const float* in, float* out, int length, int rowSize, const float* twiddles);
    using LaneStep = void (*) (const float* in, float* out, int floats, const float* twiddles);

    Step (*findStep) (int kind, int direction, int radix, int rowSize);
    LaneStep joinLanes, splitLanes;
    void (*separateParts) (const float* in, float* out, int floats);
    void (*interleaveParts) (const float* in, float* out, int floats);
    void (*accumulateProducts) (const float* a, const float* b, float* sum, int floats, float scaling);
};

extern const FftSteps fftStepsForAll;
extern const FftSteps fftStepsForAvx2;

/** fftNewSetup() chooses the steps by the processor; this leaves the choice to the caller. */
fftSetup* fftNewSetupWith (const FftSteps& functions, int size, int kind);
