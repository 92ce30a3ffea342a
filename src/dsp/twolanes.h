#pragma once

#include <cstring>

/** Two doubles that go through the processor together. */
struct Two
{
    using Vector = double __attribute__ ((vector_size (16)));

    Two() = default;
    Two (Vector vector) : v (vector) {}
    explicit Two (double both) : v{ both, both } {}
    Two (double first, double second) : v{ first, second } {}

    /** From two numbers that stand side by side. */
    static Two load (const double* from)
    {
        Vector v;
        std::memcpy (&v, from, sizeof v);
        return v;
    }

    static Two load (const float* from)
    {
        float __attribute__ ((vector_size (8))) v;
        std::memcpy (&v, from, sizeof v);
        return __builtin_convertvector(v, Vector);
    }

    void store (double* to) const { std::memcpy (to, &v, sizeof v); }

    double first() const { return v[0]; }
    double second() const { return v[1]; }

    Vector v{};
};

inline Two operator+ (Two a, Two b) { return a.v + b.v; }
inline Two operator- (Two a, Two b) { return a.v - b.v; }
inline Two operator* (Two a, Two b) { return a.v * b.v; }
