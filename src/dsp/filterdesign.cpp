/*
 * Designs low-pass and high-pass filters from analog prototypes. A setup() asks its prototype for
 * poles and zeros, moves them to the digital plane with a bilinear transform for the cutoff, and
 * passes the result to setLayout(). The prototypes keep their layout between calls, so a new
 * cutoff leaves them as they are. In a layout conjugate pairs come first and a single real pole
 * last, and the transforms rely on that order.
 */
#include "dsp/filterdesign.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace
{
constexpr double pi = std::numbers::pi;
// Marks a zero at infinity. The transforms test for it first, as a quotient of two infinities
// would give NaN.
constexpr std::complex<double> infinity (std::numeric_limits<double>::infinity(), 0.0);

/** The slope of the bilinear transform. At half the sample rate itself poles would land on the unit circle, and
   rounding errors would pile up in the filter for as long as it runs. */
double warp (double fc) { return std::tan (pi * std::min (fc, 0.499)); }

int limitOrder (int order) { return std::clamp (order, 1, poleZeroLayout::maxOrder); }

/** Maps every root and keeps conjugates exact. */
template <typename Map>
poleZeroLayout transform (const poleZeroLayout& analog, const Map& map)
{
    poleZeroLayout digital;
    digital.normalGain = analog.normalGain;
    for (size_t i = 0; i < (size_t) analog.poleCount / 2; ++i)
        digital.addConjugates (map (analog.pairs[i].pole1), map (analog.pairs[i].zero1));
    if (analog.poleCount % 2 == 1)
    {
        const auto& single = analog.pairs[(size_t) analog.poleCount / 2];
        digital.addSingle (map (single.pole1), map (single.zero1));
    }
    return digital;
}
} // namespace

// poleCount has to be even here: with 3 poles, index 3 / 2 = 1 would overwrite the single pole.
void poleZeroLayout::addConjugates (std::complex<double> pole, std::complex<double> zero)
{
    pairs[(size_t) poleCount / 2] = { pole, std::conj (pole), zero, std::conj (zero) };
    poleCount += 2;
}

void poleZeroLayout::addSingle (std::complex<double> pole, std::complex<double> zero)
{
    pairs[(size_t) poleCount / 2] = { pole, 0.0, zero, 0.0 };
    ++poleCount;
}

poleZeroLayout lowPassTransform (double fc, const poleZeroLayout& analog)
{
    const double k = warp (fc);
    // A zero at infinity lands on -1, half the sample rate. With fc = 0.25, k is 1 and a pole at
    // -1 lands on 0.
    auto digital = transform (analog, [=] (auto c) { return c == infinity ? -1.0 : (1.0 + k * c) / (1.0 - k * c); });
    digital.normalW = analog.normalW;
    return digital;
}

poleZeroLayout highPassTransform (double fc, const poleZeroLayout& analog)
{
    const double k = 1.0 / warp (fc);
    auto digital = transform (analog, [=] (auto c) { return c == infinity ? 1.0 : -(1.0 + k * c) / (1.0 - k * c); });
    // The minus sign in the map flips the frequency axis, so the gain known at 0 in the prototype
    // now holds at pi.
    digital.normalW = pi - analog.normalW;
    return digital;
}

const poleZeroLayout& butterworthAnalogPrototype::design (int order)
{
    if (order == cachedOrder)
        return layout;
    cachedOrder = order;

    const int n = limitOrder (order);
    layout.clear();
    // For n = 4 the angles are 112.5 and 157.5 degrees, in the left half-plane.
    for (int d = 1; d < n; d += 2)
        layout.addConjugates (std::polar (1.0, pi / 2.0 + d * pi / (2.0 * n)), infinity);
    if (n % 2 == 1)
        layout.addSingle (-1.0, infinity);
    return layout;
}

const poleZeroLayout& chebyshev1AnalogPrototype::design (int order, double rippleDb)
{
    if (order == cachedOrder && rippleDb == cachedRippleDb)
        return layout;
    cachedOrder = order;
    cachedRippleDb = rippleDb;

    const int n = limitOrder (order);
    const double ripple = std::sqrt (std::pow (10.0, rippleDb / 10.0) - 1.0);
    const double mu = std::asinh (1.0 / ripple) / n;

    layout.clear();
    // An odd order leaves k = 0 to the real pole below: n = 4 takes -3 and -1, n = 3 only -2.
    for (int k = 1 - n; k < 0; k += 2)
    {
        const double theta = k * pi / (2.0 * n);
        layout.addConjugates ({ -std::sinh (mu) * std::cos (theta), std::cosh (mu) * std::sin (theta) }, infinity);
    }
    if (n % 2 == 1)
        layout.addSingle (-std::sinh (mu), infinity);
    // An even order starts at the bottom of its ripple: 1 dB gives 0.891 at frequency 0. clear()
    // leaves the gain alone, so each design sets it.
    layout.normalGain = n % 2 == 1 ? 1.0 : std::pow (10.0, -rippleDb / 20.0);
    return layout;
}

void butterworthLowPass::setup (int order, double sampleRate, double cutoffHz)
{
    setLayout (lowPassTransform (cutoffHz / sampleRate, prototype.design (order)));
}

void chebyshev1LowPass::setup (int order, double sampleRate, double cutoffHz, double rippleDb)
{
    setLayout (lowPassTransform (cutoffHz / sampleRate, prototype.design (order, rippleDb)));
}

void chebyshev1HighPass::setup (int order, double sampleRate, double cutoffHz, double rippleDb)
{
    setLayout (highPassTransform (cutoffHz / sampleRate, prototype.design (order, rippleDb)));
}

void ellipticLowPass::setup (int order, double sampleRate, double cutoffHz, double rippleDb, double rolloff)
{
    setLayout (lowPassTransform (cutoffHz / sampleRate, prototype.design (order, rippleDb, rolloff)));
}
