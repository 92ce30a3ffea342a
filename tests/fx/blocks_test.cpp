// What the digital pedals are built from.

#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxlfo.h"
#include "fx/fxmeancurve.h"
#include "fx/fxoversampler.h"
#include "fx/fxpitchshifter.h"
#include "fx/fxpointtable.h"
#include "fx/fxtests.h"

#include <complex>
#include <functional>
#include <gtest/gtest.h>
#include <limits>

namespace
{
/** The gain that an impulse response has at a frequency. */
template <class Filter>
double measureGain (Filter filter, double hz, double rate)
{
    // Feeds a single 1 and sums the response against a turning phasor, which is the Fourier
    // transform at one frequency. It takes one second of samples, so slow filters have time to die
    // away. The filter comes by value, so each measurement starts from the caller's untouched
    // state.
    std::complex<double> sum = 0;
    for (int i = 0; i < (int) rate; ++i)
        sum += filter.process (i == 0 ? 1.0 : 0.0) * std::polar (1.0, -2 * M_PI * hz * i / rate);
    return std::abs (sum);
}

// Returns the filter by value, ready for measureGain, which takes its own copy.
FxBiquad makeBiquad (FxBiquadSettings settings)
{
    FxBiquad filter;
    filter.design (settings);
    return filter;
}
} // namespace

TEST (FxBiquad, HasTheGainsOfItsKind)
{
    // One over the square root of two, the usual -3 dB at the corner of a filter without
    // resonance.
    constexpr double rate = 48000, half = 0.70710678;
    // The numbers after the frequency are gain and q, then one that scales the band pass. A high
    // pass with a q of 2 has a gain of 2 at its corner. The -3 of the band pass reads as 3, since
    // the sign is lost in the magnitude, and unity ignores its 5.
    const struct
    {
        FxBiquadSettings settings;
        double hz, gain;
    } cases[] = {
        { { rate, FxBiquad::lowPass, 1000 }, 1000, half },
        { { rate, FxBiquad::highPass, 1000, 1, 2 }, 1000, 2 },
        { { rate, FxBiquad::bandPass, 1000, 1, 4, -3 }, 1000, 3 },
        { { rate, FxBiquad::notch, 1000, 1, 4 }, 1000, 0 },
        { { rate, FxBiquad::peak, 1000, 4, 0.5 }, 1000, 4 },
        { { rate, FxBiquad::lowShelf, 1000, 0.5 }, 10, 0.5 },
        { { rate, FxBiquad::highShelf, 1000, 2 }, 23990, 2 },
        { { rate, FxBiquad::allPass, 1000, 1, 1 }, 3000, 1 },
        { { rate, FxBiquad::firstOrderLowPass, 1000 }, 1000, half },
        { { rate, FxBiquad::firstOrderHighPass, 1000 }, 1000, half },
        { { rate, FxBiquad::unity, 1000, 1, 1, 5 }, 1000, 1 },
        { { rate, FxBiquad::silence }, 1000, 0 },
        // no filter may lie above half the rate
        { { 22050, FxBiquad::lowPass, 18000 }, 5000, 1 },
        { { 22050, FxBiquad::highShelf, 1e30, 2, 0 }, 100, 1 },
    };
    for (const auto& [settings, hz, gain] : cases)
        EXPECT_NEAR (measureGain (makeBiquad (settings), hz, settings.sampleRate), gain, 0.01) << (int) settings.kind;
}

TEST (FxBiquad, MatchedLowPassFollowsTheAnalogOne)
{
    // A q from dull to resonant and frequencies up to 20 kHz, close to the limit of 24 kHz, where
    // a digital filter strays most easily from the analog one.
    for (const double q : { 0.3, 0.70710678, 1.0, 4.0 })
        for (const double cutoff : { 200.0, 3000.0, 12000.0 })
            for (const double hz : { 100.0, 2000.0, 6000.0, 12000.0, 20000.0 })
            {
                // The analog low pass is 1 / (s² + s/q + 1). At the cutoff s² is -1 and cancels
                // the 1, so the gain there is q itself: 4 for a q of 4.
                const std::complex<double> s (0, hz / cutoff);
                const double analog = 1 / std::abs (s * s + s / q + 1.0);
                const auto filter = makeBiquad ({ 48000, FxBiquad::matchedLowPass, cutoff, 1, q });
                // Compares the two in decibels, so a deviation of 2 dB weighs the same in the
                // passband and far down the slope.
                EXPECT_NEAR (20 * std::log10 (measureGain (filter, hz, 48000) / analog), 0, 2)
                    << "q " << q << " cutoff " << cutoff << " at " << hz;
            }
}

