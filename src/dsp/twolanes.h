#pragma once

#include <emmintrin.h>

/** Two doubles that go through the processor together. */
struct Two
{
    Two() = default;
    Two (__m128d vector) : v (vector) {}
    explicit Two (double both) : v (_mm_set1_pd (both)) {}

    /** From two numbers that stand side by side. */
    static Two load (const double* from) { return _mm_loadu_pd (from); }
    static Two load (const float* from)
    {
        return _mm_cvtps_pd (_mm_castpd_ps (_mm_load_sd (reinterpret_cast<const double*> (from))));
    }

    double first() const { return _mm_cvtsd_f64 (v); }
    double second() const { return _mm_cvtsd_f64 (_mm_unpackhi_pd (v, v)); }

    __m128d v = _mm_setzero_pd();
};

inline Two operator+ (Two a, Two b) { return _mm_add_pd (a.v, b.v); }
inline Two operator- (Two a, Two b) { return _mm_sub_pd (a.v, b.v); }
inline Two operator* (Two a, Two b) { return _mm_mul_pd (a.v, b.v); }
