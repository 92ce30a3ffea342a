/*
 * Finds the two points around x and blends them with a cubic that matches a slope at each end.
 */
#include "dsp/monotonecurve.h"

#include <algorithm>

/** The slope at an inner point: the weighted harmonic mean of its neighbours', flat at a turning point. */
static double getInnerSlope (const Breakpoint& a, const Breakpoint& b, const Breakpoint& c)
{
    const double h1 = b.x - a.x, h2 = c.x - b.x;
    const double s1 = (b.y - a.y) / h1, s2 = (c.y - b.y) / h2;
    if (s1 * s2 <= 0)
        return 0;
    // Neither slope is 0 here. With equal distances, slopes of 1 and 3 give 6 / (3 + 1) = 1.5,
    // nearer the flatter one.
    const double w1 = 2 * h2 + h1, w2 = h2 + 2 * h1;
    return (w1 + w2) / (w1 / s1 + w2 / s2);
}

double interpolateMonotone (std::span<const Breakpoint> points, double x)
{
    // The negated test sends NaN here too. There must be at least one point.
    if (!(x > points.front().x))
        return points.front().y;
    if (x >= points.back().x)
        return points.back().y;

    // x now lies strictly inside the ends, so next has a point before it.
    const auto next = std::upper_bound (points.begin(), points.end(), x,
                                        [] (double value, const Breakpoint& point) { return value < point.x; });
    const auto &a = next[-1], &b = *next;
    const double h = b.x - a.x, secant = (b.y - a.y) / h;
    const bool isFirst = next - 1 == points.begin(), isLast = next + 1 == points.end();
    const double slopeA = isFirst ? secant : getInnerSlope (next[-2], a, b);
    const double slopeB = isLast ? secant : getInnerSlope (a, b, next[1]);

    const double t = (x - a.x) / h, u = 1 - t;
    return u * u * ((1 + 2 * t) * a.y + t * h * slopeA) + t * t * ((1 + 2 * u) * b.y - u * h * slopeB);
}
