#pragma once

#include <juce_graphics/juce_graphics.h>

#include <algorithm>
#include <cmath>
#include <vector>

using Area = juce::Rectangle<float>;
using Place = juce::Point<float>;

/** 0 up to a, 1 from b on, and a soft way between. */
inline float smoothStep (float a, float b, float x)
{
    const auto t = std::clamp ((x - a) / (b - a), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

inline float mix (float a, float b, float amount) { return a + (b - a) * amount; }

/** One number for each pixel in a part of a picture: how much a shape covers there, or how high it stands. Places and
    lengths are given in units, the pixels of a skin at scale 1. */
class Field
{
public:
    Field (juce::Rectangle<int> thePixels, float pixelsPerUnit)
        : pixels (thePixels), scale (pixelsPerUnit),
          values ((size_t) std::max (0, thePixels.getWidth() * thePixels.getHeight()))
    {
    }

    /** Sets each pixel to what a function says of its place. */
    template <typename Function>
    Field& fill (Function&& valueAt)
    {
        auto* value = values.data();
        for (int y = pixels.getY(); y < pixels.getBottom(); ++y)
            for (int x = pixels.getX(); x < pixels.getRight(); ++x)
                *value++ = valueAt (((float) x + 0.5f) / scale, ((float) y + 0.5f) / scale);
        return *this;
    }

    /** Changes each pixel by a function of its value. */
    template <typename Function>
    Field& change (Function&& valueOf)
    {
        for (auto& value : values)
            value = valueOf (value);
        return *this;
    }

    /** The value at a pixel of the picture; beyond the edge, that of the edge. */
    float at (int x, int y) const
    {
        x = std::clamp (x - pixels.getX(), 0, pixels.getWidth() - 1);
        y = std::clamp (y - pixels.getY(), 0, pixels.getHeight() - 1);
        return values[(size_t) (y * pixels.getWidth() + x)];
    }

    Field& add (const Field& other, float factor = 1);

    /** The same values in another part of the picture, 0 where there were none. */
    Field within (juce::Rectangle<int> area) const;
    Field grown (float units) const { return within (pixels.expanded ((int) std::ceil (units * scale))); }

    Field blurred (float across, float down) const;
    Field blurred (float units) const { return blurred (units, units); }

    /** How far it is to the edge of the shape that this field covers, 0 outside. */
    Field depth() const;

    /** The height of a plate of this shape whose edge is rounded over a width. */
    Field rounded (float width, float height) const;

    juce::Rectangle<int> pixels;
    float scale;
    std::vector<float> values;
};

/** Grain: random values with a mean of 0 and a variance of 1, as coarse as said, always the same for one seed. */
Field grain (juce::Rectangle<int> pixels, float scale, float across, float down, int seed);
