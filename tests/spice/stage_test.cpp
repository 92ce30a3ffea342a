#include "spice/simulator/simulatorentry.h"
#include "stages.h"

#include <gtest/gtest.h>

TEST (Stage, TriodeAmplifiesAndClips)
{
    testCircuit<double> stage (testStages::triodeStage());
    EXPECT_NEAR (findOperatingPointValue (stage.nominalModel.opResults, "OutA"), 168.86, 0.1);
    EXPECT_NEAR (static_cast<double> (stage.getInputProperty (1, "InZ")), 251600, 300);

    const auto [softLow, softHigh] = stage.playSine (0.001);
    EXPECT_NEAR (softHigh, 0.0598, 0.0003);
    EXPECT_NEAR (softLow, -0.0598, 0.0003);
    EXPECT_LT (stage.nominalModel.pathInA_OutA.stagingBlock.gain, 0) << "a triode inverts";

    const auto [loudLow, loudHigh] = stage.playSine (20);
    EXPECT_NEAR (loudLow, -166, 1);
    EXPECT_NEAR (loudHigh, 131, 1);
}

TEST (Stage, UnchangedDecksDontRunAgain)
{
    testCircuit<float> stage (testStages::triodeStage());
    int runs = getSpiceRunCount();
    stage.prepare();
    EXPECT_EQ (getSpiceRunCount(), runs);

    stage.sampleRate = 96000;
    stage.prepare();
    EXPECT_EQ (getSpiceRunCount(), runs + 1) << "a new rate needs new filters, but no new curves";
}