TEST (FxFirstOrderFilter, HasTheGainsOfItsKind)
{
    // With a gain of 2 and a shelf of 3, the low shelf has 2 x 3 = 6 at zero and 2 at the top, and
    // the high shelf the reverse. The inverse shelf has one over each: 1/6 and 1/2.
    const struct
    {
        FxFirstOrderFilter::Kind kind;
        double atZero, atTop;
    } cases[] = {
        { FxFirstOrderFilter::lowPass, 2, 0 },    { FxFirstOrderFilter::highPass, 0, 2 },
        { FxFirstOrderFilter::lowShelf, 6, 2 },   { FxFirstOrderFilter::highShelf, 2, 6 },
        { FxFirstOrderFilter::tanLowPass, 2, 0 }, { FxFirstOrderFilter::inverseLowShelf, 1.0 / 6, 0.5 },
        { FxFirstOrderFilter::unity, 1, 1 },      { FxFirstOrderFilter::silence, 0, 0 },
    };
    for (const auto& [kind, atZero, atTop] : cases)
    {
        FxFirstOrderFilter filter;
        filter.design ({ 48000, kind, 1000, 2, 3 });
        EXPECT_NEAR (measureGain (filter, 0, 48000), atZero, 0.001) << (int) kind;
        // Half the sample rate, the highest frequency there is, where a low pass has to reach
        // zero.
        EXPECT_NEAR (measureGain (filter, 24000, 48000), atTop, 0.001) << (int) kind;
    }

    FxFirstOrderFilter matched;
    matched.design ({ 48000, FxFirstOrderFilter::matchedLowPass, 5000 });
    // The analog first-order low pass is 1 / sqrt (1 + (hz / cutoff)²), so 0.7071 is expected at
    // 5000.
    for (const double hz : { 100.0, 5000.0, 15000.0 })
        EXPECT_NEAR (measureGain (matched, hz, 48000), 1 / std::hypot (1, hz / 5000), 0.03) << hz;
}

TEST (FxDelayLine, ReadsBetweenItsSamples)
{
    FxDelayLine<double> line;
    line.prepare (32);
    for (int i = 31; i >= 0; --i)
    {
        line.store (i); // so the sample at delay j is j
        // No step after the last sample, so the 0 stays at delay 0 and the 31 at delay 31.
        if (i > 0)
            line.advance();
    }
    // On this ramp the value that is read equals the delay. Reading without interpolation drops
    // the fraction.
    EXPECT_DOUBLE_EQ (line.readNone (2.25), 2);
    EXPECT_DOUBLE_EQ (line.readLinear (2.25), 2.25);
    // This reader and the Hermite one answer one sample later than asked, 3.25 for 2.25, while the
    // linear and Lagrange ones are exact. Code that switches between them has to allow for it.
    EXPECT_DOUBLE_EQ (line.readCatmullRom (2.25), 3.25);
    EXPECT_NEAR (line.readHermite6 (2.25), 3.25, 1e-12);
    EXPECT_NEAR (line.readLagrange4 (2.25), 2.25, 1e-12);

    // Delays before the start, past the end, far too large and not a number. Each reader has to
    // stay within the stored samples, which are 0 to 31; a NaN as the answer would fail as well.
    for (const double wild : { -5.0, 31.5, 1e30, std::numeric_limits<double>::quiet_NaN() })
        for (const auto read :
             { &FxDelayLine<double>::readNone, &FxDelayLine<double>::readLinear, &FxDelayLine<double>::readCatmullRom,
               &FxDelayLine<double>::readHermite6, &FxDelayLine<double>::readLagrange4 })
        {
            const double y = (line.*read) (wild);
            EXPECT_TRUE (y >= 0 && y <= 31) << wild;
        }
}

