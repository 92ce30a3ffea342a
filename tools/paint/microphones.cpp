/*
 * Paints seven microphones and an ear, each on a square canvas, and lists them for the program
 * that fills the gallery. A microphone is built from its foot upwards out of turned parts: each
 * part begins a little above the lower end of the next, so the later one covers the seam. Changing
 * the order of those calls would show the seams. One routine turns a profile into an outline, a
 * height field and a material, and the painters differ in the profiles, colours and reliefs they
 * give it. The common dynamic one can also be had as a bare canvas, without a gallery.
 */
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
// The painters mix size / 2 with fixed numbers that suit a middle of 60, such as the slots and the
// badge of the slim ribbon, so another size would pull them apart.
constexpr auto size = microphoneSize;

/** A part of a microphone that was turned: round across, along its length as thick as the function says. */
struct Barrel
{
    // Heights on the canvas, growing downwards. They must differ, because the length between them
    // is a divisor.
    float top, bottom;
    // Gets 0 at the top and 1 at the bottom. It has to stay above zero, since the place across is
    // divided by it.
    std::function<float (float part)> radius;
};

// Takes the profile row by row as half the width, lifts every row to a half circle and adds the
// relief, then lays the material over it. The material is asked with the place across in radii,
// from -1 at the left edge to 1 at the right, and with the plain y of the canvas.
void layBarrel (Canvas& canvas, const Barrel& barrel,
                const std::function<Material (float across, float along)>& materialAt,
                const std::function<float (float x, float y)>& relief = {})
{
    const auto middle = size / 2;
    // One unit more at either end leaves room for the soft edge.
    const Area area (0, barrel.top - 1, size, barrel.bottom - barrel.top + 2);
    // The rows in that extra unit lie outside the barrel; the clamp gives them the radius of the
    // nearest end. For a barrel from 6 to 94, y = 50 gives a part of 0.5.
    const auto radiusAt = [&] (float y)
    { return barrel.radius (std::clamp ((y - barrel.top) / (barrel.bottom - barrel.top), 0.0f, 1.0f)); };
    const auto cover = canvas.inside (
        area,
        [&] (float x, float y) {
            // The smallest of the distances to the side, the top and the bottom: above zero
            // inside, zero on the edge, below zero outside.
            return std::min ({ radiusAt (y) - std::abs (x - middle), y - barrel.top, barrel.bottom - y });
        });
    auto height = canvas.field (area).fill (
        [&] (float x, float y)
        {
            // Beyond the edge, across is held at r, so the height there is 0 and the root gets no
            // negative number. With r = 10, a place 6 from the middle is 8 high.
            const auto r = radiusAt (y), across = std::min (std::abs (x - middle), r);
            return std::sqrt (std::max (0.0f, r * r - across * across)) +
                   (relief != nullptr ? relief (x - middle, y) : 0.0f);
        });
    // The shadow goes down first, so that the barrel covers its inner part.
    canvas.shadow (cover, 2, 2, 0.35f);
    canvas.layEach (
        cover, height, [&] (float x, float y) { return materialAt ((x - middle) / radiusAt (y), y); }, 0.3f);
}

// Two sets of slanting ridges cross, and the higher one wins at each place. A ridge returns
// whenever x + y, or x - y, has grown by step, and rises 0.45 at most.
float wire (float x, float y)
{
    constexpr float step = 2.2f;
    return 0.45f * std::max (std::abs (std::cos ((x + y) * 3.14159265f / step)),
                             std::abs (std::cos ((x - y) * 3.14159265f / step)));
}

/** A slim ribbon microphone: slots over the whole length of the motor. */
void paintRibbon (Gallery& gallery)
{
    Canvas canvas (size, size);
    const auto body = [] (float, float) -> Material { return { colour ("54575c"), 0.9f, 0.24f }; };
    layBarrel (canvas, { 92, 112, [] (float) { return 6.5f; } }, body);
    layBarrel (canvas,
               { 6, 94,
                 [] (float part)
                 {
                     // The distance to the nearer end in units; 88 is the length from 6 to 94 and
                     // must change with it.
                     const auto end = std::min (part, 1 - part) * 88;
                     // A quarter of an ellipse rounds the last 7 units: the radius is 6 at the
                     // very end, about 14.7 at 3.5 units and 16 from 7 on.
                     return end < 7 ? 6 + 10 * std::sqrt (1 - (1 - end / 7) * (1 - end / 7)) : 16.0f;
                 } },
               body);
    for (int i = 0; i < 5; ++i)
    {
        // Five slots, 4.2 apart, reach from 50.4 to 69.6 and so lie evenly about the middle at 60.
        const auto slot = canvas.shape (roundedRectangle ({ 60 - 9.6f + 4.2f * (float) i, 18, 2.4f, 50 }, 1.2f));
        canvas.ink (slot, colour ("0a0a0b"));
    }
    const auto badge = canvas.shape (roundedRectangle ({ 54, 75, 12, 6 }, 1.5f));
    canvas.lay (badge, badge.rounded (0.8f, 0.5f), { colour ("c99a4a"), 0.9f, 0.25f });
    gallery.picture ("mike.png", canvas);
}

