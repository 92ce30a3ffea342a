/*
 * Walks the segments in order and blends the ends of the first that holds x; fewer than two points
 * return x.
 */
#include "fx/fxpointtable.h"

#include <cstddef>

float lookupBreakpointTable (std::span<const FxPoint> points, float x)
{
    for (std::size_t i = 0; i + 1 < points.size(); ++i)
        if (const auto& a = points[i], &b = points[i + 1]; a.x <= x && x <= b.x)
        {
            const float t = (b.x - x) / (b.x - a.x);
            return (1 - t) * b.y + t * a.y;
        }
    return x;
}
