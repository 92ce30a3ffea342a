/*
 * Turns a circuit plan into a drawing file and a picture. A plan with parts is placed several
 * times from different seeds, and the cheapest draft is improved, wired and freed of gaps; a plan
 * without parts becomes a box with pins. Sheet and wiring count in cells and Paper in pixels, so
 * places pass through toPixels on their way. Each step returns the area it has filled, and the
 * next one builds on that: values go below, the title goes above, and the final rectangle becomes
 * the frame that Paper::write needs.
 */
#include "drawings/drawing.h"

#include "drawings/paper.h"
#include "drawings/titles.h"
#include "drawings/wiring.h"

#include <iostream>

namespace
{
constexpr int leastWidth = 20 * cell;
constexpr float titleSize = 26, nameSize = 15;
constexpr int titleLine = 32, puzzleWidth = 56;

// Only lends its size to addPart, which works out the anchor from it. The word that goes into the
// drawing file comes from the value.
const Symbol valueIcon{ .width = 2, .height = 2 };

// The parts of a netlist circuit
double measureWires (const Sheet& sheet, double limit) { return drawWires (sheet, limit).cost; }

/** The best of several drafts, worked over. Once in a while a part stays cut off, or a name is crossed, and others have
    to help. */
std::pair<Sheet, Wiring> arrange (const CircuitPlan& plan)
{
    // Drafts come in rounds of five: seeds 1 to 5, then 6 to 10, and at the latest 36 to 40. A
    // further round starts only while the chosen wiring has faults.
    constexpr juce::uint32 drafts = 5, mostDrafts = 40;
    constexpr int patience = 100;
    std::pair<Sheet, Wiring> chosen;
    for (juce::uint32 seed = 1; seed == 1 || (chosen.second.faults > 0 && seed < mostDrafts); seed += drafts)
    {
        Sheet best;
        double least = 0;
        for (juce::uint32 i = 0; i < drafts; ++i)
        {
            auto sheet = placeParts (plan, seed + i);
            // The first draft is taken whatever it costs, so the 0 in least never competes.
            if (const auto cost = judge (sheet, measureWires); i == 0 || cost < least)
            {
                least = cost;
                best = std::move (sheet);
            }
        }
        // The attempts grow with the sheet: 20 items get 2000. The sheet is changed in place, so
        // the wires have to be drawn again afterwards.
        improve (best, seed, patience * (int) best.items.size(), measureWires);
        auto wiring = drawWires (best);
        // The first round fills the still empty choice. Later ones must have fewer faults; at a
        // tie the earlier round stays.
        if (seed == 1 || wiring.faults < chosen.second.faults)
            chosen = { std::move (best), std::move (wiring) };
    }
    if (chosen.second.faults > 0)
        std::cerr << plan.typeName << ": a part isn't connected, or a wire crosses a name\n";
    // Waits until the choice is made, and gets sheet and wiring together because both are drawn
    // afterwards and have to match.
    removeGaps (chosen.first, chosen.second);
    return chosen;
}

Node toPixels (Node node) { return { node.x * cell, node.y * cell }; }

void drawItem (Paper& paper, const CircuitPlan& plan, const Item& item)
{
    const auto corner = toPixels (item.place);
    const auto& pose = item.getPose();
    if (item.port >= 0)
    {
        const auto& port = plan.ports[(size_t) item.port];
        // Placer keeps ports at x 0 or at the sheet's width, so x alone tells the side. On the
        // left a name starts at the port, on the right it ends there.
        const bool isLeft = item.place.x == 0;
        paper.addPort (port, corner);
        paper.printText (port.name, corner + Node{ isLeft ? 2 : -2, -5 }, nameSize, isLeft ? 0 : 1);
        return;
    }

    const auto& part = plan.parts[(size_t) item.part];
    // These three go into the drawing file even without a name. Other nameless parts are only
    // printed in the picture.
    const bool opensNothing =
        part.symbol == &symbols::npn || part.symbol == &symbols::pnp || part.symbol == &symbols::sine;
    if (part.name.isEmpty() && !opensNothing) // a click would ask for a value that it doesn't have
        paper.print (*part.symbol, corner, pose.turn);
    else
        paper.addPart (*part.symbol, part.symbol->word, part.name, corner, pose.turn);

    // Counts grounded pins only, because makePose stored one place for each of them in the order
    // of the nets. With nets 3, 0, 5, 0 the pins 1 and 3 use grounds 0 and 1.
    size_t ground = 0;
    for (size_t i = 0; i < item.nets.size(); ++i)
        if (item.nets[i] == CircuitPlan::groundNet)
        {
            const auto from = item.getPin (i).place, to = item.place + pose.grounds[ground++];
            if (from != to)
                paper.addWire (toPixels (from), toPixels (to));
            paper.addGround (toPixels (to));
        }
}

juce::Rectangle<int> drawParts (Paper& paper, const CircuitPlan& plan)
{
    const auto [sheet, wiring] = arrange (plan);
    // Starts empty. A union in JUCE leaves empty rectangles out, so the origin isn't drawn into
    // the area.
    juce::Rectangle<int> area;
    for (const auto& item : sheet.items)
    {
        drawItem (paper, plan, item);
        area = area.getUnion (item.getBody().expanded (0, 1));
    }
    for (const auto& [from, to] : wiring.wires)
    {
        paper.addWire (toPixels (from), toPixels (to));
        area = area.getUnion ({ std::min (from.x, to.x), std::min (from.y, to.y) - 1, std::abs (from.x - to.x),
                                std::abs (from.y - to.y) + 2 });
    }
    for (const auto& dot : wiring.dots)
        paper.printDot (toPixels (dot));
    return area * cell;
}

// Values and titles
/** The numbers and texts that have no place in the circuit, in columns with their names. */
class ValueList
{
public:
    // Keeps a reference to the plan, which must outlive the list. A single resistor widens the
    // room for icons to 4 cells in all rows, so that the names stay in line. The 28 pixels are 8
    // before the name and 20 behind the widest one.
    explicit ValueList (const CircuitPlan& p) : plan (p)
    {
        float widest = 0;
        for (const auto& value : plan.exposed)
        {
            widest = std::max (widest, measureText (value.name, nameSize));
            if (isResistor (value))
                icon = 4 * cell;
        }
        column = icon + 28 + (int) widest;
    }

