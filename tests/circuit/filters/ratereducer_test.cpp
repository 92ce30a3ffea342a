/*
 * Checks that a callback runs once for each group of input samples and that its results are joined
 * by straight lines, then that a whole resampling stage settles at a known level.
 */
#include "circuit/filters/ratereducer.h"

#include <cmath>
#include <vector>

#include <gtest/gtest.h>

TEST (RateReducer, AveragesItsInputAndDrawsLinesBetweenResults)
{
    RateReducer<double, 2, chebyshev1LowPass> reducer; // without a design, the low-pass passes everything
    reducer.setFactor (4);
    std::vector<double> means, left, right;

    for (int i = 1; i <= 12; ++i)
    {
        // The callback runs within the fourth call of each group, on the mean: 1 to 4 give 2.5.
        const auto output = reducer.process ({ double (i), -1.0 },
                                             [&] (auto& frame)
                                             {
                                                 means.push_back (frame[0]);
                                                 frame = { frame[0] * 3, 9 };
                                             });
        left.push_back (output[0]);
        right.push_back (output[1]);
    }

    EXPECT_EQ (means, (std::vector<double>{ 2.5, 6.5, 10.5 }));
    // A new result is reached in three steps and then held: 7.5 goes 2.5, 5, 7.5, 7.5, and the
    // next steps are (19.5 - 7.5) / 3 = 4.
    const std::vector<double> expectedLeft{ 0, 0, 0, 0, 2.5, 5, 7.5, 7.5, 11.5, 15.5, 19.5, 19.5 };
    const std::vector<double> expectedRight{ 0, 0, 0, 0, 3, 6, 9, 9, 9, 9, 9, 9 };

    for (int i = 0; i < 12; ++i)
    {
        EXPECT_NEAR (left[i], expectedLeft[i], 1e-12) << i;
        EXPECT_NEAR (right[i], expectedRight[i], 1e-12) << i;
    }
}

TEST (RateReducer, StageSettlesAtTheLevelOfItsFilter)
{
    for (int factor : { 2, 5, 8 })
    {
        compositeConvolutionResamplerStage<float> stage;
        stage.setFactor (factor);
        float output = 0;

        for (int i = 0; i < 4000; ++i)
            output = stage.processSample (0.5f, [] (float x) { return x; });

        // The level is -1 dB, 0.4456 for an input of 0.5, whatever the factor. Losing it twice
        // would give 0.397.
        EXPECT_NEAR (output, 0.5 * std::pow (10, -0.05), 1e-4) << factor;
    }
}
