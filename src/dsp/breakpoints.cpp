/*
 * Interpolates linearly in a list of points, which must not be empty.
 */
#include "dsp/breakpoints.h"

double interpolateBreakpoints (std::span<const Breakpoint> points, double x)
{
    const double direction = points.front().x <= points.back().x ? 1.0 : -1.0;
    if (direction * (x - points.front().x) <= 0.0)
        return points.front().y;

    // The point before lies strictly short of x, so b.x - a.x is never 0, even where points share
    // an x.
    for (std::size_t i = 1; i < points.size(); ++i)
        if (direction * (points[i].x - x) >= 0.0)
        {
            const auto &a = points[i - 1], &b = points[i];
            return a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x);
        }
    return points.back().y;
}