    /** Returns how high it is. */
    int draw (Paper& paper, Node corner, int columns) const
    {
        constexpr int height = 2 * cell + 8;
        // Rounds up: 5 values in 2 columns need 3 rows. Without values drawBox passes 0 columns,
        // which the max keeps out of the division; rows is then -1, the loop doesn't run, and the
        // negative height loses against the others in drawBox.
        const int count = (int) plan.exposed.size(), rows = (count + columns - 1) / std::max (1, columns);
        for (int i = 0; i < count; ++i)
        {
            const auto& value = plan.exposed[(size_t) i];
            // Fills column by column: with 3 rows, value 4 stands in column 1, row 1.
            const auto place = corner + Node{ i / rows * column, i % rows * height };
            const bool isLying = isResistor (value);
            paper.addPart (isLying ? symbols::resistor : valueIcon, value.word, value.name, place,
                           isLying ? Turn::R90 : Turn::R0);
            paper.printText (value.name, place + Node{ icon + 8, cell + 5 }, nameSize);
        }
        return rows * height;
    }

    int column = 0; ///< its width

private:
    static bool isResistor (const ExposedValue& value) { return value.word.startsWith ("r"); }

    const CircuitPlan& plan;
    int icon = 2 * cell;
};

// Adds words to the last line until the next one would make it too wide. A word that is wider than
// a line gets its own and isn't split.
juce::StringArray breakLines (const juce::String& text, int width)
{
    juce::StringArray lines;
    for (const auto& word : juce::StringArray::fromTokens (text, " ", {}))
    {
        const auto longer = lines.isEmpty() ? word : lines[lines.size() - 1] + " " + word;
        if (lines.isEmpty() || measureText (longer, titleSize, true) > (float) width)
            lines.add (word);
        else
            lines.set (lines.size() - 1, longer);
    }
    return lines;
}

/** Prints the title above an area and returns both. */
juce::Rectangle<int> drawTitle (Paper& paper, const CircuitPlan& plan, juce::Rectangle<int> area)
{
    const auto lines = breakLines (getTitle (plan), area.getWidth() - 16);
    // Grows upwards while the bottom stays, so the top may become negative; Paper::write shifts it
    // back. Two lines take 2 * 32 + 16 = 80 pixels.
    const auto whole = area.withTop (area.getY() - lines.size() * titleLine - 16);
    for (int i = 0; i < lines.size(); ++i)
        paper.printText (lines[i], { whole.getX() + 8, whole.getY() + 30 + i * titleLine }, titleSize, 0, true);
    return whole;
}

// Circuits without parts
/** A box with pins, and what can be set within. */
juce::Rectangle<int> drawBox (Paper& paper, const CircuitPlan& plan)
{
    constexpr int portHeight = 2 * cell, stump = cell;
    int left = 0, right = 0, rows[2] = {};
    for (const auto& port : plan.ports)
    {
        auto& side = port.isInput ? left : right;
        side = std::max (side, stump + 8 + (int) measureText (port.name, nameSize) + 24);
    }
    left = std::max (left, plan.typeName.contains ("moduleinput") ? puzzleWidth + 16 : 24);
    right = std::max (right, plan.typeName.contains ("moduleoutput") ? puzzleWidth + 16 : 24);

    const ValueList values (plan);
    const int columns = plan.exposed.empty() ? 0 : plan.exposed.size() > 8 ? 2 : 1;
    // Rounded up to whole cells, so that the ports on the right side lie on the grid like those on
    // the left.
    const int width = (std::max (leastWidth, left + columns * values.column + right) + cell - 1) / cell * cell;

    for (const auto& port : plan.ports)
    {
        // Each side counts its own rows: its first port lies 1 cell down, the second 3 cells.
        const int y = cell + portHeight * rows[port.isInput ? 0 : 1]++;
        const Node place{ port.isInput ? 0 : width, y }, end{ port.isInput ? stump : width - stump, y };
        paper.addPort (port, place);
        paper.addWire (place, end);
        paper.printText (port.name, end + Node{ port.isInput ? 6 : -6, 5 }, nameSize, port.isInput ? 0 : 1);
    }
    // The values are drawn while the height is found, since draw returns what they need.
    const int height =
        std::max ({ portHeight * std::max (rows[0], rows[1]), 3 * cell, values.draw (paper, { left, 0 }, columns) });
    return { 0, 0, width, (height + cell) / cell * cell };
}
} // namespace

void drawCircuit (Gallery& gallery, const CircuitPlan& plan)
{
    Paper paper;
    juce::Rectangle<int> area;
    if (plan.parts.empty())
        area = drawBox (paper, plan);
    else
    {
        area = drawParts (paper, plan);
        // Must come before the values, because the width decides how many columns they get.
        area.setWidth (std::max (area.getWidth(), leastWidth));
        const ValueList values (plan);
        area.setHeight (area.getHeight() + cell +
                        values.draw (paper, { area.getX() + 8, area.getBottom() + cell },
                                     std::max (1, (area.getWidth() - 8) / values.column)));
    }
    // The title comes last: it is wrapped to the final width, and its result includes everything
    // drawn so far.
    paper.write (gallery, plan.typeName, drawTitle (paper, plan, area));
}
