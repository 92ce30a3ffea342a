/*
 * Designs the poles and zeros of an analog elliptic low pass. design() turns the rolloff into a
 * selectivity, from which the zero frequencies follow; these and the ripple give a polynomial,
 * whose quadratic factors become pole pairs. Each pair joins one zero frequency in the layout, and
 * an odd order adds a real pole. The last design is kept and returned again for the same
 * arguments.
 */
#include "dsp/filterdesign.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace
{
constexpr double pi = std::numbers::pi;
using Values = std::vector<double>;

/** First kind, by the arithmetic-geometric mean, for the modulus k. */
double completeEllipticIntegral (double k)
{
    double a = std::sqrt (1.0 - k * k), g = 1.0, previous = 1.0 - a;
    while (true)
    {
        // g is the arithmetic and a the geometric mean; the new a needs the old g, so g changes
        // last.
        const double difference = (g - a) / 2.0, mean = (g + a) / 2.0;
        a = std::sqrt (a * g);
        // The gap shrinks until rounding stops it, which ends the loop. For k = 0 it is 0 at once,
        // and the result is pi / 2.
        if (!(previous > difference))
            return pi / 2.0 / mean;
        previous = difference;
        g = mean;
    }
}

/** Where the response of the stopband is zero, in rad/s. */
Values findZeroFrequencies (int order, double selectivity)
{
    // The selectivity must be above 1, or the modulus leaves its range.
    const double K = completeEllipticIntegral (1.0 / selectivity);
    const double KPrime = completeEllipticIntegral (std::sqrt (1.0 - 1.0 / (selectivity * selectivity)));
    const double q = std::exp (-pi * KPrime / K);

    Values frequencies;
    for (int i = 1; i <= order / 2; ++i)
    {
        // Order 4 gives pi/8 and 3 pi/8, order 5 gives pi/5 and 2 pi/5. Order 1 has no zeros of
        // this kind.
        const double v = (2 * i - 1 + order % 2) * pi / (2.0 * order);
        double sum = std::sqrt (q) * std::sin (v) / (1.0 - q);
        double w = std::sqrt (q);
        // Adds terms of the series until their weight, a rising power of q, falls below 1e-7.
        for (int j = 1; w >= 1e-7; ++j)
        {
            w = std::pow (q, j + 0.5);
            sum += std::sin ((2 * j + 1) * v) * w / (1.0 - w * w);
        }
        frequencies.push_back (K / (2.0 * pi * sum));
    }
    return frequencies;
}

/** The coefficients of (x + s1)(x + s2)..., constant term first. */
Values expandRootProduct (const Values& roots)
{
    Values b{ 1.0 };
    for (const double s : roots)
    {
        b.push_back (0.0);
        // Runs downwards so that b[k - 1] is still the old value. The roots 2 and 3 give 6, 5, 1.
        for (size_t k = b.size() - 1; k > 0; --k)
            b[k] = b[k - 1] + s * b[k];
        b[0] *= s;
    }
    return b;
}

/** The poles belong to this polynomial in a variable that is scaled by 10 and shifted; leading coefficient first. */
Values characteristicPolynomial (int order, double ripple, const Values& zeroFrequencies)
{
    const bool odd = order % 2 == 1;
    Values roots, scaledSquares;
    if (odd)
    {
        roots.push_back (1.0);
        scaledSquares.push_back (-10.0);
    }
    // Each zero counts twice, so that both products reach the degree of the order: 1 + 2 x 2 for
    // order 5.
    for (int twice = 0; twice < 2; ++twice)
        for (auto w = zeroFrequencies.rbegin(); w != zeroFrequencies.rend(); ++w)
        {
            // Stays between 0 and 1, as the zeros lie above 1 rad/s.
            const double square = 1.0 - 1.0 / (*w * *w);
            roots.push_back (std::sqrt (square));
            scaledSquares.push_back (-10.0 * square);
        }

    const auto a = expandRootProduct (roots), p = expandRootProduct (scaledSquares);
    Values polynomial ((size_t) order + 1);
    for (int k = 0; k <= order; ++k)
    {
        // Squares the even part of a; an odd order has no term of the highest power in it.
        const int evenEnd = order / 2 * 2;
        double sum = 0.0;
        for (int j = std::max (0, 2 * k - evenEnd); j <= std::min (2 * k, evenEnd); ++j)
            if (j % 2 == 0)
                sum += a[(size_t) j] * a[(size_t) (2 * k - j)];

        // The roots of p already carry the factor 10; the power of 10 brings the squared part to
        // the same variable. The index turns the order round, to leading coefficient first.
        polynomial[(size_t) (order - k)] =
            (odd ? -1.0 : 1.0) * p[(size_t) k] + ripple * ripple * std::pow (10.0, order - k) * sum;
    }
    return polynomial;
}

struct QuadraticFactor
{
    double p, q; ///< y^2 + p y + q
};

/** Splits a polynomial into quadratic factors by Bairstow's method. `root` becomes the root that an odd degree leaves,
    or 0. */
std::vector<QuadraticFactor> extractQuadraticFactors (Values a, double& root)
{
    constexpr int maxRounds = 1000; // the designs in use need a few dozen in all

    // A copy, because a[0] itself becomes 1 in the first pass of the loop.
    const double leading = a[0];
    for (auto& coefficient : a)
        coefficient /= leading;

    std::vector<QuadraticFactor> factors;
    size_t degree = a.size() - 1;
    for (; degree > 2; degree -= 2)
    {
        double p = 0.0, q = 0.0;
        Values b (degree + 1), c (degree);
        for (int round = 0; round < maxRounds; ++round)
        {
            // b is the polynomial divided by y^2 + p y + q, with the remainder in its last two
            // entries; c divides once more and tells how that remainder changes with p and q. The
            // step below is Newton's, towards a remainder of 0.
            b[0] = c[0] = 1.0;
            b[1] = a[1] - p;
            c[1] = b[1] - p;
            for (size_t i = 2; i <= degree; ++i)
                b[i] = a[i] - p * b[i - 1] - q * b[i - 2];
            for (size_t i = 2; i < degree; ++i)
                c[i] = b[i] - p * c[i - 1] - q * c[i - 2];

            const double cross = c[degree - 1] - b[degree - 1];
            double determinant = c[degree - 2] * c[degree - 2] - c[degree - 3] * cross;
            // Keeps the step finite where the equations have no single solution; the next rounds
            // go on from there.
            if (determinant == 0.0)
                determinant = 0.001;
            const double dp = (b[degree - 1] * c[degree - 2] - b[degree] * c[degree - 3]) / determinant;
            const double dq = (b[degree] * c[degree - 2] - b[degree - 1] * cross) / determinant;
            p += dp;
            q += dq;
            if (std::abs (dp + dq) < 1e-6)
                break;
        }

        factors.push_back ({ p, q });
        // Divides the factor out in place, upwards, as each entry needs the new ones before it.
        // y^3 + 7y^2 + 14y + 8 without y^2 + 3y + 2 leaves y + 4, and so the root -4.
        a[1] -= p;
        for (size_t i = 2; i + 2 <= degree; ++i)
            a[i] -= p * a[i - 1] + q * a[i - 2];
    }

    if (degree == 2)
        factors.push_back ({ a[1], a[2] });
    root = degree == 1 ? -a[1] : 0.0;
    return factors;
}
} // namespace

