#pragma once

#include <array>

/** A curve that bends a signal, from -edge to edge. */
struct FxShaperSource
{
    double edge = 1;
    std::array<double, 1024> entries{};
};

/** The thirteen curves of the drive pedals: 0 to 8 clip softly to hard, 9 and 10 differ above and below zero, 11 is a
   grid that limits, 12 a falling step. Any other kind is 0. */
const FxShaperSource& getShaperSource (int kind);
