/*
 * Compares the sections of a fourth-order low pass with fixed coefficients.
 */
#include "dsp/math/filterdesign.h"

#include <gtest/gtest.h>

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
    filter.setup (4, 1.0, 0.25, 0.25, -0.8);
    // Four poles make two stages. At DC they give 0.2551 and 3.8095, together 0.9716, or -0.25 dB.
    ASSERT_EQ (filter.stageCount, 2);
    expectStage (filter.stages[0], 0.123394, 0.222890, 0.123394, 0.117693, 0.723790);
    expectStage (filter.stages[1], 1.0, 1.169041, 1.0, -0.343680, 0.175560);
}
