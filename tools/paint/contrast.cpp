/*
 * Measures how well an ink reads on what is already painted, and shifts it towards dark or light
 * until it reads well enough. The grounds must be painted before, and the lettering must not be
 * there yet.
 */
#include "paint/contrast.h"

namespace
{
float brightnessOf (Rgb light) { return 0.2126f * light.r + 0.7152f * light.g + 0.0722f * light.b; }

// The contrast ratio of WCAG, from 1 for equal brightness to 21 for black on white.
float between (float one, float other) { return (std::max (one, other) + 0.05f) / (std::min (one, other) + 0.05f); }

/** An ink on its way to black (0) or white (1), as a designer writes it. */
juce::String onTheWay (const juce::String& ink, juce::Colour end, float part)
{
    return juce::Colour::fromString ("ff" + ink).interpolatedWith (end, part).toDisplayString (false).toLowerCase();
}
} // namespace

float contrastOn (const Canvas& canvas, Area ground, Rgb ink)
{
    double sum = 0, squares = 0;
    int count = 0;
    const auto pixels = canvas.pixelsOf (ground);
    for (int y = pixels.getY(); y < pixels.getBottom(); ++y)
        for (int x = pixels.getX(); x < pixels.getRight(); ++x, ++count)
        {
            const auto brightness = (double) brightnessOf (canvas.lightAt (x, y));
            sum += brightness;
            squares += brightness * brightness;
        }
    // 21 is the best possible ratio, so a ground outside the canvas never decides the result.
    if (count == 0)
        return 21;
    const auto mean = sum / count, spread = std::sqrt (std::max (0.0, squares / count - mean * mean));
    const auto letters = brightnessOf (Canvas::tone (ink));
    // The ground counts as both darker and lighter by its spread, and the worse ratio wins:
    // letters 0.9 on 0.2 with spread 0.1 give 6.3 and 2.7, so 2.7.
    return std::min (between (letters, (float) std::max (0.0, mean - spread)),
                     between (letters, (float) (mean + spread)));
}

juce::String readableInk (const Canvas& canvas, const std::vector<Area>& grounds, const juce::String& ink,
                          float contrast)
{
    const auto worst = [&] (const juce::String& tint)
    {
        auto result = 21.0f;
        for (const auto& ground : grounds)
            result = std::min (result, contrastOn (canvas, ground, colour (tint)));
        return result;
    };

    constexpr int steps = 8;
    auto best = ink;
    // Moves away in eighths, starting with the ink itself, so the first tint that passes is the
    // nearest; at equal distance dark goes first. If none passes, the best one seen is returned.
    for (int i = 0; i <= steps; ++i)
        for (const auto end : { juce::Colour (0xff0d0e10), juce::Colour (0xfffffdf6) })
        {
            const auto tint = onTheWay (ink, end, (float) i / steps);
            if (worst (tint) >= contrast)
                return tint;
            if (worst (tint) > worst (best))
                best = tint;
        }
    return best;
}