/** A dynamic one with a square shoulder and a wire basket. */
void layDynamic (Canvas& canvas)
{
    layBarrel (canvas, { 94, 114, [] (float) { return 9.0f; } },
               [] (float, float) -> Material {
                   return { colour ("2a2b2e"), 0.2f, 0.35f };
               });
    // Narrows from 17.5 to 13, slowly at first because the part is squared.
    layBarrel (canvas, { 46, 98, [] (float part) { return 17.5f - 4.5f * part * part; } },
               [] (float, float y) -> Material
               {
                   const auto isRing = y > 52 && y < 55;
                   return { isRing ? colour ("b9bcc2") : colour ("232427"), isRing ? 1.0f : 0.1f, 0.32f };
               });
    // The small power makes a blunt dome: the radius starts near 10 and reaches its full 21 at a
    // part of about 0.46, where the minimum stops it.
    layBarrel (
        canvas, { 6, 50, [] (float part) { return 21 * std::pow (std::min (1.0f, 0.12f + 1.9f * part), 0.35f); } },
        [] (float, float) -> Material {
            return { colour ("9a9da3"), 0.9f, 0.28f };
        },
        wire);
}

// Goes through the same function as other users of the drawing, so there is one dynamic microphone
// to keep up.
void paintDynamic (Gallery& gallery) { gallery.picture ("mike.png", paintMicrophone (Canvas::finest)); }

/** The one from every stage: a slim handle, and a small head that is pressed against the cloth. */
void paintStageDynamic (Gallery& gallery)
{
    Canvas canvas (size, size);
    layBarrel (canvas, { 44, 114, [] (float part) { return 12.5f - 4 * part; } },
               [] (float, float) -> Material {
                   return { colour ("3a3c40"), 0.6f, 0.42f };
               });
    layBarrel (canvas, { 34, 48, [] (float) { return 15.5f; } },
               [] (float, float y) -> Material
               {
                   // The collar runs from 34 to 48, so its lower 5 units are the bright ring over
                   // the top of the handle.
                   const auto isRing = y > 43;
                   return { isRing ? colour ("a7abb1") : colour ("1c1d1f"), isRing ? 1.0f : 0.2f, 0.3f };
               });
    // The head widens from about 10.8 to 15.5, the radius of the collar below, and keeps that from
    // a part of 0.35 on.
    layBarrel (
        canvas, { 14, 36, [] (float part) { return 15.5f * std::pow (std::min (1.0f, 0.3f + 2 * part), 0.3f); } },
        [] (float, float y) -> Material {
            return { colour (y < 19 ? "55585e" : "2a2b2e"), 0.7f, 0.35f };
        },
        [] (float x, float) { return 0.8f * std::abs (std::cos (x * 1.1f)); });
    gallery.picture ("mike.png", canvas);
}

/** A dynamic one for deep notes: a thick egg on a short foot. */
void paintBassDynamic (Gallery& gallery)
{
    Canvas canvas (size, size);
    layBarrel (canvas, { 92, 113, [] (float) { return 8.0f; } },
               [] (float, float) -> Material {
                   return { colour ("2a2b2e"), 0.3f, 0.35f };
               });
    // The widest place is at the top, 29, which is also the full radius of the basket that is laid
    // over it.
    layBarrel (canvas, { 58, 97, [] (float part) { return 29 - 14 * part * part; } },
               [] (float, float y) -> Material
               {
                   const auto isRing = y < 62;
                   return { isRing ? colour ("c2a25a") : colour ("2d3036"), isRing ? 1.0f : 0.4f, 0.36f };
               });
    layBarrel (
        canvas, { 8, 60, [] (float part) { return 29 * std::sqrt (std::min (1.0f, 0.08f + 1.6f * part)); } },
        [] (float, float) -> Material {
            return { colour ("5b5f66"), 0.85f, 0.3f };
        },
        wire);
    gallery.picture ("mike.png", canvas);
}

/** A heavy old ribbon microphone: a shell of two halves with a broad band in between. */
void paintOldRibbon (Gallery& gallery)
{
    Canvas canvas (size, size);
    const auto chrome = [] (float, float) -> Material { return { colour ("b4b6ba"), 1.0f, 0.2f }; };
    layBarrel (canvas, { 90, 114, [] (float) { return 7.0f; } }, chrome);
    // The sine runs from 0.06 to 0.94 of a half turn, so both ends are alike and stay about 13.8
    // thick instead of closing to a point.
    layBarrel (
        canvas,
        { 5, 94, [] (float part) { return 27 * std::pow (std::sin (3.14159265f * (0.06f + 0.88f * part)), 0.4f); } },
        [] (float, float y) -> Material
        {
            // The band covers 44 to 56. The relief has its even step from 43 to 57, one unit wider
            // on either side, so the ribs don't run up to the dark colour.
            const auto isBand = std::abs (y - 50) < 6;
            return { colour (isBand ? "2c1f1a" : "a9abae"), isBand ? 0.2f : 1.0f, 0.28f };
        },
        [] (float, float y) { return std::abs (y - 50) < 7 ? 1.5f : 1.1f * std::abs (std::cos (y * 0.75f)); });
    gallery.picture ("mike.png", canvas);
}

