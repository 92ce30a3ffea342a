/*
 * Loads the drawing of a circuit type and lays it out as a panel. The constructor reads the
 * elements with their values, names them, moves them into the panel's coordinates and finally fits
 * the background picture to the resulting size. The areas computed here are what the mouse code
 * searches, and findPinAnchor() tells where wires between panels attach.
 */
#include "gui/circuiteditor/circuitpanel.h"

#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/partvalues.h"
#include "gui/circuiteditor/schematicreader.h"
#include "storage/images.h"

namespace
{
using enum schematicElementKind;

constexpr int margin = 3;        // around the drawing
constexpr float flagSize = 32;   // around a pin
constexpr float wireHandle = 25; // pixels of the screen
} // namespace

circuitpanel::circuitpanel (const juce::String& typeName, II_circuit* shownCircuit, juce::Component* dialogParent,
                            juce::Viewport* view, componentNameCounters* counters, symbolDrawableCache* symbols)
    : circuit (*shownCircuit), dialogHost (dialogParent), page (*view), cache (*symbols),
      isDigital (circuit.isDigital())
{
    setName (typeName);
    // Without an archive the panel has no elements. The callback supplies the values that the
    // parts have in this circuit, as the drawing is shared by all circuits of the type.
    if (const auto* archive = cache.getArchive())
        elements = readSchematic (archive->loadFileAsString (typeName + ".asc"),
                                  [this] (schematicElementKind kind, const juce::String& name)
                                  { return readPartValue (circuit, kind, name); });
    // Numbers are given in the order of the file, and the counters belong to the caller, so the
    // order in which panels are made decides the names too.
    for (auto& element : elements)
        nameComponent (element, *counters);

    if (const auto* archive = circuit.getUserData())
    {
        if (typeName.contains ("moduleinput"))
            inputPuzzle = archive->loadImage ("module_input_puzzle.png", true);
        if (typeName.contains ("moduleoutput"))
            outputPuzzle = archive->loadImage ("module_output_puzzle.png", true);
    }
    // A panel with a puzzle picture counts as not digital, whatever the circuit says.
    if (inputPuzzle.isValid() || outputPuzzle.isValid())
        isDigital = false;

    // The layout sets the panel's size, which loadPicture() needs for scaling.
    layoutElements();
    loadPicture (typeName);
}

// The dialogs were given this panel as their listener, so they have to be dealt with before it
// goes.
circuitpanel::~circuitpanel() { ComponentDialog::abandonAllOf (circuit); }

void circuitpanel::nameComponent (schematicElement& element, componentNameCounters& counters) const
{
    // Counts up before use, so the first resistor is R1. Kinds that share a counter share the
    // numbering: an NPN1 is followed by PNP2.
    const auto number = [&] (const char* letters, int& counter)
    { element.displayName = letters + juce::String (++counter); };
    switch (element.kind)
    {
        case capacitor:
            return number ("C", counters.capacitors);
        case resistor:
        case adjustableResistor:
        case potentiometer:
            return number ("R", counters.resistors);
        case npnTransistor:
            return number ("NPN", counters.transistors);
        case pnpTransistor:
            return number ("PNP", counters.transistors);
        case triode:
        case tetrode:
        case opamp:
            return number ("V", counters.tubes);
        case inductor:
            return number ("L", counters.inductors);
        case diode:
            return number ("D", counters.diodes);
        default:
            return;
    }
}

//==== Layout ====
/** A frame gives the bounds alone. */
juce::Rectangle<int> circuitpanel::findBounds() const
{
    for (const auto& element : elements)
        if (element.kind == frame)
            return { element.anchor, element.end };

    // Both corners start at the origin, which therefore always lies within the bounds. Anchors
    // from (100, 50) to (300, 200) give a rectangle from (0, 0) to (300, 200). Symbols count with
    // their anchors alone, not with their size.
    juce::Point<int> least, most;
    const auto reach = [&] (juce::Point<int> point)
    {
        least = { std::min (least.x, point.x), std::min (least.y, point.y) };
        most = { std::max (most.x, point.x), std::max (most.y, point.y) };
    };
    for (const auto& element : elements)
    {
        reach (element.anchor);
        if (element.kind == line)
            reach (element.end);
    }
    return { least, most };
}

