/*
 * Paints the front of an amplifier from the looks that a device asks for. The controls come first:
 * the number of rows they need decides the height of the front, and makeFront shares that height
 * out between cloth, plate and name. paintAmplifier then lays case, caps, cloth, plate and print
 * from back to front on one canvas, and puts displays, name, lamp and controls on top. The areas
 * for name and controls shrink or move on the way, so the order of the steps matters.
 */
#include "paint/contrast.h"
#include "paint/faces.h"
#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/prints.h"

#include <iostream>

namespace
{
// The last 10 of 750 lie below the scroll bar.
constexpr float width = 740;

/** How the front is built. */
struct Front
{
    float height;
    // Empty on a steel front, which has no cloth; paintAmplifier then skips cloth and piping.
    Area hole;  ///< in the covering
    Area plate; ///< with the controls
    Area logo;  ///< where the name stands
};

Front makeFront (const juce::String& kind, int rows)
{
    const auto plateHeight = heightOfRows (rows);
    const auto make = [&] (float height, float plateTop, Area logo) -> Front {
        return { height, { 18, 15, width - 36, height - 33 }, { 22, plateTop, width - 44, plateHeight }, logo };
    };

    // Where each channel has knobs of its own there is room for nothing but a steel front.
    if (kind == "steel" || rows > 2)
    {
        const auto logo = rows > 2 ? Area (36, 18, 300, 20) : Area (44, 24, 380, 44);
        const auto height = logo.getBottom() + plateHeight + (rows > 2 ? 12.0f : 24.0f);
        return { height, {}, { 12, 11, width - 24, height - 22 }, logo };
    }
    if (kind == "classic" || kind == "top")
    {
        // The cloth keeps enough room for the name, and no head is higher than 250.
        const auto height = rows == 1 ? 236.0f : 250.0f, cloth = height - 41 - plateHeight;
        // Cloth of 100 leaves a margin of 14 and a name 72 high, cloth of 50 a margin of 10 and a
        // name 30 high; the name gets at least three fifths of the cloth.
        const auto margin = std::min (14.0f, 0.2f * cloth);
        return kind == "top" ? make (height, 19, { 44, 19 + plateHeight + margin, 360, cloth - 2 * margin })
                             : make (height, 19 + cloth, { 140, 17 + margin, width - 280, cloth - 2 * margin });
    }
    if (kind == "slim")
        return make (90 + plateHeight, 68, { 240, 27, width - 480, 30 });
    // Ends the whole program, so nothing after it is painted. With more than two rows the kind
    // isn't looked at, and steel is taken.
    std::cerr << "There is no front \"" << kind << "\", but these: classic slim steel top\n";
    std::exit (1);
}

/** Metal or plastic caps over the corners of a box that travels. */
void layCorner (Canvas& canvas, Place corner, Place inwards, Rgb colour)
{
    // inwards holds 1 or -1 for each axis and turns the same cap into all four corners; at the
    // lower right it is (-1, -1).
    constexpr float size = 24;
    juce::Path cap;
    cap.startNewSubPath (corner);
    cap.lineTo (corner + Place (inwards.x * size, 0));
    cap.quadraticTo (corner + Place (inwards.x * size * 0.55f, inwards.y * size * 0.55f),
                     corner + Place (0, inwards.y * size));
    cap.closeSubPath();
    const auto cover = canvas.shape (cap);
    canvas.standOn (cover, 2);
    canvas.lay (cover, cover.rounded (3.5f, 2.6f), { colour, 0.6f, 0.28f });
    layScrew (canvas, corner + Place (inwards.x * 8, inwards.y * 8), 2.2f, corner.x);
}
} // namespace

