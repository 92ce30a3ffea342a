#pragma once

#include <vector>

enum class SegmentKind
{
    linear,
    naturalCubic,
    akima
};

/** The curve from one breakpoint to the next: a0 + a1 t + a2 t^2 + a3 t^3, with t measured from the breakpoint. */
template <typename T>
struct SplineSegment
{
    T a0 = 0, a1 = 0, a2 = 0, a3 = 0;

    T valueAt (T t) const { return ((a3 * t + a2) * t + a1) * t + a0; }

    /** The same curve, measured from a breakpoint at t. */
    SplineSegment measuredFrom (T t) const
    {
        return { valueAt (t), (3 * a3 * t + 2 * a2) * t + a1, 3 * a3 * t + a2, a3 };
    }
};

/** The n - 1 segments through n points with increasing, distinct x. */
std::vector<SplineSegment<double>> fitSplineSegments (SegmentKind kind, const std::vector<double>& x,
                                                      const std::vector<double>& y);

/** Solves a symmetric tridiagonal system; `offDiagonal` couples each unknown to the next one. */
std::vector<double> solveTridiagonal (const std::vector<double>& diagonal, const std::vector<double>& offDiagonal,
                                      const std::vector<double>& rightSide);
