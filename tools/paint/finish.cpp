/*
 * Turns the name of a finish into heights and a material, and lays a case with them. makeFinish
 * looks the name up in two maps and calls the maker stored there, which draws Textures for its
 * place and hands back a Finish. Its material function runs after the maker has returned, so it
 * holds copies of the colour and of the Textures, whose grain is shared by pointer. layCase adds
 * the heights of the Finish to a rounded, arched shape and passes both to the canvas.
 */
#include "paint/finish.h"

#include <iostream>

namespace
{
/** Paint with a shine, on which the light of the room lies. A few flakes glitter in it. */
Finish lacquer (const FinishPlace& place)
{
    const auto colour = place.colour;
    // The field is copied out of a Texture that dies at the end of this line, so the change below
    // bends a grain of its own.
    auto height = *Texture (place, 1.6f, 1.6f, 0).field;
    height.change ([] (float value) { return 0.012f * value; });
    const Texture flakes (place, 0.24f, 0.24f, 1);
    return { std::move (height),
             [=] (float x, float y) -> Material
             {
                 // Only the rare peaks of the grain above 2.5 become flakes. A value of 3 gives
                 // 0.5, so the colour is multiplied by 1.6 and a grey of 0.05 is added; at 2.5 or
                 // less the plain colour stays.
                 const auto flake = std::max (0.0f, flakes (x, y) - 2.5f);
                 return { colour * (1 + 1.2f * flake) + Rgb{ 0.1f, 0.1f, 0.1f } * flake, 0, 0.10f, 1.1f };
             } };
}

/** Powder coat: fine and dull, good against beer. */
Finish satin (const FinishPlace& place)
{
    const auto colour = place.colour;
    auto height = *Texture (place, 0.45f, 0.45f, 0).field;
    height.change ([] (float value) { return 0.055f * value; });
    return { std::move (height), [=] (float, float) -> Material { return { colour, 0, 0.45f, 0.8f }; } };
}

/** Paint that ran together in dimples, as on old tools. */
Finish hammered (const FinishPlace& place)
{
    const auto colour = place.colour;
    auto height = *Texture (place, 1.15f, 1.15f, 0).field;
    // Both signs sink: 0 stays on top at 0, while 1 and -1 both lie at -0.24. Without abs, pow
    // would give NaN for a negative value with this broken exponent.
    height.change ([] (float value) { return -0.24f * std::pow (std::abs (value), 0.7f); });
    const Texture clouds (place, 1.2f, 1.2f, 1);
    // The power makes a sharp crease where the grain crosses zero, and the blur rounds it.
    return { height.blurred (0.25f),
             [=] (float x, float y) -> Material {
                 return { colour * (1.1f + 0.08f * clouds (x, y)), 0.45f, 0.20f, 1 };
             },
             0.6f };
}

/** Flakes of foil in clear lacquer, each with a tilt of its own. */
Finish sparkle (const FinishPlace& place)
{
    const auto colour = place.colour;
    auto height = *Texture (place, 0.30f, 0.30f, 0).field;
    height.change ([] (float value) { return 0.16f * value; });
    const Texture tones (place, 0.35f, 0.35f, 1);
    return { std::move (height),
             [=] (float x, float y) -> Material {
                 // The floor of 0.4 takes hold where a tone falls below about -3.04, so no flake
                 // turns black or negative.
                 return { colour * std::max (0.4f, 1.25f + 0.28f * tones (x, y)), 0.75f, 0.12f, 1 };
             },
             0.2f };
}

/** Aluminium, brushed sideways and anodised: the light spreads up and down. */
Finish brushed (const FinishPlace& place)
{
    const auto colour = place.colour;
    // Far longer across than down, the grain becomes sideways streaks. The last numbers differ so
    // that the two do not repeat each other.
    const Texture lines (place, 40, 0.22f, 0), strokes (place, 9, 0.3f, 1);
    // No grain goes into these heights; the brushing is in the material alone.
    return { place.canvas.field (place.area),
             [=] (float x, float y) -> Material
             {
                 // One sum drives both the brightness and the last value of the material, so the
                 // two change together along a line. With both grains at 1 it is 0.075, which
                 // gives 1.11 and about 0.454.
                 const auto line = 0.045f * lines (x, y) + 0.03f * strokes (x, y);
                 return { colour * (1.05f + 0.8f * line), 1, 0.30f, 1, 0, 0.42f + 0.45f * line };
             } };
}

/** Cast and sanded by hand. */
Finish bare (const FinishPlace& place)
{
    const auto colour = place.colour;
    const Texture scratches (place, 3.5f, 0.25f, 0), clouds (place, 14, 14, 1);
    auto height = *Texture (place, 0.5f, 0.5f, 2).field;
    height.change ([] (float value) { return 0.018f * value; });
    return { std::move (height),
             [=] (float x, float y) -> Material
             {
                 const auto mark = 0.05f * scratches (x, y) + 0.05f * clouds (x, y);
                 return { colour * (1 + mark), 0.9f, 0.38f, 1, 0.10f, 0.25f };
             } };
}

/** Paint that shrank into fine folds. */
Finish wrinkled (const FinishPlace& place)
{
    const auto colour = place.colour;
    auto height = *Texture (place, 0.65f, 0.65f, 0).field;
    // Folds stand where the grain crosses zero: 0 gives the full 0.40, while 1 and -1 give only
    // about 0.012.
    height.change ([] (float value) { return 0.40f * std::exp (-3.5f * value * value); });
    return { height.blurred (0.12f), [=] (float, float) -> Material { return { colour, 0, 0.38f, 1 }; }, 0.8f };
}

/** Copper that stood in a damp room. */
Finish patina (const FinishPlace& place)
{
    const auto colour = place.colour;
    const Texture clouds (place, 11, 14, 0), detail (place, 1.3f, 1.6f, 1), lines (place, 20, 0.25f, 2);
    auto height = *Texture (place, 0.8f, 0.8f, 1).field;
    height.change ([] (float value) { return 0.03f * value; });
    return { std::move (height),
             [=] (float x, float y) -> Material
             {
                 // Copper below 0.4, full patina above 1.3. Halfway, at 0.85, green is 0.5, and
                 // the values after the colour become 0.475, 0.54, 1, 0 and 0.15, so colour and
                 // shine turn together.
                 const auto green = smoothStep (0.4f, 1.3f, clouds (x, y) + 0.35f * detail (x, y));
                 const auto metal = colour * (1 + 0.05f * lines (x, y) + 0.05f * clouds (x, y));
                 return { mix (metal, { 0.09f, 0.23f, 0.19f }, 0.85f * green),
                          0.95f * (1 - green),
                          mix (0.28f, 0.8f, green),
                          1,
                          0,
                          0.3f * (1 - green) };
             } };
}

/** Planed and oiled wood with its grain upright. */
Finish wood (const FinishPlace& place)
{
    const auto colour = place.colour;
    const Texture bend (place, 18, 60, 0), pores (place, 0.25f, 7, 1);
    // Same sizes and number as pores above, so the hollows lie where the material darkens. Change
    // both together.
    auto height = *Texture (place, 0.25f, 7, 1).field;
    height.change ([] (float value) { return -0.05f * std::max (0.0f, value - 0.8f); });
    return { std::move (height),
             [=] (float x, float y) -> Material
             {
                 // Rings repeat about every 11.4 units across; a bend of 1 shifts them by about
                 // 6.5 units. The result stays between 0 and 1.
                 const auto ring = 0.5f + 0.5f * std::sin (x * 0.55f + 3.6f * bend (x, y));
                 const auto pore = std::max (0.0f, pores (x, y) - 0.6f);
                 return { colour * (0.84f + 0.26f * ring * ring - 0.14f * pore), 0, 0.32f, 0.9f };
             } };
}
} // namespace

