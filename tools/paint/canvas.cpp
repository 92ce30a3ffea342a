/*
 * Turns paths into coverage, blends colour and light into a grid of float pixels, and averages
 * that grid down to a finished image. Callers measure in units; scale converts them to pixels.
 * Colours are stored already multiplied by alpha and in linear light, which the blending here
 * relies on and image undoes at the end. Things are laid in order, so a shadow must precede the
 * thing that throws it.
 */
#include "paint/canvas.h"

// The pixels are sized from columns and rows, which works because the class declares those two
// first.
Canvas::Canvas (float unitsAcross, float unitsDown, float pixelsPerUnit)
    : columns (juce::roundToInt (unitsAcross * pixelsPerUnit)), rows (juce::roundToInt (unitsDown * pixelsPerUnit)),
      scale (pixelsPerUnit), pixels ((size_t) (columns * rows))
{
}

juce::Rectangle<int> Canvas::pixelsOf (Area area) const
{
    return (area * scale).getSmallestIntegerContainer().getIntersection ({ columns, rows });
}

Field Canvas::shape (const juce::Path& path) const
{
    // The margin of 1.5 pixels keeps the soft edge of the path inside the field.
    auto cover = field (path.getBounds().expanded (1.5f / scale));
    const auto& area = cover.pixels;
    if (area.isEmpty())
        return cover;

    // JUCE allows no image without size, hence the early return above for paths outside the
    // canvas.
    juce::Image mask (juce::Image::SingleChannel, area.getWidth(), area.getHeight(), true, juce::SoftwareImageType());
    {
        // The inner block ends the drawing before the mask is read.
        juce::Graphics g (mask);
        g.setColour (juce::Colours::white);
        g.fillPath (path, juce::AffineTransform::scale (scale).translated (-area.getPosition().toFloat()));
    }
    const juce::Image::BitmapData data (mask, juce::Image::BitmapData::readOnly);
    auto* value = cover.values.data();
    for (int y = 0; y < area.getHeight(); ++y)
        for (int x = 0; x < area.getWidth(); ++x)
            *value++ = (float) *data.getPixelPointer (x, y) / 255.0f;
    return cover;
}

Field Canvas::line (const juce::Path& path, float thickness) const
{
    juce::Path outline;
    juce::PathStrokeType (thickness, juce::PathStrokeType::curved, juce::PathStrokeType::rounded)
        .createStrokedPath (outline, path, {}, scale);
    return shape (outline);
}

void Canvas::ink (const Field& cover, Rgb inkColour, float opacity)
{
    const auto toned = tone (inkColour);
    // Fields may reach beyond the canvas, as shifted shadows do, and over doesn't check its
    // indices.
    const auto area = cover.pixels.getIntersection ({ columns, rows });
    for (int y = area.getY(); y < area.getBottom(); ++y)
        for (int x = area.getX(); x < area.getRight(); ++x)
            if (const auto amount = cover.at (x, y) * opacity; amount > 0)
                over (x, y, toned, amount);
}

void Canvas::paste (const Canvas& other, Place topLeft)
{
    const auto at = (topLeft * scale).roundToInt();
    // The limits skip what would fall outside: with at.x = -3 the first column copied is 3.
    for (int y = std::max (0, -at.y); y < std::min (other.rows, rows - at.y); ++y)
        for (int x = std::max (0, -at.x); x < std::min (other.columns, columns - at.x); ++x)
        {
            const auto& from = other.pixels[(size_t) (y * other.columns + x)];
            auto& to = pixels[(size_t) ((y + at.y) * columns + x + at.x)];
            // The source colour already contains its alpha, so only what lies below is weighted.
            const auto rest = 1 - from.alpha;
            to = { from.r + to.r * rest, from.g + to.g * rest, from.b + to.b * rest, from.alpha + to.alpha * rest };
        }
}

