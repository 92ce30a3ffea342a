#include "paint/hardware.h"
#include "paint/shared.h"

#include <iostream>

namespace
{
struct Lamp
{
    const char* name;
    const char* glass; ///< when it is off
};

// The program makes the light from the colour of the glass: three times as saturated, and brighter.
constexpr std::array lamps{ Lamp{ "red", "8c1409" },  Lamp{ "amber", "9a5408" }, Lamp{ "green", "167a2c" },
                            Lamp{ "blue", "14489c" }, Lamp{ "teal", "077e68" },  Lamp{ "white", "9a978c" } };

/** The lens takes the middle quarter of the picture; the glow needs the rest. */
void paintLamp (Gallery& gallery, const juce::String& name, Rgb glass, float size, bool cut)
{
    const Place centre (size / 2, size / 2);
    const auto lens = size / 8;
    Canvas lamp (size, size);
    layLens (lamp, centre, lens, glass, cut);
    gallery.picture ("led_" + name + ".png", lamp);

    Canvas socket (size, size);
    laySocket (socket, centre, lens);
    gallery.picture ("ledbg_" + name + ".png", socket);
}
} // namespace

Rgb lampGlass (const juce::String& name)
{
    for (const auto& lamp : lamps)
        if (name == lamp.name)
            return colour (lamp.glass);
    std::cerr << "There is no lamp \"" << name << "\"\n";
    std::exit (1);
}

Paintings paintLamps()
{
    Paintings result;
    for (const auto& lamp : lamps)
    {
        result.push_back ({ "shared", juce::String ("lamp ") + lamp.name, [lamp] (Gallery& gallery) {
                               paintLamp (gallery, lamp.name, colour (lamp.glass), 36, false);
                           } });
        result.push_back ({ "shared", juce::String ("jewel ") + lamp.name, [lamp] (Gallery& gallery) {
                               paintLamp (gallery, juce::String ("jewel_") + lamp.name, colour (lamp.glass), 64, true);
                           } });
    }
    return result;
}
