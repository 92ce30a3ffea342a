#include "dsp/fftsimd.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>
#include <numbers>
#include <utility>
#include <vector>

#include <juce_core/juce_core.h>

#include "dsp/fftbuffer.h"
#include "dsp/fftbutterflies.h"
#include "dsp/fftsteps.h"

// How it works: lane i of the vectors holds the samples i, i + 4, i + 8 ... of the signal, so four short transforms of
// a quarter of the length run side by side, and a last radix-4 step across the lanes joins them.
//
// The short transforms begin with as many sequences as they have values, each of length 1. A step of radix r joins
// the sequences j, j + M, j + 2M ... to sequence j of the M that remain. Value k of all sequences stands in row k, side
// by side, so every step reads and writes along the rows, and the result comes out in order. Backward undoes the
// steps from the last to the first.

struct fftSetup
{
    struct Step
    {
        FftSteps::Step join, split;
        int length; // of the sequences that it joins
        int rowSize;
        std::vector<float> twiddles;
    };

    const FftSteps& functions;
    int kind;
    int size;
    int floats; // of a signal and of its spectrum
    std::vector<Step> steps;
    FftBuffer laneTwiddles; // for the step across the lanes, by groups of four bins
};

namespace
{

/** The radices for a length: 5 and 3 first, since only the even ones handle sequences of even length, then at most one
    2 (or, for a power of two, one 8 in place of 2 and 4), then 4. Empty when another prime is left over. */
std::vector<int> findRadices (int length, int kind)
{
    std::vector<int> radices;

    for (int odd : { 5, 3 })
        for (; length % odd == 0; length /= odd)
            radices.push_back (odd);

    int twos = 0;

    for (; length % 2 == 0; length /= 2)
        ++twos;

    if (length != 1)
        return {};

    if (twos % 2 != 0)
    {
        const bool canBeginWith8 = kind == fftReal && radices.empty() && twos >= 3;
        radices.push_back (canBeginWith8 ? 8 : 2);
        twos -= canBeginWith8 ? 3 : 1;
    }

    radices.insert (radices.end(), static_cast<std::size_t> (twos / 2), 4);
    return radices;
}

double angleOf (double turns) { return -2.0 * std::numbers::pi * turns; }

std::vector<float> makeTwiddles (int kind, int radix, int length)
{
    std::vector<float> twiddles;
    const int first = kind == fftReal ? 1 : 0;
    const int end = kind == fftReal ? (length + 1) / 2 : length;

    for (int k = first; k < end; ++k)
    {
        for (int i = 1; i < radix; ++i)
        {
            const double angle = angleOf (static_cast<double> (k) * i / (static_cast<double> (radix) * length));
            twiddles.push_back (static_cast<float> (std::cos (angle)));
            twiddles.push_back (static_cast<float> (std::sin (angle)));
        }
    }

    return twiddles;
}

FftBuffer makeLaneTwiddles (int kind, int size)
{
    FftBuffer twiddles;

    for (int group = 0; group < (kind == fftReal ? size / 8 : size / 4); group += 4)
    {
        for (int i = 1; i < 4; ++i)
        {
            for (int lane = 0; lane < 4; ++lane)
                twiddles.push_back (
                    static_cast<float> (std::cos (angleOf (static_cast<double> (group + lane) * i / size))));

            for (int lane = 0; lane < 4; ++lane)
                twiddles.push_back (
                    static_cast<float> (std::sin (angleOf (static_cast<double> (group + lane) * i / size))));
        }
    }

    return twiddles;
}

/** In a real transform the first two rows are no complex bin but two real terms. What they give across the lanes stands
    in lane 0 of the first four pairs: DC and Nyquist, then the bins at 2/8, 1/8 and 3/8 of the size. */
void joinLanesOfRealTerms (float (&first)[4], float (&last)[4], float* spectrum)
{
    fftButterflies::RealButterfly<4>::forward (first);
    fftButterflies::middleForward (last);
    const float lane0[8] = { first[0], first[3], first[1], first[2], last[0], last[1], last[2], last[3] };

    for (int i = 0; i < 8; ++i)
        spectrum[4 * i] = lane0[i];
}

void splitLanesOfRealTerms (const float (&lane0)[8], float* rows)
{
    float first[4] = { lane0[0], lane0[2], lane0[3], lane0[1] };
    float last[4] = { lane0[4], lane0[5], lane0[6], lane0[7] };
    fftButterflies::RealButterfly<4>::backward (first);
    fftButterflies::middleBackward (last);
    std::copy_n (first, 4, rows);
    std::copy_n (last, 4, rows + 4);
}

void transformForward (const fftSetup& setup, const float* input, float* output, float* work)
{
    const float* source = input;
    float* target = work;
    float* other = output;

    if (setup.kind == fftComplex)
    {
        setup.functions.separateParts (input, output, setup.floats);
        source = output;
    }

    for (const auto& step : setup.steps)
    {
        step.join (source, target, step.length, step.rowSize, step.twiddles.data());
        source = target;
        std::swap (target, other);
    }

    float first[4], last[4];
    std::copy_n (source, 4, first);
    std::copy_n (source + 4, 4, last);
    setup.functions.joinLanes (source, output, setup.floats, setup.laneTwiddles.data());

    if (setup.kind == fftReal)
        joinLanesOfRealTerms (first, last, output);
}

void transformBackward (const fftSetup& setup, const float* input, float* output, float* work)
{
    // The buffers take turns so that the last step writes the output.
    float* source = setup.steps.size() % 2 != 0 ? work : output;
    float* target = setup.steps.size() % 2 != 0 ? output : work;
    float lane0[8];

    for (int i = 0; i < 8; ++i)
        lane0[i] = input[4 * i];

    setup.functions.splitLanes (input, source, setup.floats, setup.laneTwiddles.data());

    if (setup.kind == fftReal)
        splitLanesOfRealTerms (lane0, source);

    for (auto step = setup.steps.rbegin(); step != setup.steps.rend(); ++step)
    {
        step->split (source, target, step->length, step->rowSize, step->twiddles.data());
        std::swap (source, target);
    }

    if (setup.kind == fftComplex)
        setup.functions.interleaveParts (output, output, setup.floats);
}

} // namespace

