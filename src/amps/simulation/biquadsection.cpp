#include "amps/simulation/biquadsection.h"

#include "amps/simulation/fixed24.h"

#include <numbers>

namespace
{
struct Polynomials
{
    std::array<double, 3> denominator{ 1, 0, 0 }, numerator{ 1, 0, 0 };
};

/** A resonator pair: the numerator bends at one frequency, the denominator at another. */
Polynomials makeSlopedShelf (const BiquadDesign& design, double w)
{
    const bool boost = design.gainDb >= 0;
    const double n = std::pow (10.0, -std::abs (design.gainDb) / 40);
    const double n2 = std::pow (n, -2 * (std::abs (design.slope) - 1));
    const double shifted = w * std::pow (n, design.slope);
    const double wNumerator = boost ? shifted : w, wDenominator = boost ? w : shifted;
    const double qNumerator = boost ? n2 * design.q : design.q, qDenominator = boost ? design.q : n2 * design.q;
    const double k = design.slope > 0 ? (w / shifted) * (w / shifted) : 1;
    const double alphaN = std::sin (wNumerator) / 2 / qNumerator * n;
    const double alphaD = std::sin (wDenominator) / 2 / qDenominator * n;
    return { { 1 + alphaD, -2 * std::cos (wDenominator), 1 - alphaD },
             { (1 + alphaN) * k, -2 * std::cos (wNumerator) * k, (1 - alphaN) * k } };
}

Polynomials makePolynomials (const BiquadDesign& design, double w)
{
    const double s = std::sin (w), c = std::cos (w), alpha = s / 2 / design.q;
    const double a = std::pow (10.0, design.gainDb / 40), shelf = std::sqrt (a) * s / design.q;
    const std::array<double, 3> resonance{ 1 + alpha, -2 * c, 1 - alpha };

    switch (design.type)
    {
        case BiquadType::lowPass:
            return { resonance, { (1 - c) / 2, 1 - c, (1 - c) / 2 } };
        case BiquadType::highPass:
            return { resonance, { (1 + c) / 2, -(1 + c), (1 + c) / 2 } };
        case BiquadType::bandPass:
            return { resonance, { alpha, 0, -alpha } };
        case BiquadType::notch:
            return { resonance, { 1, -2 * c, 1 } };
        case BiquadType::peak:
            return { { 1 + alpha / a, -2 * c, 1 - alpha / a }, { 1 + alpha * a, -2 * c, 1 - alpha * a } };
        case BiquadType::lowShelf:
            return { { (a + 1) + (a - 1) * c + shelf, -2 * ((a - 1) + (a + 1) * c), (a + 1) + (a - 1) * c - shelf },
                     { a * ((a + 1) - (a - 1) * c + shelf), 2 * a * ((a - 1) - (a + 1) * c),
                       a * ((a + 1) - (a - 1) * c - shelf) } };
        case BiquadType::highShelf:
            return { { (a + 1) - (a - 1) * c + shelf, 2 * ((a - 1) - (a + 1) * c), (a + 1) - (a - 1) * c - shelf },
                     { a * ((a + 1) + (a - 1) * c + shelf), -2 * a * ((a - 1) + (a + 1) * c),
                       a * ((a + 1) + (a - 1) * c - shelf) } };
        case BiquadType::slopedShelf:
            return makeSlopedShelf (design, w);
        case BiquadType::allPass:
        {
            const double t = std::tan (w / (2 * design.q)), k = (1 - t) / (1 + t);
            return { { 1, -(k + 1) * c, k }, { k, -(k + 1) * c, 1 } };
        }
        case BiquadType::firstOrderLowPass:
        case BiquadType::firstOrderHighPass:
        {
            const double t = std::tan (w / 2), r = (1 - t) / (1 + t);
            const double sign = design.type == BiquadType::firstOrderLowPass ? 1 : -1;
            return { { 1, -r, 0 }, { (1 - sign * r) / 2, sign * (1 - sign * r) / 2, 0 } };
        }
        case BiquadType::unity:
            break;
    }
    return {};
}
} // namespace

void BiquadSection::designBiquadCoefficients (const BiquadDesign& design, bool quantise, int numeratorBits,
                                              int denominatorBits)
{
    Polynomials p;
    if (design.frequency > 0 && design.frequency < sampleRate / 2)
        p = makePolynomials (design, 2 * std::numbers::pi * design.frequency / sampleRate);
    for (auto& b : p.numerator)
        b *= design.outputGain;
    setBiquadFromPolynomials (p.denominator, p.numerator, quantise, numeratorBits, denominatorBits);
}

void BiquadSection::setBiquadFromPolynomials (const std::array<double, 3>& denominator,
                                              const std::array<double, 3>& numerator, bool quantise, int numeratorBits,
                                              int denominatorBits)
{
    std::array<double, 5> targets{ numerator[0], numerator[1], numerator[2], denominator[1], denominator[2] };
    for (size_t i = 0; i < targets.size(); ++i)
    {
        targets[i] /= denominator[0];
        if (quantise)
            targets[i] = roundToFixed24 (targets[i], i < 3 ? numeratorBits : denominatorBits);
    }
    coefficients.setTargets (targets);
}