void paintAmplifier (Gallery& gallery, const Device& device)
{
    std::vector<const Control*> controls;
    for (const auto& control : device.controls)
        controls.push_back (&control);
    constexpr float roomForPower = 124;
    // 740 - 44 - 124 = 572 is just what the trimming by 18 and 106 below leaves of a plate that is
    // width - 44 wide; a steel plate leaves 592. Counting with more room than the controls get
    // could give fewer rows than they need, and a front that is too low.
    const auto rows = rowsOfControls (controls, width - 44 - roomForPower);
    const auto front = makeFront (device.look ("front", "classic"), rows);
    const auto seed = device.pick (1000);
    const auto look = [&] (const char* what, const char* otherwise) { return colour (device.look (what, otherwise)); };

    Panel panel ("rack", 750, (int) front.height);
    auto& canvas = panel.canvas;
    const Area box (0, 0, width, front.height - 2);
    const auto cover = canvas.shape (roundedRectangle (box, 10));
    layCase (canvas, cover, 8, 7,
             makeFinish (device.look ("covering", "tolex"),
                         { canvas, box, look ("colour", "1b1b1c"), look ("thread", "6b4a24"), seed }),
             0.06f);
    if (device.look ("corners", {}).isNotEmpty())
        for (const auto x : { box.getX(), box.getRight() })
            for (const auto y : { box.getY(), box.getBottom() })
                layCorner (canvas, { x, y }, { x > 0 ? -1.0f : 1.0f, y > 0 ? -1.0f : 1.0f }, look ("corners", ""));

    if (!front.hole.isEmpty())
    {
        const auto opening = canvas.shape (roundedRectangle (front.hole, 5));
        layCase (canvas, opening, 0.1f, 0,
                 makeFinish (device.look ("cloth", "lattice"),
                             { canvas, front.hole, look ("cloth1", "4a2f16"), look ("cloth2", "a9803f"), seed + 1 }),
                 0.05f);
        shadeHole (canvas, opening, front.hole);
        // No piping named means the usual cord; only "none" leaves it out.
        if (device.look ("piping", {}) != "none")
        {
            const auto cord = canvas.line (roundedRectangle (front.hole.expanded (1.5f), 6.5f), 3.6f);
            canvas.standOn (cord, 2);
            canvas.lay (cord, cord.rounded (1.8f, 1.7f), { look ("piping", "cdb06c"), 0.55f, 0.25f });
        }
    }

    const auto& plate = front.plate;
    const auto ink = device.look ("ink", "1a1410");
    const auto metal = canvas.shape (roundedRectangle (plate, 3));
    canvas.standOn (metal, 3);
    layCase (
        canvas, metal, 1.2f, 0.9f,
        makeFinish (device.look ("plate", "brushed"), { canvas, plate, look ("platecolour", "cfd2d4"), {}, seed + 2 }),
        0.15f);
    layPrint (canvas, metal, device.look ("print", "none"), { plate, front.logo, plate.getY(), (float) seed },
              colour (device.look ("accent", ink)), colour (device.look ("second", ink)));
    // The controls stand at the lower end of the plate, since on steel the name can have its place
    // above them. On the other fronts the plate is just as high as the rows.
    auto controlRows = plate.withTop (plate.getBottom() - heightOfRows (rows) - (rows > 2 ? 2.0f : 0.0f))
                           .withTrimmedLeft (18)
                           .withTrimmedRight (roomForPower - 18);
    auto power = controlRows.getCentreY() - 7;
    auto logo = front.logo;
    if (rows > 2)
    {
        // Later channels have fewer knobs: beside them the name may have more room than above all.
        const auto end = endOfRows (controls, controlRows, 2) + 10;
        const auto isBeside = plate.getRight() - end > 180;
        if (isBeside)
        {
            // With the name beside them the rows need no room above and go to the middle. Power
            // and name are reckoned from the new place, so they have to follow.
            controlRows = controlRows.withY (plate.getCentreY() - heightOfRows (rows) / 2);
            power = controlRows.getY() + 0.85f * closeRow;
            logo = { end + 10, controlRows.getY() + 2 * closeRow + 9, plate.getRight() - 30 - end,
                     closeRow * (float) (rows - 2) - 20 };
        }
        // Every other channel lies on a lighter band.
        for (int row = 0; row < rows; row += 2)
        {
            // With the name beside the rows, bands from the third row on stop where the knobs end,
            // so that they don't run under it.
            const auto band = controlRows.withY (controlRows.getY() + closeRow * (float) row).withHeight (closeRow);
            canvas.ink (canvas.shape (roundedRectangle (isBeside && row > 1 ? band.withRight (end) : band, 4)),
                        colour (ink), 0.02f);
        }
    }
    if (const auto count = (int) device.displays.size(); count > 0)
    {
        // Below the name, or beside it where two rows of knobs leave little cloth.
        const auto isLow = logo.getHeight() < 50;
        if (isLow)
            logo = logo.withLeft (44).withRight (width - 44);
        // Takes the strip for the displays away from logo, so the name has to be laid after this.
        // In a high area one display gets 230, and two get 450 rather than 460.
        const auto displays =
            isLow ? logo.removeFromRight (380).withSizeKeepingCentre (380, 17)
                  : logo.removeFromBottom (25).withSizeKeepingCentre ((float) std::min (230 * count, 450), 17);
        panel.addDisplays (device, displays, count);
    }
    layLogo (canvas, device, logo, 58, logo.getX() < 100 ? 0.0f : 0.5f);
    for (const auto x : { plate.getX() + 9, plate.getRight() - 9 })
        for (const auto y : { plate.getY() + 13, plate.getBottom() - 13 })
            layScrew (canvas, { x, y }, 2.9f, x + y);

    panel.addLamp ({ plate.getRight() - 76, power }, device.look ("lamp", "red"), true, "MODULE_ENABLE");
    panel.addPower ({ plate.getRight() - 36, power });
    // Halfway between the lamp, 76 from the plate's right edge, and the power control at 36.
    const Place label (plate.getRight() - 56, power + 28);
    // Hands back the ink in which POWER is printed, so that label has to wait for the controls.
    const auto readable = placeControls (panel, device, controls, controlRows,
                                         readableInk (canvas, { areaOfLabel ("POWER", label, 10) }, ink));
    panel.addLabel ("POWER", label, 10, readable);
    panel.write (gallery, true);
}
