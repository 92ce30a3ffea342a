#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
constexpr auto size = microphoneSize;

/** A part of a microphone that was turned: round across, along its length as thick as the function says. */
struct Barrel
{
    float top, bottom;
    std::function<float (float part)> radius;
};

void layBarrel (Canvas& canvas, const Barrel& barrel,
                const std::function<Material (float across, float along)>& materialAt,
                const std::function<float (float x, float y)>& relief = {})
{
    const auto middle = size / 2;
    const Area area (0, barrel.top - 1, size, barrel.bottom - barrel.top + 2);
    const auto radiusAt = [&] (float y)
    { return barrel.radius (std::clamp ((y - barrel.top) / (barrel.bottom - barrel.top), 0.0f, 1.0f)); };
    const auto cover = canvas.inside (
        area,
        [&] (float x, float y) {
            return std::min ({ radiusAt (y) - std::abs (x - middle), y - barrel.top, barrel.bottom - y });
        });
    auto height = canvas.field (area).fill (
        [&] (float x, float y)
        {
            const auto r = radiusAt (y), across = std::min (std::abs (x - middle), r);
            return std::sqrt (std::max (0.0f, r * r - across * across)) +
                   (relief != nullptr ? relief (x - middle, y) : 0.0f);
        });
    canvas.shadow (cover, 2, 2, 0.35f);
    canvas.layEach (
        cover, height, [&] (float x, float y) { return materialAt ((x - middle) / radiusAt (y), y); }, 0.3f);
}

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
                     const auto end = std::min (part, 1 - part) * 88;
                     return end < 7 ? 6 + 10 * std::sqrt (1 - (1 - end / 7) * (1 - end / 7)) : 16.0f;
                 } },
               body);
    for (int i = 0; i < 5; ++i)
    {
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
    layBarrel (canvas, { 46, 98, [] (float part) { return 17.5f - 4.5f * part * part; } },
               [] (float, float y) -> Material
               {
                   const auto isRing = y > 52 && y < 55;
                   return { isRing ? colour ("b9bcc2") : colour ("232427"), isRing ? 1.0f : 0.1f, 0.32f };
               });
    layBarrel (
        canvas, { 6, 50, [] (float part) { return 21 * std::pow (std::min (1.0f, 0.12f + 1.9f * part), 0.35f); } },
        [] (float, float) -> Material {
            return { colour ("9a9da3"), 0.9f, 0.28f };
        },
        wire);
}

void paintDynamic (Gallery& gallery) { gallery.picture ("mike.png", paintMicrophone (Canvas::finest)); }

/** Without a microphone somebody listens. */
void paintEar (Gallery& gallery)
{
    Canvas canvas (size, size);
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

Canvas paintMicrophone (float pixelsPerUnit)
{
    Canvas canvas (size, size, pixelsPerUnit);
    layDynamic (canvas);
    return canvas;
}

Paintings paintMicrophones()
{
    return { { "composite ir/mikes/R121", "ribbon", paintRibbon },
             { "composite ir/mikes/MD421 (M)", "dynamic", paintDynamic },
             { "composite ir/mikes/No Mic", "ear", paintEar } };
}
