#pragma once

#include <juce_core/juce_core.h>

/** One named value of a control: the copy of a parameter that lives elsewhere, with the range that the skin gives it.
 */
struct ControlMapping
{
    juce::String name;
    juce::var value; ///< a real number, an integer, a text, a block of data, or void
    double fMax = 0, fMin = 0;
    double fTipMin = 0, fTipMax = 0; ///< what the player reads and types; fMin and fMax when both are equal
    double fLog = -1.0;              ///< taper, see applyLogSkew
    bool isInteger = false;
    int iMin = 0, iMax = 0;
};

/** The taper of a knob, from its position to its value, both 0..1: the larger k is, the finer the lower end. Below 0.01
    there is none. */
double applyLogSkew (double x, double k);

/** The way back, from the value to the position. */
double applyInverseLogSkew (double x, double k);
