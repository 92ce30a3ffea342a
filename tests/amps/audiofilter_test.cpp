/*
 * Plays sines through crvRD::AudioFilter and compares the level that comes out with the gain
 * expected of each listed kind. measureGain() serves both tests: it designs a new filter, feeds it
 * a second of sine and reads the level at that frequency from the end, so nothing carries over
 * between measurements. The first test goes through a table at three frequencies, the second takes
 * parameters at or beyond their limits.
 */
#include "amps/audiofilter.h"
#include "fx/fxtests.h"

namespace
{
using enum crvRD::FilterKind;

/** The gain in dB for a sine, once it has settled. */
double measureGain (double rate, const crvRD::AudioFilterParameters& parameters, double hz)
{
    crvRD::AudioFilter filter;
    filter.designCoefficients (rate, parameters);
    // One second of sound, whatever the rate, of which only the end is measured.
    std::vector<float> out ((size_t) rate);
    for (size_t i = 0; i < out.size(); ++i)
        out[i] = (float) filter.process (std::sin (2 * 3.141592653589793 * hz * (double) i / rate));
    // The sine has a peak of 1, so the level found is the gain itself and needs no division.
    return toDecibels (measurePeakAt (getEnd (out), hz, rate));
}
} // namespace

TEST (AudioFilter, EveryKindDoesWhatItsNameSays)
{
    struct Case
    {
        crvRD::FilterKind kind;
        double low, corner, high; // dB at 50 Hz, 1 kHz and 16 kHz, for a corner of 1 kHz, Q 1 and 12 dB
    };
    // A marker, not a level: check() compares for equality with it and then asks only for less
    // than -18 dB, as the kinds differ in how far they fall.
    constexpr double gone = -1000; // anything below -18 dB
    // At the corner a second-order lowpass has its Q as gain, so Q 1 gives 0 dB. Butterworth
    // lowpasses and highpasses are at -3 dB there, Linkwitz-Riley ones at -6 dB, and the
    // second-order shelves at half of their 12 dB.
    for (const auto& c : { Case{ onePoleLowpass, 0, -3, gone },
                           { lowpass1, 0, -3, gone },
                           { highpass1, gone, -3, 0 },
                           { lowpass2, 0, 0, gone },
                           { highpass2, gone, 0, 0 },
                           { bandpass2, gone, 0, gone },
                           { bandstop2, 0, gone, 0 },
                           { butterworthLowpass2, 0, -3, gone },
                           { butterworthHighpass2, gone, -3, 0 },
                           { butterworthBandpass2, gone, 0, gone },
                           { butterworthBandstop2, 0, gone, 0 },
                           { allPoleLowpassCompensated, -0.6, 0, gone },
                           { allPoleLowpass, 0, 0.6, gone },
                           { lowShelf1, 12, 8.3, 0 },
                           { highShelf1, 0, 8.3, 12 },
                           { lowShelf2, 12, 6, 0 },
                           { highShelf2, 0, 6, 12 },
                           { peakingNonConstantQ, 0, 12, 0 },
                           { peakingConstantQ, 0, 12, 0 },
                           { linkwitzRileyLowpass2, 0, -6, gone },
                           { linkwitzRileyHighpass2, gone, -6, 0 },
                           { allpass1, 0, 0, 0 },
                           { allpass2, 0, 0, 0 },
                           { resonatorNoZeros, -2.6, 0, gone },
                           { resonatorBandpassZeros, gone, 0, gone },
                           { matchedLowpassFitted, 0, 0, gone },
                           { matchedLowpassNyquist, 0, 0, gone },
                           { matchedBandpassFitted, gone, 0, gone },
                           { matchedBandpassNyquist, gone, 0, gone },
                           { impulseInvariantLowpass1, 0, -3, gone },
                           { impulseInvariantLowpass2, 0, 0, gone },
                           { butterworthLowpass3, 0, -3, gone },
                           { butterworthHighpass3, gone, -3, 0 },
                           { butterworthLowpass4, 0, -3, gone },
                           { butterworthHighpass4, gone, -3, 0 },
                           { linkwitzRileyLowpass4, 0, -6, gone },
                           { linkwitzRileyHighpass4, gone, -6, 0 } })
    {
        // Kind, corner, Q and gain in dB, in this order. The kinds without a gain get the 12 as
        // well and must not be changed by it.
        const crvRD::AudioFilterParameters parameters{ c.kind, 1000, 1, 12 };
        const auto check = [&] (double hz, double expected)
        {
            const double dB = measureGain (48000, parameters, hz);
            if (expected == gone)
            {
                EXPECT_LT (dB, -18) << "kind " << (int) c.kind << " at " << hz;
            }
            else
                EXPECT_NEAR (dB, expected, 0.8) << "kind " << (int) c.kind << " at " << hz;
        };
        check (50, c.low);
        check (1000, c.corner);
        check (16000, c.high);
    }
}

TEST (AudioFilter, StaysItselfAtTheEdges)
{
    // Half the rate is 11025 Hz, so a corner of 12000 Hz cannot be reached, and a Q of 0 must not
    // end in a division by zero. Low tones still have to pass unchanged.
    EXPECT_NEAR (measureGain (22050, { lowpass2, 12000, 0 }, 500), 0, 0.1); // beyond half the rate, without a Q
    // With 0 dB of gain these kinds must do nothing, even right at their corner, hence the narrow
    // tolerance.
    for (const auto kind : { lowShelf1, highShelf1, peakingNonConstantQ })
        EXPECT_NEAR (measureGain (48000, { kind, 700, 1, 0 }, 700), 0, 0.001);
}