int fftMinimumSize (int kind)
{
    switch (kind)
    {
        case fftReal:
            return 32;
        case fftComplex:
            return 16;
        default:
            return 1;
    }
}

fftSetup* fftNewSetup (int size, int kind)
{
    static const bool hasWideVectors = juce::SystemStats::hasAVX2() && juce::SystemStats::hasFMA3();
    return fftNewSetupWith (hasWideVectors ? fftStepsForAvx2 : fftStepsForAll, size, kind);
}

fftSetup* fftNewSetupWith (const FftSteps& functions, int size, int kind)
{
    if ((kind != fftReal && kind != fftComplex) || size <= 0 || size % fftMinimumSize (kind) != 0)
        return nullptr;

    const auto radices = findRadices (size / 4, kind);

    if (radices.empty())
        return nullptr;

    const int floats = kind == fftReal ? size : 2 * size;
    std::unique_ptr<fftSetup> setup (new fftSetup{ functions, kind, size, floats, {}, makeLaneTwiddles (kind, size) });
    int length = 1;
    int rowSize = floats;

    for (int radix : radices)
    {
        rowSize /= radix;
        setup->steps.push_back ({ functions.findStep (kind, fftForward, radix, rowSize),
                                  functions.findStep (kind, fftBackward, radix, rowSize), length, rowSize,
                                  makeTwiddles (kind, radix, length) });
        length *= radix;
    }

    return setup.release();
}

void fftDestroySetup (fftSetup* setup) { delete setup; }

void fftTransform (const fftSetup* setup, const float* input, float* output, float* work, int direction)
{
    if (work == nullptr)
        work = static_cast<float*> (
            __builtin_alloca_with_align (static_cast<std::size_t> (setup->floats) * sizeof (float), 512));

    if (direction == fftForward)
        transformForward (*setup, input, output, work);
    else
        transformBackward (*setup, input, output, work);
}

void fftZconvolveAccumulate (const fftSetup* setup, const float* a, const float* b, float* accumulator, float scaling)
{
    // DC and Nyquist share a slot in a real spectrum, but they are two real numbers.
    const float dc = accumulator[0] + a[0] * b[0] * scaling;
    const float nyquist = accumulator[4] + a[4] * b[4] * scaling;
    setup->functions.accumulateProducts (a, b, accumulator, setup->floats, scaling);

    if (setup->kind == fftReal)
    {
        accumulator[0] = dc;
        accumulator[4] = nyquist;
    }
}

void* fftAlignedMalloc (std::size_t bytes) { return ::operator new (bytes, std::align_val_t (64), std::nothrow); }

void fftAlignedFree (void* block) { ::operator delete (block, std::align_val_t (64)); }
