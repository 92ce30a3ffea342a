/*
 * Lays small metal and glass parts onto a canvas, from screws to switches. A part is built from a
 * cover, which says where it is, and a height field, which says how its surface rises; the canvas
 * lays both with a material. Larger parts are stacked from smaller ones, lowest first, since what
 * is laid later covers what was there. Sizes follow from the given radius or length, except for
 * the push button, whose measures are fixed.
 */
#include "paint/hardware.h"

constexpr float pi = 3.14159265f;

// The function is positive inside the circle, 0 on its rim and negative outside. The area reaches
// one unit past the rim on each side: a radius of 6 takes a square of 14.
Field disc (const Canvas& canvas, Place centre, float radius)
{
    return canvas.inside ({ centre.x - radius - 1, centre.y - radius - 1, 2 * radius + 2, 2 * radius + 2 },
                          [&] (float x, float y) { return radius - std::hypot (x - centre.x, y - centre.y); });
}

Material chrome() { return { { 0.80f, 0.81f, 0.83f }, 1, 0.05f }; }
Material steel() { return { { 0.58f, 0.59f, 0.61f }, 1, 0.22f }; }

void layScrew (Canvas& canvas, Place centre, float radius, float angle)
{
    const auto s = std::sin (angle), c = std::cos (angle);
    const auto cover = disc (canvas, centre, radius);
    canvas.standOn (cover, radius * 0.45f);
    auto height = canvas.field ({ centre.x - radius - 1, centre.y - radius - 1, 2 * radius + 2, 2 * radius + 2 });
    height.fill (
        [&] (float px, float py)
        {
            const auto x = (px - centre.x) / radius, y = (py - centre.y) / radius;
            // The distances from the two arms of the cross, in parts of the radius and turned by
            // the angle. A quarter turn gives the same cross again.
            const auto u = std::abs (x * c + y * s), v = std::abs (y * c - x * s);
            // A cross that is deepest in the middle.
            const auto slot = std::max (smoothStep (0.17f, 0.09f, u) * smoothStep (0.62f, 0.48f, v),
                                        smoothStep (0.17f, 0.09f, v) * smoothStep (0.62f, 0.48f, u));
            const auto r = std::hypot (x, y);
            // The dome is 0.5 high in the middle and 0.22 at the rim; the cross takes 0.34 from
            // the middle, which leaves 0.16. The area's corners lie so far beyond the rim that the
            // root would be taken of a negative number without the max.
            return radius * (0.5f * std::sqrt (std::max (0.0f, 1 - 0.8f * r * r)) - 0.34f * slot * (1 - 0.5f * r));
        });
    canvas.layEach (
        cover, height.blurred (0.05f * radius), [&] (float, float) { return steel(); }, 2.4f / radius);
}

void layNut (Canvas& canvas, Place centre, float radius, float angle, const Material& metal)
{
    const Area area (centre.x - radius - 1, centre.y - radius - 1, 2 * radius + 2, 2 * radius + 2);
    const auto depthAt = [&] (float x, float y)
    {
        // The largest of three distances, measured along axes 60 degrees apart, makes a hexagon.
        // Its flats lie at 0.866, the cosine of 30 degrees, so that its corners touch the radius:
        // with 10, flats at 8.66 and corners at 10.
        float across = 0;
        for (int side = 0; side < 3; ++side)
        {
            const auto a = angle + (float) side * pi / 3;
            across = std::max (across, std::abs ((x - centre.x) * std::cos (a) + (y - centre.y) * std::sin (a)));
        }
        return 0.866f * radius - across;
    };
    const auto cover = canvas.inside (area, depthAt);
    const auto height = canvas.field (area).fill (
        [&] (float x, float y)
        {
            // Turned off at the corners, as nuts are.
            const auto corner = std::max (0.0f, std::hypot (x - centre.x, y - centre.y) - 0.84f * radius);
            // The edge rises to its full 0.16 within a tenth of the radius. The slope beyond 0.84
            // takes away up to 0.45 * 0.16 = 0.072 at the corners.
            return 0.16f * radius * roundEdge (depthAt (x, y), 0.10f * radius) - 0.45f * corner;
        });
    canvas.standOn (cover, radius * 0.35f);
    canvas.lay (cover, height.blurred (0.02f * radius), metal);
}