// Each seed has eight numbers to itself: seed 3 with number 2 gives 26, and seed 4 begins at 32. A
// number of 8 or more would repeat the grain of the next seed.
Texture::Texture (const FinishPlace& place, float across, float down, int number)
    : field (std::make_shared<Field> (
          grain (place.canvas.pixelsOf (place.area), place.canvas.scale, across, down, place.seed * 8 + number)))
{
}

const std::map<juce::String, FinishMaker>& caseFinishes()
{
    // Built at the first call and kept until the program ends, so references to it stay valid. A
    // new maker must be entered here to be found and to be listed in the message below.
    static const std::map<juce::String, FinishMaker> all{ { "lacquer", lacquer },   { "satin", satin },
                                                          { "hammered", hammered }, { "sparkle", sparkle },
                                                          { "brushed", brushed },   { "bare", bare },
                                                          { "wrinkled", wrinkled }, { "patina", patina },
                                                          { "wood", wood } };
    return all;
}

Finish makeFinish (const juce::String& name, const FinishPlace& place)
{
    // Case finishes are searched first, so one of them would hide a fabric of the same name.
    for (const auto* kind : { &caseFinishes(), &fabrics() })
        if (const auto found = kind->find (name); found != kind->end())
            return found->second (place);
    std::cerr << "There is no finish \"" << name << "\", but these:";
    for (const auto* kind : { &caseFinishes(), &fabrics() })
        for (const auto& one : *kind)
            std::cerr << " " << one.first;
    std::cerr << "\n";
    std::exit (1);
}

void layCase (Canvas& canvas, const Field& cover, float edge, float height, const Finish& finish, float arch)
{
    auto shape = cover.rounded (edge, height);
    // From pixels back to units, as the arch is measured in units.
    const auto area = shape.pixels.toFloat() / canvas.scale;
    const auto half = Place (area.getWidth() / 2, area.getHeight() / 2);
    shape.add (canvas.field (area).fill (
        [&] (float x, float y)
        {
            const auto dx = x - area.getCentreX(), dy = y - area.getCentreY();
            // A parabola that is 0 in the middle and whose slope at the sides is the arch,
            // whatever the size. A case 200 wide with an arch of 0.10 lies 5 lower at the middle
            // of its left and right sides. The cover needs some width and height, because both
            // halves divide here.
            return -arch * (dx * dx / (2 * half.x) + dy * dy / (2 * half.y));
        }));
    shape.add (finish.height);
    canvas.layEach (cover, shape, finish.materialAt, finish.cavity);
}
