/*
 * Paints knobs at a given turn and offers them as a list of named looks. One painter makes knobs
 * from the lathe, steered by a table of proportions, the other makes pointed knobs, steered by two
 * colours. Both measure in parts of the radius, turn each place into the knob's own axes, and
 * build first the cover, then the height, then the material. The list is made once and searched by
 * name.
 */
#include "paint/knobs.h"

#include <array>
#include <iostream>

namespace
{
constexpr float pi = 3.14159265f;

// 0 gives -150 degrees, 0.5 gives 0, which is straight up, and 1 gives 150. Positive angles go
// clockwise, as y grows downwards.
float angleOf (float turned) { return juce::degreesToRadians (-150.0f + 300.0f * turned); }

/** How metal looks that was turned on a lathe: each groove mirrors along its own radius. */
Material turnedMetal (Rgb colour, float x, float y, float seed)
{
    // The small addition keeps the divisions below finite in the exact middle.
    const auto radius = std::hypot (x, y) + 1e-4f;
    // Lies between -2 and 2, which keeps spread within 0.45 to 0.59 and the colour's factor within
    // 1.18 to 1.26. x and y come in canvas units, not in parts of the radius, so the grooves are
    // equally dense on small and large knobs.
    const auto groove = std::sin (radius * 23 + seed) + std::sin (radius * 41 + 2 * seed);
    const auto spread = 0.52f + 0.035f * groove;
    return { colour * (1.22f + 0.02f * groove), 1, 0.12f, 1, spread * x / radius, spread * y / radius };
}

/** A knob from the lathe: a skirt, a grip with flutes and a cap, each as wide as a part of the whole. */
struct Turned
{
    const char* name;
    const char* body;
    float metal, roughness;
    float skirt; ///< how far the grip stands back from the skirt's edge; 0 without a skirt
    int flutes;
    float fluteDepth; ///< sharp and shallow for a knurl, deep for fingers
    float cap;        ///< radius of the cap's plate, 0 without one
    const char* capColour;
    const char* mark;
    // Where the mark begins and ends, counted from the middle, and half its width, all in parts of
    // the radius.
    float markFrom, markTo, markWidth;
};

constexpr std::array turnedKnobs{
    Turned{ "Skirt", "17181a", 0, 0.22f, 0.34f, 20, 0.045f, 0.47f, "dcdee1", "efeadc", 0.60f, 0.97f, 0.034f },
    Turned{ "Spun", "c9ccd0", 1, 0.24f, 0, 56, 0.028f, 0.74f, "dcdfe2", "17130f", 0.30f, 0.72f, 0.042f },
    Turned{ "Brass", "c99a4a", 1, 0.24f, 0, 56, 0.028f, 0.70f, "e0b465", "20140a", 0.28f, 0.68f, 0.042f },
    Turned{ "Rubber", "222326", 0, 0.42f, 0, 9, 0.085f, 0, "", "f2eee2", 0.34f, 0.93f, 0.045f },
    Turned{ "Gold Cap", "141312", 0, 0.16f, 0.16f, 36, 0.030f, 0.60f, "d9b160", "141312", 0.26f, 0.58f, 0.036f },
    Turned{ "Ivory", "e9dfc6", 0, 0.26f, 0.30f, 16, 0.050f, 0, "", "3a2417", 0.12f, 0.96f, 0.034f },
    Turned{ "Amber", "26282c", 0, 0.42f, 0.12f, 30, 0.026f, 0.62f, "febf3a", "1b1410", 0.18f, 0.58f, 0.050f },
    Turned{ "Teal", "26282c", 0, 0.42f, 0.12f, 30, 0.026f, 0.62f, "0bc4a2", "06231e", 0.18f, 0.58f, 0.050f },
};

void paintTurned (const Turned& look, Canvas& canvas, juce::Point<float> centre, float size, float turned)
{
    const auto angle = angleOf (turned);
    const auto s = std::sin (angle), c = std::cos (angle);
    const Area area (centre.x - size - 1, centre.y - size - 1, 2 * size + 2, 2 * size + 2);
    // The grip's radius: 0.66 for a skirt of 0.34, and the whole knob without one.
    const auto grip = 1 - look.skirt;

    const auto cover = canvas.inside (
        area,
        [&] (float x, float y)
        {
            x -= centre.x;
            y -= centre.y;
            // With a skirt the outline is a plain circle, and the flutes show only in the height.
            // Without one they cut into the outline itself: a depth of 0.085 lets it swing between
            // 0.915 and 1. Subtracting the angle turns the flutes along with the mark, and their
            // whole number lets them close the circle without a seam.
            const auto edge =
                look.skirt > 0 ? 1.0f
                               : 1 - look.fluteDepth *
                                         (0.5f + 0.5f * std::cos ((std::atan2 (x, -y) - angle) * (float) look.flutes));
            return size * edge - std::hypot (x, y);
        });

    const auto height = canvas.field (area).fill (
        [&] (float px, float py)
        {
            const auto x = (px - centre.x) / size, y = (py - centre.y) / size;
            const auto r = std::hypot (x, y);
            const auto flute = 0.5f + 0.5f * std::cos ((std::atan2 (x, -y) - angle) * (float) look.flutes);
            // Summed up in parts of the radius and multiplied by size at the end. A knob without a
            // cap gets a low dome if it has a skirt, and otherwise a hollow 0.10 deep.
            float h = 0;
            if (look.skirt > 0)
            {
                // 0 at the grip and 1 at the outer edge; under the grip it stays 0, so the full
                // 0.15 carries the grip. The 0.98 leaves the rim about 0.02 high and keeps the
                // slope there finite.
                const auto out = std::clamp ((r - grip) / look.skirt, 0.0f, 1.0f);
                h += 0.15f * std::sqrt (1 - out * out * 0.98f);
            }
            // The grip is a little wider at its foot.
            const auto wall = grip - look.fluteDepth * flute - r;
            // Steep over the first 0.11 from the wall, then gently on until 0.3, together 0.40.
            // The middle of "Skirt" comes to 0.15 + 0.40 - 0.035 = 0.515.
            h += 0.34f * smoothStep (0, 0.11f, wall) + 0.06f * std::clamp (wall / 0.3f, 0.0f, 1.0f);
            // The cap lies in a shallow dish.
            if (look.cap > 0)
                h -= 0.035f * smoothStep (look.cap + 0.02f, look.cap - 0.02f, r);
            else
                h += look.skirt > 0 ? 0.05f * std::sqrt (std::max (0.0f, 1 - r * r))
                                    : -0.10f * smoothStep (0.72f, 0.30f, r);
            // The place in the knob's own axes: how far out along the mark, and how far beside it.
            const auto along = x * s - y * c, beside = std::abs (x * c + y * s);
            // At 1.6 widths the groove has run out to 0, so this test leaves no step at its sides.
            if (beside < look.markWidth * 1.6f && along > look.markFrom && along < look.markTo)
                h -= 0.02f * smoothStep (look.markWidth * 1.6f, look.markWidth * 0.8f, beside);
            return h * size;
        });

    canvas.standOn (cover, size * 0.52f);
    const auto body = colour (look.body), cap = colour (look.capColour), mark = colour (look.mark);
    // 0.6 of a pixel in parts of the radius: 0.015 for a radius of 20 at scale 2. The edges of the
    // mark thus stay equally crisp at each scale.
    const auto soft = 0.6f / (canvas.scale * size);
    canvas.layEach (cover, height.blurred (0.012f * size),
                    [&] (float px, float py) -> Material
                    {
                        const auto x = (px - centre.x) / size, y = (py - centre.y) / size;
                        const auto r = std::hypot (x, y);
                        const auto along = x * s - y * c, beside = std::abs (x * c + y * s);
                        const auto inMark = smoothStep (look.markWidth + soft, look.markWidth - soft, beside) *
                                            smoothStep (look.markFrom - soft, look.markFrom + soft, along) *
                                            smoothStep (look.markTo + soft, look.markTo - soft, along);
                        const auto isCap = r < look.cap;
                        auto material = isCap ? turnedMetal (cap, x * size, y * size, size)
                                              : Material{ body, look.metal, look.roughness };
                        if (inMark > 0)
                        {
                            // The mark is paint over cap or body alike: as far as it covers, it
                            // replaces the colour, takes away the metal and brings the roughness
                            // to 0.5.
                            material.colour = mix (material.colour, mark, inMark);
                            material.metal *= 1 - inMark;
                            material.roughness = mix (material.roughness, 0.5f, inMark);
                        }
                        return material;
                    });
}

/** The pointed knob of old amplifiers and radios. */
void paintPointer (Rgb body, Rgb mark, Canvas& canvas, juce::Point<float> centre, float size, float turned)
{
    const auto angle = angleOf (turned);
    const auto s = std::sin (angle), c = std::cos (angle);
    // The blade reaches 1.02, a little beyond the radius, hence the wider area.
    const Area area (centre.x - 1.1f * size, centre.y - 1.1f * size, 2.2f * size, 2.2f * size);
    const auto place = [&] (float px, float py)
    {
        const auto x = (px - centre.x) / size, y = (py - centre.y) / size;
        return juce::Point<float> (x * c + y * s, x * s - y * c); // beside and along the pointer
    };
    // A round foot, and a blade that narrows towards its tip and ends behind in a short tail.
    const auto blade = [] (juce::Point<float> p)
    {
        // Half the width of the blade: 0.27 at the tail, about 0.10 at the tip.
        const auto half = 0.27f - 0.17f * smoothStep (-0.1f, 1.1f, p.y);
        // The smallest of the distances from sides, tip and tail, so it is positive only within
        // all three. The squares curve both ends. The tail ends 0.66 behind the middle, 0.10
        // beyond the foot.
        return std::min ({ half - std::abs (p.x), 1.02f - p.y - 1.2f * p.x * p.x, 0.66f + p.y - 0.9f * p.x * p.x });
    };
    const auto foot = [] (juce::Point<float> p) { return 0.56f - p.getDistanceFromOrigin(); };

    const auto cover = canvas.inside (area,
                                      [&] (float x, float y)
                                      {
                                          const auto p = place (x, y);
                                          // The larger of the two values joins blade and foot into
                                          // one outline.
                                          return size * std::max (blade (p), foot (p));
                                      });
    const auto height = canvas.field (area).fill (
        [&] (float x, float y)
        {
            const auto p = place (x, y);
            // Both rise in a quarter circle from their edges and are added up: 0.20 + 0.40 = 0.60
            // in the middle. Outside its own shape each is held at 0, and the last term below lets
            // the blade sink towards its tip.
            const auto up = std::clamp (blade (p) / 0.13f, 0.0f, 1.0f),
                       base = std::clamp (foot (p) / 0.16f, 0.0f, 1.0f);
            return size * (0.20f * std::sqrt (1 - (1 - base) * (1 - base)) +
                           0.40f * std::sqrt (1 - (1 - up) * (1 - up)) - 0.05f * std::max (0.0f, p.y));
        });

    canvas.standOn (cover, size * 0.50f);
    canvas.layEach (cover, height.blurred (0.03f * size),
                    [&] (float x, float y) -> Material
                    {
                        const auto p = place (x, y);
                        const auto soft = 0.6f / (canvas.scale * size);
                        const auto inMark = smoothStep (0.034f + soft, 0.034f - soft, std::abs (p.x)) *
                                            smoothStep (0.10f - soft, 0.10f + soft, p.y) *
                                            smoothStep (0.97f + soft, 0.97f - soft, p.y);
                        return { mix (body, mark, inMark), 0, mix (0.20f, 0.5f, inMark) };
                    });
}

std::vector<KnobLook> makeLooks()
{
    std::vector<KnobLook> looks;
    // The function keeps a reference to the table's row, which lasts as long as the program.
    for (const auto& look : turnedKnobs)
        looks.push_back ({ look.name, [&look] (Canvas& canvas, juce::Point<float> centre, float radius, float turned)
                           { paintTurned (look, canvas, centre, radius, turned); } });
    // The colours are read here and copied into the function, so they aren't read again for each
    // painting.
    const auto addPointer = [&] (const char* name, const char* body, const char* mark)
    {
        looks.push_back ({ name, [b = colour (body), m = colour (mark)] (Canvas& canvas, juce::Point<float> centre,
                                                                         float radius, float turned)
                           { paintPointer (b, m, canvas, centre, radius, turned); } });
    };
    addPointer ("Pointer", "1b1a19", "f2ede0");
    addPointer ("Pointer Cream", "e6dabc", "3a2417");
    return looks;
}
} // namespace

const std::vector<KnobLook>& knobLooks()
{
    // Built at the first call, while other threads that ask for it wait. It is never changed
    // afterwards, so references into it stay valid.
    static const auto looks = makeLooks();
    return looks;
}

// The name must match exactly, capitals and spaces included. A name that isn't found ends the
// program with code 1, so a caller that gets an answer needn't check it.
const KnobLook& findKnobLook (const juce::String& name)
{
    for (const auto& look : knobLooks())
        if (look.name == name)
            return look;
    std::cerr << "There is no knob \"" << name << "\"\n";
    std::exit (1);
}
