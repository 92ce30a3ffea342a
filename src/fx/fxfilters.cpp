/*
 * Turns cutoffs, gains and circuit values into the numbers that the filters' process() multiplies
 * by. The two designs that take a kind hold the frequency below half the rate, choose a formula by
 * that kind and store numbers scaled for a leading feedback factor of 1, which process() takes for
 * granted. None of this touches a filter's memory, so the sound carries on across a new design.
 * The numbers fit one sample rate only: a change of rate needs a new design.
 */
#include "fx/fxfilters.h"

#include "dsp/textbookfilters.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr double pi = 3.141592653589793;

/** Cycles per sample, below half the rate; what is no number is 0. */
double getRelativeFrequency (double sampleRate, double hz)
{
    const double f = hz / sampleRate;
    // A negative frequency gives 0 too. The cap keeps tan (pi * f) finite further down: at a rate
    // of 48000, a cutoff of 30000 Hz becomes 23952.
    return f > 0 ? std::min (f, 0.499) : 0;
}

/** The pole of the first-order designs: 1 at 0 Hz, -1 at half the rate. */
double getFirstOrderPole (double f) { return std::sin (pi / 4 - pi * f) / std::sin (pi / 4 + pi * f); }

/** Matched to the analog magnitude at half the rate and at two frequencies below it. */
textbook::Section designMatchedLowPass (double w, double q)
{
    // The floor keeps 1 / W finite at 0 Hz.
    const double W = std::max (w, 1e-4);
    const double e = 1 / W, d = 1 / (q * W), square = pi * pi;
    // The squared gain of the analog filter at v radians per sample. g is its plain gain at half
    // the rate, where v is pi.
    const auto power = [&] (double v) { return 1 / (std::pow (d * v, 2) + std::pow (1 - std::pow (e * v, 2), 2)); };
    const double g = 1 / std::sqrt (d * d * square + std::pow (-1 - e * e * square, 2));
    double r;
    // Above q = 0.7071 the response has a peak, and h is its squared height, 4 / 3 for q = 1.
    // Without a peak the root of 1 - 1 / (2 * q * q) would fail, so r comes from the other
    // formula.
    if (2 * q * q > 1)
    {
        const double h = std::pow (2 * q * q / std::sqrt (4 * q * q - 1), 2);
        r = std::tan (0.5 * W * std::sqrt (1 - 1 / (2 * q * q))) * std::pow ((h - g * g) / (h - 1), 0.25);
    }
    else
        r = std::min (
            std::tan (0.5 * W *
                      std::sqrt (std::sqrt ((1 - 4 * q * q) / (4 * std::pow (q, 4)) + 1 / g) + 1 - 1 / (2 * q * q))),
            0.5 * W * std::pow (1 - g * g, 0.25));
    const double M1 = power (2 * std::atan (r)), M2 = power (2 * std::atan (r / std::sqrt (g)));
    const double E = M1 - M2, F = std::pow (g - 1, 2);
    const double zero = std::sqrt (g) * r / std::sqrt (g * g * E / ((M1 + g) * M2 * F));
    const double pole = r / std::sqrt (E * g / ((M2 + g) * F));
    const double C = r * r;
    // Each row adds up to 4 * C, so the gain at 0 Hz is 1. With alternating signs the rows give 4
    // * g and 4, so it is g at half the rate.
    return { { C + zero + g, 2 * (C - g), C - zero + g }, { C + pole + 1, 2 * (C - 1), C - pole + 1 } };
}

textbook::Section designSection (const FxBiquadSettings& s)
{
    using enum FxBiquad::Kind;
    const double f = getRelativeFrequency (s.sampleRate, s.hz);
    const double w = 2 * pi * f, c = std::cos (w);
    const double q = s.q > 0.01 ? s.q : 0.01;
    const double alpha = std::sin (w) * 0.5 / q;
    // A gain of 4 gives A = 2, and a peak then gets alpha doubled and halved, a ratio of 4. The
    // floor keeps alpha / A finite at gain 0.
    const double A = std::sqrt (std::max (s.gain, 1e-12)), steepness = 2 * std::sqrt (A) * alpha;

    switch (s.kind)
    {
        case highPass:
            return textbook::highPass (c, alpha);
        case bandPass:
            return textbook::bandPass (c, alpha);
        case notch:
            return textbook::notch (c, alpha);
        case peak:
            return textbook::peak (c, alpha * A, alpha / A);
        case lowShelf:
            return textbook::lowShelf (A, c, steepness);
        case highShelf:
            return textbook::highShelf (A, c, steepness);
        case allPass:
            // The tangent runs to infinity at pi / 2 and is negative beyond it, so a wide filter
            // at a high frequency stops just short.
            return textbook::allPass (c, std::tan (std::min (w * q * 0.5, 0.499 * pi)));
        case firstOrderLowPass:
            return textbook::firstOrderLowPass (getFirstOrderPole (f));
        case firstOrderHighPass:
            return textbook::firstOrderHighPass (getFirstOrderPole (f));
        case matchedLowPass:
            return designMatchedLowPass (w, q);
        case unity:
            return {};
        case silence:
            return { { 0, 0, 0 }, { 1, 0, 0 } };
        case lowPass:
        default:
            return textbook::lowPass (c, alpha);
    }
}
} // namespace

