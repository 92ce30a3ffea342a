/*
 * Paints the footswitches, each as a button with its released and pressed picture, and finds their
 * descriptions by name. The table of looks ties a name to a strip, a picture size and a painter;
 * findFootswitch searches it, and paintFootswitches wraps each entry in a function that paints
 * once it is given a Gallery. The painters work from the bottom up, since each layer covers part
 * of the one before. How far a switch is pressed comes in as a number from 0 to 1.
 */
#include "paint/footswitches.h"

#include "paint/hardware.h"
#include "paint/shared.h"

#include <iostream>

namespace
{
// In units. The round switches take all their sizes from it, so they grow and shrink as a whole.
constexpr float radius = 17;

/** A nut, the bushing that ends in a bevel above it, and the button that moves in there. */
void layRoundSwitch (Canvas& canvas, Place centre, float pressed, const Material& metal, const Material& cap)
{
    layNut (canvas, centre, 1.04f * radius, 0, metal);
    const auto bushing = 0.74f * radius, button = 0.62f * radius;
    canvas.standOn (disc (canvas, centre, bushing), radius * 0.20f);
    layRound (canvas, centre, bushing, metal,
              [&] (float r) { return 0.20f * radius * roundEdge (bushing - r, 0.13f * radius); });
    // The dark disc is 0.035 of the radius wider than the button, about 0.6 units, and still
    // narrower than the bushing. What the button leaves uncovered is the gap around it.
    canvas.ink (disc (canvas, centre, button + 0.035f * radius), colour ("0c0c0e"));

    // Pressing changes only this distance, from 5.1 units down to about 1.4; the dome itself keeps
    // its shape.
    canvas.standOn (disc (canvas, centre, button), radius * (0.30f - 0.22f * pressed));
    layRound (canvas, centre, button, cap,
              [&] (float r)
              {
                  // A dome with a straight side.
                  const auto x = r / button;
                  // The factor 0.80 leaves the dome about 45 percent of its height at the rim,
                  // where the rounded edge takes over. The max keeps the root from NaN when r lies
                  // well outside the button.
                  return radius * (0.34f * std::sqrt (std::max (0.0f, 1 - 0.80f * x * x)) +
                                   0.10f * roundEdge (button - r, 0.10f * button));
              });
}

void laySteel (Canvas& canvas, Place centre, float pressed)
{
    layRoundSwitch (canvas, centre, pressed, steel(), chrome());
}

void layBrass (Canvas& canvas, Place centre, float pressed)
{
    const auto brass = colour ("c08a3a");
    layRoundSwitch (canvas, centre, pressed, { brass * 0.9f, 1, 0.22f }, { brass * 1.15f, 1, 0.07f });
}

/** A soft cap that covers everything, with grooves against wet soles. */
void laySoft (Canvas& canvas, Place centre, float pressed)
{
    const auto collar = 1.02f * radius, cap = 0.86f * radius;
    canvas.standOn (disc (canvas, centre, collar), radius * 0.22f);
    layRound (canvas, centre, collar, steel(),
              [&] (float r) { return 0.16f * radius * roundEdge (collar - r, 0.10f * radius); });
    // Laid before the cap, of which it leaves a dark rim about half a unit wide.
    canvas.ink (disc (canvas, centre, cap + 0.03f * radius), colour ("08080a"));

    canvas.standOn (disc (canvas, centre, cap), radius * (0.34f - 0.24f * pressed));
    layRound (canvas, centre, cap, { colour ("1d1e21"), 0, 0.36f },
              [&] (float r)
              {
                  const auto x = r / cap;
                  // A wave is 0.148 of the cap's radius, so exactly five fit into 0.74. There the
                  // cosine is back at 1 and meets the constant 0.022 without a step; change one of
                  // these numbers and the other must follow.
                  const auto groove = x < 0.74f ? 0.022f * std::cos (x * 3.14159265f * 2 / 0.148f) : 0.022f;
                  return radius * (0.20f * std::sqrt (std::max (0.0f, 1 - 0.7f * x * x)) +
                                   0.16f * roundEdge (cap - r, 0.16f * cap) + groove);
              });
}

/** A plate on a hinge, its rubber ribbed across. */
void layPlate (Canvas& canvas, Place centre, float pressed)
{
    const Area plate = Area (108, 48).withCentre (centre);
    juce::Path edge, pad;
    edge.addRoundedRectangle (plate, 7);
    pad.addRoundedRectangle (plate.reduced (3.6f), 4.6f);
    const auto cover = canvas.shape (edge), rubber = canvas.shape (pad);
    canvas.standOn (cover, 5 - 3.6f * pressed);

    // What is pressed down at its lower end turns from the light above.
    const auto tilt = 0.10f - 0.20f * pressed;
    // Tilt goes from 0.10 when released to -0.10 when pressed, so the lower edge, 24 units below
    // the middle, goes from 2.4 above to 2.4 below. Metal and rubber both pass through here and
    // therefore turn as one.
    const auto lean = [&] (Field height)
    { return height.add (canvas.field (plate).fill ([&] (float, float y) { return tilt * (y - centre.y); })); };
    canvas.lay (cover, lean (cover.rounded (2.4f, 2.2f)), { { 0.52f, 0.53f, 0.55f }, 1, 0.26f });
    // A rib every 6.8 units, counted from the middle of the plate. The power below 1 makes the
    // tops broad and the grooves narrow.
    auto ribs = canvas.field (plate).fill (
        [&] (float, float y)
        { return 1.1f * std::pow (0.5f + 0.5f * std::cos ((y - centre.y) * 2 * 3.14159265f / 6.8f), 0.6f); });
    ribs.add (rubber.rounded (1.4f, 0.8f));
    canvas.layEach (
        rubber, lean (ribs.blurred (0.25f)),
        [] (float, float) -> Material {
            return { colour ("1f2023"), 0, 0.5f, 0.8f };
        },
        0.4f);
}

// Name, strip, width, height and painter. The pictures are larger than the switches: the plate of
// 108 by 48 has 6 units around it.
constexpr std::array looks{ FootswitchLook{ "steel", "Footswitch", 44, 44, laySteel },
                            FootswitchLook{ "brass", "Footswitch Brass", 44, 44, layBrass },
                            FootswitchLook{ "soft", "Footswitch Soft", 44, 44, laySoft },
                            FootswitchLook{ "plate", "Footplate", 120, 60, layPlate } };
} // namespace

const FootswitchLook& findFootswitch (const juce::String& name)
{
    // The table lasts as long as the program, so callers may keep the reference.
    for (const auto& look : looks)
        if (name == look.name)
            return look;
    std::cerr << "There is no footswitch \"" << name << "\", but these:";
    for (const auto& look : looks)
        std::cerr << " " << look.name;
    std::cerr << "\n";
    std::exit (1);
}

Paintings paintFootswitches()
{
    Paintings result;
    // The functions below hold look by reference and run after this loop. That works because it
    // refers to an entry of the table, not to a copy.
    for (const auto& look : looks)
        result.push_back ({ "shared", look.strip,
                            [&look] (Gallery& gallery)
                            {
                                gallery.button (look.strip, look.width, look.height,
                                                [&look] (Canvas& canvas, bool isOn)
                                                {
                                                    const auto middle = canvas.wholeArea().getCentre();
                                                    look.paint (canvas, middle.translated (0, -1.5f), isOn ? 1.0f : 0);
                                                });
                            } });
    return result;
}