void Canvas::shine (const Field& amount, Rgb light)
{
    const auto area = amount.pixels.getIntersection ({ columns, rows });
    for (int y = area.getY(); y < area.getBottom(); ++y)
        for (int x = area.getX(); x < area.getRight(); ++x)
        {
            auto& pixel = pixels[(size_t) (y * columns + x)];
            const auto added = light * amount.at (x, y);
            // Alpha stays as it is, and sums may pass 1; toScreen clamps them later.
            pixel.r += added.r;
            pixel.g += added.g;
            pixel.b += added.b;
        }
}

void Canvas::brighten (float factor)
{
    for (auto& pixel : pixels)
        pixel = { pixel.r * factor, pixel.g * factor, pixel.b * factor, pixel.alpha };
}

void Canvas::shadow (const Field& cover, float down, float softness, float strength)
{
    const auto lower = juce::roundToInt (down * scale);
    const auto reach = (int) std::ceil (3 * softness * scale);
    // The field is widened by three times the softness first, so the blur has room to fade out.
    // Reach is in pixels, softness in units.
    auto soft = cover.within (cover.pixels.expanded (reach)).blurred (softness);
    soft.pixels += juce::Point<int> (0, lower);
    ink (soft, {}, strength);
}

void Canvas::standOn (const Field& cover, float heightAbove, float strength)
{
    // A wide, soft shadow and a narrow one near the edge. Where both are full at strength 1, they
    // darken by 1 - 0.55 * 0.58, about 68 percent.
    shadow (cover, heightAbove * 0.55f, heightAbove * 0.42f, 0.45f * strength);
    shadow (cover, heightAbove * 0.16f, heightAbove * 0.11f, 0.42f * strength);
}

Rgb Canvas::tone (Rgb light)
{
    const auto soften = [] (float value)
    {
        constexpr float knee = 0.75f, rest = 1 - knee;
        // Up to the knee light passes unchanged; beyond it the curve starts with the same slope
        // and nears 1: light 1 becomes about 0.91, light 1.25 about 0.97.
        return value <= knee ? std::max (value, 0.0f) : knee + rest * (1 - std::exp ((knee - value) / rest));
    };
    return { soften (light.r), soften (light.g), soften (light.b) };
}

namespace
{
juce::uint8 toScreen (float light)
{
    light = std::clamp (light, 0.0f, 1.0f);
    // The sRGB curve: light 0.5 becomes 188 of 255.
    const auto value = light <= 0.0031308f ? 12.92f * light : 1.055f * std::pow (light, 1 / 2.4f) - 0.055f;
    return (juce::uint8) (value * 255 + 0.5f);
}
} // namespace

juce::Image Canvas::image (float pixelsPerUnit) const
{
    // Each result pixel averages step by step canvas pixels, so scale has to be a whole multiple
    // of pixelsPerUnit. Leftover columns and rows are dropped.
    const auto step = juce::roundToInt (scale / pixelsPerUnit);
    juce::Image result (juce::Image::ARGB, columns / step, rows / step, true, juce::SoftwareImageType());
    juce::Image::BitmapData data (result, juce::Image::BitmapData::writeOnly);
    for (int y = 0; y < result.getHeight(); ++y)
        for (int x = 0; x < result.getWidth(); ++x)
        {
            Pixel sum;
            for (int line = y * step; line < (y + 1) * step; ++line)
                for (int column = x * step; column < (x + 1) * step; ++column)
                {
                    const auto& pixel = pixels[(size_t) (line * columns + column)];
                    sum = { sum.r + pixel.r, sum.g + pixel.g, sum.b + pixel.b, sum.alpha + pixel.alpha };
                }
            if (sum.alpha <= 0)
                continue;
            // Dividing by the summed alpha keeps clear pixels from darkening edges: one opaque
            // pixel of light 0.5 among four keeps its 0.5 and gets alpha 64.
            const auto part = 1 / sum.alpha;
            const auto alpha = (juce::uint8) std::clamp (255 * sum.alpha / (float) (step * step) + 0.5f, 0.0f, 255.0f);
            data.setPixelColour (
                x, y, juce::Colour (toScreen (sum.r * part), toScreen (sum.g * part), toScreen (sum.b * part), alpha));
        }
    return result;
}
