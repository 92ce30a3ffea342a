/*
 * Paints a device as the front of a rack unit and writes it to the gallery. paintRackUnit first
 * lays out the controls in rows, because their number sets the height and how much room is left
 * for a picture. It then works from the bottom layer up: case, accent, picture or vents, ears,
 * name, displays, switch and knobs. The cover of the case is made once and passed on, so that
 * accent and picture are cut to its rounded outline.
 */
#include "paint/contrast.h"
#include "paint/faces.h"
#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/prints.h"

#include <iostream>

namespace
{
// The last 10 of 750 lie below the scroll bar. A unit is 48 high.
constexpr float width = 740, unit = 48;
// Sideways shift per unit of height, shared by the slots and the cut prints so that they run
// parallel.
constexpr float slant = 0.34f; ///< of all that is cut across a front

/** The ear by which a unit hangs in the rack. */
void layEar (Canvas& canvas, Place middle)
{
    // The corner radius is half the height, which makes the ends of the slot full half circles.
    const auto slot = canvas.shape (roundedRectangle (Area (15, 9).withCentre (middle), 4.5f));
    canvas.ink (slot, colour ("060607"));
    layScrew (canvas, middle, 4.5f, middle.x + middle.y);
}

/** What sets one front off from the next: a part of it in another colour. */
void layAccent (Canvas& canvas, const Field& cover, const juce::String& style, Area body, Area controls, int rows,
                const Device& device, Rgb tint)
{
    const auto cut = [&] (const juce::Path& path)
    {
        auto part = canvas.shape (path);
        // The index runs on across rows, in the order in which the values are stored, and must
        // advance with every x.
        for (int y = part.pixels.getY(), i = 0; y < part.pixels.getBottom(); ++y)
            for (int x = part.pixels.getX(); x < part.pixels.getRight(); ++x, ++i)
                part.values[(size_t) i] *= cover.at (x, y);
        return part;
    };
    const auto lay = [&] (const juce::Path& path, const juce::String& finish, float height)
    {
        const auto part = cut (path);
        // Only the raised "panel" gets this; "inset" has a negative height and "half" has 0.
        if (height > 0)
            canvas.standOn (part, 2);
        layCase (canvas, part, 1.2f, height, makeFinish (finish, { canvas, body, tint, tint, device.pick (1000) + 3 }),
                 0.2f);
    };
    if (style == "inset")
        lay (roundedRectangle (controls, 5), "satin", -0.8f);
    else if (style == "panel")
        lay (roundedRectangle (controls, 2), "brushed", 1.0f);
    else if (style == "half")
    {
        juce::Path left;
        left.startNewSubPath (body.getTopLeft());
        // The border leans: it runs from 10 right of the controls' left edge at the top to 22 left
        // of it at the bottom.
        left.lineTo (controls.getX() + 10, body.getY());
        left.lineTo (controls.getX() - 22, body.getBottom());
        left.lineTo (body.getBottomLeft());
        left.closeSubPath();
        lay (left, "lacquer", 0);
    }
    else if (style == "band")
    {
        // Printed behind each row of labels.
        juce::Path bands;
        // The first band lies 60.5 below the top of the controls and the others follow 76 apart.
        // With that top at 7, it covers 67.5 to 82.5.
        for (int row = 0; row < rows; ++row)
            bands.addRoundedRectangle (controls.withY (controls.getY() + 60.5f + 76 * (float) row).withHeight (15), 2);
        canvas.ink (cut (bands), tint);
    }
    else if (style != "plain")
    {
        std::cerr << "There is no rack style \"" << style << "\", but these: band half inset panel plain\n";
        std::exit (1);
    }
}

/** Slots or holes through which the warm air leaves. */
void layVents (Canvas& canvas, Area area, bool isRound)
{
    const auto step = isRound ? 9.0f : 11.0f, across = isRound ? 5.0f : 4.6f,
               down = isRound ? across : area.getHeight();
    // Holes have one column fewer because odd rows are shifted by half a step. With a width of 100
    // there are 10 columns, and the shifted rows end 47.5 from the centre, still inside 50. An
    // area too narrow for one column gets no openings.
    const auto columns = std::floor (area.getWidth() / step) - (isRound ? 1 : 0);
    const auto rows = isRound ? 5 : 1;
    juce::Path openings;
    for (int row = 0; row < rows; ++row)
        for (int i = 0; i < (int) columns; ++i)
            openings.addRoundedRectangle (Area (across, down)
                                              .withCentre (area.getCentre().translated (
                                                  step * ((float) i + (row % 2 == 0 ? 0.5f : 1.0f) - columns / 2),
                                                  0.866f * step * ((float) row - (float) (rows - 1) / 2))),
                                          across / 2);
    // The shear is taken about the middle height, so the slots lean to the right at the top but
    // stay centred. Without the two translations they would also slip sideways.
    if (!isRound)
        openings.applyTransform (juce::AffineTransform::translation (0, -area.getCentreY())
                                     .sheared (-slant, 0)
                                     .translated (0, area.getCentreY()));
    const auto cover = canvas.shape (openings);
    auto rim = cover;
    // Moved right and down by whole pixels, at least one of them downwards from a scale of 1 on.
    // The dark openings are inked over it, which leaves a thin edge at the lower right.
    rim.pixels += juce::Point<int> (juce::roundToInt (0.35f * canvas.scale), juce::roundToInt (0.6f * canvas.scale));
    canvas.shine (rim, { 0.16f, 0.16f, 0.17f });
    canvas.ink (cover, colour ("08080a"), 0.97f);
}

/** What fills a front with few knobs: the print of the pedal, or vents where that needs an upright case. */
void layPicture (Canvas& canvas, const Field& cover, const Device& device, Area area, const juce::String& ink)
{
    const auto print = device.look ("print", "none");
    const auto isNarrow = area.getWidth() < 180;
    // These prints give way to vents; the stars only where the area is narrower than 180.
    if (juce::StringArray{ "none", "rules", "frame", "split" }.contains (print) || (print == "stars" && isNarrow))
        return layVents (canvas, area.reduced (14, 22), device.pick (3) == 0);

    // Lines run out softly at both sides; what is printed in full is cut aslant.
    const auto isCut = juce::StringArray{ "ridges", "dots", "rays" }.contains (print);
    const auto isSmall = print == "stripes" || print == "flash"; // and ends by itself
    auto window = cover;
    window.fill (
        [&] (float x, float y)
        {
            // Distances from the two sides. For a cut print both sides lean by the slant: the left
            // one starts further in at the top, the right one ends further in at the bottom. In an
            // area 93 high that is 31.6 units, and the window is a parallelogram within the area.
            const auto from = x - area.getX() - (isCut ? slant * (area.getBottom() - y) : 0),
                       to = area.getRight() - x - (isCut ? slant * (y - area.getY()) : 0);
            const auto soft = isCut || isSmall ? 0.7f : 30.0f;
            // The cover is read by pixel, while x and y are in drawing units.
            return cover.at ((int) (x * canvas.scale), (int) (y * canvas.scale)) * smoothStep (0, soft, from) *
                   smoothStep (0, soft, to);
        });
    const auto readable = [&] (const char* what, const juce::String& otherwise)
    { return colour (readableInk (canvas, { area }, device.look (what, otherwise), 2)); };
    // A strip from 22 to 12 above the bottom stands in for the name, so the sun of the rays sits 6
    // above the bottom. The calm line is the top of the area, which opens its full height to the
    // picture. Labels and hardware stay empty, so no line stops.
    layPrint (
        canvas, window, print,
        { area, area.withTop (area.getBottom() - 22).withHeight (10), area.getY(), (float) device.pick (1000) * 0.01f },
        readable ("accent", ink), readable ("second", device.look ("accent", ink)));
}
} // namespace

