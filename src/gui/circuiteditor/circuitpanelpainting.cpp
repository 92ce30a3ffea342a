// How a circuit's panel looks.

#include "gui/circuiteditor/circuitpanel.h"

namespace
{
using enum schematicElementKind;

// The top byte is the alpha: 0x55 lets a tint through at a third, 0x22 at about an eighth. As
// these colours are translucent, paint() has to go back to full opacity before it draws a picture.
constexpr juce::uint32 digitalTint = 0x55c7fc6a, moduleEndTint = 0x55feff55, analogTint = 0x22ffffff,
                       outline = 0x22000000;
constexpr int margin = 3, puzzleMargin = 4;
constexpr float faint = 0.125f;

// A row of the two tables below. findFile() takes the first row of a kind, so a second one for the
// same kind in the same table would not be seen. Vector symbols are named without an extension,
// images with .png.
struct SymbolFile
{
    schematicElementKind kind;
    const char* file;
    const char* hiddenFile; ///< what stands for it in a hidden circuit
};

// The diode stands in both tables. This row serves the visible one; for a hidden circuit
// paintElement() turns it down and goes on to diode_x.png in the image table.
constexpr std::array vectorSymbols{
    SymbolFile{ ground, "gnd", "gnd" },
    SymbolFile{ resistor, "res", "res_x" },
    SymbolFile{ adjustableResistor, "r_adjustable", "r_adjustable_x" },
    SymbolFile{ potentiometer, "r_pot", "r_pot_x" },
    SymbolFile{ capacitor, "cap", "cap_x" },
    SymbolFile{ diode, "diode", "diode" },
    SymbolFile{ opamp, "opamp", "opamp_x" },
    SymbolFile{ triode, "triode", "triode" },
    SymbolFile{ tetrode, "tetrode", "tetrode" },
};

constexpr std::array imageSymbols{
    SymbolFile{ diode, "diode_x.png", "diode_x.png" },
    SymbolFile{ inductor, "inductance.png", "inductance_X.png" },
    SymbolFile{ npnTransistor, "npn.png", "npn.png" },
    SymbolFile{ pnpTransistor, "pnp.png", "pnp.png" },
    SymbolFile{ njfet, "njf.png", "njf.png" },
    SymbolFile{ sourceCode, "tweak_sourcecode.png", "tweak_sourcecode.png" },
    SymbolFile{ diodeBridge, "diodebridge.png", "diodebridge.png" },
    SymbolFile{ fixedVoltage, "fixed_voltage.png", "fixed_voltage.png" },
    SymbolFile{ sineSource, "sine.png", "sine.png" },
    SymbolFile{ tubeRectifier, "rectifier.png", "rectifier.png" },
    SymbolFile{ transformer, "transformer.png", "transformer.png" },
    SymbolFile{ parameterTransform, "tweak_parameter_transform.png", "tweak_parameter_transform.png" },
    SymbolFile{ secondOrderFilter, "tweak_filter_2nd_icon.png", "tweak_filter_2nd_icon.png" },
    SymbolFile{ firstOrderFilter, "tweak_filter_1st_icon.png", "tweak_filter_1st_icon.png" },
};

bool isExposedValue (schematicElementKind kind)
{
    return kind == exposedMemoryBlock || kind == exposedInteger || kind == exposedFloat || kind == exposedString;
}

bool hasOutline (schematicElementKind kind)
{
    return kind == diodeBridge || kind == fixedVoltage || kind == sineSource || kind == tubeRectifier ||
           kind == transformer;
}

template <size_t N>
const char* findFile (const std::array<SymbolFile, N>& files, schematicElementKind kind, bool isHidden)
{
    for (const auto& entry : files)
        if (entry.kind == kind)
            return isHidden ? entry.hiddenFile : entry.file;
    // Null tells the caller that this table has no symbol for the kind, which is how
    // paintElement() gets from the vector symbols to the images.
    return nullptr;
}

/** Turns a symbol of this size clockwise, mirrors it, and puts its corner to the origin. */
juce::AffineTransform getTurn (symbolOrientation orientation, float w, float h)
{
    using enum symbolOrientation;
    // A row reads { xx, xy, dx, yx, yy, dy }. R90 maps (x, y) to (h - y, x): of a 40 x 20 symbol
    // the lower left corner (0, 20) lands on the origin, and the result is 20 wide and 40 high.
    // The M cases turn first and then flip left to right; the other order would swap M90 and M270.
    switch (orientation)
    {
        case R90:
            return { 0, -1, h, 1, 0, 0 };
        case R180:
            return { -1, 0, w, 0, -1, h };
        case R270:
            return { 0, 1, 0, -1, 0, w };
        case M0:
            return { -1, 0, w, 0, 1, 0 };
        case M90:
            return { 0, 1, 0, 1, 0, 0 };
        case M180:
            return { 1, 0, 0, 0, -1, h };
        case M270:
            return { 0, -1, h, -1, 0, w };
        default:
            return {};
    }
}
} // namespace

