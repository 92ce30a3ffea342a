/*
 * Pins down how component values are packed into integers and read back, and how a deck's
 * resistors and capacitors are scattered at random. A code holds the series in its low byte, then
 * the index in that series, the decade, and a top byte for trim or taper. Input that makes no
 * sense must still give a usable, finite value.
 */
#include "spice/componentcodes.h"

#include <gtest/gtest.h>

#include <limits>

TEST (ComponentCodes, TakeTheNearestValueOfTheSeries)
{
    struct Case
    {
        double ohms;
        // 4700 is entry 16, 4.7, in decade 3, which gives 0x031002. 950 becomes entry 24 of decade
        // 2, thus 1000.
        int index, decade;
    };
    // 9.2 counts as 10.0 although 9.1 is nearer: stored presets rely on it. Less than 1 ohm can't be told.
    for (const auto& [ohms, index, decade] :
         { Case{ 4700, 16, 3 }, Case{ 4800, 16, 3 }, Case{ 5000, 17, 3 }, Case{ 950, 24, 2 }, Case{ 9200, 24, 3 },
           Case{ 0.5, 0, 0 }, Case{ 500000, 17, 5 } })
        EXPECT_EQ (resistorComponentCode (ohms), 2 | index << 8 | decade << 16) << ohms;

    // Capacitors count decades from 1 pF: 2.2 times 10^5 pF is 2.2e-7 F.
    EXPECT_EQ (capacitorComponentCode (2.2e-7), 2 | 8 << 8 | 5 << 16);
}

TEST (ComponentCodes, GiveTheValueBack)
{
    EXPECT_NEAR (ohmsOf (resistorComponentCode (510000)), 510000, 1e-6);
    EXPECT_NEAR (faradsOf (capacitorComponentCode (4.7e-8)), 4.7e-8, 1e-18);
    EXPECT_NEAR (ohmsOf (0x02030a02), 2702.7, 1e-9); // 2.7 kOhm, two steps of trim up
    // The top byte is signed, so 0xff is one step of 0.05 % down: 2700 * 0.9995.
    EXPECT_NEAR (ohmsOf (0x02030a02 | ResistorCode (0xff) << 24), 2698.65, 1e-9);
    EXPECT_NEAR (ohmsOf (3 | 47 << 8 | 1 << 16), 95.3, 1e-9);
    EXPECT_EQ (ohmsOf (9), 1.0);
}

TEST (ComponentCodes, SurviveWhateverAPresetHolds)
{
    const auto kiloOhm = resistorComponentCode (1000);
    const auto pot = withTaper (kiloOhm, 4);
    EXPECT_EQ (toE24ComponentCode (juce::var (pot)), pot);
    EXPECT_EQ (taperOf (pot), 4);
    // A plain 1000 is read as ohms and not as a code. Void, infinite and NaN values end up at 1
    // kOhm.
    EXPECT_EQ (toE24ComponentCode (juce::var (1000)), kiloOhm);
    EXPECT_EQ (toE24ComponentCode (juce::var()), kiloOhm);
    EXPECT_EQ (toE24ComponentCode (juce::var (std::numeric_limits<double>::infinity())), kiloOhm);
    EXPECT_EQ (resistorComponentCode (std::numeric_limits<double>::quiet_NaN()), kiloOhm);
    EXPECT_NEAR (ohmsOf (2 | 0xff << 8 | 1 << 16), 100, 1e-9) << "an index past the series takes its last entry";
    EXPECT_TRUE (std::isfinite (faradsOf (-1)));
}

TEST (ComponentJitter, MovesOnlyResistorsAndCapacitorsAndOnlyALittle)
{
    juce::StringArray exact{ "* Circuit name: test", "R1 a  b 10k", "c2 a 0 4.7n", "R3 a 0 1meg",
                             "Cgp G P 1.7p",         "XU1 a b 10k", "R4 0 b 2.2" };
    juce::Random random (1);
    auto deck = exact;
    // With a spread of 0 the values are only rewritten as plain numbers, while names, nodes and
    // spacing stay.
    jitterComponentValues (deck, 0, random);
    EXPECT_EQ (deck.joinIntoString ("|"), "* Circuit name: test|R1 a  b 10000|c2 a 0 4.7e-09|R3 a 0 1e+06|"
                                          "Cgp G P 1.7e-12|XU1 a b 10k|R4 0 b 2.2");

    double largest = 0;
    for (int i = 0; i < 1000; ++i)
    {
        auto line = juce::StringArray ("R1 a b 1000");
        jitterComponentValues (line, 3, random);
        largest =
            std::max (largest, std::abs (line[0].fromLastOccurrenceOf (" ", false, false).getDoubleValue() - 1000));
    }
    // A spread of 3 means 1.5 % either way, so 15 of 1000. Over 1000 draws the largest should come
    // close to that, and the extra 0.001 allows for rounding in the text.
    EXPECT_GT (largest, 13);
    EXPECT_LE (largest, 15.001);
}
