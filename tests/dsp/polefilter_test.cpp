/*
 * Tests the way from analogue poles and zeros to a playing filter. polefilter_base cancels and
 * pairs the roots, maps them to the z plane, builds sections and fits one gain to reference
 * responses; polefilter then takes that fit over, at once, by a ramp or by a crossfade.
 * beginCoefficientChange tells which: it returns true for a fade, and false for a ramp or a fit
 * that it refuses. The helpers derive the reference from the same roots as the fit, so the two can
 * be compared.
 */
#include "dsp/polefilter.h"

#include <gtest/gtest.h>

#include <numbers>

namespace
{
constexpr double pi = std::numbers::pi;
using Filter = polefilter<double, 6>;
// The second entry, 500 Hz, is picked by index in RunsEveryNumberOfPolesLikeItsResponse, so the
// order has to stay.
const std::vector<double> frequencies{ 100.0, 500.0, 1000.0, 2000.0 };

/** The response of a path with the given roots (conjugates are added) and unit gain at DC. */
ComplexList respond (const ComplexList& poles, const ComplexList& zeros, std::complex<double> gain = 1.0)
{
    ComplexList responses;
    for (const double f : frequencies)
    {
        const std::complex<double> s (0.0, 2.0 * pi * f);
        auto response = gain;
        // A factor 1 - s / root is 1 at s = 0, so gain alone sets the response at DC. A root at 0
        // would divide by zero.
        const auto factor = [s] (auto root)
        {
            const auto single = 1.0 - s / root;
            return root.imag() == 0.0 ? single : single * (1.0 - s / std::conj (root));
        };
        for (const auto zero : zeros)
            response *= factor (zero);
        for (const auto pole : poles)
            response /= factor (pole);
        responses.push_back (response);
    }
    return responses;
}

// Fits new roots into an existing fit, which may carry over something of its earlier ones; fitted
// starts without a past instead. The tests that move through several shapes depend on this
// difference.
void refit (polefilter_base& fit, const ComplexList& poles, const ComplexList& zeros = {},
            std::complex<double> gain = 1.0)
{
    fit.setFromPathResult (48000.0, poles, zeros, frequencies, respond (poles, zeros, gain), 2);
}

polefilter_base fitted (const ComplexList& poles, const ComplexList& zeros = {}, std::complex<double> gain = 1.0)
{
    polefilter_base fit;
    refit (fit, poles, zeros, gain);
    return fit;
}

Filter playing (const polefilter_base& fit)
{
    Filter filter;
    filter.beginCoefficientChange (fit, 0);
    return filter;
}

/** A low-pass path of n real poles. */
ComplexList realPoles (int n)
{
    ComplexList poles;
    for (int i = 0; i < n; ++i)
        poles.push_back (-2000.0 * pi * (1.0 + 0.5 * i));
    return poles;
}
} // namespace

TEST (PoleZeroSet, CancelsNearPairsAndPairsTheRest)
{
    // -1000 goes with its close neighbour. -10 and -12 go as well, although -30 and -32, which lie
    // just as far apart, stay: the limit is looser for the slowest roots.
    poleZeroSet set{ { -1000.0, -10.0, -30.0 }, { -1000.05, -32.0, -12.0 }, {}, {} };
    set.cancelNearPairs (48000.0);
    EXPECT_EQ (set.pairedPoles, ComplexList{ -30.0 });
    EXPECT_EQ (set.pairedZeros, ComplexList{ -32.0 });

    // The complex pole comes first and takes the complex zero, although a real one lies nearer.
    const std::complex<double> pole (-500.0, 3000.0), zero (-100.0, 9000.0);
    // The real zero is 3000 away from the complex pole, the complex one about 6013. Conjugates are
    // written out next to their root, and both lists end up in matching order.
    poleZeroSet mixed{ { -40000.0, pole }, { -500.0, zero }, {}, {} };
    mixed.cancelNearPairs (48000.0);
    EXPECT_EQ (mixed.pairedPoles, (ComplexList{ pole, std::conj (pole), -40000.0 }));
    EXPECT_EQ (mixed.pairedZeros, (ComplexList{ zero, std::conj (zero), -500.0 }));
}

