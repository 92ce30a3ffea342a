/*
 * Turns text into numbers and back whatever the locale, and holds numbers within ranges.
 * readTypedNumber() rejects ambiguous commas, turns the others into points, and lets
 * readFiniteNumber() report what is left over.
 */
#include "common/numbers.h"

#include <charconv>

int nextPowerOfTwo (int n)
{
    constexpr int largest = 1 << 30;
    // Doubling beyond 2^30 would overflow an int.
    if (n >= largest)
        return largest;

    int power = 1;
    // 5 goes through 1, 2, 4 to 8; zero and below stay at 1.
    while (power < n)
        power *= 2;
    return power;
}

std::optional<double> readFiniteNumber (const juce::String& text, juce::String* whatFollows)
{
    auto trimmed = text.trimStart();
    // std::from_chars takes no plus sign. "+-5" keeps its plus and so fails instead of becoming
    // -5.
    if (trimmed.startsWithChar ('+') && !trimmed.startsWith ("+-"))
        trimmed = trimmed.substring (1);

    const auto* begin = trimmed.toRawUTF8();
    const auto* end = begin + trimmed.getNumBytesAsUTF8();
    double value = 0.0;
    const auto result = std::from_chars (begin, end, value);
    // Without a number, ptr is still at the beginning and the whole trimmed text is handed back.
    if (whatFollows != nullptr)
        *whatFollows = juce::String::fromUTF8 (result.ptr);
    if (result.ec == std::errc::result_out_of_range)
    {
        // Too small is 0, too large is no number that anybody can use.
        const juce::String number (begin, (size_t) (result.ptr - begin));
        // 1e-400 becomes 0, 1e400 gives nothing.
        return number.containsIgnoreCase ("e-") ? std::optional<double> (0.0) : std::nullopt;
    }
    if (result.ec != std::errc() || !std::isfinite (value))
        return {};
    return value;
}

/** 4200 to some players, and 4.2 to others. */
static bool hasAmbiguousComma (const juce::String& text)
{
    // "4,200" splits into "4" and "200" and is ambiguous. "0,250", "4,25" and "1234,567" are not:
    // no thousands are written like that.
    const auto whole = text.upToFirstOccurrenceOf (",", false, false).trim().trimCharactersAtStart ("+-"),
               behind = text.fromFirstOccurrenceOf (",", false, false).trim();
    return behind.length() == 3 && behind.containsOnly ("0123456789") && whole.isNotEmpty() && whole.length() <= 3 &&
           !whole.startsWithChar ('0');
}

std::optional<double> readTypedNumber (const juce::String& text)
{
    if (hasAmbiguousComma (text))
        return {};
    juce::String rest;
    const auto number = readFiniteNumber (text.replaceCharacter (',', '.'), &rest);
    return rest.trim().isEmpty() ? number : std::nullopt;
}

bool becomesNonFinite (const juce::var& value)
{
    if (value.isDouble())
        return !std::isfinite ((double) value);
    if (!value.isString())
        return false;

    const auto text = value.toString().trim().trimCharactersAtStart ("+-");
    for (const auto* word : { "nan", "inf", "infinity" })
        if (text.equalsIgnoreCase (word))
            return true;
    // Catches plain digits that overflow, such as "1e999".
    return text.isNotEmpty() && text.containsOnly ("0123456789.eE+-") && !std::isfinite (text.getDoubleValue());
}

juce::String numberText (double value)
{
    char text[64];
    const auto result = std::to_chars (text, text + sizeof (text), value);
    return { text, (size_t) (result.ptr - text) };
}

juce::uint8 toByte (double value)
{
    // Negated so that NaN, which fails every comparison, ends here too.
    if (!(value > 0.0))
        return 0;
    return value >= 255.0 ? 255 : (juce::uint8) value;
}
