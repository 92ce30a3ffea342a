/*
 * Paints a few small signs of the user interface and the front of a loudspeaker. Most functions
 * here make a canvas, ink paths or lay materials on it, and hand it to the gallery under a file
 * name. paintLoudspeaker instead returns its canvas, so the caller chooses the resolution and what
 * becomes of the picture. paintSymbols ties them together as a list of named jobs that run when
 * they are called.
 */
#include "paint/hardware.h"
#include "paint/icons.h"
#include "paint/shared.h"

namespace
{
/** The tick box of dialogs: a small switch in a round frame. Shown at any size, so there is one large picture. */
void paintTickBox (Gallery& gallery, bool isOn)
{
    Canvas canvas (48, 48);
    const Area box (5, 5, 38, 38);
    juce::Path frame, inside;
    frame.addRoundedRectangle (box, 9);
    inside.addRoundedRectangle (box.reduced (2.5f), 6.8f);
    // The frame is filled whole and the inside is painted over it, which leaves a border 2.5 units
    // wide. Swapping the two lines would hide the inside.
    canvas.ink (canvas.shape (frame), colour (isOn ? "0bb795" : "4a4c53"));
    canvas.ink (canvas.shape (inside), colour (isOn ? "08d8b0" : "191a22"));
    if (isOn)
    {
        juce::Path tick;
        tick.startNewSubPath (14.5f, 24.5f);
        tick.lineTo (21.5f, 31.5f);
        tick.lineTo (34, 17);
        canvas.ink (canvas.line (tick, 4.6f), colour ("04211c"));
    }
    gallery.picture (isOn ? "SVG/ToggleButtonGreenOn.png" : "SVG/ToggleButtonGreenOff.png", canvas, false);
}

/** The dot that shows where the microphone stands. */
void paintSelectedDot (Gallery& gallery)
{
    Canvas canvas (12, 12);
    // The dome is part of a sphere with a radius of about 3.6 (the root of 13), slightly more than
    // the dot's 3.4, so its edge still stands 0.8 high and the slope stays finite there. The max
    // keeps the root from a negative number further out. The glow of 0.3 adds colour that does not
    // depend on the light.
    layRound (canvas, { 6, 6 }, 3.4f, { colour ("08d8b0"), 0, 0.2f, 1, 0, 0, 0.3f },
              [] (float r) { return 2.4f * std::sqrt (std::max (0.0f, 1 - r * r / 13)); });
    gallery.picture ("selected_dot.png", canvas);
}

void paintFolder (Gallery& gallery)
{
    Canvas canvas (16, 16);
    juce::Path folder;
    folder.startNewSubPath (2, 12.5f);
    for (const auto& point :
         { Place (2, 3.5f), Place (6.2f, 3.5f), Place (7.6f, 5.2f), Place (14, 5.2f), Place (14, 12.5f) })
        folder.lineTo (point);
    // Draws the bottom edge, from the lower right corner back to the start.
    folder.closeSubPath();
    canvas.ink (canvas.line (folder, 1.3f), colour ("c9c9cc"));
    juce::Path flap;
    // The ends lie under the outline's stroke, which reaches from 1.35 to 2.65 at the left, so no
    // gap shows.
    flap.startNewSubPath (2.4f, 8);
    flap.lineTo (13.6f, 8);
    canvas.ink (canvas.line (flap, 1.1f), colour ("c9c9cc"));
    gallery.picture ("open_fs.png", canvas);
}
/** Where the picture of an instrument will be. */
void paintNoInstrument (Gallery& gallery)
{
    Canvas canvas (250, 250);
    auto guitar = icon ("guitar");
    // Scaling comes first, so the shift is in canvas units: a sign of 24 units grows to 168, and
    // 41 on either side make up the 250.
    guitar.applyTransform (juce::AffineTransform::scale (7).translated (41, 41));
    canvas.ink (canvas.shape (guitar), colour ("8a8a90"), 0.28f);
    gallery.picture ("no instrument.png", canvas);
}
} // namespace

