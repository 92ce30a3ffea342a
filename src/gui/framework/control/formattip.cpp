/*
 * Puts a value into a tip without giving the whole format to printf. formatTip chooses by the type
 * of the value and turns gains into decibels; formatNumber copies the text and lets convert write
 * the first conversion it accepts.
 */
#include "gui/framework/control/formattip.h"

#include <cmath>
#include <cstdio>

namespace
{
constexpr auto decibelMark = "jGain2Db";

// A gain of 0.5 gives about -6, and 0 or less gives -120 without reaching the logarithm.
double toDecibels (double gain) { return gain > 0 ? std::max (-120.0, 8.656 * std::log (gain)) : -120.0; }

/** Writes the number as the conversion says that starts after a "%", and moves behind it. Where there is none that we
    know, nothing moves. */
juce::String convert (const char*& text, double number)
{
    const auto* end = text;
    // Limits width and precision to two digits each, so that even the largest double fits the
    // buffer. "%999d" is refused at its third digit.
    const auto skip = [&end] (const char* characters, int most)
    {
        while (most-- > 0 && *end != 0 && std::strchr (characters, *end) != nullptr)
            ++end;
    };
    skip ("+- #0", 5);
    skip ("0123456789", 2);
    if (*end == '.')
    {
        ++end;
        skip ("0123456789", 2);
    }
    const juce::String layout = "%" + juce::String (text, (size_t) (end - text));
    // Length letters are left out of the layout, which gets the one that suits the argument: "%ld"
    // becomes "%lld", "%lf" becomes "%f".
    skip ("lh", 2);

    char buffer[512];
    if (*end != 0 && std::strchr ("fFeEgG", *end) != nullptr)
        std::snprintf (buffer, sizeof (buffer), (layout + juce::String::charToString (*end)).toRawUTF8(), number);
    else if (*end != 0 && std::strchr ("di", *end) != nullptr)
        std::snprintf (buffer, sizeof (buffer), (layout + "lld").toRawUTF8(),
                       (long long) juce::jlimit (-1e18, 1e18, number));
    else
        return {};
    text = end + 1;
    return buffer;
}
} // namespace

juce::String formatNumber (const juce::String& format, double number)
{
    std::string result;
    auto isWritten = false;
    for (const auto* text = format.toRawUTF8(); *text != 0;)
    {
        if (*text != '%')
        {
            result += *text++;
            continue;
        }
        ++text;
        if (*text == '%')
            ++text;
        else if (!isWritten)
            if (const auto written = convert (text, number); written.isNotEmpty())
            {
                result += written.toStdString();
                isWritten = true;
                continue;
            }
        // Reached by "%%", by an unknown conversion and by each one after the first: "%d %d" with
        // 5 becomes "5 %d".
        result += '%';
    }
    return juce::String::fromUTF8 (result.data(), (int) result.size());
}

juce::String formatTip (const juce::String& format, const juce::var& value)
{
    if (value.isDouble())
        return format.contains (decibelMark)
                   ? formatNumber (format.replace (decibelMark, "").trim(), toDecibels (value))
                   : formatNumber (format, value);
    return value.isString() ? format.replace ("%s", value.toString()) : format;
}
