/*
 * Works out the coefficients of a piecewise curve through given points. fitSplineSegments sets the
 * starting values and chord slopes, then has the chosen method fill in the rest. The natural
 * spline solves one system, so a moved point can affect the whole curve, while the Akima variant
 * looks no further than two segments to either side.
 */
#include "dsp/splinesegments.h"

#include <cmath>

std::vector<double> solveTridiagonal (const std::vector<double>& diagonal, const std::vector<double>& offDiagonal,
                                      const std::vector<double>& rightSide)
{
    // LDL' factorisation without pivoting: the systems of a spline are dominated by their diagonal.
    const auto size = diagonal.size();
    std::vector<double> pivots (diagonal), factors (size), result (rightSide);

    // Forward elimination, then division by the pivots, then back substitution. Diagonal {4, 4},
    // coupling {1} and right side {6, 9} give pivots 4 and 3.75 and the result {1, 2}.
    for (size_t j = 1; j < size; ++j)
    {
        factors[j - 1] = offDiagonal[j - 1] / pivots[j - 1];
        pivots[j] -= factors[j - 1] * offDiagonal[j - 1];
        result[j] -= factors[j - 1] * result[j - 1];
    }
    for (size_t j = 0; j < size; ++j)
        result[j] /= pivots[j];
    for (size_t j = size; j-- > 1;)
        result[j - 1] -= factors[j - 1] * result[j];

    return result;
}

namespace
{
using Values = std::vector<double>;
using Segments = std::vector<SplineSegment<double>>;

/** Curvature is zero at both ends. */
void naturalCubicSpline (Segments& segments, const Values& x, const Values& slopes)
{
    const auto count = segments.size();
    Values diagonal, offDiagonal, rightSide;
    // One equation for each inner point makes the slopes of its two segments agree. The last
    // offDiagonal entry would couple to the fixed end, and the solver doesn't read it.
    for (size_t k = 1; k < count; ++k)
    {
        diagonal.push_back (2.0 * (x[k + 1] - x[k - 1]));
        offDiagonal.push_back (x[k + 1] - x[k]);
        rightSide.push_back (3.0 * (slopes[k] - slopes[k - 1]));
    }

    // These are halves of the second derivative, so they serve as a2 directly. Points (0, 0), (1,
    // 1), (2, 0) give -6 / 4 = -1.5 in the middle, and the first segment becomes 1.5 t - 0.5 t^3.
    Values curvature = solveTridiagonal (diagonal, offDiagonal, rightSide);
    curvature.insert (curvature.begin(), 0.0);
    curvature.push_back (0.0);

    for (size_t k = 0; k < count; ++k)
    {
        const double h = x[k + 1] - x[k];
        segments[k].a1 = slopes[k] - (2.0 * curvature[k] + curvature[k + 1]) * h / 3.0;
        segments[k].a2 = curvature[k];
        segments[k].a3 = (curvature[k + 1] - curvature[k]) / (3.0 * h);
    }
}

/** Akima's method with a departure that the sound of the amplifiers rests on: where the neighbouring slopes agree on
    both sides, the segment keeps its own slope instead of the mean of its neighbours', and each segment decides that
    for itself. */
void akimaSlopes (Segments& segments, const Values& x, const Values& slopes)
{
    const auto count = segments.size();
    Values m (2); // m[k + 2] is the slope of segment k
    m.insert (m.end(), slopes.begin(), slopes.end());
    // Two more slopes at either end continue the trend in a straight line, so the end segments
    // have neighbours too. This reads m[3] and therefore needs two segments.
    m[1] = 2.0 * m[2] - m[3];
    m[0] = 3.0 * m[2] - 2.0 * m[3];
    const double last = m[count + 1], beforeLast = m[count];
    m.push_back (2.0 * last - beforeLast);
    m.push_back (3.0 * last - 2.0 * beforeLast);

    for (size_t k = 0; k < count; ++k)
    {
        const double s = m[k + 2];
        const double leftFall = std::abs (m[k + 1] - m[k]), leftRise = std::abs (m[k + 3] - m[k + 2]);
        // The slopes of this segment and the next are equal here, so the right end would come out
        // as s as well, and a2 and a3 can stay 0.
        if (leftFall + leftRise == 0.0)
        {
            segments[k].a1 = s;
            continue;
        }

        // The side whose slopes change less pulls harder: slopes 0, 1, 2, 5 give a weight of 1 / 4
        // and a left slope of 1.25.
        const double leftWeight = leftFall / (leftFall + leftRise);
        const double left = (1.0 - leftWeight) * m[k + 1] + leftWeight * m[k + 2];

        const double rightFall = std::abs (m[k + 2] - m[k + 1]), rightRise = std::abs (m[k + 4] - m[k + 3]);
        // The next segment computes its left slope from the same four values, so the two join
        // smoothly unless both differences are 0. Then each keeps its own slope and the corner
        // stays: slopes 0, 0, 1, 1 remain straight lines.
        double right = s;
        if (rightFall + rightRise != 0.0)
        {
            const double rightWeight = rightFall / (rightFall + rightRise);
            right = (1.0 - rightWeight) * m[k + 2] + rightWeight * m[k + 3];
        }

        const double h = x[k + 1] - x[k];
        segments[k].a1 = left;
        // The cubic that starts with slope left, ends with slope right and rises by s * h, so it
        // meets the next point.
        segments[k].a2 = (3.0 * s - 2.0 * left - right) / h;
        segments[k].a3 = (left + right - 2.0 * s) / (h * h);
    }
}
} // namespace

Segments fitSplineSegments (SegmentKind kind, const Values& x, const Values& y)
{
    if (x.size() < 2)
        return {};

    Segments segments (x.size() - 1);
    Values slopes (segments.size());
    for (size_t k = 0; k < segments.size(); ++k)
    {
        slopes[k] = (y[k + 1] - y[k]) / (x[k + 1] - x[k]);
        segments[k].a0 = y[k];
    }

    // A single segment is a straight line for every kind, which also keeps akimaSlopes from
    // reading a second slope that isn't there.
    if (kind == SegmentKind::linear || segments.size() == 1)
        for (size_t k = 0; k < segments.size(); ++k)
            segments[k].a1 = slopes[k];
    else if (kind == SegmentKind::akima)
        akimaSlopes (segments, x, slopes);
    else
        naturalCubicSpline (segments, x, slopes);

    return segments;
}