TEST (FxCrossfadeDelayLine, FadesToANewDelayAndLetsOthersWait)
{
    FxCrossfadeDelayLine<double> line;
    line.prepare (1000, 64, 0.01); // ten samples
    // One sample's turn: store, read, advance. Storing comes first, so a delay of 0 returns the
    // sample just given.
    const auto play = [&] (double x, int delay)
    {
        line.store (x);
        const double y = line.read (delay);
        line.advance();
        return y;
    };
    for (int i = 0; i < 40; ++i)
        EXPECT_EQ (play (i, 0), i);
    // The first of ten steps: a tenth of the sample 20 back, which is 20, and nine tenths of the
    // present 40, together 38.
    EXPECT_NEAR (play (40, 20), 0.9 * 40 + 0.1 * 20, 1e-9);
    // Asks for 30 while the fade to 20 is still under way.
    for (int i = 41; i < 49; ++i)
        play (i, 30);
    const double last = play (49, 30);
    // The fade to 20 ends here: 49 - 20 = 29. Had the line turned to 30 at once, the value would
    // be drawn towards 19.
    EXPECT_NEAR (last, 29, 1.01) << "still the first new delay";
    for (int i = 50; i < 75; ++i)
        play (i, 30);
    // The second fade is over and the delay of 30 is reached: 75 - 30 = 45.
    EXPECT_EQ (play (75, 30), 45);

    // Empties the line as well: the first five reads give 0 and nothing of the earlier ramp.
    line.reset();
    for (int i = 1; i < 9; ++i)
        EXPECT_EQ (play (i, 5), std::max (i - 5, 0)) << "the first delay needs no fade";
}

TEST (FxLookupTable, BendsAsItsCurve)
{
    FxLookupTable<float> table;
    table.update ({ .kind = 8 });
    EXPECT_EQ (table.evaluate (0), 0);
    EXPECT_NEAR (table.evaluate (0.5f), 0.5, 0.002);
    EXPECT_NEAR (table.evaluate (1), 0.98312, 0.002);
    EXPECT_NEAR (table.evaluate (-50), -1, 1e-4);

    // The curve's value at the bias is taken off again, so no input gives no output.
    table.update ({ .kind = 8, .bias = 0.67, .inputScale = -2, .outputGain = 3 });
    EXPECT_NEAR (table.evaluate (0), 0, 1e-6);
    // The input becomes 18 and the curve reaches 1. Less the 0.67 at the bias that is 0.33, times
    // the output gain of 3. The other end gives -1 - 0.67 = -1.67.
    EXPECT_NEAR (table.evaluate (-9), 3 * 0.33, 5e-3);
    EXPECT_NEAR (table.evaluate (9), 3 * -1.67, 5e-3);
    // A NaN comes out as the value at one end of the curve, so it can't spread through a pedal's
    // filters.
    EXPECT_EQ (table.evaluate (std::numeric_limits<float>::quiet_NaN()), table.evaluate (9));

    // the measured ones: past the grid's knee a straight line; a step that is symmetric about its middle
    EXPECT_NEAR (getShaperSource (11).entries[900], -2 + 4 * 900.5 / 1024 - 1.5078125, 1e-6);
    // Entries equally far from number 512 add up to 9, so the middle of the step lies at 4.5.
    // Asserted, so that a wrong table fails once and not 499 times.
    const auto& step = getShaperSource (12).entries;
    for (size_t j = 1; j < 500; ++j)
        ASSERT_NEAR (step[512 - j] + step[512 + j], 9, 2e-3);
}

TEST (FxPitchTap, TurnsAroundWithoutACrack)
{
    FxPitchSource<float> source;
    FxPitchTap<float> tap;
    source.prepare (48000, 60);
    tap.prepare (48000, { .fadePeriods = 1, .fadesOn = true });
    std::vector<float> heard;
    for (int i = 0; i < 96000; ++i)
    {
        // Changes the ratio every 1777 samples, by turns to 1.5 and 0.7, so the tap has to turn
        // from reading faster to reading slower and back.
        if (i % 1777 == 0)
            tap.setRatio (i % 3554 == 0 ? 1.5f : 0.7f);
        // The source takes the new sample before the tap reads from it. The two sines are about
        // 110 and 165 Hz.
        source.process (std::sin (0.0144f * (float) i) + std::sin (0.0216f * (float) i));
        heard.push_back (tap.process (source));
    }
    // A jump in the reading position would show as a kink in the otherwise smooth sum of sines.
    EXPECT_LT (measureKink (heard), 0.05);
}

TEST (FxOversampler, IsHeardAtEveryRate)
{
    // Rates up to 48000 run four times as fast inside, 96000 twice, and those from 192000 on stay
    // as they are.
    const struct
    {
        double rate, inner;
    } rates[] = { { 22050, 88200 },  { 32000, 128000 },  { 44100, 176400 },  { 48000, 192000 },
                  { 96000, 192000 }, { 192000, 192000 }, { 352800, 352800 }, { 384000, 384000 } };
    for (const auto& [rate, inner] : rates)
    {
        FxOversampler<double> oversampler;
        oversampler.design (rate);
        EXPECT_EQ (oversampler.getRate(), inner);
        double heard = 0;
        // A steady 1 through a curve that changes nothing. Only the last of 30 samples counts,
        // when the filters have settled, and it must be 1 again at any rate.
        for (int i = 0; i < 30; ++i)
            heard = oversampler.process (1.0, std::identity());
        EXPECT_NEAR (heard, 1, 0.03) << rate;
    }
}

