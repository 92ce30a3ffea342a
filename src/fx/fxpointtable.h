#pragma once

#include <span>

struct FxPoint
{
    float x, y;
};

/** Reads a table of straight lines between points with rising x. Outside the table the answer is x itself. */
float lookupBreakpointTable (std::span<const FxPoint> points, float x);
