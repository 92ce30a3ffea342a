/*
 * Lays out and paints what fronts share: rows of knobs and switches with labels, the logo, and the
 * shade in openings. arrange splits the controls into rows and layOut gives each a place;
 * placeControls, rowsOfControls and endOfRows all rest on these two, so their answers agree when
 * they get the same controls and width. Inks are chosen before anything is painted over the ground
 * they must be read on.
 */
#include "paint/front.h"

#include "paint/contrast.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/prints.h"

#include <numeric>

namespace
{
constexpr float labelSize = 10;

/** The room that a control needs: that of its knob or of its label. */
float roomFor (const Control& control)
{
    // Measured in capitals, as the label is painted, with 8 units to keep neighbours apart.
    const auto label = widthOfLabel (control.label.toUpperCase(), labelSize) + 8;
    return std::max (control.isSwitch() ? 40.0f : 46.0f, label);
}

float roomFor (const std::vector<const Control*>& controls)
{
    float total = 0;
    for (const auto* control : controls)
        total += roomFor (*control);
    return total;
}

using Row = std::vector<const Control*>;

bool isOfFurtherChannel (const Control* control) { return control->getNumber() > 1; }

// Gives one row per channel if at least half of the controls belong to further channels, else a
// single row if it fits, else two. With 5 of 10 in channel 2 there are two channel rows; with 4 of
// 10 only the width decides.
std::vector<Row> arrange (const Row& controls, float width)
{
    const auto further = std::count_if (controls.begin(), controls.end(), isOfFurtherChannel);
    if (further > 0 && 2 * further >= (int) controls.size())
    {
        std::vector<Row> channels;
        for (const auto* control : controls)
        {
            // Numbers must start at 1, as they become an index. At least one is 2 or more here, so
            // the first two channels exist below; a number that is left out makes an empty row.
            const auto number = (size_t) control->getNumber();
            channels.resize (std::max (channels.size(), number));
            channels[number - 1].push_back (control);
        }
        // What all channels share comes last, so that their knobs stand below each other.
        std::stable_partition (channels[0].begin(), channels[0].end(),
                               [&] (const Control* control)
                               {
                                   // A control has a partner if the second channel holds its name
                                   // with "_2", as "gain" and "gain_2". Partners go to the front
                                   // and both groups keep their order.
                                   return std::any_of (channels[1].begin(), channels[1].end(),
                                                       [&] (const Control* other)
                                                       { return other->name == control->name + "_2"; });
                               });
        return channels;
    }
    if (roomFor (controls) <= width)
        return { controls };
    // The upper row gets the odd one: 7 controls become 4 and 3. The halves may still be too wide;
    // layOut then squeezes them.
    const auto middle = controls.begin() + ((int) controls.size() + 1) / 2;
    return { { controls.begin(), middle }, { middle, controls.end() } };
}

/** A control and the middle of its knob. */
struct Placed
{
    const Control* control;
    Place at;
    int size;
    int row;
    bool isClose; ///< the rows stand close together

    juce::String text() const { return control->label.toUpperCase(); }
    Place label() const { return at.translated (0, isClose ? 18.0f : 28.0f); }
};

std::vector<Placed> layOut (const Row& controls, Area area)
{
    // Without controls there would be no columns to divide by or to find the widest of.
    if (controls.empty())
        return {};
    const auto rows = arrange (controls, area.getWidth());
    const auto isClose = rows.size() > 2;

    // All rows stand on the same columns: equally far apart if there is room, else as close as their labels allow.
    std::vector<float> columns;
    // A column is as wide as the widest control that any row has in it.
    for (const auto& row : rows)
    {
        columns.resize (std::max (columns.size(), row.size()));
        for (size_t i = 0; i < row.size(); ++i)
            columns[i] = std::max (columns[i], roomFor (*row[i]));
    }
    // Example: 5 columns in 600 units have an average of 120 and an even room of 104. If one needs
    // 130 and the others 60, 104 is too little; the spare is then 120 - 74 = 46, and the rooms of
    // 176 and four times 106 fill the 600. The spare is negative if the columns need more than
    // there is.
    const auto count = (float) columns.size(), average = area.getWidth() / count,
               even = std::min (count < 4 ? 132.0f : 104.0f, average),
               spare = average - std::accumulate (columns.begin(), columns.end(), 0.0f) / count;
    const auto isEven = even >= *std::max_element (columns.begin(), columns.end());
    const auto size = isClose || (isEven ? even : average) < 54 ? 40 : 56;

    std::vector<Placed> all;
    for (size_t number = 0; number < rows.size(); ++number)
    {
        // These distances belong to heightOfRows: rows at 34 and 110 fit into its 158, and three
        // close ones at 21, 71 and 121 into its 150. Change them together.
        const auto y = area.getY() + (isClose ? 21 + closeRow * (float) number : 34 + 76 * (float) number);
        // Starts from the number of columns, not from the length of this row, so a shorter row
        // leaves its right end empty and stays in line.
        auto x = isEven ? area.getCentreX() - even * count / 2 : area.getX();
        for (size_t i = 0; i < rows[number].size(); ++i)
        {
            const auto room = isEven ? even : columns[i] + spare;
            all.push_back ({ rows[number][i], { x + room / 2, y }, size, (int) number, isClose });
            x += room;
        }
    }
    return all;
}
} // namespace

