/*
 * Turns an equaliser design into the five coefficients that the section runs with. makeSection
 * chooses the polynomials for the type, the output gain scales the numerator, and
 * setBiquadFromPolynomials divides by the leading denominator term and rounds on request. The
 * results are targets: the sound follows once glide or jump is called.
 */
#include "amps/simulation/biquadsection.h"

#include "amps/simulation/fixed24.h"
#include "dsp/textbookfilters.h"

#include <numbers>

namespace
{
/** A resonator pair: the numerator bends at one frequency, the denominator at another. */
textbook::Section makeSlopedShelf (const BiquadDesign& design, double w)
{
    const bool boost = design.gainDb >= 0;
    const double n = std::pow (10.0, -std::abs (design.gainDb) / 40);
    const double n2 = std::pow (n, -2 * (std::abs (design.slope) - 1));
    // Slope and gain set the distance between the two bends. For 12 dB and slope 1, n is 0.501, so
    // the numerator bends at about half of w and the denominator at w.
    const double shifted = w * std::pow (n, design.slope);
    const double wNumerator = boost ? shifted : w, wDenominator = boost ? w : shifted;
    const double qNumerator = boost ? n2 * design.q : design.q, qDenominator = boost ? design.q : n2 * design.q;
    // In that example k is 3.98, or 12 dB. It cancels the loss that the lower numerator causes in
    // the lows, so they stay near 0 dB and the highs are lifted.
    const double k = design.slope > 0 ? (w / shifted) * (w / shifted) : 1;
    const double alphaN = std::sin (wNumerator) / 2 / qNumerator * n;
    const double alphaD = std::sin (wDenominator) / 2 / qDenominator * n;
    return textbook::resonance ({ (1 + alphaN) * k, -2 * std::cos (wNumerator) * k, (1 - alphaN) * k },
                                std::cos (wDenominator), alphaD);
}

textbook::Section makeSection (const BiquadDesign& design, double w)
{
    // A q of 0 would divide by zero here, whichever type is chosen.
    const double s = std::sin (w), c = std::cos (w), alpha = s / 2 / design.q;
    const double a = std::pow (10.0, design.gainDb / 40), steepness = std::sqrt (a) * s / design.q;

    switch (design.type)
    {
        case BiquadType::lowPass:
            return textbook::lowPass (c, alpha);
        case BiquadType::highPass:
            return textbook::highPass (c, alpha);
        case BiquadType::bandPass:
            return textbook::bandPass (c, alpha);
        case BiquadType::notch:
            return textbook::notch (c, alpha);
        case BiquadType::peak:
            return textbook::peak (c, alpha * a, alpha / a);
        case BiquadType::lowShelf:
            return textbook::lowShelf (a, c, steepness);
        case BiquadType::highShelf:
            return textbook::highShelf (a, c, steepness);
        case BiquadType::slopedShelf:
            return makeSlopedShelf (design, w);
        case BiquadType::allPass:
            return textbook::allPass (c, std::tan (w / (2 * design.q)));
        case BiquadType::firstOrderLowPass:
        case BiquadType::firstOrderHighPass:
        {
            // At a quarter of the sample rate t is 1 and the pole 0; lower corners move it towards
            // 1.
            const double t = std::tan (w / 2), pole = (1 - t) / (1 + t);
            return design.type == BiquadType::firstOrderLowPass ? textbook::firstOrderLowPass (pole)
                                                                : textbook::firstOrderHighPass (pole);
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
    textbook::Section section;
    // At half the rate the sine is zero and the tangent runs away, so there the default section
    // stays.
    if (design.frequency > 0 && design.frequency < sampleRate / 2)
        section = makeSection (design, 2 * std::numbers::pi * design.frequency / sampleRate);
    // Scaling the numerator alone changes the level and leaves the poles where they are. It also
    // applies when no section was designed.
    for (auto& b : section.b)
        b *= design.outputGain;
    setBiquadFromPolynomials (section.a, section.b, quantise, numeratorBits, denominatorBits);
}

void BiquadSection::setBiquadFromPolynomials (const std::array<double, 3>& denominator,
                                              const std::array<double, 3>& numerator, bool quantise, int numeratorBits,
                                              int denominatorBits)
{
    std::array<double, 5> targets{ numerator[0], numerator[1], numerator[2], denominator[1], denominator[2] };
    for (size_t i = 0; i < targets.size(); ++i)
    {
        // The leading term must not be zero. Dividing comes before rounding, so that the rounded
        // numbers are those the filter uses.
        targets[i] /= denominator[0];
        if (quantise)
            targets[i] = roundToFixed24 (targets[i], i < 3 ? numeratorBits : denominatorBits);
    }
    coefficients.setTargets (targets);
}
