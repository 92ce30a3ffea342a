#pragma once

#include <complex>
#include <vector>

using ComplexList = std::vector<std::complex<double>>;

/** The roots of a transfer function: first as they were found, then paired in the order in which sections take them.
    Analog roots are in radians per second, with one root for each conjugate pair; the paired lists hold both. */
struct poleZeroSet
{
    ComplexList poles, zeros, pairedPoles, pairedZeros;

    /** Removes poles and zeros that nearly cancel and moves the others to the paired lists. */
    void cancelNearPairs (double sampleRate);
};

/** Where an analog root goes in the z-plane: close to exp (root / sampleRate) for slow roots, and never past the
    Nyquist angle. */
std::complex<double> imageOfRoot (std::complex<double> root, double sampleRate);

/** The monic polynomial, constant term first, of up to two roots from the front of the list, which are removed. */
ComplexList polynomialFromRoots (ComplexList& roots);

std::complex<double> evaluatePolynomialComplex (const ComplexList& coefficients, std::complex<double> z);
