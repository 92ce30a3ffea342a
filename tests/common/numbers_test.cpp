/*
 * Covers numbers read from text, conversions at the ends of their ranges, and a glide between two
 * values. What isn't finite has to be refused or noticed before it gets any further.
 */
#include "common/glide.h"
#include "common/numbers.h"

#include <gtest/gtest.h>

TEST (Numbers, TextsThatAreNoNumbersAreRefused)
{
    EXPECT_EQ (readFiniteNumber ("  -2.5e3 Hz"), -2500.0);
    EXPECT_EQ (readFiniteNumber ("+4"), 4.0);
    // Too small for a double becomes 0 and is still a number, while 1e999 overflows and is
    // refused.
    EXPECT_EQ (readFiniteNumber ("1e-400"), 0.0);
    for (const auto* text : { "", "x", "nan", "-inf", "1e999", "+-1" })
        EXPECT_FALSE (readFiniteNumber (text).has_value()) << text;

    for (const auto* text : { "0.5", "0,5 ", "+.5" })
        EXPECT_EQ (readTypedNumber (text), 0.5) << text;
    // The comma is a decimal sign where it can't group thousands: 0,125 begins with a zero and
    // 1234,500 has four digits in front. 4,200 could mean either and is refused below.
    for (const auto* text : { "0,125", "1234,500", "4,20" }) // no thousands
        EXPECT_EQ (readTypedNumber (text), juce::String (text).replace (",", ".").getDoubleValue()) << text;
    for (const auto* text : { "25 %", "1-2", "1.000,5", "half", "4,200", "-12,000 ", "1,200,000" })
        EXPECT_FALSE (readTypedNumber (text).has_value()) << text;

    for (const auto* text : { "nan", " -INF ", "infinity", "1e999" })
        EXPECT_TRUE (becomesNonFinite (text)) << text;
    for (const auto* text : { "Inferno 4x12.wav", "Nancy", "", "1e9" })
        EXPECT_FALSE (becomesNonFinite (text)) << text;
    EXPECT_TRUE (becomesNonFinite (std::nan ("")));
    EXPECT_FALSE (becomesNonFinite (true));
}

TEST (Numbers, ConversionsHoldTheirRange)
{
    EXPECT_EQ (toByte (-1.0), 0);
    EXPECT_EQ (toByte (254.9), 254);
    EXPECT_EQ (toByte (1e20), 255);
    EXPECT_EQ (toByte (std::nan ("")), 0);
    EXPECT_EQ (nextPowerOfTwo (-5), 1);
    EXPECT_EQ (nextPowerOfTwo (1025), 2048);
    // 2 to the 30th is the largest power of two that an int holds.
    EXPECT_EQ (nextPowerOfTwo (0x7fffffff), 1 << 30);
    EXPECT_EQ (readFiniteNumber (numberText (0.1 + 0.2)), 0.1 + 0.2);
}

TEST (Glide, ReachesItsTargetExactly)
{
    glide<float> gain (1.0f);
    gain.glideTo (0.3f, 128);
    float last = 1.0f;
    for (int i = 0; i < 130; ++i)
    {
        // Two steps more than the glide has, so the value must also stay at its target.
        EXPECT_LE (gain.next(), last);
        last = gain.get();
    }
    EXPECT_EQ (last, 0.3f);
    EXPECT_FALSE (gain.isMoving());
}
