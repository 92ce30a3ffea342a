/*
 * Checks how circuit types are registered, found and created in either precision, then sends
 * blocks of samples through the input and output circuits. The last test shares one pair of
 * buffers between both ends, so the result replaces the input in place.
 */
#include "circuit/moduleio.h"
#include "circuit/testmodule.h"

#include <gtest/gtest.h>

TEST (Registry, FindsTheFirstEntryOfExactlyThatName)
{
    circuitTypeRegistry registry;
    registry.add<Adder> ("adder", { "sum add", "", "Adds.", "140618" });
    // A repeated name is kept as a second entry but find stops at the first. Categories are split
    // at line breaks without an empty one at the end, and an empty text gives "Test".
    registry.add<Adder> ("adder", { "", "One\nTwo\n", "Never found.", "150511" });
    const auto* entry = registry.find ("adder");
    ASSERT_NE (entry, nullptr);
    EXPECT_EQ (entry->searchText, "adder sum add");
    EXPECT_EQ (entry->categories, juce::StringArray ("Test"));
    EXPECT_EQ (registry.getEntries()[1].categories, juce::StringArray ("One", "Two"));
    EXPECT_EQ (registry.find ("Adder"), nullptr);
}

TEST (Registry, CreatesBothPrecisionsWithTheirDefaults)
{
    auto& registry = circuitTypeRegistry::getInstance();
    // This registry is shared by the whole program, and registering twice would leave duplicates
    // in it.
    if (registry.find ("moduleinput") == nullptr)
        registerIoCircuits (registry);
    EXPECT_EQ (getCircuitTypeDate ("moduleinput third"), "150511");
    // An unknown type has the date "000000" and isn't an error.
    EXPECT_EQ (getCircuitTypeDate ("moduleinput sixth"), "000000");

    const auto single = createCircuitFloat ({ .typeName = "moduleoutput secondary", .instanceIndex = 7 });
    const auto twin = createCircuitDouble ({ .typeName = "moduleoutput secondary" });
    ASSERT_TRUE (single != nullptr && twin != nullptr);
    EXPECT_FALSE (single->isDouble);
    EXPECT_TRUE (twin->isDouble);
    EXPECT_EQ (single->getInstanceIndex(), 7);
    EXPECT_TRUE (single->hasInputPin ("MODULEOUTPUT"));
    // The defaults are there straight after creation, without a call to declareParameters.
    EXPECT_TRUE (single->getParameter ("fCircuitGainAdjustDB").isDouble());
    EXPECT_EQ (createCircuitFloat ({ .typeName = "nothing" }), nullptr);
}

TEST (ModuleIo, CarriesBlocksInAndOutWithTheirGain)
{
    TestModule module;
    auto& input = module.add<moduleinput<float>> ("moduleinput");
    auto& output = module.add<moduleoutput<double>> ("moduleoutput");
    module.connect (input, "MODULEINPUT", output, "MODULEOUTPUT");
    // 8.656 dB has to give the factor e. The usual 10^(dB / 20) would give 2.709 and miss the
    // expected 2e by about 0.02, far more than the tolerance.
    input.setParameter ("fCircuitGainAdjustDB", 8.656, true);
    module.prepareAll (48000);

    std::vector<float> left = { 1, 2 }, right = { -1, 3 };
    const auto run = [&] (bool mono)
    {
        // Setting the buffers also starts again at their first sample.
        input.setSampleBuffers (left.data(), mono ? nullptr : right.data());
        output.setSampleBuffers (left.data(), mono ? nullptr : right.data());
        // The input has to run before the output for each sample, because it reads the value that
        // the output then overwrites.
        for (size_t i = 0; i < left.size(); ++i)
            for (auto* circuit : { static_cast<II_circuit*> (&input), static_cast<II_circuit*> (&output) })
                (mono ? circuit->monoRoutine : circuit->stereoRoutine)();
    };

    const auto e = std::exp (1.0f);
    run (false);
    EXPECT_NEAR (left[1], 2 * e, 1e-5);
    EXPECT_NEAR (right[0], -e, 1e-5);

    // The tree is written directly, so the circuit has to be told; it reads the new gain from
    // there, as the value passed is empty. Such a low gain gives exact zeros.
    output.getParameterTree().setProperty ("fCircuitGainAdjustDB", -3.4028234663852886e38, nullptr);
    output.parameterChanged ("fcircuitgainadjustdb", {});
    run (true);
    EXPECT_EQ (left, (std::vector<float>{ 0, 0 }));
    EXPECT_NEAR (right[0], -e, 1e-5) << "a mono block leaves the right side alone";

    input.setSampleBuffers (nullptr, nullptr);
    input.monoRoutine();
    EXPECT_EQ (input.getOutputPin (0).sample.left, 0) << "a side input without a buffer is silent";
}
