#pragma once

#include <algorithm>
#include <cmath>
#include <juce_core/juce_core.h>
#include <optional>

/** Lifts a value out of the denormal range by rounding. Feedback paths that end in it die out to exactly 0. */
template <typename T>
inline T withoutDenormals (T x)
{
    return (x + T (0.1)) - T (0.1);
}

/** The value, held between two limits. Whatever is no number counts as the lower one. */
template <typename T>
constexpr T withinLimits (T value, T low, T high)
{
    return value > low ? std::min (value, high) : low;
}

/** The smallest power of two that is not below n; n is held within 1..2^30. */
int nextPowerOfTwo (int n);

/** The number that a text begins with, read without regard to the host's locale. Nothing for texts without a number and
    for "nan", "inf" and numbers too large for a double. */
std::optional<double> readFiniteNumber (const juce::String& text, juce::String* whatFollows = nullptr);

/** What a player typed where a number is wanted. A comma is a point. Nothing when anything else is left over, and for
    "4,200", which may be either. */
std::optional<double> readTypedNumber (const juce::String& text);

/** True when a value would turn into "not a number" or infinity where a number is read from it. Names that only begin
    with "inf" or "nan" are texts and pass. */
bool becomesNonFinite (const juce::var& value);

/** Shortest text that reads back as the same number, with a point whatever the locale. */
juce::String numberText (double value);

/** Whole part held within 0..255; what is no number gives 0. */
juce::uint8 toByte (double value);
