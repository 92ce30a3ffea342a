#pragma once

#include "paint/canvas.h"

/** A round part, whose height a function of the distance from its middle tells. */
template <typename Function>
void layRound (Canvas& canvas, Place centre, float radius, const Material& material, Function&& heightAt)
{
    const Area area (centre.x - radius - 1, centre.y - radius - 1, 2 * radius + 2, 2 * radius + 2);
    const auto cover =
        canvas.inside (area, [&] (float x, float y) { return radius - std::hypot (x - centre.x, y - centre.y); });
    const auto height = canvas.field (area).fill ([&] (float x, float y)
                                                  { return heightAt (std::hypot (x - centre.x, y - centre.y)); });
    canvas.lay (cover, height, material);
}

/** The quarter circle of a rounded edge: 0 at the edge, 1 a width further in. */
inline float roundEdge (float depth, float width)
{
    const auto rest = 1 - std::clamp (depth / width, 0.0f, 1.0f);
    return std::sqrt (1 - rest * rest);
}

Field disc (const Canvas& canvas, Place centre, float radius);

Material chrome();
Material steel();

void layScrew (Canvas& canvas, Place centre, float radius, float angle);
void layNut (Canvas& canvas, Place centre, float radius, float angle, const Material& metal = steel());

/** A quarter-inch socket, its nut and its hole. */
void layJack (Canvas& canvas, Place centre, float radius);

/** A bezel for a lamp; the lens comes on top. */
void laySocket (Canvas& canvas, Place centre, float lens);

/** The colour of a lamp's glass: red, amber, green, blue, teal or white. */
Rgb lampGlass (const juce::String& name);

/** The lens of a lamp that is off: the program lights it. Cut like a jewel, or a plain dome. */
void layLens (Canvas& canvas, Place centre, float radius, Rgb colour, bool cut);

/** A bat switch that leans up (1), stands in the middle (0) or leans down (-1). */
void layBat (Canvas& canvas, Place centre, float length, float lean);

/** A push button that lights up from inside. */
void layPush (Canvas& canvas, Place centre, Rgb light, bool isOn);

/** A loudspeaker from the front, in a square of this size. */
constexpr float loudspeakerSize = 300;
Canvas paintLoudspeaker (float pixelsPerUnit);

/** A cabinet from the front, as large as a room allows. */
Canvas paintLoudspeakerBox (Place room, float pixelsPerUnit);

/** And a microphone, which stands upright. */
constexpr float microphoneSize = 120;
Canvas paintMicrophone (float pixelsPerUnit);
