/*
 * Converts resistor and capacitor values to packed codes and back, and rewrites such values in
 * netlist lines. Encoding scales a value down below 10, counts the decades and looks up the
 * nearest E24 index; decoding takes the bytes apart and multiplies series value, decade and trim.
 * Both directions share the series tables, so reordering a table changes what stored codes mean.
 * Jittering works on the text of the lines and uses no codes.
 */
#include "spice/componentcodes.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace
{
constexpr double e6[]{ 1.0, 1.5, 2.2, 3.3, 4.7, 6.8, 10.0 };
constexpr double e12[]{ 1.0, 1.2, 1.5, 1.8, 2.2, 2.7, 3.3, 3.9, 4.7, 5.6, 6.8, 8.2, 10.0 };
constexpr double e24[]{ 1.0, 1.1, 1.2, 1.3, 1.5, 1.6, 1.8, 2.0, 2.2, 2.4, 2.7, 3.0, 3.3,
                        3.6, 3.9, 4.3, 4.7, 5.1, 5.6, 6.2, 6.8, 7.5, 8.2, 9.1, 10.0 };
constexpr double e48[]{ 1.00, 1.05, 1.10, 1.15, 1.21, 1.27, 1.33, 1.40, 1.47, 1.54, 1.62, 1.69, 1.78,
                        1.87, 1.96, 2.05, 2.15, 2.26, 2.37, 2.49, 2.61, 2.74, 2.87, 3.01, 3.16, 3.32,
                        3.48, 3.65, 3.83, 4.02, 4.22, 4.42, 4.64, 4.87, 5.11, 5.36, 5.62, 5.90, 6.19,
                        6.49, 6.81, 7.15, 7.50, 7.87, 8.25, 8.66, 9.09, 9.53, 10.0 };

constexpr int e24Series = 2;

int packed (int series, int index, int decade) { return series | (index << 8) | (decade << 16); }

/** Series, index and decade of the E24 value nearest to v. */
int encode (double v)
{
    // Infinity would never leave the loop below, since a tenth of it is still infinite.
    if (!std::isfinite (v))
        return packed (e24Series, 0, 3);

    int decade = 0;
    for (; v >= 10.0; ++decade)
        v *= 0.1;

    // 4700 ends as 4.7 with decade 3; index 16 of E24 then gives 2 | 16 << 8 | 3 << 16 = 200706.
    return packed (e24Series, findInSeries (v, e24), decade);
}

// The series must not be empty, or size() - 1 wraps around. The trim byte is signed: 0xf6 is -10,
// in E24 a factor of 1 - 10 * 0.0005 = 0.995.
double decode (juce::int64 code, std::span<const double> series, double trimStep, int firstDecade)
{
    const auto byte = [code] (int n) { return juce::uint8 (code >> (8 * n)); };
    const auto index = std::min (size_t (byte (1)), series.size() - 1);
    return series[index] * std::pow (10.0, byte (2) + firstDecade) * (1.0 + juce::int8 (byte (3)) * trimStep);
}

/** What the letters of a value such as "4.7n" multiply it by. An upper-case M is mega here, as in "1Meg". */
double multiplierOf (const juce::String& value)
{
    // Case and order matter: "meg" also holds an "m" and a "g", so it has to be tested first.
    if (value.contains ("meg") || value.contains ("M"))
        return 1e6;
    if (value.contains ("g"))
        return 1e9;
    if (value.contains ("k"))
        return 1e3;
    if (value.contains ("m"))
        return 1e-3;
    if (value.containsAnyOf ("uy"))
        return 1e-6;
    if (value.contains ("n"))
        return 1e-9;
    return value.contains ("p") ? 1e-12 : 1.0;
}
} // namespace

ResistorCode resistorComponentCode (double ohms) { return encode (ohms); }
CapacitorCode capacitorComponentCode (double farads) { return encode (farads * 1e12); }

ResistorCode toE24ComponentCode (const juce::var& value)
{
    // The type decides: an int64 is a code already, while a plain int of 4700 means ohms.
    if (value.isInt64())
        return value;

    return encode (value.isDouble() || value.isInt() ? double (value) : 1000.0);
}

double ohmsOf (ResistorCode code)
{
    const auto series = int (code & 0xff);
    const auto values = componentSeries (series);
    return values.empty() ? 1.0 : decode (code, values, componentTrimStep (series), 0);
}

double faradsOf (CapacitorCode code) { return decode (code, e24, componentTrimStep (e24Series), -12); }

std::span<const double> componentSeries (int series)
{
    switch (series)
    {
        case 0:
            return e6;
        case 1:
            return e12;
        case 2:
            return e24;
        case 3:
            return e48;
        default:
            return {};
    }
}

int findInSeries (double value, std::span<const double> series)
{
    // The search leaves out the closing 10.0 and ends there when nothing fits. In E6, 1.2 stops at
    // 1.5 but is nearer to 1.0, so the index is 0; 7.0 gives 6.
    const auto closing = series.end() - 1;
    const auto entry = std::find_if (series.begin(), closing, [value] (double e) { return e >= value; });
    const bool isLowerNearer = entry != series.begin() && entry != closing && value - *(entry - 1) < *entry - value;
    return int (entry - series.begin()) - (isLowerNearer ? 1 : 0);
}

double componentTrimStep (int series)
{
    constexpr std::array steps{ 0.002, 0.001, 0.0005, 0.0002 };
    return series >= 0 && series < 4 ? steps[size_t (series)] : 0.0;
}

void jitterComponentValues (juce::StringArray& deckLines, int scale, juce::Random& random)
{
    for (auto& line : deckLines)
    {
        if (!line.startsWithIgnoreCase ("R") && !line.startsWithIgnoreCase ("C"))
            continue;

        const auto value = line.fromLastOccurrenceOf (" ", false, false);
        // Upper case serves this number only, as multiplierOf() must tell "M" from "m". "E" isn't
        // removed, so "1e-9" still reads as a number.
        const auto number = value.toUpperCase().removeCharacters ("PNUYMKHZFO").getDoubleValue();
        // The draw lies between -0.005 and 0.004999; a scale of 2 makes that a factor from 0.99 to
        // 1.009998.
        const auto factor = (random.nextInt (10000) * 1e-6 - 0.005) * scale + 1.0;
        line = line.dropLastCharacters (value.length()) + toSpiceNumber (number * multiplierOf (value) * factor);
    }
}

juce::String toSpiceNumber (double value)
{
    std::array<char, 32> text{};
    // to_chars writes no terminating zero, so the length comes from its end pointer. 1234567
    // becomes "1.23457e+06".
    const auto end = std::to_chars (text.data(), text.data() + text.size(), value, std::chars_format::general, 6).ptr;
    return { text.data(), size_t (end - text.data()) };
}
