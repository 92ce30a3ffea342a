#pragma once

#include "dsp/breakpoints.h"

/** Reads a smooth curve through points that are sorted upwards by x. It never leaves the span between two neighbours,
   so what rises from point to point rises everywhere. Beyond the ends it stays level. */
double interpolateMonotone (std::span<const Breakpoint> points, double x);
