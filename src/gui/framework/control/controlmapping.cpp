/*
 * Bends a range of 0..1 along an exponential curve, and back.
 */
#include "gui/framework/control/controlmapping.h"

#include <cmath>

double applyLogSkew (double x, double k)
{
    // Negated so that NaN counts as no taper.
    if (!(k >= 0.01))
        return x;
    return juce::jlimit (0.0, 1.0, std::expm1 (k * x) / std::expm1 (k));
}

double applyInverseLogSkew (double x, double k)
{
    if (!(k >= 0.01))
        return x;
    return std::log1p (std::expm1 (k) * x) / k;
}
