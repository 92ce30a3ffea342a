/*
 * Transforms real signals of 2^bits values to packed spectra and back, by merging ever longer
 * spectra of even and odd samples. The constructor fixes the length and builds the bit reversal
 * and cosine tables, which the transforms only read. Lengths up to 4 are written out; longer ones
 * go through a first pass over groups of four and then bits - 2 merging stages, alternating
 * between the caller's output and the work buffer. The inverse runs the same stages from last to
 * first and ends with the bit reversal.
 */
#include "dsp/fftreal.h"

#include <cmath>
#include <cstddef>
#include <numbers>
#include <utility>

namespace ffft
{

// Stage s merges the spectra of two halves of n = 2^s values each, the even and the odd samples, into one of 2n.
// Stages 0 and 1 are done together with the bit reversal; a table serves the others.
constexpr int firstMergingStage = 2;

template <typename T>
FFTReal<T>::FFTReal (int requestedLength)
{
    // Rounds down: 1000 gives 9 bits and a length of 512, and anything below 2 gives length 1. The
    // limit of 30 keeps both shifts inside an int.
    while (bits < 30 && (2 << bits) <= requestedLength)
        ++bits;

    length = 1 << bits;
    work.resize (static_cast<std::size_t> (length));
    bitReversal.assign (static_cast<std::size_t> (length), 0);

    for (int i = 1; i < length; ++i)
        bitReversal[i] = (bitReversal[i / 2] / 2) | ((i & 1) << (bits - 1));

    for (int stage = firstMergingStage; stage < bits; ++stage)
        for (int i = 0; i < (1 << stage) / 2; ++i)
            cosines.push_back (static_cast<T> (std::cos (i * std::numbers::pi / (1 << stage))));
}

template <typename T>
const T* FFTReal<T>::cosinesOfStage (int stage) const
{
    // Stage s holds 2^(s - 1) cosines, so 2^(s - 1) - 2 stand before it: stage 2 begins at 0,
    // stage 3 at 2, stage 4 at 6.
    return cosines.data() + (1 << (stage - 1)) - (1 << (firstMergingStage - 1));
}

template <typename T>
void FFTReal<T>::doFft (T* f, const T* x)
{
    // The general path handles values in fours, so lengths 1 and 2 can't go through it.
    switch (bits)
    {
        case 0:
            f[0] = x[0];
            break;

        case 1:
            f[0] = x[0] + x[1];
            f[1] = x[0] - x[1];
            break;

        case 2:
            f[1] = x[0] - x[2];
            // The imaginary part of bin 1, positive for x[1] because the sign here is +sin.
            f[3] = x[1] - x[3];
            f[0] = (x[0] + x[2]) + (x[1] + x[3]);
            f[2] = (x[0] + x[2]) - (x[1] + x[3]);
            break;

        default:
            computeFftGeneral (f, x);
            break;
    }
}

template <typename T>
void FFTReal<T>::doIfft (const T* f, T* x)
{
    switch (bits)
    {
        case 0:
            x[0] = f[0];
            break;

        case 1:
            x[0] = f[0] + f[1];
            x[1] = f[0] - f[1];
            break;

        case 2:
            // Bin 3 mirrors bin 1 and isn't stored, so bin 1 counts twice.
            x[0] = (f[0] + f[2]) + 2 * f[1];
            x[2] = (f[0] + f[2]) - 2 * f[1];
            x[1] = (f[0] - f[2]) + 2 * f[3];
            x[3] = (f[0] - f[2]) - 2 * f[3];
            break;

        default:
            computeIfftGeneral (f, x);
            break;
    }
}

template <typename T>
void FFTReal<T>::computeFftGeneral (T* f, const T* x)
{
    // The stages take turns between two buffers, and the last one has to write f.
    T* source = bits % 2 != 0 ? work.data() : f;
    // A length of 8 leaves one stage, so the first pass fills work and the stage writes f. A
    // length of 16 leaves two: f, work, f.
    T* target = bits % 2 != 0 ? f : work.data();

    for (int i = 0; i < length; i += 4)
    {
        // Neighbours in reversed order lie half the length apart, so x0 and x1 are samples 0 and 2
        // of a short signal of four, x2 and x3 samples 1 and 3.
        const T x0 = x[bitReversal[i]], x1 = x[bitReversal[i + 1]];
        const T x2 = x[bitReversal[i + 2]], x3 = x[bitReversal[i + 3]];
        source[i] = (x0 + x1) + (x2 + x3);
        source[i + 1] = x0 - x1;
        source[i + 2] = (x0 + x1) - (x2 + x3);
        source[i + 3] = x2 - x3;
    }

    for (int stage = firstMergingStage; stage < bits; ++stage)
    {
        const int n = 1 << stage, half = n / 2;
        const T* const cosine = cosinesOfStage (stage);

        for (int block = 0; block < length; block += 2 * n)
        {
            const T* const even = source + block;
            const T* const odd = even + n;
            T* const merged = target + block;

            merged[0] = even[0] + odd[0];
            merged[n] = even[0] - odd[0];
            // A quarter turn makes the odd half's last real term purely imaginary, so both terms
            // are simply copied.
            merged[half] = even[half];
            merged[n + half] = odd[half];

            for (int i = 1; i < half; ++i)
            {
                // cosine[half - i] is the sine of i * pi / n. Since i starts at 1, the index stays
                // below half.
                const T c = cosine[i], s = cosine[half - i];
                const T re = odd[i] * c - odd[half + i] * s;
                const T im = odd[i] * s + odd[half + i] * c;
                merged[i] = even[i] + re;
                // Bin n - i comes from the conjugates of the same two inputs, so one rotation
                // serves two bins.
                merged[n - i] = even[i] - re;
                merged[n + i] = im + even[half + i];
                merged[2 * n - i] = im - even[half + i];
            }
        }

        std::swap (source, target);
    }
}

template <typename T>
void FFTReal<T>::computeIfftGeneral (const T* f, T* x)
{
    // The forward stages undone, each giving twice the two halves. x is free until the last step writes it.
    const T* source = f;
    T* target = bits % 2 != 0 ? work.data() : x;
    // Starting this way makes the last stage write work, so the final pass can scatter into x
    // without overwriting what it still reads.
    T* other = bits % 2 != 0 ? x : work.data();

    for (int stage = bits - 1; stage >= firstMergingStage; --stage)
    {
        const int n = 1 << stage, half = n / 2;
        const T* const cosine = cosinesOfStage (stage);

        for (int block = 0; block < length; block += 2 * n)
        {
            const T* const merged = source + block;
            T* const even = target + block;
            T* const odd = even + n;

            even[0] = merged[0] + merged[n];
            odd[0] = merged[0] - merged[n];
            // Doubled to match the sums and differences, which give twice their halves.
            even[half] = 2 * merged[half];
            odd[half] = 2 * merged[n + half];

            for (int i = 1; i < half; ++i)
            {
                const T c = cosine[i], s = cosine[half - i];
                const T re = merged[i] - merged[n - i];
                const T im = merged[n + i] + merged[2 * n - i];
                even[i] = merged[i] + merged[n - i];
                even[half + i] = merged[n + i] - merged[2 * n - i];
                // Rotates back by the angle that the forward stage applied.
                odd[i] = re * c + im * s;
                odd[half + i] = im * c - re * s;
            }
        }

        source = target;
        // Only work and x take turns; f drops out after the first stage and is never written.
        std::swap (target, other);
    }

    for (int i = 0; i < length; i += 4)
    {
        // This pass contributes a factor of 4 and each stage 2, which makes N in total: 4 * 2 = 8
        // for a length of 8.
        const T sum = source[i] + source[i + 2], difference = source[i] - source[i + 2];
        x[bitReversal[i]] = sum + 2 * source[i + 1];
        x[bitReversal[i + 1]] = sum - 2 * source[i + 1];
        x[bitReversal[i + 2]] = difference + 2 * source[i + 3];
        x[bitReversal[i + 3]] = difference - 2 * source[i + 3];
    }
}

// The member bodies are visible only here, so another value type needs its own line to link.
template class FFTReal<float>;
template class FFTReal<double>;

} // namespace ffft