// The radii follow the size, but the widths of edges, folds and screws are fixed units. The screws
// reach to cone + 25.2 and the rim is 0.095 of the size wider than the cone, so below a size of
// about 265 they would stick out.
Canvas paintLoudspeaker (float pixelsPerUnit)
{
    // The microphone's places are named by how far the cap and the cone reach.
    constexpr float size = loudspeakerSize, cap = 0.14f * size, cone = 0.39f * size, basket = 0.485f * size;
    Canvas canvas (size, size, pixelsPerUnit);
    const Place centre (size / 2, size / 2);
    const auto whole = canvas.wholeArea();
    const auto distance = [&] (float x, float y) { return std::hypot (x - centre.x, y - centre.y); };

    // The frame of pressed steel with its gasket and eight holes.
    const auto rim = disc (canvas, centre, basket);
    canvas.layEach (rim,
                    canvas.field (whole).fill (
                        [&] (float x, float y)
                        {
                            const auto r = distance (x, y);
                            // The outer edge rises to 4 within 6 units, steeply at first: 1.5
                            // units in, it is already at 2. Towards the cone the steel drops by 3.
                            // The clamp matters in the corners, where basket - r is negative and
                            // has no root.
                            return 4 * std::sqrt (std::clamp ((basket - r) / 6, 0.0f, 1.0f)) -
                                   3 * smoothStep (cone + 13, cone + 9, r);
                        }),
                    [&] (float, float) -> Material {
                        return { colour ("3b3d41"), 0.6f, 0.45f };
                    });
    for (int i = 0; i < 8; ++i)
    {
        // The half step puts the first hole at 22.5 degrees and the others 45 degrees apart, so
        // none sits exactly at the top or the side.
        const auto angle = ((float) i + 0.5f) * 3.14159265f / 4;
        layScrew (canvas, centre + Place (std::cos (angle), std::sin (angle)) * (cone + 21), 4.2f, angle * 1.7f);
    }

    // Paper: a surround with folds, the cone that falls away towards its middle, and the cap.
    auto paper = canvas.field (whole).fill (
        [&] (float x, float y)
        {
            // Three zones from the outside in: folds 6.8 units apart, a cone that drops 0.34 per
            // unit, and a dome that starts from the cone's lowest level. The factor 0.92 keeps the
            // root above zero at the dome's rim, where the slope would otherwise be endless.
            const auto r = distance (x, y);
            if (r > cone - 12)
                return 1.6f * std::cos ((r - cone) * 3.14159265f / 3.4f) + 2;
            if (r > cap)
                return -0.34f * (cone - 12 - r);
            const auto dome = r / cap;
            return -0.34f * (cone - 12 - cap) + 0.42f * cap * std::sqrt (1 - 0.92f * dome * dome);
        });
    const auto fibres = grain (canvas.pixelsOf (whole), canvas.scale, 0.5f, 0.5f, 5);
    paper.add (fibres, 0.05f);
    const auto spots = grain (canvas.pixelsOf (whole), canvas.scale, 7, 7, 6);
    // The paper ends one unit inside the place where the steel's step is complete, cone + 9, and
    // covers the middle of the rim's disc.
    const auto inside = disc (canvas, centre, cone + 8);
    canvas.layEach (
        inside, paper.blurred (0.4f),
        [&] (float x, float y) -> Material
        {
            const auto r = distance (x, y);
            // The cone's paper was pressed in rings.
            const auto ring = r > cap && r < cone - 12 ? 0.05f * std::sin (r * 1.9f) : 0.0f;
            // The grain is read by pixel while x and y are in units, hence the scale: at 2 pixels
            // per unit, x = 10.5 reads column 21.
            const auto spot = 0.05f * spots.at ((int) (x * canvas.scale), (int) (y * canvas.scale));
            const auto base = r <= cap ? colour ("2a2723") : r > cone - 12 ? colour ("2d2b28") : colour ("3a3631");
            // Darkens the cone to 0.55 beside the cap and lets it brighten outwards; the cap
            // stands forward and keeps its full colour.
            const auto deep = r > cap ? mix (0.55f, 1.0f, smoothStep (cap, cone, r)) : 1.0f;
            return { base * ((1 + ring + spot) * deep), 0, 0.75f, 0.6f };
        },
        0.15f);
    // The cone lies lower than its frame.
    const auto shade = canvas.field (whole).fill (
        [&] (float x, float y)
        {
            // Distance is measured from a point 9 units below the centre, so the shade is
            // strongest under the upper edge: 0.5 at the top of the paper, about 0.34 at the
            // bottom. The comparison counts as 0 or 1 and keeps the shade off the steel.
            return 0.5f * smoothStep (cone - 16, cone + 8, std::hypot (x - centre.x, y - centre.y - 9)) *
                   (distance (x, y) < cone + 8);
        });
    canvas.ink (shade, {});
    return canvas;
}

Paintings paintSymbols()
{
    return { { "shared", "tick box on", [] (Gallery& gallery) { paintTickBox (gallery, true); } },
             { "shared", "tick box off", [] (Gallery& gallery) { paintTickBox (gallery, false); } },
             { "shared", "selected dot", paintSelectedDot },
             { "shared", "folder", paintFolder },
             { "shared", "no instrument", paintNoInstrument },
             { "shared", "cone", [] (Gallery& gallery) {
                  gallery.picture ("generic_speaker_cone.png", paintLoudspeaker (Canvas::finest));
              } } };
}
