/*
 * Checks the built-in tables of tube and diode models through their lookups. The tube library is
 * walked by index or searched by model or display name, and the diode lookup takes several names
 * for a part. Unknown names and indexes outside the library must give null or an empty string,
 * which is what ends a walk by index.
 */
#include "spice/diodemodels.h"
#include "spice/tubemodels.h"

#include <gtest/gtest.h>

TEST (TubeModels, AreWalkedThroughByIndex)
{
    const auto& all = tubeModelLibrary();
    EXPECT_EQ (getTubeModelByIndex ((int) all.size()), nullptr);
    EXPECT_EQ (getTubeModelByIndex (-1), nullptr);

    const auto opamp = std::find_if (all.begin(), all.end(), [] (auto& m) { return m.name + m.variant == "tl071pz"; });
    ASSERT_NE (opamp, all.end());
    // The index is the distance from the start of the library, and the lookup must return the
    // element itself, as addresses are compared.
    EXPECT_EQ (getTubeModelByIndex ((int) (opamp - all.begin())), &*opamp);
    EXPECT_EQ (opamp->pins.joinIntoString (" "), "1 2 3");
    EXPECT_EQ (opamp->lines.joinIntoString ("|"), "G1 0 3 2 1 {AOL}|R3 3 0 1|C3 3 0 {AOL/GBW/6.28318530717959}");
    EXPECT_EQ (opamp->parameters["SlewRate"], "1500000");

    for (const auto& model : tubeModelLibrary())
        for (const auto& line : model.lines)
            EXPECT_GE (juce::StringArray::fromTokens (line, false).size(), 4) << model.name << ": " << line;
}

TEST (TubeModels, AreFoundByEitherName)
{
    EXPECT_EQ (getTubeModelDisplayName ("el34_kv"), "EL34");
    EXPECT_EQ (getTubeModelDisplayName ("12AT7_KV"), "12AT7_KV");
    EXPECT_EQ (getTubeModelDisplayName ("el35"), "");
    ASSERT_NE (findTubeModelByDisplayName ("el84"), nullptr);
    EXPECT_EQ (findTubeModelByDisplayName ("el84")->name, "el84_kv");
    EXPECT_TRUE (getTubeModelNetlist ("LM308").startsWith ("Classic opamp"));
    EXPECT_EQ (getTubeModelNetlist ("12AT7_KV"), "");
}

TEST (DiodeModels, TakeBothNamesOfTheSwitchingDiode)
{
    ASSERT_NE (findDiodeModel ("1n4148"), nullptr);
    for (const auto* name : { "1N914", "1N4148", "REDLED1", "1n4007", "D" })
    {
        const auto* row = findDiodeModel (name);
        ASSERT_NE (row, nullptr) << name;
        EXPECT_TRUE (row->modelLine.startsWith (".model " + row->modelName + " ")) << name;
    }
    // Each half of this label finds a row by itself, but the joined text is no key.
    EXPECT_EQ (findDiodeModel ("1N914 / 1N4148"), nullptr);
    EXPECT_EQ (getDiodeModelRow (4), nullptr);
}
