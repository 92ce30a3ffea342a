/*
 * Draws small icons from SVG paths and short texts and hands each to the gallery under a fixed
 * file name. Most start as a tile with a rim, the puzzle pieces as a bare canvas; then strokes or
 * letters are laid on top, so the order of calls decides what covers what. The paths are written
 * in the pixels of their canvas and have to change along with its size.
 */
#include "drawings/icons.h"

#include "paint/gallery.h"
#include "paint/lettering.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace
{
constexpr auto ground = "20232b", paper = "f4f5f7", accent = "0bb795", ink = "20232b";

/** A square with round corners, edge to edge. */
Canvas makeTile (float size, const char* fill, const char* rim)
{
    // The rim is a full shape that the smaller fill covers. It starts half a pixel in and the fill
    // at 2, which leaves 1.5 pixels to see. The corners scale with the size: 5.76 outside and 4.48
    // inside for a tile of 32.
    Canvas canvas (size, size);
    juce::Path outside, inside;
    outside.addRoundedRectangle (Area (0.5f, 0.5f, size - 1, size - 1), size * 0.18f);
    inside.addRoundedRectangle (Area (2, 2, size - 4, size - 4), size * 0.14f);
    canvas.ink (canvas.shape (outside), colour (rim));
    canvas.ink (canvas.shape (inside), colour (fill));
    return canvas;
}

void letter (Canvas& canvas, const juce::String& text, float size, const char* shade)
{
    // The baseline lies 0.36 of the letter size below the middle, which centres the letters by
    // eye: 6.48 pixels at size 18.
    const auto middle = canvas.wholeArea().getCentre();
    canvas.ink (canvas.shape (placeLine (setLine (text, "Inter-Bold", size), middle.x, middle.y + size * 0.36f)),
                colour (shade));
}

void draw (Canvas& canvas, const char* path, float thickness, const char* shade)
{
    canvas.ink (canvas.line (juce::Drawable::parseSVGPath (path), thickness), colour (shade));
}

/** A tile with the response of a filter. */
void drawFilter (Gallery& gallery, const juce::String& name, const char* response)
{
    auto tile = makeTile (32, paper, accent);
    // The axes come first, so the response runs over them.
    draw (tile, "M6 26H26 M6 26V6", 1, "a4a9b3");
    draw (tile, response, 2.2f, ink);
    gallery.picture (name, tile, false);
}

/** A value that a knob of the front panel may turn. */
void drawExposedValue (Gallery& gallery)
{
    auto tile = makeTile (32, paper, accent);
    juce::Path knob;
    knob.addEllipse (8, 8, 16, 16);
    tile.ink (tile.shape (knob), colour (accent));
    // The pointer starts at 16, 15, close to the centre of the knob, and must follow it to be
    // seen. The arc around both is open at the bottom.
    draw (tile, "M16 15L21 9.5", 2.4f, paper);
    draw (tile, "M8.5 24.5A11 11 0 1 1 23.5 24.5", 1.4f, ink);
    gallery.picture ("exposed_value.png", tile);
}

void drawReport (Gallery& gallery)
{
    auto tile = makeTile (32, paper, "7b8290");
    draw (tile, "M8 10H24 M8 16H24 M8 22H18", 2, ink);
    gallery.picture ("exposed_textreport.png", tile);
}

/** Module and schematic fit like two pieces of a puzzle. */
void drawPuzzle (Gallery& gallery, const juce::String& name, const char* piece, const char* arrow)
{
    Canvas canvas (48, 48);
    const auto outline = juce::Drawable::parseSVGPath (piece);
    // Filled before it is outlined, or the fill would cover the inner half of the line.
    canvas.ink (canvas.shape (outline), colour ("f0c64a"));
    canvas.ink (canvas.line (outline, 1.6f), colour (ink));
    draw (canvas, arrow, 2.6f, ink);
    gallery.picture (name, canvas, false);
}

void drawKind (Gallery& gallery, const juce::String& name, const juce::String& example, float size)
{
    // Longer examples need a smaller size to fit between the rims: "0110" gets 16, "abc" 18.
    auto tile = makeTile (48, ground, accent);
    letter (tile, example, size, "ffffff");
    gallery.picture ("typethumbnail_" + name + ".png", tile);
}
} // namespace

void drawSymbolIcons (Gallery& gallery)
{
    // In these paths y grows downwards. The first response is flat and then falls, the second
    // rises to a peak at 17.5, 8 before it falls.
    drawFilter (gallery, "tweak_filter_1st_icon.png", "M7 12H14C18 12 22 18 25 24");
    drawFilter (gallery, "tweak_filter_2nd_icon.png", "M7 15H11C14 15 15 8 17.5 8S22 17 24 25");

    auto transform = makeTile (32, paper, accent);
    letter (transform, "f(x)", 13, ink);
    gallery.picture ("tweak_parameter_transform.png", transform, false);

    auto program = makeTile (64, ground, accent);
    letter (program, "{ C }", 22, "ffffff");
    gallery.picture ("tweak_sourcecode.png", program, false);
}

void drawSharedIcons (Gallery& gallery)
{
    drawExposedValue (gallery);
    drawReport (gallery);
    // The arc bulges out of this piece as a tab, and into the next one as a notch. Both have
    // radius 6 and span 19 to 29, so change them together.
    drawPuzzle (gallery, "module_input_puzzle.png", "M3 6H35V19A6 6 0 1 1 35 29V42H3Z", "M10 24H27 M21 18L27 24L21 30");
    drawPuzzle (gallery, "module_output_puzzle.png", "M6 6H45V42H6V29A6 6 0 1 0 6 19Z", "M20 24H37 M31 18L37 24L31 30");

    auto transform = makeTile (48, paper, accent);
    letter (transform, "f(x)", 20, ink);
    gallery.picture ("parametertransformation.png", transform);

    drawKind (gallery, "int", "123", 18);
    drawKind (gallery, "float", "0.25", 17);
    drawKind (gallery, "text", "abc", 18);
    drawKind (gallery, "memoryblock", "0110", 16);
}