TEST (FxMeanCurve, IsTheMeanBetweenTwoSamples)
{
    FxMeanCurve<double> clipper;
    clipper.update ({ .kind = 8 });
    // The result depends on the sample before, so this call just sets the starting point for the
    // next.
    clipper.process (-3);
    EXPECT_NEAR (clipper.process (3), 0, 1e-3);
    // From 3 down to 0 the curve is 1 for two thirds of the way and averages 0.5 over the rest:
    // 2/3 + 1/3 x 0.5 = 0.8333.
    EXPECT_NEAR (clipper.process (0), 0.8333, 2e-3); // full for two thirds of the way, then a straight line
    // Two equal samples leave no distance to divide by, so the curve's own value has to come out
    // instead of 0/0.
    EXPECT_NEAR (clipper.process (0), 0, 1e-3);
    clipper.process (1e9);
    // Far outside the bend the mean still has to be exact, although the areas that are subtracted
    // are huge.
    EXPECT_NEAR (clipper.process (2e9), 1, 1e-3);
    EXPECT_NEAR (clipper.process (-2e9), 0, 1e-3);

    // The mean of a ramp that is 0 below zero and x above it. From -1 to 1 the area is 0.5 over a
    // way of 2, which gives 0.25.
    EXPECT_EQ (getMeanRamp (-1.0, -2.0), 0);
    EXPECT_EQ (getMeanRamp (1.0, 3.0), 2);
    EXPECT_EQ (getMeanRamp (-1.0, 1.0), 0.25);
}

TEST (FxLfo, SwingsAsItsKind)
{
    // Kind 4 changes with its shape: 1 gives the values of kind 0 and 0 those of kind 2. An
    // unknown kind such as 99 swings like kind 0.
    const struct
    {
        int kind;
        float shape;
        float values[4]; // at 0, 1/8, 1/4 and 3/4 of the turn
    } kinds[] = { { 0, 1, { 0, 0.75f, 1, -1 } }, { 1, 1, { 0, 0.5f, 1, -1 } },  { 2, 1, { 0, 0.25f, 0.5f, -0.5f } },
                  { 3, 1, { 1, 1, 1, -1 } },     { 4, 1, { 0, 0.75f, 1, -1 } }, { 4, 0, { 0, 0.25f, 0.5f, -0.5f } },
                  { 5, 1, { 0, 0.5f, 1, -1 } },  { 6, 0.5f, { 0, 1, 1, -1 } },  { 7, 0, { 0, 0.5f, 1, -1 } },
                  { 99, 1, { 0, 0.75f, 1, -1 } } };
    for (const auto& [kind, shape, values] : kinds)
    {
        FxLfo lfo;
        lfo.setKind (kind);
        lfo.setShape (shape);
        // Counts along with the phases below, so their order has to match the order of the values.
        int i = 0;
        for (const float phase : { 0.0f, 0.125f, 0.25f, 0.75f })
            EXPECT_NEAR (lfo.get (phase), values[i++], 1e-6) << kind << " at " << phase;
    }

    FxLfo square;
    square.setKind (FxLfo::trapezoid);
    // With a shape of 0 the slopes have no width. A division by that width would give values
    // beyond 1 or a NaN, and both fail the check.
    square.setShape (0);
    for (float phase = 0; phase < 1; phase += 0.01f)
        EXPECT_LE (std::abs (square.get (phase)), 1);
}

TEST (BreakpointTable, AnswersItsInputOutside)
{
    // Halfway to the second point lies 0.375, half of 0.75. Outside the table the input itself
    // comes back, so 1.3 gives 1.3 and not the last point's 0.92.
    constexpr FxPoint points[] = { { 0, 0 }, { 0.5f, 0.75f }, { 1, 0.92f } };
    EXPECT_FLOAT_EQ (lookupBreakpointTable (points, 0.25f), 0.375f);
    EXPECT_FLOAT_EQ (lookupBreakpointTable (points, 0.5f), 0.75f);
    EXPECT_FLOAT_EQ (lookupBreakpointTable (points, 1.3f), 1.3f);
    EXPECT_FLOAT_EQ (lookupBreakpointTable (points, -0.1f), -0.1f);
}
