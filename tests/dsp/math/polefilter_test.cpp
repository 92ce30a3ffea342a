/*
 * Fits a digital filter to the response of a single analogue pole and checks pole, gain and
 * deviation.
 */
#include "dsp/math/polefilter.h"

#include <gtest/gtest.h>

#include <numbers>

TEST (PoleFilter, FitsOnePoleToItsOwnResponse)
{
    const double pole = -2000.0 * std::numbers::pi;
    const std::vector<double> frequencies{ 100.0, 500.0, 1000.0, 2000.0 };
    complexList responses;
    for (const double f : frequencies)
        responses.push_back (1.0 / (1.0 - std::complex<double> (0.0, 2.0 * std::numbers::pi * f) / pole));

    polefilter<double, 24> filter;
    filter.setFromPathResult (48000.0, { pole }, {}, frequencies, responses, 0);
    EXPECT_TRUE (filter.fitValid);
    EXPECT_NEAR (filter.digitalSet.pairedPoles.at (0).real(), 0.877372, 1e-6);
    // Close to 1 - 0.877372 = 0.122628, the gain that brings a lone pole to 1 at DC.
    EXPECT_NEAR (filter.stagingBlock.gain, 0.122474, 1e-6);
    EXPECT_NEAR (filter.fitDeviation, 1.00298, 1e-5);
}
