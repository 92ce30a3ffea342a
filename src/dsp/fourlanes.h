#pragma once

#include <immintrin.h>

// Code that uses the lanes can be compiled for several processors. Each has types of its own, so that the linker never
// mixes their functions.
#ifdef __AVX2__
inline namespace lanesForAvx2
#else
inline namespace lanesForAll
#endif
{
/** Four floats that go through the processor together. Another processor needs another version of this file alone.
    Memory is aligned to 16 bytes. */
struct Four
{
    static constexpr int width = 4;

    Four() = default;
    Four (__m128 vector) : v (vector) {}
    explicit Four (float all) : v (_mm_set1_ps (all)) {}

    static Four load (const float* from) { return _mm_load_ps (from); }
    static Four loadUnaligned (const float* from) { return _mm_loadu_ps (from); }
    void store (float* to) const { _mm_store_ps (to, v); }

    __m128 v;
};

inline Four operator+ (Four a, Four b) { return _mm_add_ps (a.v, b.v); }
inline Four operator- (Four a, Four b) { return _mm_sub_ps (a.v, b.v); }
inline Four operator* (Four a, Four b) { return _mm_mul_ps (a.v, b.v); }
inline Four operator- (Four a) { return _mm_xor_ps (a.v, _mm_set1_ps (-0.0f)); }

/** Four real parts followed by their imaginary parts, as a spectrum holds them. */
inline void loadParts (const float* from, Four& re, Four& im)
{
    re = Four::load (from);
    im = Four::load (from + 4);
}

inline void storeParts (Four re, Four im, float* to)
{
    re.store (to);
    im.store (to + 4);
}

/** Lane i of vector j becomes lane j of vector i. */
inline void transpose (Four& a, Four& b, Four& c, Four& d) { _MM_TRANSPOSE4_PS (a.v, b.v, c.v, d.v); }

/** (a0 b0 a1 b1) (a2 b2 a3 b3) becomes (a0 a1 a2 a3) (b0 b1 b2 b3). */
inline void deinterleave (Four& first, Four& second)
{
    const __m128 a = _mm_shuffle_ps (first.v, second.v, _MM_SHUFFLE (2, 0, 2, 0));
    second = _mm_shuffle_ps (first.v, second.v, _MM_SHUFFLE (3, 1, 3, 1));
    first = a;
}

inline void interleave (Four& first, Four& second)
{
    const __m128 low = _mm_unpacklo_ps (first.v, second.v);
    second = _mm_unpackhi_ps (first.v, second.v);
    first = low;
}

/** The sum of the four lanes. */
inline float sum (Four a)
{
    const __m128 pairs = _mm_add_ps (a.v, _mm_movehl_ps (a.v, a.v));
    return _mm_cvtss_f32 (_mm_add_ss (pairs, _mm_shuffle_ps (pairs, pairs, 1)));
}

#ifdef __AVX2__
/** Two of them side by side, for long rows. */
struct Eight
{
    static constexpr int width = 8;

    Eight() = default;
    Eight (__m256 vector) : v (vector) {}
    explicit Eight (float all) : v (_mm256_set1_ps (all)) {}

    static Eight load (const float* from) { return _mm256_loadu_ps (from); }
    void store (float* to) const { _mm256_storeu_ps (to, v); }

    __m256 v;
};

inline Eight operator+ (Eight a, Eight b) { return _mm256_add_ps (a.v, b.v); }
inline Eight operator- (Eight a, Eight b) { return _mm256_sub_ps (a.v, b.v); }
inline Eight operator* (Eight a, Eight b) { return _mm256_mul_ps (a.v, b.v); }
inline Eight operator- (Eight a) { return _mm256_xor_ps (a.v, _mm256_set1_ps (-0.0f)); }

/** The same for the next two fours of a spectrum. */
inline void loadParts (const float* from, Eight& re, Eight& im)
{
    const __m256 first = _mm256_loadu_ps (from), second = _mm256_loadu_ps (from + 8);
    re = _mm256_permute2f128_ps (first, second, 0x20);
    im = _mm256_permute2f128_ps (first, second, 0x31);
}

inline void storeParts (Eight re, Eight im, float* to)
{
    _mm256_storeu_ps (to, _mm256_permute2f128_ps (re.v, im.v, 0x20));
    _mm256_storeu_ps (to + 8, _mm256_permute2f128_ps (re.v, im.v, 0x31));
}

using Widest = Eight;
#else
using Widest = Four;
#endif

} // namespace
