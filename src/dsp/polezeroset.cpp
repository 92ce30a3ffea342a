/*
 * Sorts the poles and zeros of an analog transfer function into an order that sections can take
 * two at a time, and turns roots into polynomials. cancelNearPairs drops poles and zeros that
 * almost coincide, then drains both lists into the paired ones in four passes. Size and distance
 * are judged on the images from imageOfRoot, but the paired lists receive the analog roots
 * themselves.
 */
#include "dsp/polezeroset.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace
{
constexpr double pi = std::numbers::pi;

enum class Kind
{
    complexOnly,
    any
};

/** Takes the eligible root with the smallest value of `rate (image)` out of the list; the first one of equals. */
template <typename Rating>
std::optional<std::complex<double>> takeBest (ComplexList& roots, Kind kind, double sampleRate, const Rating& rate)
{
    auto best = roots.end();
    double bestRating = 0.0;
    for (auto root = roots.begin(); root != roots.end(); ++root)
    {
        const auto image = imageOfRoot (*root, sampleRate);
        if (kind == Kind::complexOnly && image.imag() == 0.0)
            continue;

        // The strict comparison keeps the earlier of two equal ratings, so the order of the input
        // decides ties.
        if (const double rating = rate (image); best == roots.end() || rating < bestRating)
        {
            best = root;
            bestRating = rating;
        }
    }
    if (best == roots.end())
        return {};

    const auto taken = *best;
    roots.erase (best);
    return taken;
}

auto takeLargest (ComplexList& roots, Kind kind, double sampleRate)
{
    // The radius of an image depends on the real part alone, so among stable roots the least
    // damped one comes first, whatever its frequency.
    return takeBest (roots, kind, sampleRate, [] (auto image) { return -std::abs (image); });
}

auto takeNearest (ComplexList& roots, std::complex<double> target, Kind kind, double sampleRate)
{
    const auto centre = imageOfRoot (target, sampleRate);
    return takeBest (roots, kind, sampleRate, [=] (auto image) { return std::abs (image - centre); });
}

void appendConjugates (ComplexList& list, std::complex<double> root)
{
    list.push_back (root);
    list.push_back (std::conj (root));
}

/** Moves the complex roots, the largest first, each with the two roots of the partner list that suit it best. */
void takeConjugatePairs (ComplexList& roots, ComplexList& partners, ComplexList& pairedRoots,
                         ComplexList& pairedPartners, double sampleRate)
{
    while (const auto root = takeLargest (roots, Kind::complexOnly, sampleRate))
    {
        appendConjugates (pairedRoots, *root);

        // Two real partners stand in when no complex one is left. If fewer than two remain, the
        // partner list is then empty, so the gap falls at the end and earlier positions still
        // match.
        if (const auto partner = takeNearest (partners, *root, Kind::complexOnly, sampleRate))
            appendConjugates (pairedPartners, *partner);
        else
            for (int i = 0; i < 2; ++i)
                if (const auto real = takeNearest (partners, *root, Kind::any, sampleRate))
                    pairedPartners.push_back (*real);
    }
}

void takeSingles (ComplexList& roots, ComplexList& partners, ComplexList& pairedRoots, ComplexList& pairedPartners,
                  double sampleRate)
{
    // Any kind will do here because the conjugate passes have already removed the complex roots;
    // one taken here would lose its conjugate.
    while (const auto root = takeLargest (roots, Kind::any, sampleRate))
    {
        pairedRoots.push_back (*root);
        if (const auto partner = takeNearest (partners, *root, Kind::any, sampleRate))
            pairedPartners.push_back (*partner);
    }
}

bool nearlyCancel (std::complex<double> pole, std::complex<double> zero)
{
    const double distance = std::abs (pole - zero), size = std::abs (pole);
    // The tolerance is relative to the pole: at -10000 a zero at -10000.5 cancels, being less than
    // 1 away. Below 20 rad/s a fixed 3 rad/s applies, so -10 and -12.5 cancel too.
    return distance < 1e-4 * (size == 0.0 ? 1.0 : size) || (size < 20.0 && distance < 3.0);
}
} // namespace

std::complex<double> imageOfRoot (std::complex<double> root, double sampleRate)
{
    const double scale = 1.0 / (pi * sampleRate);
    // tanh keeps the radius between exp (-pi) and exp (pi), and the sign of the real part, so
    // stable roots land inside the unit circle. At 48 kHz an imaginary part of pi * 48000 gives
    // tanh (1), an angle of about 0.76 pi.
    return std::polar (std::exp (pi * std::tanh (root.real() * scale)), pi * std::tanh (root.imag() * scale));
}

void poleZeroSet::cancelNearPairs (double sampleRate)
{
    for (auto pole = poles.begin(); pole != poles.end();)
    {
        const auto zero = std::find_if (zeros.begin(), zeros.end(), [=] (auto z) { return nearlyCancel (*pole, z); });
        if (zero == zeros.end())
        {
            ++pole;
            continue;
        }
        // A zero cancels one pole at most: of two equal poles beside a single zero, one stays.
        zeros.erase (zero);
        pole = poles.erase (pole);
    }

    // Conjugates go first because they fill two places at a time. An odd number of single roots
    // ahead of them would split a pair between two sections.
    takeConjugatePairs (poles, zeros, pairedPoles, pairedZeros, sampleRate);
    takeConjugatePairs (zeros, poles, pairedZeros, pairedPoles, sampleRate);
    takeSingles (poles, zeros, pairedPoles, pairedZeros, sampleRate);
    takeSingles (zeros, poles, pairedZeros, pairedPoles, sampleRate);
}

ComplexList polynomialFromRoots (ComplexList& roots)
{
    ComplexList coefficients{ 1.0 };
    const auto count = std::min<size_t> (roots.size(), 2);
    for (size_t i = 0; i < count; ++i)
    {
        // The inserted zero multiplies by the variable, and the loop then subtracts root times the
        // old polynomial. Roots 2 and 3 give {1}, {-2, 1}, {6, -5, 1}. An empty list leaves the
        // constant 1.
        coefficients.insert (coefficients.begin(), 0.0);
        for (size_t k = 0; k + 1 < coefficients.size(); ++k)
            coefficients[k] -= roots[i] * coefficients[k + 1];
    }
    roots.erase (roots.begin(), roots.begin() + (std::ptrdiff_t) count);
    return coefficients;
}

std::complex<double> evaluatePolynomialComplex (const ComplexList& coefficients, std::complex<double> z)
{
    std::complex<double> value;
    // Horner's scheme: {6, -5, 1} at 4 runs through 1, -1 and 2.
    for (auto c = coefficients.rbegin(); c != coefficients.rend(); ++c)
        value = value * z + *c;
    return value;
}
