#pragma once

#include <cstddef>

/** The transform behind convolution: single precision, four lanes at a time, in an order of bins of its own.

    A real transform of N floats gives a spectrum of N floats, a complex one of N pairs (re, im) gives 2N floats.
    Spectra are only multiplied and transformed back, so their bins stay where the transform leaves them: vectors of
    four real parts, each followed by its four imaginary parts. Two floats of a real spectrum have a fixed place:
    float 0 is the DC term, float 4 the Nyquist term; of the other bins, some stand there as their mirror image from
    the upper half. Neither direction scales.

    Signals, spectra and work buffers are aligned to 16 bytes at least. A setup never changes, so threads may share it.
*/
struct fftSetup;

enum FftKind
{
    fftReal = 0,
    fftComplex = 1
};

enum FftDirection
{
    fftForward = 0,
    fftBackward = 1
};

/** The smallest size of a kind: 32 for a real transform, 16 for a complex one. */
int fftMinimumSize (int kind);

/** Null unless the size is a multiple of the smallest one whose quarter has no prime factor but 2, 3 and 5. */
fftSetup* fftNewSetup (int size, int kind);
void fftDestroySetup (fftSetup* setup);

/** Input and output may be the same array. Without a work buffer (as long as a spectrum), one is taken on the stack. */
void fftTransform (const fftSetup* setup, const float* input, float* output, float* work, int direction);

/** accumulator += a * b * scaling, bin by bin. */
void fftZconvolveAccumulate (const fftSetup* setup, const float* a, const float* b, float* accumulator, float scaling);

/** Memory on a 64-byte boundary, or null. */
void* fftAlignedMalloc (std::size_t bytes);
void fftAlignedFree (void* block);
