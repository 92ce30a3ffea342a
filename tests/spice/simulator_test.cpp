/*
 * Runs small SPICE decks through each entry point of the simulator and compares the answers with
 * values that can be worked out by hand. A deck goes in as a list of lines together with a record
 * that receives the answer, and a return value of 0 means success. Some records also carry
 * requests, such as the start of a sweep or the paths that are wanted. The last tests give it
 * decks that are broken, hostile or endless and then a sound one, because the simulator must stay
 * usable within the same process.
 */
#include "spice/simulator/simulatorentry.h"

#include <gtest/gtest.h>

namespace
{
double valueOf (const std::vector<spiceNamedValue>& values, const juce::String& name)
{
    for (const auto& value : values)
        if (value.name.equalsIgnoreCase (name))
            return value.value;
    // Marks the test as failed but lets it go on, so the 0 below is just a filler.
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
    // The three values agree with each other: (300 - 168.86) / 110000 is 1.192 mA, which lifts the
    // cathode resistor of 1000 ohms to 1.192 V.
    EXPECT_NEAR (valueOf (results, "VOutA"), 168.86, 0.01);
    EXPECT_NEAR (valueOf (results, "Vcathode"), 1.192, 0.001);
    EXPECT_NEAR (valueOf (results, "IR4"), 1.192e-3, 1e-6);
}

TEST (Simulator, TubeSweep)
{
    spiceDcSweep sweep;
    // The .dc line of the deck asks for 0 to 1 in steps of 0.1, which would be 11 points. The
    // sweep has to follow this record instead, hence the check for more than 20.
    sweep.start = -250;
    ASSERT_EQ (spiceRunDcSweep ({ "* 12AX7", "VHT VPP 0 300", "R3 cathode 0 1000", "R4 VPP OutA 110000",
                                  "Bp.v1a OutA cathode " + triode, "VDCINPUT dcinput 0 0", ".dc VDCINPUT 0 1 0.1" },
                                sweep, {}),
               0);
    ASSERT_GT (sweep.inputs.size(), 20u);
    EXPECT_NEAR (sweep.outputsA.front(), 300, 0.1) << "cut off";
    EXPECT_NEAR (sweep.outputsA.back(), 2.8, 0.1) << "saturated";
    // The plate can't rise above its supply of 300 V, so a higher value would be an overshoot of
    // the solver.
    for (size_t i = 1; i < sweep.outputsA.size(); ++i)
        EXPECT_LT (sweep.outputsA[i], 300.1);
    // Both slopes describe the same change: 0.3604 mA per volt through 110000 ohms lowers the
    // plate by 39.65 V per volt.
    EXPECT_NEAR (valueOf (sweep.derivatives, "dVOutA"), -39.65, 0.1);
    EXPECT_NEAR (valueOf (sweep.derivatives, "dIR4"), 0.3604e-3, 1e-6);
}

TEST (Simulator, ResponsesAndRoots)
{
    // A high-pass of 1000 rad/s into a low-pass of 1e5 rad/s that hardly loads it.
    const juce::StringArray deck{ "* filters", "VA InA 0 0 AC 1", "C1 InA x 1u",
                                  "R1 x 0 1k", "R2 x tap 1meg",   "C2 tap 0 10p" };
    spiceAcResult responses;
    spicePoleZeroResult roots;
    const auto path = TransferPath::InA_OutA;
    responses[path].wanted = roots[path].wanted = responses[TransferPath::InA_OutB].wanted = true;
    // The last argument maps the port OutA to the node "tap" of this deck. OutB has no such node,
    // and asking for it must leave its list empty without failing the run.
    ASSERT_EQ (spiceRunTransferFunctions (deck, "InA", responses, roots, { { "OutA", "tap" } }), 0);

    ASSERT_EQ (roots[path].poles.size(), 2u);
    auto poles = roots[path].poles;
    // Sorted by size, as the order in which the simulator finds the poles doesn't matter here.
    std::sort (poles.begin(), poles.end(), [] (auto a, auto b) { return std::abs (a) < std::abs (b); });
    EXPECT_NEAR (poles[0].real(), -1000, 2);
    EXPECT_NEAR (poles[1].real(), -1e5, 200);
    ASSERT_EQ (roots[path].zeros.size(), 1u);
    // The capacitor in series blocks a constant voltage, which puts the zero at the origin.
    EXPECT_LT (std::abs (roots[path].zeros[0]), 1e-6);

    EXPECT_EQ (responses.frequencies, (std::vector<double>{ 20, 40, 250, 500, 750 }));
    const std::complex<double> s (0, juce::MathConstants<double>::twoPi * 250);
    // Index 2 is the 250 Hz of the list above, and the formula is the high-pass times the
    // low-pass.
    EXPECT_LT (std::abs (responses[path].responses[2] - s / (s + 1000.0) / (1.0 + s / 1e5)), 0.002);
    EXPECT_TRUE (responses[TransferPath::InA_OutB].responses.empty()) << "there is no such node";
}

TEST (Simulator, OutputImpedance)
{
    const auto measure = [] (const juce::StringArray& elements)
    {
        juce::StringArray deck{ "* impedance", "VA InA 0 0 AC 1" };
        deck.addArray (elements);
        deck.add ("Rout_OUTZ 0 OutA 100meg");
        spiceOutputImpedanceRequest request;
        EXPECT_EQ (spiceRunOutputImpedance (deck, request, {}), 0);
        return request.impedance;
    };
    EXPECT_NEAR (measure ({ "R1 InA OutA 10k", "R2 OutA 0 10k" }), 5000, 1);
    // At 1 kHz the capacitor also has 1000 ohms, so the magnitude is 707. The real part alone
    // would be 500, which lies outside the tolerance.
    EXPECT_NEAR (measure ({ "R1 InA OutA 1k", "C1 InA OutA 159.155n" }), 1000 / std::sqrt (2.0), 200) << "a magnitude";
    // An ideal source has no impedance at all; the result is kept at 0.1 instead of 0.
    EXPECT_EQ (measure ({ "E1 OutA 0 InA 0 1" }), 0.1);
    EXPECT_NEAR (measure ({ "VHT VPP 0 300", "R3 cathode 0 1000", "R4 VPP OutA 110k", "R5 InA dcinput 1",
                            "Bp.v1a OutA cathode " + triode }),
                 65240, 50)
        << "a microampere lifts the plate by 65.24 mV where it rests";
    // Nothing connects OutA with the input, so the 1k at the output isn't reported but a fixed
    // 50000 is.
    EXPECT_EQ (measure ({ "R1 InA x 1k", "R2 x 0 1k", "R3 OutA 0 1k" }), 50000) << "no signal";
}

TEST (Simulator, PhaserSweep)
{
    // An all-pass around an op-amp: its corner is 1 / (R C).
    spicePhaserSweep sweep;
    ASSERT_EQ (spiceRunPoleZero ({ "* all-pass", "VA InA 0 0 AC 1", "R1 InA minus 10k", "R2 minus OutA 10k",
                                   "C1 InA plus 10n", "RALLPASSVARIABLE plus 0 100k", "G1 0 OutA minus plus -1e5" },
                                 sweep, {}),
               0);
    ASSERT_EQ (sweep.points.size(), 39u) << "the first corner lies beyond a megahertz";
    // The resistances rise along the list. The last one is 100k, and with 10 nF its corner is 1 /
    // (1e5 * 1e-8) = 1000 rad/s. Corner times resistance is 1 / C = 1e8 at each point.
    EXPECT_NEAR (sweep.points.back().corner, 1000, 1);
    EXPECT_NEAR (sweep.points.front().corner * sweep.points.front().resistance, 1e8, 1e6);
}

/** Whatever is in a deck, the next one runs, and nothing but the circuit does. */
TEST (Simulator, BadDecksDoNoHarm)
{
    // Just an unused name. The file would come into being if one of the shell lines below were
    // carried out.
    const auto trace = juce::File::createTempFile ("trace");
    const juce::StringArray divider{ "* divider", "V1 a 0 10", "R1 a b 1k", "R2 b 0 1k" };
    // An unknown model, an unfinished expression, two sources that contradict each other and a
    // line without its nodes.
    for (const juce::String bad : { "D1 b 0 nomodel", "B1 b 0 V=foo(3", "V2 a 0 5", "E1 x" })
    {
        auto deck = divider;
        deck.add (bad);
        std::vector<spiceNamedValue> results;
        EXPECT_NE (spiceRunOperatingPoint (deck, results, {}), 0) << bad;
        EXPECT_TRUE (results.empty());

        const auto shell = "shell touch " + trace.getFullPathName();
        deck = divider;
        deck.addArray (
            juce::StringArray{ "D1 b 0 1N914", ".model 1N914 \tD(Is=2.52n N=1.752 Vpk=75 mfg=OnSemi type=silicon)",
                               ".control", shell, ".endc", "*# " + shell, ".include " + trace.getFullPathName() });
        // The .include names a file that doesn't exist, so success shows that such lines are left
        // out along with the control block.
        EXPECT_EQ (spiceRunOperatingPoint (deck, results, {}), 0) << "after " << bad;
        // The divider alone would give 5 V; about 0.7 V means that the diode and its model line
        // were read.
        EXPECT_NEAR (valueOf (results, "Vb"), 0.7, 0.1);
    }
    EXPECT_FALSE (trace.exists());
}

/** The transient that the simulator tries at last creeps on for ever. */
TEST (Simulator, LeavesADeckThatHasNoEnd)
{
    std::vector<spiceNamedValue> results;
    const auto ask = [&] (const juce::String& siemens)
    {
        return spiceRunOperatingPoint ({ "* endless", "VA InA 0 0 AC 1", "R1 InA a 10k", "C1 a OutA 2n",
                                         "G2 a OutA a OutA " + siemens, "R3 OutA 0 100k" },
                                       results, {});
    };
    EXPECT_EQ (ask ("1e18"), spiceTookTooLong);
    EXPECT_EQ (ask ("1m"), 0) << "the next one runs";
}
