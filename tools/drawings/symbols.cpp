/*
 * Holds the drawn shape of the circuit parts and writes them as picture files. Pins are given in
 * cells, while the paths are in pixels, so a node has to be multiplied by 16 before it can be
 * compared with a path. For layout, a symbol answers in any turn with its size, pins and anchor,
 * and these go through one shared rotation so that they agree. For output, drawSymbols sends the
 * unturned paths to an SVG or a bitmap, and for some parts also a plain box made from the pins
 * alone.
 */
#include "drawings/symbols.h"

#include "paint/gallery.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace symbols
{
// The y axis points downwards, so up is negative. As the way of a pin these steps lead out of the
// symbol, and drawBox relies on that to find the side of the box that faces the pin.
constexpr Node up{ 0, -1 }, down{ 0, 1 }, left{ -1, 0 }, right{ 1, 0 };

const Symbol ground{ "", "gnd", false, 2, 1, { { { 1, 0 }, up } }, "M16 0V4 M4 4H28 M9 9H23 M13 14H19" };

// Path and pins have to be changed together. Here the symbol is 2 x 4 cells, that is 32 x 64
// pixels: the pin at node (1, 0) is pixel (16, 0), where the path starts, and the pin at (1, 4) is
// pixel (16, 64), where it ends.
const Symbol resistor{ "res",
                       "res",
                       false,
                       2,
                       4,
                       { { { 1, 0 }, up }, { { 1, 4 }, down } },
                       "M16 0V12L25 15.4L7 22.2L25 29L7 35.8L25 42.6L7 49.4L16 52V64" };

const Symbol adjustable{ "r_adjustable",
                         "r_adjustable",
                         false,
                         2,
                         4,
                         { { { 1, 0 }, up }, { { 1, 4 }, down } },
                         "M16 0V12L25 15.4L7 22.2L25 29L7 35.8L25 42.6L7 49.4L16 52V64 M2 50L27 16",
                         "M31 10L29 21L22 15.8Z" };

const Symbol potentiometer{ "r_pot",
                            "r_pot",
                            false,
                            3,
                            4,
                            { { { 1, 0 }, up }, { { 1, 4 }, down }, { { 3, 2 }, right } },
                            "M16 0V12L25 15.4L7 22.2L25 29L7 35.8L25 42.6L7 49.4L16 52V64 M48 32H34",
                            "M25 32L36 27V37Z" };

const Symbol capacitor{
    "cap", "cap", false, 2, 4, { { { 1, 0 }, up }, { { 1, 4 }, down } }, "M16 0V28 M3 28H29 M3 36H29 M16 36V64"
};

// Four half ellipses, each 10 pixels high, fill the stretch from 12 to 52. A vertical radius of 5
// is just half of that step, and the sweep flag of 1 makes them bulge to the right.
const Symbol inductor{ "ind",
                       "inductance",
                       true,
                       2,
                       4,
                       { { { 1, 0 }, up }, { { 1, 4 }, down } },
                       "M16 0V12A7 5 0 0 1 16 22A7 5 0 0 1 16 32A7 5 0 0 1 16 42A7 5 0 0 1 16 52V64" };

const Symbol diode{
    "diode",          "diode", false, 2, 4, { { { 1, 0 }, up }, { { 1, 4 }, down } }, "M16 0V22 M5 42H27 M16 42V64",
    "M5 22H27L16 42Z"
};

// The glass takes two half circles, because an SVG arc that ends where it starts isn't drawn at
// all.
const Symbol triode{
    "triode",
    "triode",
    false,
    4,
    4,
    { { { 2, 0 }, up }, { { 0, 2 }, left }, { { 2, 4 }, down } },
    "M32 2A30 30 0 0 1 32 62A30 30 0 0 1 32 2 M32 0V17 M19 17H45 M0 32H20 M25 32H31 M36 32H42 M47 32H50 "
    "M19 53V47H45 M32 47V64"
};

const Symbol tetrode{ "tetrode",
                      "tetrode",
                      false,
                      4,
                      5,
                      { { { 2, 0 }, up }, { { 4, 2 }, right }, { { 0, 3 }, left }, { { 2, 5 }, down } },
                      "M2 32A30 30 0 0 1 62 32V48A30 30 0 0 1 2 48Z M32 0V17 M19 17H45 M64 32H44 M39 32H33 M28 32H22 "
                      "M17 32H14 M0 48H20 M25 48H31 M36 48H42 M47 48H50 M19 69V63H45 M32 63V80" };

// The order of the pins has to fit the signs in the path: the first, at pixel height 16, has the
// minus beside it, the second, at 48, the plus.
const Symbol opamp{ "opamp",
                    "opamp",
                    false,
                    4,
                    4,
                    { { { 0, 1 }, left }, { { 0, 3 }, left }, { { 4, 2 }, right } },
                    "M4 1V63L61 32Z M0 16H4 M0 48H4 M61 32H64 M10 16H18 M10 48H18 M14 44V52" };

const Symbol npn{ "npn",
                  "npn",
                  true,
                  3,
                  4,
                  { { { 2, 0 }, up }, { { 0, 2 }, left }, { { 2, 4 }, down } },
                  "M0 32H15 M15 15V49 M15 26L32 13V0 M15 38L32 51V64",
                  "M31 50L20 47.5L25.5 40.5Z" };

// The strokes are those of the npn, only the arrow differs. The emitter is at the top here, so the
// places of the pins are swapped while their order stays collector, base, emitter, as a netlist
// line needs it.
const Symbol pnp{ "pnp",
                  "pnp",
                  true,
                  3,
                  4,
                  { { { 2, 4 }, down }, { { 0, 2 }, left }, { { 2, 0 }, up } },
                  "M0 32H15 M15 15V49 M15 26L32 13V0 M15 38L32 51V64",
                  "M16 25.2L21.5 16L27 23Z" };

const Symbol njfet{ "njf",
                    "njf",
                    true,
                    3,
                    4,
                    { { { 2, 0 }, up }, { { 0, 2 }, left }, { { 2, 4 }, down } },
                    "M0 32H17 M17 13V51 M17 20H32V0 M17 44H32V64",
                    "M17 32L7 27V37Z" };

const Symbol voltage{ "fixed_voltage",
                      "fixed_voltage",
                      true,
                      4,
                      4,
                      { { { 2, 0 }, up }, { { 2, 4 }, down } },
                      "M32 0V27 M14 27H50 M23 37H41 M32 37V64 M10 15H20 M15 10V20" };

const Symbol sine{
    "sine",
    "sine",
    true,
    4,
    4,
    { { { 2, 0 }, up }, { { 2, 4 }, down } },
    "M32 0V10 M32 10A22 22 0 0 1 32 54A22 22 0 0 1 32 10 M32 54V64 M19 32C23 20 28 20 32 32S41 44 45 32"
};

const Symbol bridge{
    "diodebridge",
    "diodebridge",
    true,
    4,
    4,
    { { { 0, 1 }, left }, { { 0, 3 }, left }, { { 4, 1 }, right }, { { 4, 3 }, right } },
    "M5 16C7 11 9 11 11 16S15 21 17 16 M5 48C7 43 9 43 11 48S15 53 17 48 M49 16H59 M54 11V21 M49 48H59 "
    "M17 32H25 M41 22V42 M41 32H49",
    "M25 22V42L41 32Z"
};

const Symbol rectifier{ "rectifier",
                        "rectifier",
                        true,
                        4,
                        4,
                        { { { 0, 2 }, left }, { { 4, 2 }, right } },
                        "M32 6A26 26 0 0 1 32 58A26 26 0 0 1 32 6 M0 32H22 M22 19V45 M48 19H42V45 M42 32H64" };

// The sweep flags of the two windings are opposite, so that both bulge towards the core: the left
// one from x = 20 to 25, the right one from 44 to 39, with the core lines at 30 and 34 between
// them.
const Symbol transformer{
    "transformer",
    "transformer",
    true,
    4,
    4,
    { { { 0, 1 }, left }, { { 0, 3 }, left }, { { 4, 1 }, right }, { { 4, 3 }, right } },
    "M0 16H20V12A5 5 0 0 1 20 22A5 5 0 0 1 20 32A5 5 0 0 1 20 42A5 5 0 0 1 20 52V48H0 M30 10V54 M34 10V54 "
    "M64 16H44V12A5 5 0 0 0 44 22A5 5 0 0 0 44 32A5 5 0 0 0 44 42A5 5 0 0 0 44 52V48H64"
};
} // namespace symbols

