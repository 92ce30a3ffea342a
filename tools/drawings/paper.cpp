/*
 * Collects a drawing in two forms and writes both at the end. Wires, parts, grounds and ports
 * become lines of text for the drawing file, while printed symbols, dots and texts become paths
 * for the picture. Nothing reaches the gallery before write, whose frame sets the size of both.
 */
#include "drawings/paper.h"

#include "paint/lettering.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace
{
juce::String asText (Node node) { return juce::String (node.x) + " " + juce::String (node.y); }
const char* getFont (bool isBold) { return isBold ? "Inter-Bold" : "Inter-Regular"; }

/** Leads from the symbol as it is designed to where it lies. */
juce::AffineTransform getPlacement (const Symbol& symbol, Node corner, Turn turn)
{
    // The first cell to the right and the first one down tell how it is turned.
    const Symbol cross{ .width = symbol.width,
                        .height = symbol.height,
                        .pins = { { { 1, 0 }, {} }, { { 0, 1 }, {} } } };
    // Turns two pins, one cell right and one cell down, and takes their distances from the anchor
    // as the columns of the matrix. If right becomes 0, 1 and down -1, 0, the design point 16, 0
    // lands 16 pixels below the anchor. The paths are in pixels already, so only the anchor is
    // multiplied by cell.
    const auto origin = symbol.getAnchor (turn);
    const auto right = cross.getPin (0, turn).place - origin, down = cross.getPin (1, turn).place - origin;
    return { (float) right.x, (float) down.x, (float) (corner.x + origin.x * cell),
             (float) right.y, (float) down.y, (float) (corner.y + origin.y * cell) };
}
} // namespace

float measureText (const juce::String& text, float size, bool isBold)
{
    // The right edge instead of the width, so that space before the first letter counts too.
    return setLine (text, getFont (isBold), size).getBounds().getRight();
}

void Paper::addWire (Node from, Node to) { lines.add ("WIRE " + asText (from) + " " + asText (to)); }

void Paper::addPart (const Symbol& symbol, const juce::String& word, const juce::String& name, Node corner, Turn turn)
{
    // The file wants the anchor, which depends on the turn, while callers give the upper left
    // corner. The words are looked up by the number of the turn, so turnWords must keep the order
    // of Turn.
    const auto anchor = symbol.getAnchor (turn);
    lines.add ("SYMBOL " + word + " " + asText (corner + Node{ anchor.x * cell, anchor.y * cell }) + " " +
               turnWords[(size_t) turn]);
    if (name.isNotEmpty())
        lines.add ("SYMATTR InstName " + name);
}

// The name 0 makes the net ground.
void Paper::addGround (Node place) { lines.add ("FLAG " + asText (place) + " 0"); }

void Paper::addPort (const Port& port, Node place)
{
    ports.add ("FLAG " + asText (place) + " " + port.name);
    ports.add ("IOPIN " + asText (place) + (port.isInput ? " In" : " Out"));
}

void Paper::print (const Symbol& symbol, Node corner, Turn turn)
{
    const auto placement = getPlacement (symbol, corner, turn);
    juce::Path strokes;
    // The placement moves the points before they are stroked, so the line is 2 pixels thick in any
    // turn.
    juce::PathStrokeType (2).createStrokedPath (strokes, juce::Drawable::parseSVGPath (symbol.strokes), placement);
    ink.addPath (strokes);
    ink.addPath (juce::Drawable::parseSVGPath (symbol.filled), placement);
}

void Paper::printDot (Node place) { ink.addEllipse ((float) place.x - 4, (float) place.y - 4, 8, 8); }

void Paper::printText (const juce::String& text, Node baseline, float size, float part, bool isBold)
{
    letters.addPath (placeLine (setLine (text, getFont (isBold), size), (float) baseline.x, (float) baseline.y, part));
}

void Paper::write (Gallery& gallery, const juce::String& typeName, juce::Rectangle<int> frame) const
{
    juce::String text;
    // Ports follow the other lines, so that the mouse finds a part or wire before a port at the
    // same spot.
    text << "Version 4\nSHEET 1 " << frame.getWidth() << " " << frame.getHeight() << "\n"
         << lines.joinIntoString ("\n") << "\n"
         << ports.joinIntoString ("\n") << "\nRECTANGLE Normal " << asText ({ frame.getX(), frame.getY() }) << " "
         << asText ({ frame.getRight(), frame.getBottom() }) << "\n";
    gallery.text (typeName + ".asc", text);

    constexpr int margin = 3; // of the panel that shows it
    // The margin surrounds the frame: 320 by 200 gives 326 by 206.
    juce::Image picture (juce::Image::ARGB, frame.getWidth() + 2 * margin, frame.getHeight() + 2 * margin, true,
                         juce::SoftwareImageType());
    juce::Graphics g (picture);
    // Brings the corner of the frame to 3, 3 wherever it lies. With one line of title above a box
    // its y is -48, and the shift is 51.
    g.addTransform (
        juce::AffineTransform::translation ((float) (margin - frame.getX()), (float) (margin - frame.getY())));
    g.setColour (juce::Colours::black);
    g.fillPath (ink);
    g.setColour (juce::Colour (0xff5b6270));
    g.fillPath (letters);
    gallery.image (typeName + ".png", picture, 1);
}
