#pragma once

#include "paint/studio.h"

/** The picture that is being painted: things are laid on it one after the other, in units. */
class Canvas
{
public:
    /** Sharper than any picture that is made of it; the rest is averaged away. */
    static constexpr int finest = 4;

    Canvas (float width, float height, float pixelsPerUnit = finest);

    juce::Rectangle<int> pixelsOf (Area area) const;
    Area wholeArea() const { return { (float) columns / scale, (float) rows / scale }; }

    /** An empty field over an area, cut to the picture. */
    Field field (Area area) const { return { pixelsOf (area), scale }; }

    /** How much of each pixel a path covers, or a line along it. */
    Field shape (const juce::Path& path) const;
    Field line (const juce::Path& path, float thickness) const;

    /** A shape from a function that says how far inside a place lies (negative outside). */
    template <typename Function>
    Field inside (Area area, Function&& depthAt) const
    {
        return field (area).fill ([&] (float x, float y)
                                  { return std::clamp (depthAt (x, y) * scale + 0.5f, 0.0f, 1.0f); });
    }

    /** Flat colour without light: print, silk screen, a dark hole. */
    void ink (const Field& cover, Rgb colour, float opacity = 1);

    /** Lays another canvas on this one, pixel by pixel. */
    void paste (const Canvas& other, Place topLeft);

    /** Light that is added to what lies there. */
    void shine (const Field& amount, Rgb colour);

    /** Makes everything brighter by a factor, shadows aside. */
    void brighten (float factor);

    /** The shadow that a thing of this shape throws down the picture. */
    void shadow (const Field& cover, float down, float softness, float strength);

    /** The shadow of a thing that stands on what lies below: dark where it touches, wide and soft further out. */
    void standOn (const Field& cover, float height, float strength = 1);

    /** Lays down a thing of one material. */
    void lay (const Field& cover, const Field& height, const Material& material)
    {
        layEach (cover, height, [&] (float, float) -> const Material& { return material; });
    }

    /** Lays down a thing whose material a function of the place tells. */
    template <typename Function>
    void layEach (const Field& cover, const Field& height, Function&& materialAt, float cavity = 1)
    {
        // What lies lower than its surroundings gets less light.
        const auto around = height.blurred (1.2f);
        const auto area = cover.pixels.getIntersection ({ columns, rows });
        for (int y = area.getY(); y < area.getBottom(); ++y)
            for (int x = area.getX(); x < area.getRight(); ++x)
            {
                const auto amount = cover.at (x, y);
                if (amount <= 0)
                    continue;
                const auto half = scale / 2;
                const Slope slope{ (height.at (x + 1, y) - height.at (x - 1, y)) * half,
                                   (height.at (x, y + 1) - height.at (x, y - 1)) * half };
                const auto open = std::clamp (1 - cavity * (around.at (x, y) - height.at (x, y)), 0.25f, 1.15f);
                over (x, y,
                      tone (lit (materialAt (((float) x + 0.5f) / scale, ((float) y + 0.5f) / scale), slope, open)),
                      amount);
            }
    }

    /** Lets the highest lights run out softly, as film does. */
    static Rgb tone (Rgb light);

    /** What is seen at a pixel. */
    Rgb lightAt (int x, int y) const
    {
        const auto& pixel = pixels[(size_t) (y * columns + x)];
        return { pixel.r, pixel.g, pixel.b };
    }

    /** The finished picture with so many pixels a unit. */
    juce::Image image (float pixelsPerUnit) const;

    const int columns, rows;
    const float scale;

private:
    struct Pixel
    {
        float r = 0, g = 0, b = 0, alpha = 0;
    };

    void over (int x, int y, Rgb colour, float amount)
    {
        auto& pixel = pixels[(size_t) (y * columns + x)];
        const auto rest = 1 - amount;
        pixel = { colour.r * amount + pixel.r * rest, colour.g * amount + pixel.g * rest,
                  colour.b * amount + pixel.b * rest, amount + pixel.alpha * rest };
    }

    std::vector<Pixel> pixels;
};