void paintRackUnit (Gallery& gallery, const Device& device)
{
    std::vector<const Control*> controls;
    for (const auto& control : device.controls)
        controls.push_back (&control);
    // Only the left edge and the width count here; the height is set later for each use.
    const Area whole (206, 8, 452, 0);
    const auto rows = rowsOfControls (controls, whole.getWidth());
    // A few knobs stand together at the right, and leave the rest to a picture.
    constexpr size_t few = 3;
    // Each control gets 108 units, counted from the right edge: two of them take 442 to 658.
    const auto room = controls.size() > few ? whole : whole.withLeft (whole.getRight() - 108 * (float) controls.size());
    // One row gives 96, two give 168 and three 216.
    const auto height = unit * (float) (rows + 1) + (rows > 1 ? unit * 0.5f : 0);
    const auto seed = device.pick (1000);
    const auto look = [&] (const char* what, const juce::String& otherwise)
    { return colour (device.look (what, otherwise)); };
    const auto ink = device.look ("rackink", device.look ("ink", "e8e6df"));

    Panel panel ("rack", 750, (int) height);
    auto& canvas = panel.canvas;
    const Area body (1, 1, width - 2, height - 3);
    const auto cover = canvas.shape (roundedRectangle (body, 3));
    const auto tint = look ("rackcolour", device.look ("colour", "26282c"));
    layCase (canvas, cover, 1.8f, 1.4f,
             makeFinish (device.look ("rackfinish", "brushed"), { canvas, body, tint, tint, seed }), 0.18f);
    const auto style = device.look ("rackstyle", "plain");
    // Gives the area a height at last, from 7 down to 10 above the lower end, and 8 more on either
    // side.
    const auto onFront = [height] (Area part) { return part.withY (7).withHeight (height - 17).expanded (8, 0); };
    // The "half" style takes the whole width, so its border stays in place even when few controls
    // stand at the right.
    layAccent (canvas, cover, style, body, onFront (style == "half" ? whole : room), rows, device,
               look ("racksecond", "17181b"));
    if (controls.size() <= few)
        layPicture (canvas, cover, device, body.withLeft (whole.getX() + 4).withRight (room.getX() - 12), ink);
    for (const auto x : { 15.0f, width - 15 })
        for (const auto y : { 17.0f, height - 19 })
            layEar (canvas, { x, y });

    const auto subtitle = device.look ("subtitle", {});
    // The name moves up to make room for what follows below it. At a height of 96 it is centred at
    // 47 alone, and at 19 with both subtitle and displays.
    const auto middle = height / 2 - (subtitle.isEmpty() ? 1 : 7) - (device.displays.empty() ? 0 : 22);
    auto name = setLine (device.look ("word", device.name), letteringFont (device.look ("font", "plain")),
                         std::min (26.0f, device.look ("size", "26").getFloatValue()));
    // Shrinks only names wider than 148, in both directions alike. An empty name has no width and
    // is not divided by.
    if (const auto bounds = name.getBounds(); bounds.getWidth() > 148)
        name.applyTransform (juce::AffineTransform::scale (148 / bounds.getWidth()));
    // Measured again, because scaling about the origin also moves the name.
    const auto bounds = name.getBounds();
    name.applyTransform (juce::AffineTransform::translation (42 - bounds.getX(), middle - bounds.getCentreY()));
    canvas.ink (canvas.shape (name), colour (readableInk (canvas, { name.getBounds() }, ink, 3)), 0.95f);
    if (subtitle.isNotEmpty())
    {
        const auto line = placeLine (setSubtitle (subtitle, 148), 42.5f, middle + 23.5f, 0);
        canvas.ink (canvas.shape (line), colour (readableInk (canvas, { line.getBounds() }, ink, 6)), 0.95f);
    }

    // There is room for two displays; further ones are left out.
    panel.addDisplays (device, { 40, middle + 32, 148, 0 }, std::min (2, (int) device.displays.size()));

    const Place power (width - 52, height / 2 - 7);
    if (device.canBeSwitched())
    {
        panel.addLamp (power.translated (0, -16), device.look ("lamp", "green"), false, "MODULE_ENABLE");
        panel.addPush (power.translated (0, 12));
    }
    // Comes after the accent and the picture, so that the controls lie on top of them.
    placeControls (panel, device, controls, room.withY (rows > 1 ? 7.0f : 8.0f), device.look ("controlink", ink));
    panel.write (gallery, true);
}
