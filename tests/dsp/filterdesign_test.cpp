/*
 * Checks filter designs made of second-order sections, by their coefficients, by their frequency
 * response and by the samples they give. After setup, stages holds stageCount sections, and
 * response takes the frequency as a fraction of the sample rate, so 0.5 is the upper limit. One
 * design is compared with fixed numbers; the others are held to general rules such as stable poles
 * and a bounded ripple.
 */
#include "dsp/filterdesign.h"

#include <gtest/gtest.h>

#include <numbers>

namespace
{
void expectStage (const biquadStage& stage, double b0, double b1, double b2, double a1, double a2)
{
    EXPECT_NEAR (stage.b0, b0, 1e-6);
    EXPECT_NEAR (stage.b1, b1, 1e-6);
    EXPECT_NEAR (stage.b2, b2, 1e-6);
    EXPECT_NEAR (stage.a1, a1, 1e-6);
    EXPECT_NEAR (stage.a2, a2, 1e-6);
}
} // namespace

TEST (EllipticLowPass, GivesTheKnownSections)
{
    ellipticLowPass filter;
    // A sample rate of 1 lets the cutoff be given as a fraction of it. Order 4 makes two sections.
    filter.setup (4, 1.0, 0.25, 0.25, -0.8);
    ASSERT_EQ (filter.stageCount, 2);
    expectStage (filter.stages[0], 0.123394, 0.222890, 0.123394, 0.117693, 0.723790);
    expectStage (filter.stages[1], 1.0, 1.169041, 1.0, -0.343680, 0.175560);
}

namespace
{
double dB (double magnitude) { return 20.0 * std::log10 (magnitude); }

/** Checks poles and passband: the response may leave its maximum by the ripple and no more. */
void expectSound (const biquadCascade& filter, double passFrom, double passTo, double rippleDb, const std::string& name)
{
    for (int s = 0; s < filter.stageCount; ++s)
    {
        const auto& c = filter.stages[(size_t) s];
        // Both poles lie inside the unit circle exactly when these two conditions hold.
        EXPECT_TRUE (std::abs (c.a2) < 1.0 && std::abs (c.a1) < 1.0 + c.a2) << name << " section " << s;
    }
    double lowest = 1e9, highest = 0.0;
    for (int i = 0; i <= 500; ++i)
    {
        const double magnitude = std::abs (filter.response (passFrom + (passTo - passFrom) * i / 500.0));
        lowest = std::min (lowest, magnitude);
        highest = std::max (highest, magnitude);
    }
    EXPECT_NEAR (dB (highest), 0.0, 0.05 * rippleDb + 1e-3) << name;
    EXPECT_GT (dB (lowest), -1.01 * rippleDb - 1e-3) << name;
}
} // namespace

TEST (EllipticLowPass, IsSoundForEveryRequest)
{
    for (int order = 1; order <= 16; ++order)
        for (const double ripple : { 0.0, 0.01, 0.05, 0.25, 1.0, 2.0 })
            for (const double rolloff : { -100.0, -2.0, -0.8, 0.0, 100.0 })
                for (const double fc : { 0.05, 0.25, 0.4 })
                {
                    ellipticLowPass filter;
                    filter.setup (order, 1.0, fc, ripple, rolloff);
                    // A ripple of 0 is judged as 1e-4 dB, the least that the check works with.
                    expectSound (filter, 0.0, fc, std::max (ripple, 1e-4),
                                 testing::PrintToString (std::make_tuple (order, ripple, rolloff, fc)));
                }
}

TEST (EllipticLowPass, ForgetsItsInputEvenWhenItLetsEverythingPass)
{
    ellipticLowPass filter;
    // The cutoff lies above half the sample rate, so there is nothing to remove.
    filter.setup (6, 22050.0, 20000.0, 0.05, 0.0);
    for (int s = 0; s < filter.stageCount; ++s)
        EXPECT_LT (filter.stages[(size_t) s].a2, 0.999);
}

TEST (EllipticLowPass, StopsWhatLiesAbove)
{
    ellipticLowPass filter;
    filter.setup (16, 96000.0, 20000.0, 0.05, 0.0);
    for (double hz = 24000.0; hz <= 48000.0; hz += 100.0)
        ASSERT_LT (dB (std::abs (filter.response (hz / 96000.0))), -80.0) << hz;
}

TEST (FilterDesign, ButterworthAndChebyshevKeepTheirRipple)
{
    for (int order = 1; order <= 16; ++order)
    {
        butterworthLowPass flat;
        flat.setup (order, 48000.0, 1000.0);
        EXPECT_NEAR (std::abs (flat.response (0.0)), 1.0, 1e-9);
        // At its cutoff a Butterworth filter passes half the power, whatever its order: 10 * log10
        // (0.5) = -3.0103 dB.
        EXPECT_NEAR (dB (std::abs (flat.response (1000.0 / 48000.0))), -3.0103, 1e-4);

        chebyshev1LowPass low;
        low.setup (order, 48000.0, 1000.0, 0.25);
        expectSound (low, 0.0, 1000.0 / 48000.0, 0.25, "low-pass " + std::to_string (order));
        chebyshev1HighPass high;
        high.setup (order, 48000.0, 1000.0, 0.25);
        // The high-pass is mirrored, so its passband runs from the cutoff up to 0.5.
        expectSound (high, 1000.0 / 48000.0, 0.5, 0.25, "high-pass " + std::to_string (order));
    }
}

TEST (DesignedFilter, ProcessesItsDesignInBothPrecisions)
{
    ellipticLowPassFilter filter;
    filter.setup (6, 48000.0, 8000.0, 0.05, 0.0);

    std::array<double, 512> left{};
    std::array<float, 512> right{};
    // A single 1 makes the output the impulse response, which can be compared with the design.
    left[0] = right[0] = 1.0;
    filter.processChannel (512, left.data(), 0);
    // The second channel runs in float and in two blocks, 200 + 312 = 512. It matches the first
    // only if each channel keeps its own state from one call to the next.
    filter.processChannel (200, right.data(), 1);
    filter.processChannel (312, right.data() + 200, 1);

    std::complex<double> response;
    for (size_t i = 0; i < left.size(); ++i)
    {
        // Sums the impulse response into the response at 0.1 of the sample rate; 512 samples are
        // enough for what is cut off to stay below 1e-5.
        response += left[i] * std::polar (1.0, -2.0 * std::numbers::pi * 0.1 * (double) i);
        EXPECT_NEAR (left[i], right[i], 1e-7);
    }
    EXPECT_NEAR (std::abs (response - filter.response (0.1)), 0.0, 1e-5);
}