namespace
{
// Both tests count on the order of the enum: four quarter turns, then the same four mirrored, so
// the odd values are the ones with width and height exchanged.
bool isLying (Turn turn) { return (int) turn % 2 == 1; }
bool isMirrored (Turn turn) { return turn >= Turn::M0; }

/** Turned clockwise first, then mirrored left to right. */
Node turned (Node place, int width, int height, Turn turn)
{
    // A quarter turn makes the old height the new width, hence the swap before the next quarter
    // and before mirroring. For a symbol of 2 x 4 the node (1, 4) goes to (0, 1) with R90, in a
    // box of 4 x 2, and with M90 on to (4, 1).
    for (int quarter = (int) turn % 4; quarter > 0; --quarter)
    {
        place = { height - place.y, place.x };
        std::swap (width, height);
    }
    return isMirrored (turn) ? Node{ width - place.x, place.y } : place;
}

juce::String asSvg (int width, int height, const juce::String& strokes, const juce::String& filled)
{
    const auto size = juce::String (width) + "\" height=\"" + juce::String (height);
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" + size + "\" viewBox=\"0 0 " + juce::String (width) +
           " " + juce::String (height) + "\">\n<path d=\"" + strokes +
           "\" fill=\"none\" stroke=\"#000\" stroke-width=\"2\" stroke-linejoin=\"round\"/>\n" +
           (filled.isEmpty() ? juce::String() : "<path d=\"" + filled + "\" fill=\"#000\"/>\n") + "</svg>\n";
}

juce::Image asImage (int width, int height, const juce::String& strokes, const juce::String& filled)
{
    // The image is cleared first, so whatever the paths leave out stays transparent. The software
    // type makes JUCE draw in plain memory instead of a native image of the platform.
    juce::Image image (juce::Image::ARGB, width, height, true, juce::SoftwareImageType());
    juce::Graphics g (image);
    g.setColour (juce::Colours::black);
    g.strokePath (juce::Drawable::parseSVGPath (strokes), juce::PathStrokeType (2, juce::PathStrokeType::curved));
    g.fillPath (juce::Drawable::parseSVGPath (filled));
    return image;
}

/** What a hidden part shows: its pins, and a box that doesn't say what is inside. */
juce::String drawBox (const Symbol& symbol)
{
    const int width = symbol.width * cell, height = symbol.height * cell;
    // The narrow box is 18 wide from x = 7, so its centre is x = 16, the column of the pins at
    // node 1. It suits only symbols whose upper and lower pins are there; a square symbol gets a
    // margin of 8 on all sides instead.
    const juce::Rectangle<int> box = symbol.width == symbol.height ? juce::Rectangle (8, 8, width - 16, height - 16)
                                                                   : juce::Rectangle (7, 12, 18, height - 24);
    juce::String path;
    path << "M" << box.getX() << " " << box.getY() << "H" << box.getRight() << "V" << box.getBottom() << "H"
         << box.getX() << "Z";
    for (const auto& [place, way] : symbol.pins)
    {
        const auto x = place.x * cell, y = place.y * cell;
        path << " M" << x << " " << y;
        // The lead runs from the pin to the side of the box that it leaves from. For a resistor
        // the pin at (1, 0) gives "M16 0V12", the one at (1, 4) "M16 64V52".
        if (way.x != 0)
            path << "H" << (way.x < 0 ? box.getX() : box.getRight());
        else
            path << "V" << (way.y < 0 ? box.getY() : box.getBottom());
    }
    return path;
}
} // namespace