void layJack (Canvas& canvas, Place centre, float radius)
{
    layNut (canvas, centre, radius, 0.3f);
    const auto collar = 0.70f * radius;
    canvas.standOn (disc (canvas, centre, collar), radius * 0.18f);
    layRound (canvas, centre, collar, chrome(),
              [&] (float r)
              {
                  // Half a ring in section: its ridge is at 0.58 of the radius, and it falls to 0
                  // at 0.45 and 0.71. The hole, inked later with 0.46, hides the inner foot.
                  const auto ring = (r - 0.58f * radius) / (0.13f * radius);
                  return 0.16f * radius * std::sqrt (std::max (0.0f, 1 - ring * ring));
              });
    const auto hole = disc (canvas, centre, 0.46f * radius);
    canvas.ink (hole, colour ("050506"));
    // A glint of the spring inside.
    canvas.shine (
        disc (canvas, centre.translated (0.12f * radius, 0.20f * radius), 0.10f * radius).blurred (0.05f * radius),
        { 0.05f, 0.05f, 0.055f });
}

void laySocket (Canvas& canvas, Place centre, float lens)
{
    const auto outer = 1.36f * lens;
    canvas.standOn (disc (canvas, centre, outer), lens * 0.45f);
    layRound (canvas, centre, outer, chrome(),
              [&] (float r)
              {
                  const auto ring = (r - 1.16f * lens) / (0.21f * lens);
                  return 0.42f * lens * std::sqrt (std::max (0.0f, 1 - ring * ring));
              });
    // A hundredth wider than the lens, which leaves a thin dark seam around the glass. It has to
    // be there before the lens is laid.
    canvas.ink (disc (canvas, centre, 1.01f * lens), colour ("0a0a0b"));
}

void layLens (Canvas& canvas, Place centre, float radius, Rgb tint, bool cut)
{
    const auto cover = disc (canvas, centre, radius);
    const auto height = canvas.field ({ centre.x - radius - 1, centre.y - radius - 1, 2 * radius + 2, 2 * radius + 2 })
                            .fill (
                                [&] (float px, float py)
                                {
                                    const auto x = (px - centre.x) / radius, y = (py - centre.y) / radius;
                                    const auto r = std::hypot (x, y);
                                    if (!cut)
                                        return radius * 0.85f * std::sqrt (std::max (0.0f, 1 - 0.9f * r * r));
                                    // Ten facets around a flat table.
                                    const auto turn = std::atan2 (y, x) / (pi / 5);
                                    // How far the place is turned from the middle of its facet,
                                    // from -18 to 18 degrees. floor makes this work for negative
                                    // turns too: -0.25 becomes 0.75 and then 0.25 of a facet.
                                    const auto facet = (turn - std::floor (turn) - 0.5f) * pi / 5;
                                    // Measured straight across the facet, not from the middle of
                                    // the lens, so that the height is the same along straight
                                    // lines and the facet is a plane. The table ends at 0.42;
                                    // beyond 0.74 the slope grows from 0.62 to 0.72.
                                    const auto flat = r * std::cos (facet);
                                    return radius * (0.75f - 0.62f * std::max (0.0f, flat - 0.42f) -
                                                     0.10f * std::max (0.0f, flat - 0.74f));
                                });
    canvas.layEach (cover, height,
                    [&] (float x, float y) -> Material
                    {
                        // Light that falls in above comes out of the glass below. In the middle the wire shines
                        // through: the program makes white of it when the lamp is lit.
                        const auto down = (y - centre.y) / radius, beside = (x - centre.x) / radius;
                        // Strongest at 0.45 below the middle, where the tint is multiplied by 1.4;
                        // far from there 0.5 remains. In the middle the factor is about 0.99, and
                        // 42 percent of the wire's grey is mixed in.
                        const auto through = std::exp (-3 * ((down - 0.45f) * (down - 0.45f) + beside * beside));
                        const auto wire = 0.42f * std::exp (-5.5f * (down * down + beside * beside));
                        return { mix (tint * (0.5f + 0.9f * through), { 0.34f, 0.31f, 0.28f }, wire), 0, 0.04f, 0.9f };
                    });
}