TEST (PoleFilter, FitsOnePoleToItsOwnResponse)
{
    polefilter_base fit;
    const ComplexList pole{ -2000.0 * pi };
    fit.setFromPathResult (48000.0, pole, {}, frequencies, respond (pole, {}), 0);
    EXPECT_TRUE (fit.fitValid);
    EXPECT_NEAR (fit.digitalSet.pairedPoles.at (0).real(), 0.877372, 1e-6);
    EXPECT_NEAR (fit.stagingBlock.gain, 0.122474, 1e-6);
    EXPECT_NEAR (fit.lastFitDeviation, 1.00298, 1e-5);
}

TEST (PoleFilter, TakesGainAndPolarityFromTheReference)
{
    const auto plain = fitted (realPoles (3), { -50000.0 });
    const auto inverted = fitted (realPoles (3), { -50000.0 }, -5.0);
    EXPECT_NEAR (inverted.stagingBlock.gain, -5.0 * plain.stagingBlock.gain, 1e-12);
    EXPECT_NEAR (inverted.lastFitDeviation, plain.lastFitDeviation, 1e-12);
    // Three poles fill one section and half of another.
    EXPECT_EQ (plain.stagingBlock.sections.size(), 2u);
}

TEST (PoleFilter, JudgesTheFitByItsWorstFrequency)
{
    // No roots: the model is 1 everywhere, so the ratios are the reference itself.
    polefilter_base fit;
    const ComplexList reference{ 1.0, 1.0, 1.0, 0.9 };
    // The gain is the mean of the ratios, 3.9 / 4 = 0.975. The worst deviation is 0.975 / 0.9 =
    // 1.083, as 1 / 0.975 is just 1.026. With 0 as the last argument the fit is refused, with 1 it
    // passes.
    fit.setFromPathResult (48000.0, {}, {}, frequencies, reference, 0);
    EXPECT_FALSE (fit.fitValid);
    EXPECT_NEAR (fit.lastFitDeviation, 0.975 / 0.9, 1e-12);
    fit.setFromPathResult (48000.0, {}, {}, frequencies, reference, 1);
    EXPECT_TRUE (fit.fitValid);
    EXPECT_NEAR (fit.stagingBlock.gain, 0.975, 1e-12);
}

TEST (PoleFilter, TurnsAnUnstablePoleIntoAResonance)
{
    polefilter_base fit;
    fit.sampleRate = 48000.0;
    fit.analogSet.pairedPoles = { 100.0, -3000.0 };
    ASSERT_TRUE (fit.mapToZPlane (0));
    // On the first attempt the pole at +100, which would grow without end, is put at z = 0. The
    // zeros at 0 bring their number up to that of the poles.
    EXPECT_EQ (fit.digitalSet.pairedPoles[0], 0.0);
    EXPECT_EQ (fit.digitalSet.pairedZeros, (ComplexList{ 0.0, 0.0 }));

    ASSERT_TRUE (fit.mapToZPlane (1));
    // The second attempt replaces both real poles by a pair: -3000 stays the real part, and the
    // distance 3000 + 100 becomes the imaginary one. There is no third attempt.
    EXPECT_EQ (fit.digitalSet.pairedPoles, (ComplexList{ imageOfRoot ({ -3000.0, -3100.0 }, 48000.0),
                                                         imageOfRoot ({ -3000.0, 3100.0 }, 48000.0) }));
    EXPECT_FALSE (fit.mapToZPlane (2));
}

TEST (PoleFilter, RefusesMoreSectionsThanItHolds)
{
    polefilter_base small (2);
    small.sampleRate = 48000.0;
    // Five poles need three sections, one more than the two that fit. The refused fit leaves the
    // filter as it was, passing its input through.
    small.analogSet.pairedPoles = realPoles (5);
    small.mapToZPlane (0);
    small.buildSections (0);
    EXPECT_FALSE (small.fitValid);

    Filter filter;
    EXPECT_FALSE (filter.beginCoefficientChange (small, 0));
    EXPECT_EQ (filter.processSample (0.5, 0), 0.5);
}

TEST (PoleFilter, RunsEveryNumberOfPolesLikeItsResponse)
{
    for (int n = 0; n <= 13; ++n)
    {
        auto fit = fitted (realPoles (n));
        if (n == 0)
            fit.stagingBlock.gain = 1.0;
        ASSERT_TRUE (fit.fitValid) << n;
        auto filter = playing (fit);

        std::complex<double> response;
        for (int i = 0; i < 4000; ++i)
            response +=
                filter.processSample (i == 0 ? 1.0 : 0.0, 3) * std::polar (1.0, -2.0 * pi * 500.0 * i / 48000.0);
        // Six sections hold twelve poles. At 13 the fit itself is still valid, but the filter
        // stays silent; the tolerance is then 0 too, so the output must be exactly 0.
        const auto expected = n > 12 ? 0.0 : respond (realPoles (n), {})[1];
        EXPECT_NEAR (std::abs (response), std::abs (expected), 0.05 * std::abs (expected)) << n;
    }
}

