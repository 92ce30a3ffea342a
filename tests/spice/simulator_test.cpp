#include "spice/simulator/simulatorentry.h"

#include <gtest/gtest.h>

namespace
{
double valueOf (const std::vector<spiceNamedValue>& values, const juce::String& name)
{
    for (const auto& value : values)
        if (value.name.equalsIgnoreCase (name))
            return value.value;
    ADD_FAILURE() << name << " is missing";
    return 0;
}

const juce::String triode ("I=((0.001162961073m)+(0.0001179305949m)*V(dcinput,cathode))*uramp((89.27317344)*"
                           "V(dcinput,cathode)+V(OutA,cathode)+(50.06656412))**1.5 * "
                           "V(OutA,cathode)/(V(OutA,cathode)+(1.191219264))");
} // namespace

TEST (Simulator, OperatingPoint)
{
    std::vector<spiceNamedValue> results;
    ASSERT_EQ (spiceRunOperatingPoint ({ "* 12AX7", "VA InA 0 0 AC 1 0", "VHT VPP 0 300", "R3 cathode 0 1000",
                                         "R4 VPP OutA 110k", "R1 N001 0 1meg", "", "R2 dcinput N001 10000",
                                         "R5 N001 InA 1", "Bp.v1a OutA cathode " + triode, ".op", ".end" },
                                       results, {}),
               0);
    EXPECT_NEAR (valueOf (results, "VOutA"), 168.86, 0.01);
    EXPECT_NEAR (valueOf (results, "Vcathode"), 1.192, 0.001);
    EXPECT_NEAR (valueOf (results, "IR4"), 1.192e-3, 1e-6);
}

TEST (Simulator, TubeSweep)
{
    spiceDcSweep sweep;
    sweep.start = -250;
    ASSERT_EQ (spiceRunDcSweep ({ "* 12AX7", "VHT VPP 0 300", "R3 cathode 0 1000", "R4 VPP OutA 110000",
                                  "Bp.v1a OutA cathode " + triode, "VDCINPUT dcinput 0 0", ".dc VDCINPUT 0 1 0.1" },
                                sweep, {}),
               0);
    ASSERT_GT (sweep.inputs.size(), 20u);
    EXPECT_NEAR (sweep.outputsA.front(), 300, 0.1) << "cut off";
    EXPECT_NEAR (sweep.outputsA.back(), 2.8, 0.1) << "saturated";
    for (size_t i = 1; i < sweep.outputsA.size(); ++i)
        EXPECT_LT (sweep.outputsA[i], 300.1);
    EXPECT_NEAR (valueOf (sweep.derivatives, "dVOutA"), -39.65, 0.1);
    EXPECT_NEAR (valueOf (sweep.derivatives, "dIR4"), 0.3604e-3, 1e-6);
}
