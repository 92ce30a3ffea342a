/*
 * Turns a corner frequency and linear gains into three filter coefficients, swaps them if the
 * section is to undo the design, then rounds them on request and sets them as glide targets. The
 * sample rate is read only while designing, so a new rate needs a new design.
 */
#include "amps/simulation/firstordersection.h"

#include "amps/simulation/fixed24.h"

#include <numbers>
#include <utility>

void FirstOrderSection::designFirstOrderSection (FirstOrderType type, double frequency, double shelfGain, double gain,
                                                 bool invert, bool quantise, int headroomBits)
{
    constexpr double pi = std::numbers::pi;
    // The limit keeps m below pi / 2, where the tangent has no bound. At a quarter of the sample
    // rate the tangent is 1, so the pole alpha is 0.
    const double m = pi * std::min (frequency / sampleRate, 0.49);
    const double alpha = (1 - std::tan (m)) / (1 + std::tan (m));

    double a1 = -alpha, b0 = 0, b1 = 0;
    switch (type)
    {
        case FirstOrderType::lowPass:
            b0 = b1 = gain * (1 - alpha) / 2;
            break;
        case FirstOrderType::highPass:
            b0 = gain * (1 + alpha) / 2;
            b1 = -b0;
            break;
        case FirstOrderType::lowShelf:
            b0 = gain * ((shelfGain - 1) * a1 + (shelfGain + 1)) / 2;
            b1 = gain * ((shelfGain + 1) * a1 + (shelfGain - 1)) / 2;
            break;
        case FirstOrderType::highShelf:
            b0 = gain * ((shelfGain + 1) - (shelfGain - 1) * a1) / 2;
            b1 = gain * ((shelfGain + 1) * a1 - (shelfGain - 1)) / 2;
            break;
        case FirstOrderType::gain:
            a1 = 0;
            b0 = gain;
            break;
        case FirstOrderType::rawLowPass:
            b0 = b1 = gain / 2;
            break;
        case FirstOrderType::rawHighPass:
            b0 = gain / 2;
            b1 = -b0;
            break;
        // The response of lowPass with its corner held to 21 kHz; both gains are ignored.
        case FirstOrderType::unityLowPass:
        {
            const double u = std::tan (pi * std::min (std::min (frequency, 21000.0) / sampleRate, 0.49));
            a1 = (u - 1) / (u + 1);
            b0 = b1 = u / (1 + u);
            break;
        }
    }

    // 1 / H: b0 = 2, b1 = 0.5, a1 = -0.5 become 0.5, -0.25 and 0.25. b0 must not be 0, and the old
    // zero becomes the pole.
    if (invert)
    {
        const double scale = 1 / b0;
        b0 = scale;
        b1 = std::exchange (a1, b1 * scale) * scale;
    }
    setFirstOrderSection (a1, b0, b1, quantise, headroomBits);
}

void FirstOrderSection::setFirstOrderSection (double a1, double b0, double b1, bool quantise, int headroomBits)
{
    if (quantise)
        coefficients.setTargets (
            { roundToFixed24 (b0, headroomBits), roundToFixed24 (b1, headroomBits), roundToFixed24 (a1, 0) });
    else
        coefficients.setTargets ({ b0, b1, a1 });
}

// Works on the targets, not on the gliding values, so repeated calls multiply. The result isn't
// rounded again.
void FirstOrderSection::scaleNumerator (double gain)
{
    coefficients.setTargets ({ getB0() * gain, getB1() * gain, getA1() });
}