juce::Path roundedRectangle (Area area, float corner)
{
    juce::Path path;
    path.addRoundedRectangle (area, corner);
    return path;
}

void shadeHole (Canvas& canvas, const Field& opening, Area hole)
{
    canvas.ink (canvas.field (hole).fill (
                    [&] (float x, float y)
                    {
                        // Each edge fades over a distance of its own. The upper one reaches
                        // furthest: 9 units down, its 0.8 has fallen to about 0.29.
                        const auto above = std::exp (-(y - hole.getY()) / 9), left = std::exp (-(x - hole.getX()) / 6);
                        const auto right = std::exp (-(hole.getRight() - x) / 5);
                        const auto below = std::exp (-(hole.getBottom() - y) / 4);
                        // The cap keeps corners, where the shares add up, from going fully dark.
                        // The opening's own cover, read in pixels, keeps the shade inside its
                        // outline.
                        return std::min (0.85f, 0.8f * above + 0.5f * left + 0.45f * right + 0.4f * below) *
                               opening.at ((int) (x * canvas.scale), (int) (y * canvas.scale));
                    }),
                {});
}

void layLogo (Canvas& canvas, const Device& device, Area area, float size, float justified)
{
    size = device.look ("size", juce::String (size)).getFloatValue();
    auto letters = setLine (device.look ("word", device.name), letteringFont (device.look ("font", "plain")), size);
    auto bounds = letters.getBounds();
    // Letters only shrink, never grow. If they are 300 wide in an area of 200, the factor is about
    // 0.67; size shrinks too, because rim, arch and standing height derive from it.
    const auto factor = std::min ({ 1.0f, area.getWidth() / bounds.getWidth(), area.getHeight() / bounds.getHeight() });
    letters.applyTransform (juce::AffineTransform::scale (factor));
    size *= factor;
    bounds = letters.getBounds();
    // Justified 0 puts the word at the left, 0.5 in the middle and 1 at the right; its height is
    // always centred. The bounds had to be read again after the scaling.
    letters.applyTransform (juce::AffineTransform::translation (
        area.getX() + justified * (area.getWidth() - bounds.getWidth()) - bounds.getX(),
        area.getCentreY() - bounds.getCentreY()));

    // Cast letters with a polished rim; their faces are a little arched, so the light of the room runs over them.
    const auto cover = canvas.shape (letters);
    // Asked before the letters are laid, while the canvas still shows the ground beneath them.
    const auto tint = colour (readableInk (canvas, { letters.getBounds() }, device.look ("logo", "e9dcc0"), 3));
    const auto metal = device.look ("logometal", "0.4").getFloatValue();
    const auto middle = letters.getBounds().getCentreY();
    auto height = cover.rounded (0.026f * size + 0.5f, 0.030f * size + 0.6f).blurred (0.2f);
    // Falls off with the square of the distance from the middle line: with a size of 40, 10 units
    // away it is 0.75 lower.
    height.add (canvas.field (letters.getBounds().expanded (2))
                    .fill ([&] (float, float y) { return -0.30f * (y - middle) * (y - middle) / size; }));
    canvas.standOn (cover, 0.085f * size);
    canvas.lay (cover, height, { tint * 1.1f, metal, 0.16f, 1, 0, 0.12f });
}

int rowsOfControls (const std::vector<const Control*>& controls, float width)
{
    return (int) arrange (controls, width).size();
}

float heightOfRows (int rows) { return rows > 2 ? closeRow * (float) rows : 82 + 76 * (float) (rows - 1); }

juce::String placeControls (Panel& panel, const Device& device, const std::vector<const Control*>& controls, Area area,
                            const juce::String& ink)
{
    const auto all = layOut (controls, area);
    // The scales around the knobs may lie on another ground than the labels.
    std::vector<Area> labels, scales;
    // A first pass only collects areas, so that all labels share one ink and all scales another.
    // Switches have no scale.
    for (const auto& one : all)
    {
        labels.push_back (areaOfLabel (one.text(), one.label(), labelSize));
        if (!one.control->isSwitch())
            scales.push_back (Area ((float) one.size, (float) one.size).withCentre (one.at));
    }
    const auto readable = readableInk (panel.canvas, labels, ink),
               scaleInk = readableInk (panel.canvas, scales, ink, 3);
    for (const auto& one : all)
    {
        if (one.control->isSwitch())
            panel.addSwitch (*one.control, one.at.translated (0, one.isClose ? -1.0f : 1.0f));
        else
            panel.addKnob (*one.control, one.at, one.size, device.look ("knob", "Pointer"),
                           device.look ("scale", "Ticks"), scaleInk);
        panel.addLabel (one.text(), one.label(), labelSize, readable);
    }
    return readable;
}

// Repeats the layout instead of remembering it, so it needs the controls and area that
// placeControls got. If no row is that far down, the answer is the left side of the area.
float endOfRows (const std::vector<const Control*>& controls, Area area, int first)
{
    auto end = area.getX();
    for (const auto& one : layOut (controls, area))
        if (one.row >= first)
            end = std::max (
                { end, one.at.x + (float) one.size / 2, areaOfLabel (one.text(), one.label(), labelSize).getRight() });
    return end;
}
