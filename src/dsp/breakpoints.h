#pragma once

#include <cstddef>
#include <span>

struct breakpoint
{
    double x, y;
};

/** Reads a curve of straight lines between points. The points are sorted by x, upwards or downwards; beyond the ends
    the curve stays level. */
double interpolateBreakpoints (std::span<const breakpoint> points, double x);
