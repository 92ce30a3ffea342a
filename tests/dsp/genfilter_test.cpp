/*
 * Checks a filter of several types by its measured output and its coefficients. In double
 * precision, design turns settings into coefficients, and the gain helpers play an impulse through
 * a copy of the filter to get the gain at one frequency. In single precision, the tests give the
 * filter a past or a new design and then follow what rounding, a glide or a change of type makes
 * of it.
 */
#include "dsp/genfilter.h"

#include "common/decibels.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>

namespace
{
constexpr double rate = 48000.0;

/** The gain at a frequency, measured on the impulse response. */
template <typename Step>
double gainAt (double hz, const Step& step)
{
    // Sums the impulse response against a turning phasor, one Fourier term per sample; the
    // magnitude is the gain at hz, provided the response dies away within 48000 samples.
    std::complex<double> sum;
    for (int i = 0; i < 48000; ++i)
        sum += (double) step (i == 0 ? 1.0 : 0.0) * std::polar (1.0, -2.0 * std::numbers::pi * hz * i / rate);
    return std::abs (sum);
}

// Taken by value, so that one measurement leaves no history in the filter for the next.
double biquadGain (genfilter<double> filter, double hz)
{
    return gainAt (hz, [&] (double x) { return filter.processSample (x, 0); });
}

double firstOrderGain (genfilter<double> filter, double hz)
{
    return gainAt (hz, [&] (double x) { return filter.onePoleStep (x, 0); });
}

genfilter<double> design (const juce::String& type, double hz, double q, double dB)
{
    genfilter<double> filter;
    filter.sampleRate = rate;
    filter.type = type;
    filter.frequency = hz;
    filter.q = q;
    filter.gainDb = dB;
    filter.updateCoefficients();
    return filter;
}
} // namespace

TEST (GenFilter, HasTheGainsOfItsTypes)
{
    // 10 to the power 0.3 is 1.995, or 6 dB. A shelf is half way up in decibels at its corner,
    // hence the root, 1.41 or 3 dB. A pass has the gain q at its corner, here 0.707.
    const double boost = std::pow (10.0, 0.3), steepest = std::sqrt (0.5);
    struct
    {
        const char* type;
        double hz, q, dB, atDc, atCentre, atTop; // gains of the second-order section
    } const cases[] = {
        { "eq", 1000, 0.7, 6, 1, boost, 1 },
        { "Low Shelf", 1000, 0.7, 6, boost, std::sqrt (boost), 1 },
        { "LSM", 1000, 0.7, 6, boost, std::sqrt (boost), 1 },
        { "hs", 1000, 0.7, 6, 1, std::sqrt (boost), boost },
        { "hsm3", 1000, 0.7, -6, 1, 1 / std::sqrt (boost), 1 / boost },
        { "lp", 1000, steepest, 6, 1, steepest, 0 },
        { "hpm", 1000, steepest, 6, 0, steepest, 1 },
        { "n", 1000, 0.7, 6, 1, 0, 1 },
        { "bp", 1000, 0.7, 6, 0, 1, 0 },
        { "none", 1000, 0.7, 6, 1, 1, 1 },
    };
    for (const auto& c : cases)
    {
        const auto filter = design (c.type, c.hz, c.q, c.dB);
        EXPECT_NEAR (biquadGain (filter, 0.0), c.atDc, 1e-3) << c.type;
        EXPECT_NEAR (biquadGain (filter, c.hz), c.atCentre, 1e-3) << c.type;
        EXPECT_NEAR (biquadGain (filter, rate / 2), c.atTop, 1e-3) << c.type;
    }
}

TEST (GenFilter, HasAFirstOrderSectionForShelvesAndPasses)
{
    const double boost = decibels::toGain (6.0);
    struct
    {
        const char* type;
        double dB, atDc, atTop, tolerance;
    } const cases[] = {
        { "ls", 6, boost, 1, 0.15 }, { "ls", -6, 1 / boost, 1, 0.15 }, { "lsm", 6, boost, 1, 0.15 },
        { "hs", 6, 1, boost, 0.15 }, { "hs", -6, 1, 1 / boost, 0.15 }, { "hsm", 6, 1, boost, 0.15 },
        { "lp", 0, 1, 0.05, 0.05 },  { "hp", 0, 0, 1, 1e-6 },          { "eq", 6, 1, 1, 1e-6 },
    };
    for (const auto& c : cases)
    {
        const auto filter = design (c.type, 1000.0, 0.5, c.dB);
        EXPECT_NEAR (firstOrderGain (filter, 0.0), c.atDc, std::min (c.tolerance, 1e-3)) << c.type << c.dB;
        EXPECT_NEAR (firstOrderGain (filter, rate / 2), c.atTop, c.tolerance) << c.type << c.dB;
    }
}

