#pragma once

#include "common/numbers.h"
#include "dsp/biquadcascade.h"

namespace crvRD
{
/** What an AudioFilter does. Those that are called matched follow the analog filter up to half the sample rate; those
    of a shelf or peak whose Q isn't constant are the wider the further they reach. */
enum class FilterKind
{
    onePoleLowpass,
    lowpass1,
    highpass1,
    lowpass2,
    highpass2,
    bandpass2,
    bandstop2,
    butterworthLowpass2,
    butterworthHighpass2,
    butterworthBandpass2,
    butterworthBandstop2,
    allPoleLowpassCompensated, ///< its resonance is let down by half
    allPoleLowpass,
    lowShelf1,
    highShelf1,
    lowShelf2,
    highShelf2,
    peakingNonConstantQ,
    peakingConstantQ,
    linkwitzRileyLowpass2,
    linkwitzRileyHighpass2,
    allpass1,
    allpass2,
    resonatorNoZeros,
    resonatorBandpassZeros,
    matchedLowpassFitted,
    matchedLowpassNyquist,
    matchedBandpassFitted,
    matchedBandpassNyquist,
    impulseInvariantLowpass1,
    impulseInvariantLowpass2, ///< turns the phase
    butterworthLowpass3,
    butterworthHighpass3,
    butterworthLowpass4,
    butterworthHighpass4,
    linkwitzRileyLowpass4,
    linkwitzRileyHighpass4
};

struct AudioFilterParameters
{
    FilterKind kind = FilterKind::lowpass1;
    double frequency = 100; ///< Hz, held below half the sample rate
    double q = 0.707;       ///< anything but a positive number counts as this
    double gainDb = 0;      ///< of shelves and peaks
};

/** The filter of the transistor amplifiers. It computes in double whatever the amplifier does: low corners would hiss
   in float. */
class AudioFilter
{
public:
    /** The memory stays, so this may run while a knob moves. */
    void designCoefficients (double sampleRate, const AudioFilterParameters&);

    template <typename T>
    T process (T x)
    {
        const double y = sections[0].process ((double) x);
        return T (hasTwoSections ? sections[1].process (y) : y);
    }

    void clearHistory()
    {
        for (auto& section : sections)
            section.next = section.afterNext = 0;
    }

private:
    struct Biquad
    {
        double process (double x)
        {
            const double y = withoutDenormals (numbers.b0 * x + next);
            next = numbers.b1 * x - numbers.a1 * y + afterNext;
            afterNext = numbers.b2 * x - numbers.a2 * y;
            return y;
        }

        biquadStage numbers;
        double next = 0, afterNext = 0;
    };

    std::array<Biquad, 2> sections;
    bool hasTwoSections = false; ///< for slopes of the third and fourth order
};
} // namespace crvRD
