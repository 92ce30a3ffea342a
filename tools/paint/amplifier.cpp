#include "paint/faces.h"
#include "paint/finish.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/panel.h"
#include "paint/prints.h"

namespace
{
// The last 10 of 750 lie below the scroll bar.
constexpr float width = 740;

juce::Path rounded (Area area, float corner)
{
    juce::Path path;
    path.addRoundedRectangle (area, corner);
    return path;
}

/** How the front is built. */
struct Front
{
    const char* name;
    float height;
    Area plate; ///< with the controls
    Area cloth; ///< empty when the plate is all there is
    Area logo;
};
const std::array fronts{
    Front{ "classic", 236, { 22, 132, 696, 82 }, { 18, 15, 704, 203 }, { 150, 30, 440, 86 } },
    Front{ "top", 244, { 22, 19, 696, 82 }, { 18, 15, 704, 211 }, { 40, 122, 300, 80 } },
    Front{ "slim", 152, { 22, 54, 696, 80 }, { 18, 14, 704, 122 }, { 250, 16, 240, 36 } },
    Front{ "steel", 190, { 14, 12, 712, 164 }, {}, { 40, 24, 420, 58 } },
};

const Front& findFront (const juce::String& name)
{
    for (const auto& front : fronts)
        if (name == front.name)
            return front;
    return fronts.front();
}

/** Metal or plastic caps over the corners of a box that travels. */
void layCorner (Canvas& canvas, Place corner, Place inwards, Rgb colour)
{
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

/** The name in letters that stand on the cloth. */
void layLogo (Canvas& canvas, const Device& device, Area area)
{
    auto size = device.look ("size", "58").getFloatValue();
    auto letters = setLine (device.look ("word", device.name), letteringFont (device.look ("font", "brush")), size);
    const auto bounds = letters.getBounds();
    const auto factor = std::min ({ 1.0f, area.getWidth() / bounds.getWidth(), area.getHeight() / bounds.getHeight() });
    letters.applyTransform (juce::AffineTransform::scale (factor));
    size *= factor;
    const auto inPlace = letters.getBounds();
    letters.applyTransform (juce::AffineTransform::translation (area.getCentre() - inPlace.getCentre()));

    const auto tint = colour (device.look ("logo", "e9dcc0"));
    const auto metal = device.look ("logometal", "0.55").getFloatValue();
    const auto cover = canvas.shape (letters);
    canvas.standOn (cover, 5);
    canvas.lay (cover, cover.rounded (0.032f * size + 0.6f, 0.035f * size + 0.7f).blurred (0.2f),
                { tint, metal, 0.22f });
}

/** A row of knobs and switches, as far apart as the room allows. */
void placeRow (Panel& panel, const Device& device, const std::vector<const Control*>& controls, float from, float to,
               float y, const juce::String& ink)
{
    const auto widthOf = [] (const Control& control) { return control.isSwitch() ? 0.72f : 1.0f; };
    float total = 0;
    for (const auto* control : controls)
        total += widthOf (*control);
    const auto step = std::min (104.0f, (to - from) / total);
    const auto size = step < 50 ? 40 : 56;
    auto x = (from + to - step * total) / 2;
    for (const auto* control : controls)
    {
        const Place at (x + step * widthOf (*control) / 2, y);
        x += step * widthOf (*control);
        if (control->isSwitch())
            panel.addBat (*control, at.translated (0, 1));
        else
            panel.addKnob (*control, at, size, device.look ("knob", "Pointer"), device.look ("scale", "Ticks"), ink);
        panel.addLabel (control->label.toUpperCase(), { at.x, y + 29 }, 10, ink);
    }
}
} // namespace

void paintAmplifier (Gallery& gallery, const Device& device)
{
    const auto& front = findFront (device.look ("front", "classic"));
    const auto seed = device.pick (1000);
    Panel panel ("rack", 750, (int) front.height);
    auto& canvas = panel.canvas;
    const auto body = colour (device.look ("colour", "1b1b1c"));
    const auto ink = device.look ("ink", "1a1410");

    // The box and its covering.
    const Area box (0, 0, width, front.height - 2);
    const auto cover = canvas.shape (rounded (box, 10));
    const auto covering = device.look ("covering", "tolex");
    layCase (canvas, cover, 8, 7,
             makeFinish (covering, { canvas, box, body, colour (device.look ("thread", "6b4a24")), seed }), 0.06f);
    if (const auto corners = device.look ("corners", ""); corners.isNotEmpty())
        for (const auto x : { box.getX(), box.getRight() })
            for (const auto y : { box.getY(), box.getBottom() })
                layCorner (canvas, { x, y }, { x > 0 ? -1.0f : 1.0f, y > 0 ? -1.0f : 1.0f }, colour (corners));

    if (!front.cloth.isEmpty())
    {
        const auto opening = canvas.shape (rounded (front.cloth, 5));
        const auto cloth = makeFinish (device.look ("cloth", "lattice"),
                                       { canvas, front.cloth, colour (device.look ("cloth1", "4a2f16")),
                                         colour (device.look ("cloth2", "a9803f")), seed + 1 });
        layCase (canvas, opening, 0.1f, 0, cloth, 0.05f);
        // It lies deep in the box.
        const auto& hole = front.cloth;
        canvas.ink (canvas.field (hole).fill (
                        [&] (float x, float y)
                        {
                            const auto above = std::exp (-(y - hole.getY()) / 9),
                                       left = std::exp (-(x - hole.getX()) / 6);
                            const auto right = std::exp (-(hole.getRight() - x) / 5),
                                       below = std::exp (-(hole.getBottom() - y) / 4);
                            return std::min (0.85f, 0.8f * above + 0.5f * left + 0.45f * right + 0.4f * below) *
                                   opening.at ((int) (x * canvas.scale), (int) (y * canvas.scale));
                        }),
                    {});
        if (const auto piping = device.look ("piping", "cdb06c"); piping != "none")
        {
            const auto cord = canvas.line (rounded (front.cloth.expanded (1.5f), 6.5f), 3.6f);
            canvas.standOn (cord, 2);
            canvas.lay (cord, cord.rounded (1.8f, 1.7f), { colour (piping), 0.55f, 0.25f });
        }
    }

    // The plate with the controls.
    const auto& plate = front.plate;
    const auto metal = canvas.shape (rounded (plate, 3));
    canvas.standOn (metal, 3);
    layCase (canvas, metal, 1.2f, 0.9f,
             makeFinish (device.look ("plate", "brushed"),
                         { canvas, plate, colour (device.look ("platecolour", "cfd2d4")), {}, seed + 2 }),
             0.35f);
    if (device.look ("print", "none") != "none")
        layPrint (canvas, metal, device.look ("print", "none"), { plate, front.logo, (float) seed },
                  colour (device.look ("accent", ink)), colour (device.look ("second", ink)));
    layLogo (canvas, device, front.logo);

    const auto row = plate.getBottom() - 46;
    for (const auto x : { plate.getX() + 9, plate.getRight() - 9 })
        for (const auto y : { row - 22, row + 30 })
            layScrew (canvas, { x, y }, 2.9f, x + y);

    panel.addLamp ({ plate.getRight() - 74, row }, device.look ("lamp", "red"), true, "MODULE_ENABLE");
    panel.addPower ({ plate.getRight() - 34, row });
    panel.addLabel ("POWER", { plate.getRight() - 54, row + 29 }, 10, ink);

    std::vector<const Control*> controls;
    for (const auto& control : device.controls)
        controls.push_back (&control);
    placeRow (panel, device, controls, plate.getX() + 20, plate.getRight() - 104, row, ink);
    panel.write (gallery, true);
}