TEST (PoleFilter, CrossfadesToAnotherShape)
{
    const auto fit = fitted ({ -2000.0 * pi });
    Filter filter;
    EXPECT_TRUE (filter.beginCoefficientChange (fit, 1024));

    // For a constant input the old filter (none) gives 1, and the new one has settled at 1 before it is heard.
    auto reference = playing (fit);
    double settled = 0.0;
    for (int i = 0; i < 2000; ++i)
    {
        // While the new filter warms up unheard, the old one must pass the input exactly, for 4000
        // calls over both channels. The change is over after 3999 more.
        EXPECT_EQ (filter.processSample (1.0, 0), 1.0);
        filter.processSample (1.0, 1);
        settled = reference.processSample (1.0, 0);
    }
    EXPECT_NEAR (settled, 1.0, 0.01);
    EXPECT_FALSE (filter.isNewFilterHeard());
    for (int i = 0; i < 1999; ++i)
    {
        EXPECT_NEAR (filter.processSample (1.0, 0), 1.0, 0.01);
        filter.processSample (1.0, 1);
    }
    EXPECT_TRUE (filter.isNewFilterHeard());
    filter.processSample (1.0, 0);
    EXPECT_FALSE (filter.isChanging());
    EXPECT_EQ (filter.processSample (1.0, 0), settled);
}

TEST (PoleFilter, RampsToACloseNeighbourAndEndsExactlyOnIt)
{
    auto fit = fitted ({ -2000.0 * pi });
    auto filter = playing (fit);
    refit (fit, { -2100.0 * pi });
    EXPECT_FALSE (filter.beginCoefficientChange (fit, 1024));

    // The length counts calls over both channels: 512 * 2 = 1024.
    for (int i = 0; i < 512; ++i) // both channels move it on
        for (const int channel : { 0, 1 })
        {
            EXPECT_TRUE (filter.isChanging());
            filter.processSample (1.0, channel);
        }
    EXPECT_FALSE (filter.isChanging());
    // Channel 2 has no history in either filter, so its output depends on the coefficients alone.
    EXPECT_EQ (filter.processSample (1.0, 2), playing (fit).processSample (1.0, 2));
}

TEST (PoleFilter, FadesWhereARampWouldSwell)
{
    const struct
    {
        const char* what;
        ComplexList poles, zerosBefore, zerosAfter;
    } cases[] = {
        { "Two real zeros become a pair, and the other roots change sections",
          { -53.0, -187.0, -2170.0, -21400.0 },
          { -61.0, -8482.0, -10052.0 },
          { -61.0, { -7266.0, 3486.0 } } },
        { "A distortion is turned down, and would still be loud when the ramp is over",
          { -380.0, -9671.0 },
          { -1.4, -1102.0 },
          { -179.0, -1634.0 } },
    };
    for (const auto& [what, poles, before, after] : cases)
    {
        auto fit = fitted (poles, before);
        auto filter = playing (fit);
        refit (fit, poles, after);
        EXPECT_TRUE (filter.beginCoefficientChange (fit, 1024)) << what;
    }
}

/** Automation cuts the sound into pieces with it, and pedals swell from there. */
TEST (PoleFilter, TurnsAVolumeToNoughtWithoutAFade)
{
    // A zero at -0.1 and a pole at -60 lift the treble to 60 / 0.1 = 600 times the gain at DC,
    // hence the division by 600. The roots stay, so even a drop of 100 dB or more can be ramped.
    const ComplexList capacitor{ -60.0 }, almostNothing{ -0.1 };
    for (const double gain : { 1.0, 30.0 }) // a master volume drives the power tubes
    {
        auto fit = fitted (capacitor, almostNothing, gain / 600);
        auto filter = playing (fit);
        refit (fit, capacitor, almostNothing, 1e-5 / 600);
        EXPECT_FALSE (filter.beginCoefficientChange (fit, 1024)) << gain;
    }
}

