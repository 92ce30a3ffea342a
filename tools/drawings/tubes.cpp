/*
 * Paints a picture of each triode and tetrode in the tube library that has the variant "dc". A
 * tube is built on one canvas from the inside outwards: electrodes and glowing heaters, then the
 * glass with its silver and reflections, then pins and base, and the printed name last. The
 * dimensions of the chosen bulb and the common middle line place all of these, so a change to a
 * bulb moves its contents along.
 */
#include "drawings/icons.h"

#include "paint/gallery.h"
#include "paint/lettering.h"
#include "spice/tubemodels.h"

namespace
{
/** The glass of a tube, standing on its pins. */
struct Bulb
{
    float radius, top, bottom; // of the straight part
    float shoulder;            // how high the dome is
    bool hasBase;              // of brown resin; a miniature tube has its pins in the glass
};

constexpr Bulb miniature{ 31, 44, 168, 20, false }, bottle{ 38, 40, 146, 34, true };
// Half the width of the canvas in paintTube; the two have to be changed together.
constexpr float middle = 62.5f;

/** A cylinder that lies under the studio's lamps: as high as it is deep. */
void layCylinder (Canvas& canvas, float left, float right, float top, float bottom, const Material& material)
{
    juce::Path outline;
    outline.addRoundedRectangle (left, top, right - left, bottom - top, 1.5f);
    const float centre = (left + right) / 2, radius = (right - left) / 2;
    // The height follows a half circle across the width and is the same all the way down. The
    // field covers the whole canvas, so the root would be taken of negative numbers beside the
    // cylinder if they weren't raised to 0.
    const auto height =
        canvas.field (canvas.wholeArea())
            .fill ([&] (float x, float)
                   { return std::sqrt (std::max (0.0f, radius * radius - (x - centre) * (x - centre))); });
    canvas.lay (canvas.shape (outline), height, material);
}

juce::Path outlineOf (const Bulb& bulb)
{
    const float left = middle - bulb.radius, right = middle + bulb.radius;
    juce::Path path;
    path.startNewSubPath (left, bulb.bottom);
    path.lineTo (left, bulb.top);
    // The dome rises to a neck 8 wide, on which the curve below sets the drawn-out tip. The right
    // half mirrors the left, so both need the same change. For the miniature the neck is at y = 19
    // and the tip at 14.5.
    path.cubicTo (left, bulb.top - bulb.shoulder, middle - 9, bulb.top - bulb.shoulder, middle - 4,
                  bulb.top - bulb.shoulder - 5);
    path.quadraticTo (middle, bulb.top - bulb.shoulder - 14, middle + 4, bulb.top - bulb.shoulder - 5);
    path.cubicTo (middle + 9, bulb.top - bulb.shoulder, right, bulb.top - bulb.shoulder, right, bulb.top);
    path.lineTo (right, bulb.bottom);
    path.closeSubPath();
    return path;
}

void layInside (Canvas& canvas, const Bulb& bulb, bool isTriode)
{
    const Material mica{ colour ("c9c6bb"), 0, 0.6f, 0.5f }, steel{ colour ("9a9c9f"), 0.8f, 0.4f };
    const Material anode{ colour ("4a4c50"), 0.35f, 0.55f };
    // For the miniature these are 24, 52 and 150. The two anodes of a triode then have their
    // centres 12 from the middle and are 19.2 wide, which leaves a gap of 4.8 between them.
    const float wide = bulb.radius - 7, upper = bulb.top + 8, lower = bulb.bottom - 18;
    for (const float x : { -wide * 0.8f, wide * 0.8f })
        layCylinder (canvas, middle + x - 1, middle + x + 1, upper - 4, bulb.bottom - 2, steel);
    if (isTriode) // two systems in one glass
        for (const float side : { -1.0f, 1.0f })
        {
            const float centre = middle + side * wide * 0.5f;
            layCylinder (canvas, centre - wide * 0.4f, centre + wide * 0.4f, upper + 4, lower, anode);
        }
    else
    {
        layCylinder (canvas, middle - wide * 0.75f, middle + wide * 0.75f, upper + 4, lower, anode);
        layCylinder (canvas, middle - 2.5f, middle + 2.5f, upper + 4, lower, { colour ("34363a"), 0.3f, 0.6f });
    }
    for (const float y : { upper, lower })
        layCylinder (canvas, middle - wide, middle + wide, y, y + 3, mica);
    // The heaters glow where they leave the anodes.
    for (const float side : isTriode ? std::vector<float>{ -0.5f, 0.5f } : std::vector<float>{ 0 })
    {
        // The glow sits 7 below the lower edge of the anode and fades with the square of the
        // distance: 1.4 at its centre, about 0.45 at a distance of 5.
        const Place place (middle + side * wide, lower + 7);
        canvas.shine (
            canvas.field (canvas.wholeArea())
                .fill (
                    [&] (float x, float y)
                    { return 1.4f * std::exp (-(std::pow (x - place.x, 2.0f) + std::pow (y - place.y, 2.0f)) / 22); }),
            colour ("ff7a1c"));
    }
}

void layGlass (Canvas& canvas, const Bulb& bulb)
{
    const auto cover = canvas.shape (outlineOf (bulb));
    const auto left = middle - bulb.radius;
    const auto whole = canvas.wholeArea();

    // The silver that keeps the vacuum lies inside the dome.
    auto getter =
        canvas.field (whole).fill ([&] (float, float y) { return 0.93f * smoothStep (bulb.top + 6, bulb.top - 8, y); });
    // The values lie row by row over the whole canvas, so the remainder gives the column and the
    // quotient the row. Multiplying by the cover cuts the silver off at the glass.
    for (size_t i = 0; i < getter.values.size(); ++i)
        getter.values[i] *= cover.at ((int) i % canvas.columns, (int) i / canvas.columns);
    const auto dome = canvas.field (whole).fill (
        [&] (float x, float y)
        { return 16 * std::sqrt (std::max (0.0f, 1 - std::pow ((x - middle) / bulb.radius, 2.0f))) + 0.25f * y; });
    canvas.lay (getter, dome, { colour ("8f9296"), 0.85f, 0.22f });

    // Light runs down its sides.
    auto light = canvas.field (whole).fill (
        [&] (float x, float y)
        {
            // Across runs from 0 at the left edge of the glass to 1 at the right. A narrow bright
            // streak lies at 0.14, a wider and weaker one at 0.88, over a faint haze of 0.03; all
            // of it fades out in the last 12 above the bottom.
            const float across = (x - left) / (2 * bulb.radius), end = smoothStep (bulb.bottom, bulb.bottom - 12, y);
            return end * (0.5f * std::exp (-std::pow ((across - 0.14f) / 0.035f, 2.0f)) +
                          0.22f * std::exp (-std::pow ((across - 0.88f) / 0.05f, 2.0f)) + 0.03f);
        });
    for (size_t i = 0; i < light.values.size(); ++i)
        light.values[i] *= cover.at ((int) i % canvas.columns, (int) i / canvas.columns);
    canvas.ink (light, colour ("ffffff"));
    canvas.ink (canvas.line (outlineOf (bulb), 1.4f), colour ("b9c0c8"), 0.8f);
}

void layFoot (Canvas& canvas, const Bulb& bulb)
{
    const Material pin{ colour ("b9b4a6"), 0.9f, 0.3f };
    const float foot = bulb.hasBase ? 178 : bulb.bottom;
    for (int i = 0; i < 5; ++i)
    {
        // The five pins spread evenly around the middle, for the miniature 11.16 apart. They start
        // 2 above the foot, so that no gap shows where they enter the glass or the base.
        const float x = middle + (float) (i - 2) * bulb.radius * 0.36f;
        layCylinder (canvas, x - 1.3f, x + 1.3f, foot - 2, foot + (bulb.hasBase ? 14 : 18), pin);
    }
    if (bulb.hasBase)
    {
        layCylinder (canvas, middle - bulb.radius - 1, middle + bulb.radius + 1, bulb.bottom - 2, foot,
                     { colour ("2c1a12"), 0, 0.35f, 1 });
        layCylinder (canvas, middle - 5, middle + 5, foot, foot + 18, { colour ("2c1a12"), 0, 0.35f, 1 });
    }
}

void paintTube (Gallery& gallery, const tubeModelRecord& model)
{
    // A triode is always small; of the others only those whose names start with "ef" or "el84"
    // are, in either case.
    const bool isTriode = model.kind == "triode",
               isSmall = isTriode || model.name.startsWithIgnoreCase ("ef") || model.name.startsWithIgnoreCase ("el84");
    const auto& bulb = isSmall ? miniature : bottle;
    Canvas canvas (125, 200, 2);
    layInside (canvas, bulb, isTriode);
    layGlass (canvas, bulb);
    layFoot (canvas, bulb);

    // The print leaves out what follows an underscore, but the file keeps the full name of the
    // model.
    const auto name = model.name.upToFirstOccurrenceOf ("_", false, false).toUpperCase();
    const auto print = placeLine (setLine (name, "Inter-Bold", 13), middle, (bulb.top + bulb.bottom) / 2 + 4);
    canvas.ink (canvas.shape (print), colour ("f4efe0"), 0.95f);
    gallery.picture ("subcircuit_" + model.name + ".png", canvas);
}
} // namespace

void paintTubes (Gallery& gallery)
{
    // paintTube draws whatever isn't a triode as a tetrode, so other kinds have to be kept out
    // here.
    for (const auto& model : tubeModelLibrary())
        if (model.variant == "dc" && (model.kind == "triode" || model.kind == "tetrode"))
            paintTube (gallery, model);
}
