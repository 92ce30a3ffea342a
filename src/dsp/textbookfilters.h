#pragma once

#include <array>

/** The textbook's peak, shelves and passes, out of the bilinear transform. Each kind of filter works out the angles,
    divides by a[0] and brings in its gain by itself: another order would round otherwise, and stored sounds change.

    c is the cosine of the frequency w, in radians per sample. alpha is half the bandwidth: sin w / 2Q. A is the square
    root of a shelf's gain. */
namespace textbook
{
/** H(z) = (b0 + b1/z + b2/z^2) / (a0 + a1/z + a2/z^2). Untouched it passes everything. */
struct Section
{
    std::array<double, 3> b{ 1, 0, 0 }, a{ 1, 0, 0 };
};

/** Any numerator above the poles that passes, peaks and notches share. */
inline Section resonance (const std::array<double, 3>& b, double c, double alpha)
{
    return { b, { 1 + alpha, -2 * c, 1 - alpha } };
}

inline Section lowPass (double c, double alpha) { return resonance ({ (1 - c) / 2, 1 - c, (1 - c) / 2 }, c, alpha); }

inline Section highPass (double c, double alpha)
{
    return resonance ({ (1 + c) / 2, -(1 + c), (1 + c) / 2 }, c, alpha);
}

/** 0 dB at its peak. */
inline Section bandPass (double c, double alpha) { return resonance ({ alpha, 0, -alpha }, c, alpha); }

inline Section notch (double c, double alpha) { return resonance ({ 1, -2 * c, 1 }, c, alpha); }

/** Its gain is alphaAbove / alphaBelow. */
inline Section peak (double c, double alphaAbove, double alphaBelow)
{
    return resonance ({ 1 + alphaAbove, -2 * c, 1 - alphaAbove }, c, alphaBelow);
}

/** The steepness is 2 sqrt(A) alpha, or comes from a slope. */
inline Section lowShelf (double A, double c, double steepness)
{
    return { { A * ((A + 1) - (A - 1) * c + steepness), 2 * A * ((A - 1) - (A + 1) * c),
               A * ((A + 1) - (A - 1) * c - steepness) },
             { (A + 1) + (A - 1) * c + steepness, -2 * ((A - 1) + (A + 1) * c), (A + 1) + (A - 1) * c - steepness } };
}

inline Section highShelf (double A, double c, double steepness)
{
    return { { A * ((A + 1) + (A - 1) * c + steepness), -2 * A * ((A - 1) + (A + 1) * c),
               A * ((A + 1) + (A - 1) * c - steepness) },
             { (A + 1) - (A - 1) * c + steepness, 2 * ((A - 1) - (A + 1) * c), (A + 1) - (A - 1) * c - steepness } };
}

/** t is the tangent of half its bandwidth as an angle. */
inline Section allPass (double c, double t)
{
    const double k = (1 - t) / (1 + t);
    return { { k, -c * (1 + k), 1 }, { 1, -c * (1 + k), k } };
}

inline Section firstOrderLowPass (double pole) { return { { (1 - pole) / 2, (1 - pole) / 2, 0 }, { 1, -pole, 0 } }; }

inline Section firstOrderHighPass (double pole) { return { { (1 + pole) / 2, -(1 + pole) / 2, 0 }, { 1, -pole, 0 } }; }
} // namespace textbook