TEST (PoleFilter, FollowsRootsThatMeetOrCancelWithoutAFade)
{
    const auto resonance = std::complex<double> (-900.0, 6000.0);
    const struct
    {
        const char* what;
        ComplexList poles, zeros;
    } steps[] = {
        { "from here", { resonance, -1400.0, -1500.0 }, { -300.0, -9000.0 } },
        { "two poles meet and become a pair", { resonance, { -1450.0, 10.0 } }, { -300.0, -9000.0 } },
        { "which moves on", { resonance, { -1450.0, 90.0 } }, { -300.0, -9000.0 } },
        { "a pole comes out from behind a zero",
          { resonance, { -1450.0, 90.0 }, -5000.0 },
          { -300.0, -9000.0, -5003.0 } },
        { "and goes back", { resonance, { -1450.0, 90.0 } }, { -300.0, -9000.0 } },
        { "and comes again", { resonance, { -1450.0, 90.0 }, -5000.0 }, { -300.0, -9000.0, -5010.0 } },
    };

    polefilter_base fit;
    refit (fit, steps[0].poles, steps[0].zeros);
    auto filter = playing (fit);
    double phase = 0.0, last = 0.0, largest = 0.0;
    for (const auto& [what, poles, zeros] : steps)
    {
        // One fit goes through all the steps, so it can keep its layout of sections from one to
        // the next. The first step repeats the roots it already has.
        refit (fit, poles, zeros);
        EXPECT_FALSE (filter.beginCoefficientChange (fit, 1024)) << what;
        for (int i = 0; i < 2000; ++i)
        {
            const double y = filter.processSample (std::sin (phase += 0.05), 0);
            // A step lasts 2000 * 0.05 = 100 radians, so jumps are measured from about the third
            // step on.
            if (phase > 200.0)
                largest = std::max (largest, std::abs (y - last));
            last = y;
        }
    }
    auto fresh = playing (fitted (steps[5].poles, steps[5].zeros));
    double expected = 0.0;
    for (phase = 0.0; phase < 600.0;)
        expected = std::max (expected, std::abs (fresh.processSample (std::sin (phase += 0.05), 0)));
    // Between two samples the sine moves by at most 0.05 of its peak; 0.06 leaves a fifth more for
    // the changes.
    EXPECT_LT (largest, 0.06 * expected) << "a sine of this pace moves by a twentieth";

    // Dropping the past gives the same sections as a fit made afresh; a second call finds nothing
    // left and returns false.
    ASSERT_TRUE (fit.forgetPast());
    EXPECT_EQ (fit.stagingBlock.sections, fitted (steps[5].poles, steps[5].zeros).stagingBlock.sections);
    EXPECT_FALSE (fit.forgetPast());
}

TEST (PoleFilter, BlendsWithAnotherOfItsShape)
{
    auto a = playing (fitted ({ -2000.0 * pi }, {}, 2.0));
    const auto b = playing (fitted ({ -2000.0 * pi }, {}, 4.0));
    double y = 0.0;
    for (int i = 0; i < 1000; ++i)
        y = a.processSampleBlended (1.0, 0, b, 0.25);
    // A weight of 0.25 gives 0.75 * 2 + 0.25 * 4 = 2.5.
    EXPECT_NEAR (y, 2.5, 0.01);
}

TEST (PoleFilter, AllpassChainsTurnThePhaseAlone)
{
    polefilter_base fit;
    // With 0 first, the section has one real pole at 0.9025 and a zero at its reciprocal. The 19
    // that follow add two poles each: 1 + 38 = 39.
    fit.addAllpassSection (0.0, 0.9025);
    EXPECT_EQ (fit.digitalSet.pairedZeros, ComplexList{ 1.0 / 0.9025 });
    for (int i = 1; i < 20; ++i)
        fit.addAllpassSection (0.05 * i, 0.9);
    fit.buildSections (0);
    EXPECT_EQ (fit.stagingBlock.zPoleCount, 39);

    const auto chain = std::make_unique<polefilter<double, 1024>>();
    chain->beginCoefficientChange (fit, 0);

    std::vector<double> impulse;
    for (int i = 0; i < 4000; ++i)
        impulse.push_back (chain->processAnyOrder (i == 0 ? 1.0 : 0.0, 1));
    for (const double angle : { 0.0, 0.01, 0.3, 1.0, 2.0, pi })
    {
        std::complex<double> response;
        for (size_t i = 0; i < impulse.size(); ++i)
            response += impulse[i] * std::polar (1.0, -angle * (double) i);
        EXPECT_NEAR (std::abs (response), 1.0, 1e-9) << angle;
    }
    EXPECT_EQ (chain->processSample (1.0, 0), 0.0) << "too many poles for the fast form";
}