/** A large condenser: the membrane can be seen behind the wire. */
void paintLargeCondenser (Gallery& gallery)
{
    Canvas canvas (size, size);
    layBarrel (canvas, { 52, 113, [] (float part) { return 21 - 3 * part * part; } },
               [] (float, float y) -> Material
               {
                   const auto isRing = y < 56;
                   return { colour (isRing ? "e0e1e3" : "a3a39c"), 0.9f, isRing ? 0.2f : 0.4f };
               });
    layBarrel (
        canvas, { 6, 54, [] (float part) { return 21 * std::pow (std::min (1.0f, 0.15f + 2.4f * part), 0.25f); } },
        [] (float across, float y) -> Material
        {
            // Multiplying by 21, the full radius of this basket, turns the place across back into
            // units, so the membrane is a circle around y = 30.
            const auto membrane = std::hypot (across * 21, y - 30) < 13;
            return { colour (membrane ? "c9a45c" : "8f9196"), 0.85f, 0.3f };
        },
        wire);
    const auto badge = disc (canvas, { size / 2, 72 }, 4);
    canvas.lay (badge, badge.rounded (1.2f, 0.8f), { colour ("7a2630"), 0.3f, 0.25f });
    gallery.picture ("mike.png", canvas);
}

/** A small condenser is a pencil. */
void paintSmallCondenser (Gallery& gallery)
{
    Canvas canvas (size, size);
    layBarrel (canvas, { 32, 113, [] (float) { return 10.0f; } },
               [] (float, float y) -> Material
               {
                   const auto isRing = std::abs (y - 39) < 1.2f || std::abs (y - 104) < 1.2f;
                   return { colour (isRing ? "17181a" : "c3c1b6"), 0.9f, 0.3f };
               });
    // The first 12 percent are thinner, which leaves a small step below the top.
    layBarrel (canvas, { 12, 33, [] (float part) { return part < 0.12f ? 8.6f : 10.0f; } },
               [] (float, float y) -> Material
               {
                   // Of every 4 units the first 1.7 are open. Between 17 and 29 this gives whole
                   // slots at 20 and 24, and cut ones at both limits.
                   const auto isSlot = y > 17 && y < 29 && std::fmod (y, 4.0f) < 1.7f;
                   return { colour (isSlot ? "0e0e10" : "b7b5aa"), isSlot ? 0.0f : 0.9f, 0.3f };
               });
    gallery.picture ("mike.png", canvas);
}

/** Without a microphone somebody listens. */
void paintEar (Gallery& gallery)
{
    Canvas canvas (size, size);
    // Two open strokes, the rim and the fold inside it; they get their thickness from the line
    // drawn along them.
    juce::Path ear;
    ear.startNewSubPath (42, 46);
    ear.cubicTo (40, 18, 84, 16, 84, 46);
    ear.cubicTo (84, 64, 68, 64, 68, 80);
    ear.cubicTo (68, 98, 50, 102, 46, 88);
    ear.startNewSubPath (53, 47);
    ear.cubicTo (52, 33, 72, 32, 72, 46);
    ear.cubicTo (72, 56, 60, 54, 60, 66);
    const auto cover = canvas.line (ear, 6);
    canvas.standOn (cover, 2.5f);
    canvas.lay (cover, cover.rounded (3, 2.6f), { colour ("c9c9cc"), 0.5f, 0.25f });
    gallery.picture ("mike.png", canvas);
}
} // namespace

// The drawing keeps its units whatever the resolution is; a larger number just gives more pixels
// for each.
Canvas paintMicrophone (float pixelsPerUnit)
{
    Canvas canvas (size, size, pixelsPerUnit);
    layDynamic (canvas);
    return canvas;
}

Paintings paintMicrophones()
{
    // All painters write the same file name, so it is the entry here that tells the pictures
    // apart.
    return { { "composite ir/mikes/R121", "ribbon", paintRibbon },
             { "composite ir/mikes/MD421 (M)", "dynamic", paintDynamic },
             { "composite ir/mikes/Dynamic Stage", "stage dynamic", paintStageDynamic },
             { "composite ir/mikes/Dynamic Bass", "bass dynamic", paintBassDynamic },
             { "composite ir/mikes/Ribbon Vintage", "old ribbon", paintOldRibbon },
             { "composite ir/mikes/Condenser Large", "large condenser", paintLargeCondenser },
             { "composite ir/mikes/Condenser Small", "small condenser", paintSmallCondenser },
             { "composite ir/mikes/No Mic", "ear", paintEar } };
}