void FxBiquad::design (const FxBiquadSettings& settings)
{
    const auto [b, a] = designSection (settings);
    const double gain = settings.kind == unity ? 1 : settings.outputGain;
    a1 = a[1] / a[0];
    a2 = a[2] / a[0];
    b0 = b[0] / a[0] * gain;
    b1 = b[1] / a[0] * gain;
    b2 = b[2] / a[0] * gain;
}

void FxBiquad::designAnalog (double sampleRate, const std::array<double, 3>& above, const std::array<double, 3>& below)
{
    const double k = 2 * sampleRate;
    // Puts k * (1 - z) / (1 + z) for s, z being a delay of one sample, and multiplies by (1 + z)
    // squared. Both polynomials get that factor, so it cancels in the division.
    const auto map = [k] (const std::array<double, 3>& s)
    {
        const double constant = s[0], linear = s[1] * k, square = s[2] * k * k;
        return std::array{ square + linear + constant, 2 * (constant - square), square - linear + constant };
    };
    const auto p = map (above), q = map (below);
    b0 = p[0] / q[0];
    b1 = p[1] / q[0];
    b2 = p[2] / q[0];
    a1 = q[1] / q[0];
    a2 = q[2] / q[0];
}

void FxBiquad::blend (const FxBiquad& from, const FxBiquad& to, double share)
{
    // Each number is made from its own namesakes only, so from or to may be this very filter.
    for (const auto number : { &FxBiquad::a1, &FxBiquad::a2, &FxBiquad::b0, &FxBiquad::b1, &FxBiquad::b2 })
        this->*number = (1 - share) * from.*number + share * to.*number;
}

void FxFirstOrderFilter::design (const FxFirstOrderSettings& s)
{
    const double f = getRelativeFrequency (s.sampleRate, s.hz);
    // process() subtracts a1 * y, so a pole at p is stored as a1 = -p.
    const double p = getFirstOrderPole (f), G = s.outputGain, V = s.shelfGain;

    const auto set = [this] (double newA1, double newB0, double newB1)
    {
        a1 = newA1;
        b0 = newB0;
        b1 = newB1;
    };

    switch (s.kind)
    {
        case highPass:
            return set (-p, G * (1 + p) / 2, -G * (1 + p) / 2);
        case lowShelf:
            return set (-p, G * ((V - 1) * -p + V + 1) / 2, G * ((V + 1) * -p + V - 1) / 2);
        case highShelf:
            return set (-p, G * (V + 1 + (V - 1) * p) / 2, G * (-(V + 1) * p - (V - 1)) / 2);
        case tanLowPass:
        {
            // Gives the same numbers as lowPass, since (1 - t) / (1 + t) equals p.
            const double t = std::tan (pi * f);
            return set ((t - 1) / (t + 1), G * t / (t + 1), G * t / (t + 1));
        }
        case matchedLowPass:
        {
            const double w = std::max (2 * pi * f, 1e-4);
            // e is the analog gain at half the rate. q stays above e and below 1, which keeps both
            // roots real.
            const double e = 2 / std::sqrt (std::pow (2 * pi / w, 2) + 4), q = std::max (std::sqrt (e), 0.70710677);
            const double m = std::tan (std::sqrt (1 - q * q) * w * 0.5 / q) *
                             std::sqrt ((q * q - e * e) * (1 - q * q)) / (1 - q * q);
            return set ((m - 1) / (m + 1), G * (m + e) / (m + 1), G * (m - e) / (m + 1));
        }
        case inverseLowPass:
        {
            // Swaps the low-pass's two polynomials and divides by L. The floor keeps that finite
            // when G or the cutoff is 0, and the sign of G survives it.
            const double L = std::max (std::abs (G * (1 - p) / 2), 1e-9) * (G < 0 ? -1 : 1);
            return set (1, 1 / L, -p / L);
        }
        case inverseLowShelf:
        {
            const double B0 = G * ((V - 1) * -p + V + 1) / 2, B1 = G * ((V + 1) * -p + V - 1) / 2;
            return set (B1 / B0, 1 / B0, -p / B0);
        }
        case unity:
            return set (0, 1, 0);
        case silence:
            return set (0, 0, 0);
        case lowPass:
        default:
            return set (-p, G * (1 - p) / 2, G * (1 - p) / 2);
    }
}

void FxOnePoleLowpass::design (double sampleRate, double hz, double gain)
{
    // A negative cutoff would put the pole above 1 and the output would grow. At 0 Hz the pole is
    // 1 and b0 is 0, so the output stands still.
    const double pole = std::exp (-2 * pi * std::max (hz, 0.0) / sampleRate);
    a1 = -pole;
    b0 = (1 - pole) * gain;
}

double getSmootherCoefficient (double sampleRate, double hz)
{
    const double r = getRelativeFrequency (sampleRate, hz);
    // The cubic bends the plain 2 * pi * r down: at r = 0.25 it gives 0.74 instead of 1.57, which
    // would overshoot.
    return std::min (r * (2 * pi + 17.7 * (r * r - r)), 1.0);
}
