/*
 * Turns a filter kind with its frequency, Q and gain into the numbers of one or two second-order
 * sections. designCoefficients asks makeStages, which holds the input within limits, works out the
 * terms that several kinds share and picks the maker for the kind. The makers return a1, a2, b0,
 * b1, b2 for a leading denominator term of 1, as the sections of AudioFilter expect. They keep no
 * state; only designCoefficients writes to the filter.
 */
#include "amps/audiofilter.h"

#include "dsp/textbookfilters.h"

#include <numbers>

namespace crvRD
{
namespace
{
constexpr double pi = std::numbers::pi;
constexpr double butterworthQ = 1 / std::numbers::sqrt2;

biquadStage makeStage (const textbook::Section& section)
{
    // The division is needed because a section has no place for a[0]. The feedback numbers go
    // first.
    const auto& [b, a] = section;
    return { a[1] / a[0], a[2] / a[0], b[0] / a[0], b[1] / a[0], b[2] / a[0] };
}

/** Out of the bilinear transform; K is tan (w / 2). */
biquadStage makeFirstOrder (double b0, double b1, double K)
{
    // At a quarter of the sample rate K is 1, so lowpass1 comes in as b = 1, 1 over a = 2, 0. That
    // makes b0 and b1 0.5 and a1 0: the mean of two samples.
    return makeStage ({ { b0, b1, 0 }, { K + 1, K - 1, 0 } });
}

biquadStage makeLowpass (double w, double q)
{
    return makeStage (textbook::lowPass (std::cos (w), std::sin (w) / (2 * q)));
}

biquadStage makeHighpass (double w, double q)
{
    return makeStage (textbook::highPass (std::cos (w), std::sin (w) / (2 * q)));
}

/** The poles of the analog resonance, taken over as they are. */
biquadStage makeMatchedPoles (double w, double q)
{
    // From a Q of 0.5 upwards damping is at most 1 and the poles are a complex pair; below that
    // they are two real ones, and cosh takes the place of cos. The b numbers stay 0, so the caller
    // must fill them in or the filter is silent.
    const double damping = 1 / (2 * q), decay = std::exp (-damping * w);
    const double turn = damping <= 1 ? std::cos (w * std::sqrt (1 - damping * damping))
                                     : std::cosh (w * std::sqrt (damping * damping - 1));
    return { -2 * decay * turn, decay * decay, 0, 0, 0 };
}

/** The same poles with zeros that bring the level to that of the analog filter, at the corner or at half the rate. */
biquadStage makeMatched (FilterKind kind, double w, double q)
{
    auto stage = makeMatchedPoles (w, q);
    const double atZero = 1 + stage.a1 + stage.a2, atNyquist = 1 - stage.a1 + stage.a2;
    const double far = std::pow (std::sin (w / 2), 2), near = 1 - far; // where the corner lies between both
    // Parts of the denominator's squared level, which add up to its value at w as corner. At a
    // quarter of the rate near and far are both 0.5, so corner is A0 / 2 + A1 / 2 + A2.
    const double A0 = atZero * atZero, A1 = atNyquist * atNyquist, A2 = -4 * stage.a2;
    const double corner = A0 * near + A1 * far + 4 * A2 * near * far;
    // r is the corner as a share of half the rate. There the analog lowpass has the level r * r /
    // detune, the bandpass r / q / detune.
    const double r = w / pi, detune = std::hypot (r / q, 1 - r * r);

    // The three add up to 0, which silences 0 Hz. At half the rate the numerator is -2 * b1, so b1
    // alone sets the level there.
    const auto setBandpass = [&stage] (double b0, double b1)
    {
        stage.b0 = b0;
        stage.b1 = b1;
        stage.b2 = -b0 - b1;
    };
    // b0 + b1 equals atZero, which gives level 1 at 0 Hz; b0 - b1 is the numerator at half the
    // rate.
    const auto setLowpass = [&] (double levelAtNyquist)
    {
        stage.b0 = (atZero + levelAtNyquist) / 2;
        stage.b1 = atZero - stage.b0;
    };
    switch (kind)
    {
        case FilterKind::matchedLowpassFitted:
            // Solved for a level of q at the corner. The max keeps the root real where the poles
            // allow no such level.
            setLowpass (std::sqrt (std::max ((corner * q * q - A0 * near) / far, 0.0)));
            break;
        case FilterKind::matchedLowpassNyquist:
            setLowpass (atNyquist * r * r / detune);
            break;
        case FilterKind::matchedBandpassFitted:
        {
            // The numerator takes over the squared level and the slope that the denominator has at
            // w, so the response is 1 there and flat, which puts the peak on the corner.
            const double slope = A1 - A0 + 4 * (near - far) * A2;
            const double B2 = (corner - slope * far) / (4 * far * far), B1 = slope + 4 * (far - near) * B2;
            const double b1 = -std::sqrt (std::max (B1, 0.0)) / 2;
            setBandpass ((std::sqrt (std::max (b1 * b1 + B2, 0.0)) - b1) / 2, b1);
            break;
        }
        default:
        {
            // b1 brings the analog level at half the rate; b0 then follows from the slope of the
            // analog filter near 0 Hz.
            const double b1 = -atNyquist * r / q / (2 * detune);
            setBandpass ((atZero / (w * q) - b1) / 2, b1);
            break;
        }
    }
    return stage;
}

biquadStage makeAllPoleLowpass (double w, double q, bool isCompensated)
{
    // How far the resonance would reach above the rest, in dB.
    const double peakDb = q > 0.707 ? 20 * std::log10 (q * q / std::sqrt (q * q - 0.25)) : 0;
    const double c = std::cos (w);
    const double radius = (std::sqrt (std::pow (10.0, peakDb / 10) - 1) * std::sin (w) + c) /
                          (std::pow (10.0, peakDb / 20) * std::sin (w) + 1);
    // The poles sit at the angle w. Up to a Q of 0.707 peakDb is 0, so all lower ones sound the
    // same.
    const double a1 = -2 * radius * c, a2 = radius * radius;
    // 1 + a1 + a2 gives level 1 at 0 Hz. With a Q of 2 the peak is about 6.3 dB, and the
    // compensated kind is let down by 3.15 dB.
    return { a1, a2, (1 + a1 + a2) * (isCompensated ? std::pow (10.0, -peakDb / 40) : 1), 0, 0 };
}

biquadStage makeResonator (double w, double q, bool hasZeros)
{
    // The factor 2 * sqrt (a2) / (1 + a2) on the cosine of the pole angle puts the peak of the
    // kind without zeros at w itself. The zeros of the other kind silence 0 Hz and half the rate.
    const double a2 = std::exp (-w / q), a1 = -4 * a2 * std::cos (w) / (1 + a2);
    if (hasZeros)
        return { a1, a2, 1 - std::sqrt (a2), 0, std::sqrt (a2) - 1 };
    return { a1, a2, (1 - a2) * std::sqrt (1 - a1 * a1 / (4 * a2)), 0, 0 };
}

biquadStage makeImpulseInvariantLowpass2 (double w, double q)
{
    auto stage = makeMatchedPoles (w, q);
    // The floor saves the quotient below from 0 / 0: at a Q of 0.5 swing is 1e-6 instead of 0, and
    // sin (w * swing) / swing comes out as about w.
    const double damping = 1 / (2 * q), swing = std::sqrt (std::max (1 - damping * damping, 1e-12));
    stage.b1 = -w * std::exp (-damping * w) * std::sin (w * swing) / swing;
    return stage;
}

using Stages = std::array<biquadStage, 2>;

/** One section, or two whose second isn't a wire. */
Stages makeStages (double sampleRate, const AudioFilterParameters& p)
{
    using enum FilterKind;
    // Keeps the angle of band short of a quarter turn, beyond which the tangent changes sign. With
    // w = pi / 2 and a Q of 0.25 the angle would be pi; held at 0.475 * pi it gives about 12.7.
    constexpr double widest = 0.95 * pi / 2;
    const double q = p.q > 0 ? p.q : 0.707;
    // 30 kHz at a rate of 48 kHz would be 0.625 and is held at 0.49, so 23520 Hz. The lower limit
    // keeps w above 0 for the makers that divide by it.
    const double w = 2 * pi * withinLimits (p.frequency / sampleRate, 1e-7, 0.49);
    const double c = std::cos (w), K = std::tan (w / 2), a = std::sin (w) / (2 * q);
    const double band = std::tan (std::min (w / (2 * q), widest));
    const double V = std::pow (10.0, p.gainDb / 20);

    switch (p.kind)
    {
        case onePoleLowpass:
        {
            // The root of the equation that puts the level at w 3 dB down. At a quarter of the
            // rate c is 0 and the pole 2 - sqrt (3), about 0.268.
            const double pole = 2 - c - std::sqrt ((2 - c) * (2 - c) - 1);
            return { { { -pole, 0, 1 - pole, 0, 0 } } };
        }
        case lowpass1:
            return { makeFirstOrder (K, K, K) };
        case highpass1:
            return { makeFirstOrder (1, -1, K) };
        case lowpass2:
            return { makeLowpass (w, q) };
        case highpass2:
            return { makeHighpass (w, q) };
        case bandpass2:
            return { makeStage (textbook::bandPass (c, a)) };
        case bandstop2:
            return { makeStage (textbook::notch (c, a)) };
        case butterworthLowpass2:
            return { makeLowpass (w, butterworthQ) };
        case butterworthHighpass2:
            return { makeHighpass (w, butterworthQ) };
        case butterworthBandpass2:
            return { makeStage (textbook::bandPass (c, band)) };
        case butterworthBandstop2:
            return { makeStage (textbook::notch (c, band)) };
        case allPoleLowpassCompensated:
        case allPoleLowpass:
            return { makeAllPoleLowpass (w, q, p.kind == allPoleLowpassCompensated) };
        case lowShelf1:
        {
            // The level is V at 0 Hz and 1 at half the rate. With V = 1 both halves are equal and
            // the filter is a wire.
            const double corner = 4 * K / (1 + V);
            return { makeFirstOrder (V * corner + 1, V * corner - 1, corner) };
        }
        case highShelf1:
        {
            const double corner = K * (1 + V) / 4;
            return { makeFirstOrder (corner + V, corner - V, corner) };
        }
        case lowShelf2:
        case highShelf2:
        {
            const double A = std::pow (10.0, p.gainDb / 40), steepness = std::sqrt (A) * std::sin (w) / q;
            return { makeStage (p.kind == lowShelf2 ? textbook::lowShelf (A, c, steepness)
                                                    : textbook::highShelf (A, c, steepness)) };
        }
        case peakingNonConstantQ:
        {
            // A cut mirrors the boost of the same size: V = 3 passes 3 and 1 times band, V = 1 / 3
            // passes 1 and 3 times.
            const double width = 4 * band / (1 + V);
            return { makeStage (textbook::peak (c, V * width, width)) };
        }
        case peakingConstantQ:
            return { makeStage (p.gainDb >= 0 ? textbook::peak (c, V * a, a) : textbook::peak (c, a, a / V)) };
        case linkwitzRileyLowpass2:
            return { makeLowpass (w, 0.5) };
        case linkwitzRileyHighpass2:
            return { makeHighpass (w, 0.5) };
        case allpass1:
            // The numerator is the denominator turned round, so each frequency keeps its level and
            // only the phase moves.
            return { makeFirstOrder (K - 1, K + 1, K) };
        case allpass2:
            return { makeStage (textbook::resonance ({ 1 - band, -2 * c, 1 + band }, c, band)) };
        case resonatorNoZeros:
        case resonatorBandpassZeros:
            return { makeResonator (w, q, p.kind == resonatorBandpassZeros) };
        case matchedLowpassFitted:
        case matchedLowpassNyquist:
        case matchedBandpassFitted:
        case matchedBandpassNyquist:
            return { makeMatched (p.kind, w, q) };
        case impulseInvariantLowpass1:
            return { { { -std::exp (-w), 0, 1 - std::exp (-w), 0, 0 } } };
        case impulseInvariantLowpass2:
            return { makeImpulseInvariantLowpass2 (w, q) };

        // Steeper ones are a row of two.
        case butterworthLowpass3:
            return { makeFirstOrder (K, K, K), makeLowpass (w, 1) };
        case butterworthHighpass3:
            return { makeFirstOrder (1, -1, K), makeHighpass (w, 1) };
        case butterworthLowpass4:
            return { makeLowpass (w, 0.5411961001461971), makeLowpass (w, 1.3065629648763766) };
        case butterworthHighpass4:
            return { makeHighpass (w, 0.5411961001461971), makeHighpass (w, 1.3065629648763766) };
        case linkwitzRileyLowpass4:
            // Two equal Butterworth sections, each 3 dB down at the corner, make 6 dB together.
            return { makeLowpass (w, butterworthQ), makeLowpass (w, butterworthQ) };
        case linkwitzRileyHighpass4:
            return { makeHighpass (w, butterworthQ), makeHighpass (w, butterworthQ) };
    }
    return {};
}
} // namespace

void AudioFilter::designCoefficients (double sampleRate, const AudioFilterParameters& parameters)
{
    const auto stages = makeStages (sampleRate, parameters);
    for (size_t i = 0; i < stages.size(); ++i)
        sections[i].numbers = stages[i];
    // Relies on the order of FilterKind: kinds with two sections must stand from
    // butterworthLowpass3 to the end, those with one before it.
    hasTwoSections = parameters.kind >= FilterKind::butterworthLowpass3;
}
} // namespace crvRD
