#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
/** The front of an amplifier from close by, its lamp just lit. The lowest third stays calm: text lies on it. */
void paintFront (Gallery& gallery)
{
    Canvas canvas (800, 400);
    const auto whole = canvas.wholeArea();
    const auto all = canvas.shape (roundedRectangle (whole, 0));
    layCase (canvas, all, 0.1f, 0, makeFinish ("diagonal", { canvas, whole, colour ("141519"), colour ("3d424a"), 5 }),
             0.25f);

    // Light falls on the name and dies away around it.
    canvas.ink (canvas.field (whole).fill (
                    [] (float x, float y)
                    {
                        const auto far = std::hypot ((x - 380) / 520, (y - 130) / 250);
                        return std::min (0.94f, 0.94f * smoothStep (0.15f, 1.15f, far));
                    }),
                {});

    constexpr float size = 150;
    const auto letters = setLine ("corvane", "LeagueSpartan-Bold", size);
    const auto name = placeLine (letters, 382, 196);
    const auto cover = canvas.shape (name);
    canvas.standOn (cover, 13);
    // Cast, then brushed on top: the face is a little arched, so the light of the room runs over it.
    const Texture lines ({ canvas, name.getBounds().expanded (4), {}, {}, 3 }, 30, 0.25f, 0);
    auto height = cover.rounded (3.6f, 4.2f).blurred (0.35f);
    height.add (canvas.field (name.getBounds().expanded (2))
                    .fill ([] (float, float y) { return -0.0035f * (y - 165) * (y - 165); }));
    canvas.layEach (cover, height,
                    [&] (float x, float y) -> Material
                    {
                        const auto line = 0.05f * lines (x, y);
                        return { colour ("f0ece2") * (1.05f + line), 1, 0.14f, 1, 0, 0.20f + line };
                    });

    // The lamp is the full stop.
    const Place lamp (name.getBounds().getRight() + 27, 180);
    const auto teal = colour ("08d8b0");
    const auto glow = canvas.field (whole).fill (
        [&] (float x, float y)
        {
            const auto far = std::hypot (x - lamp.x, y - lamp.y);
            return 0.30f * std::exp (-far / 26) + 0.10f * std::exp (-far / 80);
        });
    laySocket (canvas, lamp, 15);
    layLens (canvas, lamp, 15, teal, true);
    canvas.shine (disc (canvas, lamp, 15), teal * 0.35f);
    canvas.shine (disc (canvas, lamp, 6).grown (12).blurred (4), { 0.55f, 0.75f, 0.70f });
    canvas.shine (glow, teal);

    const Area plate (-10, 270, 820, 140);
    const auto metal = canvas.shape (roundedRectangle (plate, 0));
    canvas.shadow (metal, -3, 6, 0.7f);
    layCase (canvas, metal, 2.5f, 2, makeFinish ("brushed", { canvas, plate, colour ("1d1e24"), {}, 9 }), 0.2f);
    gallery.image ("K5_splash.png", canvas.image (2), 2);
}
} // namespace

Paintings paintSplash() { return { { "shared", "splash", paintFront } }; }