Node Symbol::getSize (Turn turn) const { return isLying (turn) ? Node{ height, width } : Node{ width, height }; }

Pin Symbol::getPin (size_t index, Turn turn) const
{
    const auto& pin = pins[index];
    // A way is a direction, but turning also shifts by the size of the symbol. So the node one
    // step outside is turned as well, and the difference is free of that shift. With R90 the lower
    // pin of a 2 x 4 symbol goes to (0, 1) and its outer node to (-1, 1), so its way is now left.
    const auto end = turned (pin.place + pin.way, width, height, turn), place = turned (pin.place, width, height, turn);
    return { place, end - place };
}

// The corner that was at the top left before turning: for a symbol of 2 x 4 it is (4, 0) with R90
// and (2, 4) with R180.
Node Symbol::getAnchor (Turn turn) const { return turned ({ 0, 0 }, width, height, turn); }

void drawSymbols (Gallery& gallery)
{
    using namespace symbols;
    // Name, format and paths are passed apart from the symbol, so that a box can be written with
    // the size of its symbol but another name and format.
    const auto write = [&] (const Symbol& symbol, const juce::String& file, bool isBitmap, const juce::String& strokes,
                            const juce::String& filled)
    {
        const int width = symbol.width * cell, height = symbol.height * cell;
        if (isBitmap)
            gallery.image (file + ".png", asImage (width, height, strokes, filled), 1);
        else
            gallery.text (file + ".svg", asSvg (width, height, strokes, filled));
    };

    // A new symbol has to be entered here too, or no picture of it is written.
    for (const auto* symbol :
         { &ground, &resistor, &adjustable, &potentiometer, &capacitor, &inductor, &diode, &triode, &tetrode, &opamp,
           &npn, &pnp, &njfet, &voltage, &sine, &bridge, &rectifier, &transformer })
        write (*symbol, symbol->file, symbol->isBitmap, symbol->strokes, symbol->filled);

    for (const auto* symbol : { &resistor, &adjustable, &potentiometer, &capacitor, &opamp })
        write (*symbol, symbol->file + juce::String ("_x"), false, drawBox (*symbol), {});
    // These two don't fit the loop above: both boxes are bitmaps, though the diode itself is an
    // SVG, and the inductor's name ends in a capital X.
    write (inductor, "inductance_X", true, drawBox (inductor), {});
    write (diode, "diode_x", true, drawBox (diode), {});
}