/** The size of a hidden part is that of its symbol, too. */
const char* circuitpanel::getVectorSymbol (schematicElementKind kind) const
{
    return findFile (vectorSymbols, kind, false);
}

/** Null for what is no picture. */
symbolImageSet* circuitpanel::getImages (schematicElementKind kind) const
{
    // The pictures of exposed parameters come from the circuit's user data, those of the table
    // from the cache's own archive.
    if (isExposedValue (kind))
        return &cache.getImages ("exposed_value.png", circuit.getUserData());
    if (kind == exposedTextReport)
        return &cache.getImages ("exposed_textreport.png", circuit.getUserData());
    const auto* const file = findFile (imageSymbols, kind, circuit.obfuscatedUi);
    return file != nullptr ? &cache.getImages (file, cache.getArchive()) : nullptr;
}

void circuitpanel::drawVectorSymbol (juce::Graphics& g, const char* name, const schematicElement& element,
                                     float opacity) const
{
    const auto* const drawable = cache.getDrawable (name);
    if (drawable == nullptr)
        return;
    const auto size = drawable->getContentArea();
    // The order matters. getTurn() expects the symbol's corner at the origin, so the content's own
    // offset is removed first, and the place on the schematic is added last, or it would be turned
    // as well. With R90 and content of 40 x 20 at (5, 5), the corner (5, 5) goes to (0, 0), then
    // to (20, 0), then 20 to the right of the area's corner.
    drawable->draw (g, opacity,
                    juce::AffineTransform::translation (-size.getPosition())
                        .followedBy (getTurn (element.orientation, size.getWidth(), size.getHeight()))
                        .translated (element.area.getPosition()));
}

void circuitpanel::paintElement (juce::Graphics& g, const schematicElement& element) const
{
    g.setColour (juce::Colours::black);
    // Lines are placed by anchor and end alone and leave before the test for an empty area. One
    // from (10, 10) to (50, 10) is drawn from x = 9 to x = 51.
    if (element.kind == line)
        return g.drawLine (juce::Line (element.anchor, element.end)
                               .toFloat()
                               .withLengthenedStart (1) // or corners would be notched
                               .withLengthenedEnd (1),
                           2);
    if (element.kind == netFlag || element.kind == frame || element.area.isEmpty())
        return;

    const bool isHidden = circuit.obfuscatedUi;
    if (const auto* const name = findFile (vectorSymbols, element.kind, isHidden);
        name != nullptr && !(element.kind == diode && isHidden))
    {
        // With the alt key, what the circuit doesn't take stands back.
        const bool mayBeFaint = element.kind != ground && element.kind != triode && element.kind != tetrode;
        // The circuit is asked last and by the instance name; a part without a name or without a
        // value text stays at full strength.
        const bool isFaint = mayBeFaint && isAltHeld && element.instanceName.isNotEmpty() &&
                             element.valueText.isNotEmpty() && !circuit.acceptsParameter (element.instanceName);
        drawVectorSymbol (g, name, element, isFaint ? faint : 1.0f);
    }
    else if (auto* const images = getImages (element.kind))
        g.drawImageAt (images->get (element.orientation), (int) element.area.getX(), (int) element.area.getY());

    g.setColour (juce::Colours::black);
    // The kinds in hasOutline() keep their frame in a hidden circuit too, while the frame for
    // hovering is left out there.
    if (hasOutline (element.kind) || (element.hovered && !isHidden))
        g.drawRect (element.area, 1);
}

void circuitpanel::paint (juce::Graphics& g)
{
    const bool isModuleEnd = inputPuzzle.isValid() || outputPuzzle.isValid();
    const auto paper = getLocalBounds().reduced (margin);
    // Digital goes before module end when a panel is both.
    g.setColour (juce::Colour (isDigital ? digitalTint : isModuleEnd ? moduleEndTint : analogTint));
    g.fillRect (paper);
    if (picture.isValid())
    {
        // JUCE draws images with the opacity of the current colour, so after the tint the picture
        // would come out at a third or less.
        g.setOpacity (1);
        g.drawImageAt (picture, getWidth() / 2 - picture.getWidth() / 2, getHeight() / 2 - picture.getHeight() / 2);
    }
    if (isDigital || isModuleEnd)
    {
        g.setColour (juce::Colour (outline));
        g.drawRect (paper);
    }

    for (const auto& element : elements)
        paintElement (g, element);

    // Without elements the faint outline colour could still be set here. The puzzle pieces come
    // last and so lie over the parts.
    g.setOpacity (1);
    if (inputPuzzle.isValid())
        g.drawImageAt (inputPuzzle, puzzleMargin, getHeight() / 2 - inputPuzzle.getHeight() / 2);
    // A piece 30 wide in a panel of 300 starts at 300 - 30 - 4 = 266.
    if (outputPuzzle.isValid())
        g.drawImageAt (outputPuzzle, getWidth() - outputPuzzle.getWidth() - puzzleMargin,
                       getHeight() / 2 - outputPuzzle.getHeight() / 2);
}
