#pragma once

#include <juce_graphics/juce_graphics.h>

#include <array>
#include <vector>

/** Drawings lie on a grid of cells of 16 x 16 pixels. Pins and the corners of wires are on its nodes. */
inline constexpr int cell = 16;

struct Node
{
    int x = 0, y = 0;

    Node operator+ (Node o) const { return { x + o.x, y + o.y }; }
    Node operator- (Node o) const { return { x - o.x, y - o.y }; }
    bool operator== (const Node&) const = default;
};

/** How a symbol is turned, in the words of a drawing file: degrees clockwise, then mirrored left to right (M) or not.
 */
enum class Turn
{
    R0,
    R90,
    R180,
    R270,
    M0,
    M90,
    M180,
    M270
};
inline constexpr std::array turnWords{ "R0", "R90", "R180", "R270", "M0", "M90", "M180", "M270" };

/** Where a wire meets a symbol, and to which side it leaves. */
struct Pin
{
    Node place, way;
};

/** What a part looks like on paper. */
struct Symbol
{
    const char* word = ""; ///< in drawing files
    const char* file = ""; ///< without its ending
    bool isBitmap = false;
    int width = 0, height = 0; ///< in cells
    std::vector<Pin> pins{};
    const char* strokes = ""; ///< an SVG path, drawn as thick as the wires
    const char* filled = "";

    Node getSize (Turn turn) const;
    Pin getPin (size_t index, Turn turn) const; ///< from the top left corner of the turned symbol
    Node getAnchor (Turn turn) const;           ///< the point of the file, from the same corner
};

// Parts of one kind have their pins in the order of a netlist line.
namespace symbols
{
extern const Symbol ground;        // one pin
extern const Symbol resistor;      // two ends
extern const Symbol adjustable;    // two ends
extern const Symbol potentiometer; // the end that position 0 is at, the other end, wiper
extern const Symbol capacitor;     // two ends
extern const Symbol inductor;      // two ends
extern const Symbol diode;         // anode, cathode
extern const Symbol triode;        // anode, grid, cathode
extern const Symbol tetrode;       // anode, screen, grid, cathode
extern const Symbol opamp;         // inverting input, other input, output
extern const Symbol npn, pnp;      // collector, base, emitter
extern const Symbol njfet;         // drain, gate, source
extern const Symbol voltage;       // plus, minus
extern const Symbol sine;          // two ends
extern const Symbol bridge;        // two for alternating current, plus, minus
extern const Symbol rectifier;     // anode, cathode
extern const Symbol transformer;   // two ends of the first winding, two of the second
} // namespace symbols

class Gallery;
/** Writes the pictures of all symbols, and of what stands for them in a hidden circuit. */
void drawSymbols (Gallery& gallery);