void layBat (Canvas& canvas, Place centre, float length, float lean)
{
    const auto base = 0.40f * length;
    layNut (canvas, centre, base * 1.12f, 0.5f);
    const auto collar = 0.27f * length;
    canvas.standOn (disc (canvas, centre, collar), length * 0.07f);
    layRound (canvas, centre, collar, chrome(),
              [&] (float r)
              {
                  const auto ring = (r - 0.70f * collar) / (0.34f * collar);
                  return 0.30f * collar * std::sqrt (std::max (0.0f, 1 - ring * ring));
              });
    canvas.ink (disc (canvas, centre, 0.42f * collar), colour ("0b0b0c"));

    // The bat is a cone that ends in a ball. Seen from above it is as long as it leans.
    const auto tip = centre.translated (0, -0.62f * length * lean);
    // The ball grows as the bat stands up: 0.150 of the length at full lean, 0.175 upright.
    const auto thin = 0.085f * length, thick = (0.150f + 0.025f * (1 - std::abs (lean))) * length;
    const Area area = Area (centre, tip).expanded (thick + 2);
    const auto place = [&] (float x, float y)
    {
        // Along from the foot to the tip, and the distance from the line between them.
        const auto way = tip.y - centre.y;
        // The bat leans straight up or down, so y alone tells how far along a place is. An upright
        // bat has no length seen from above, and this would divide by 0: then each place counts as
        // the tip, and only the ball is seen.
        const auto t = std::abs (way) < 1e-3f ? 1.0f : std::clamp ((y - centre.y) / way, 0.0f, 1.0f);
        return Place (t, std::hypot (x - centre.x, y - (centre.y + t * way)));
    };
    const auto half = [&] (float t) { return mix (thin, thick, smoothStep (0.0f, 1.0f, t)); };
    const auto cover = canvas.inside (area,
                                      [&] (float x, float y)
                                      {
                                          const auto p = place (x, y);
                                          return half (p.x) - p.y;
                                      });
    const auto height = canvas.field (area).fill (
        [&] (float x, float y)
        {
            const auto p = place (x, y);
            const auto h = half (p.x);
            // Round in section, and rising towards the tip with the lean. For a length of 100 at
            // full lean the ridge is 8.5 high at the foot and 15 + 35 = 50 at the tip.
            return std::sqrt (std::max (0.0f, h * h - p.y * p.y)) + 0.35f * length * p.x * std::abs (lean);
        });
    // The shadow comes first, so that the bat covers the part of it that lies beneath.
    canvas.shadow (cover, 0.13f * length, 0.05f * length, 0.5f);
    canvas.lay (cover, height, chrome());
}

void layPush (Canvas& canvas, Place centre, Rgb light, bool isOn)
{
    const auto frame = Area (28, 17).withCentre (centre), cap = Area (24, 13).withCentre (centre);
    juce::Path outer, inner;
    outer.addRoundedRectangle (frame, 3);
    inner.addRoundedRectangle (cap, 2);
    canvas.ink (canvas.shape (outer), colour ("08080a"));
    const auto cover = canvas.shape (inner);
    // A button that is on looks pressed in: it doesn't stand above its frame, and its edge is
    // rounded with 1.0 in place of 1.7.
    if (!isOn)
        canvas.standOn (cover, 2.4f);
    canvas.lay (cover, cover.rounded (2.2f, isOn ? 1.0f : 1.7f), { colour ("34363b"), 0, 0.35f });

    // A window in the cap, with a lamp behind it.
    juce::Path window;
    window.addRoundedRectangle (Area (13, 3.2f).withCentre (centre), 1.6f);
    const auto glass = canvas.shape (window);
    // Unlit glass keeps 6 percent of the light's colour, so that a trace of it still shows.
    canvas.ink (glass, isOn ? light * 0.85f : mix (colour ("0c0d0f"), light, 0.06f));
    // Added last and from a wider shape than the window, so that the glow spills onto the cap
    // around it.
    if (isOn)
        canvas.shine (glass.grown (2).blurred (1.8f), light * 0.35f);
}