const poleZeroLayout& ellipticAnalogPrototype::design (int order, double rippleDb, double rolloff)
{
    // Compares the arguments as given, before they are limited. The reference leads to the one
    // layout of this object, which the next different design overwrites.
    if (order == cachedOrder && rippleDb == cachedRippleDb && rolloff == cachedRolloff)
        return layout;
    cachedOrder = order;
    cachedRippleDb = rippleDb;
    cachedRolloff = rolloff;

    const int n = std::clamp (order, 1, poleZeroLayout::maxOrder);
    const double usedRippleDb = std::max (rippleDb, 1e-4); // without any ripple the filter would not attenuate
    // A ripple of 1 dB gives about 0.509.
    const double ripple = std::sqrt (std::pow (10.0, 0.1 * usedRippleDb) - 1.0);
    // The selectivity stays above 1 even at the lowest rolloff; a rolloff of 1 gives 6.
    const auto zeroFrequencies =
        findZeroFrequencies (n, 5.0 * std::exp (std::clamp (rolloff, -10.0, 10.0) - 1.0) + 1.0);

    double realRoot = 0.0;
    const auto factors = extractQuadraticFactors (characteristicPolynomial (n, ripple, zeroFrequencies), realRoot);

    // F, E and the root undo the scale of the polynomial's variable.
    layout.clear();
    for (size_t l = 0; l < zeroFrequencies.size(); ++l)
    {
        constexpr double square = 4.0 * pi * pi;
        // A tenth of the polynomial's variable stands for 1 + 1/s^2, so a factor means D s^4 + (2
        // + F) s^2 + 1 = 0. Its four roots lie in pairs on both sides of the imaginary axis; w0
        // and quality describe the pair on the left, the stable one.
        const double F = 0.1 * factors[l].p, E = 0.01 * factors[l].q, D = 1.0 + F + E;
        const double w0 = std::pow (D, -0.25);
        const double G = (F / (2.0 * square) + 1.0 / square) / D;
        const double quality = 1.0 / std::sqrt (std::abs (2.0 * (1.0 - square * G / (w0 * w0))));
        layout.addConjugates (
            { -w0 / (2.0 * quality), 0.5 * std::sqrt (std::abs (w0 * w0 / (quality * quality) - 4.0 * w0 * w0)) },
            { 0.0, zeroFrequencies[l] });
    }
    // The same substitution for a single root: 50 gives a pole at -1 / sqrt (5 - 1) = -0.5. Its
    // zero lies at infinity.
    if (realRoot != 0.0)
        layout.addSingle (-1.0 / std::sqrt (0.1 * realRoot - 1.0),
                          std::complex<double> (std::numeric_limits<double>::infinity(), 0.0));

    // At frequency 0, an even order starts at the bottom of its ripple, about 0.891 for 1 dB, and
    // an odd one at the top.
    layout.normalGain = n % 2 == 1 ? 1.0 : std::pow (10.0, -usedRippleDb / 20.0);
    return layout;
}
