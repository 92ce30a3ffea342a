#pragma once

#include <cstddef>
#include <span>

struct Breakpoint
{
    double x, y;
};

/** Reads a curve of straight lines between points. The points are sorted by x, upwards or downwards; beyond the ends
    the curve stays level. */
double interpolateBreakpoints (std::span<const Breakpoint> points, double x);