TEST (GenFilter, StaysStableAtEveryFrequencyAndQ)
{
    for (const auto& type : genfilterTypes())
        for (const double hz : { 0.0, 0.001, 23999.0, 24000.0, 36000.0, 2e6 })
            for (const double q : { 0.0, 0.5, 200.0 })
                for (const double dB : { -100.0, 100.0 })
                {
                    const auto filter = design (type.displayName, hz, q, dB);
                    const auto& c = filter.coefficients();
                    // Both roots of the second-order section lie inside the unit circle exactly if
                    // |a2| < 1 and |a1| < 1 + a2.
                    const bool stable = std::abs (c.a2) < 1.0 && std::abs (c.a1) < 1.0 + c.a2 && c.p < 1.0;
                    EXPECT_TRUE (stable && std::isfinite (c.c0) && std::isfinite (c.b0))
                        << type.code << ' ' << hz << ' ' << q << ' ' << dB;
                }
}

/** What stands still above the silence keeps a whole rig awake. */
TEST (GenFilter, DiesAwayInSinglePrecision)
{
    for (const char* type : { "lp", "hp", "ls" })
    {
        genfilter<float> filter;
        filter.type = type;
        filter.frequency = 12;
        filter.gainDb = -20;
        filter.prepare (rate, 1, 1);
        float firstOrder = 0, secondOrder = 0;
        // Ten seconds of silence. The sections run on different channels, so that neither disturbs
        // the history of the other.
        for (int i = 0; i < 480000; ++i)
        {
            firstOrder = filter.onePoleStep (0, 0);
            secondOrder = filter.processSample (0, 1);
        }
        EXPECT_LT (std::abs (firstOrder), 1e-9) << type;
        EXPECT_LT (std::abs (secondOrder), 1e-9) << type;
    }
}

/** As the voltage of a power supply does, for as long as nobody plays. */
TEST (GenFilter, KeepsALevelThatComesRoundAgainInSinglePrecision)
{
    for (const double hz : { 0.7, 5.0, 33.0 })
    {
        genfilter<float> filter;
        filter.setLowPass (rate, hz, 0.7);
        filter.prepare (rate, 1, 1);
        float firstOrder = 1, secondOrder = 1;
        for (int i = 0; i < 4800000; ++i)
        {
            // The output comes back as the next input, so even a tiny error in the gain at DC
            // would compound over 4.8 million samples.
            firstOrder = filter.onePoleStep (firstOrder, 0);
            secondOrder = filter.processSample (secondOrder, 1);
        }
        EXPECT_NEAR (firstOrder, 1, 1e-5) << hz;
        EXPECT_NEAR (secondOrder, 1, 1e-5) << hz;
    }
}

TEST (GenFilter, GlidesToANewDesign)
{
    genfilter<float> filter;
    filter.setLowPass (44100.0, 100.0, 0.5);
    filter.startGlide (0.0);
    filter.setLowPass (44100.0, 10000.0, 0.5);
    filter.startGlide (0.5);

    const auto target = filter.coefficients();
    // Half a millisecond at 44100 Hz is 22.05 samples, so the glide is over after 22. They are
    // silent, hence the impulse that follows meets an empty history and returns c0 alone.
    for (int i = 0; i < 22; ++i)
        filter.processFirstOrder (0.0f, 0);
    EXPECT_EQ (filter.processFirstOrder (1.0f, 0), (float) withoutDenormals (target.c0));
    EXPECT_NE (filter.processFirstOrder (0.0f, 0), 0.0f);
}

TEST (GenFilter, ReadsItsSettingsFromAText)
{
    genfilter<float> filter;
    // The keys need no fixed order, and F may be a capital. The last argument scales the decibels:
    // 3 * 2.0 gives 6. The text has no q, which ends up at 0.5.
    filter.applySpec (rate, "db=3 F=250 t=eq", 2.0);
    EXPECT_EQ (filter.type, "eq");
    EXPECT_EQ (filter.frequency, 250.0);
    EXPECT_EQ (filter.q, 0.5);
    EXPECT_EQ (filter.gainDb, 6.0);
}

TEST (GenFilter, ClearsItsHistoryOnlyForAnotherType)
{
    genfilter<float> filter;
    filter.setLowPass (rate, 100.0, 0.5);
    filter.prepare (rate, 1.0f, 1.0f);
    EXPECT_NEAR (filter.processSample (1.0f, 1), 1.0f, 1e-5f);
    filter.setType ("lp");
    EXPECT_NEAR (filter.processSample (1.0f, 1), 1.0f, 1e-5f);
    // Types are compared with their case: "LP" counts as another type than "lp" and clears the
    // history, so the output starts from silence again, far below the settled 1.
    filter.setType ("LP");
    EXPECT_LT (filter.processSample (1.0f, 1), 0.1f);
}
