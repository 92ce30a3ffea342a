#pragma once

#include "paint/field.h"

/** Linear light, not the numbers of a screen. */
struct Rgb
{
    float r = 0, g = 0, b = 0;

    Rgb operator+ (Rgb o) const { return { r + o.r, g + o.g, b + o.b }; }
    Rgb operator* (Rgb o) const { return { r * o.r, g * o.g, b * o.b }; }
    Rgb operator* (float f) const { return { r * f, g * f, b * f }; }
};

inline Rgb mix (Rgb a, Rgb b, float amount) { return a * (1 - amount) + b * amount; }

/** A colour as designers write it: "c9a566". */
Rgb colour (const juce::String& hex);

/** What a surface is made of. */
struct Material
{
    Rgb colour;
    float metal = 0;     ///< how much of it mirrors in its own colour
    float roughness = 0; ///< 0 a mirror, 1 chalk
    float gloss = 1;     ///< how strongly the lacquer mirrors

    /** Turned or brushed metal spreads its mirrored light across the grooves: their direction across, and how far. */
    float acrossX = 0, acrossY = 0;

    float glow = 0; ///< light of its own, in its colour
};

/** A surface's slope, rising towards the right and down the picture. */
struct Slope
{
    float x = 0, y = 0;
};

/** The one studio that everything stands in: a soft box above, a strip at the left, a dim room. Says how a material
    looks from straight above. How open a place is to the light goes from 0 (the bottom of a hole) to 1. */
Rgb lit (const Material& material, Slope slope, float open = 1);