// The size is that of the upright symbol; getArea() swaps the sides for turned ones. A zero size,
// as for a kind without a symbol, makes layoutElements() leave the area alone.
juce::Point<float> circuitpanel::getSymbolSize (const schematicElement& element) const
{
    if (element.kind == netFlag)
        return { flagSize, flagSize };
    if (const auto* name = getVectorSymbol (element.kind))
    {
        const auto* drawable = cache.getDrawable (name);
        return drawable != nullptr
                   ? juce::Point (drawable->getContentArea().getWidth(), drawable->getContentArea().getHeight())
                   : juce::Point<float>();
    }
    if (const auto* images = getImages (element.kind))
        return { (float) images->getUpright().getWidth(), (float) images->getUpright().getHeight() };
    return {};
}

// The anchor is the symbol's own upper left corner, which turning or mirroring takes elsewhere.
// With an anchor at (100, 100) and a size of 60 by 20, R90 covers x 80 to 100 and y 100 to 160,
// and R180 covers x 40 to 100 and y 80 to 100. Pins are centred on the anchor, and a ground hangs
// below it.
static juce::Rectangle<float> getArea (juce::Point<float> anchor, juce::Point<float> size,
                                       symbolOrientation orientation)
{
    const auto [x, y] = anchor;
    const auto [w, h] = size;
    using enum symbolOrientation;
    switch (orientation)
    {
        case in:
        case out:
            return juce::Rectangle (flagSize, flagSize).withCentre (anchor);
        case ground:
            return { x - w / 2, y, w, h };
        case none:
            return {};
        case R0:
            return { x, y, w, h };
        case R90:
            return { x - h, y, h, w };
        case R180:
            return { x - w, y - h, w, h };
        case R270:
            return { x, y - w, h, w };
        case M0:
            return { x - w, y, w, h };
        case M90:
            return { x, y, h, w };
        case M180:
            return { x, y - h, w, h };
        case M270:
            return { x - h, y - w, h, w };
    }
    return {};
}

void circuitpanel::layoutElements()
{
    const auto bounds = findBounds();
    // Moves the upper left corner of the bounds to (margin, margin). If they start at (-40, -20),
    // everything shifts by (43, 23).
    const auto shift = juce::Point (margin, margin) - bounds.getPosition();
    for (auto& element : elements)
    {
        // The anchor has to move first, because the area is computed from it.
        element.anchor += shift;
        element.end += shift;
        if (const auto size = getSymbolSize (element); size.x > 0 && size.y > 0)
            element.area = getArea (element.anchor.toFloat(), size, element.orientation);
    }
    setSize (bounds.getWidth() + 2 * margin, bounds.getHeight() + 2 * margin);
}

/** It lies behind the drawing, as large as fits. */
void circuitpanel::loadPicture (const juce::String& typeName)
{
    const auto* archive = cache.getArchive();
    picture = archive != nullptr ? archive->loadImage (typeName + ".png", true) : juce::Image();
    if (!picture.isValid() || picture.getBounds() == getLocalBounds())
        return;
    // Factors that would bring the picture to the panel's width and height.
    const double across = (double) getWidth() / picture.getWidth(), down = (double) getHeight() / picture.getHeight();
    // Up to a tenth of difference is evened out by stretching the picture to the exact size. In a
    // panel of 400 by 300, a picture of 800 by 400 has the factors 0.5 and 0.75, a ratio of 1.5,
    // so it keeps its shape and becomes 400 by 200.
    const bool hasOtherShape = std::max (across, down) / std::min (across, down) >= 1.1;
    picture = hasOtherShape ? scaleImage (picture, std::min (across, down))
                            : resampleImage (picture, getWidth(), getHeight());
}

bool circuitpanel::findPinAnchor (const juce::String& pinName, pinAnchor& anchor) const
{
    for (const auto& element : elements)
        if (element.instanceName == pinName)
        {
            anchor.point = localPointToGlobal (element.anchor.toFloat());
            // Wires leave towards the nearer side: in a panel 200 wide, a pin at x = 150 gets 25
            // and one at x = 100 gets -25.
            anchor.handle = element.anchor.x > getWidth() / 2 ? wireHandle : -wireHandle;
            return true;
        }
    // The caller's anchor is left unchanged.
    return false;
}
