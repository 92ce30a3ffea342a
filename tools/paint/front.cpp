#include "paint/front.h"

#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/prints.h"

namespace
{
constexpr float labelSize = 10, rowHeight = 76;

/** The room that a control needs: that of its knob or of its label. */
float roomFor (const Control& control)
{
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
                        const auto above = std::exp (-(y - hole.getY()) / 9), left = std::exp (-(x - hole.getX()) / 6);
                        const auto right = std::exp (-(hole.getRight() - x) / 5);
                        const auto below = std::exp (-(hole.getBottom() - y) / 4);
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
    const auto factor = std::min ({ 1.0f, area.getWidth() / bounds.getWidth(), area.getHeight() / bounds.getHeight() });
    letters.applyTransform (juce::AffineTransform::scale (factor));
    size *= factor;
    bounds = letters.getBounds();
    letters.applyTransform (juce::AffineTransform::translation (
        area.getX() + justified * (area.getWidth() - bounds.getWidth()) - bounds.getX(),
        area.getCentreY() - bounds.getCentreY()));

    // Cast letters with a polished rim; their faces are a little arched, so the light of the room runs over them.
    const auto cover = canvas.shape (letters);
    const auto tint = colour (device.look ("logo", "e9dcc0"));
    const auto metal = device.look ("logometal", "0.4").getFloatValue();
    const auto middle = letters.getBounds().getCentreY();
    auto height = cover.rounded (0.026f * size + 0.5f, 0.030f * size + 0.6f).blurred (0.2f);
    height.add (canvas.field (letters.getBounds().expanded (2))
                    .fill ([&] (float, float y) { return -0.30f * (y - middle) * (y - middle) / size; }));
    canvas.standOn (cover, 0.085f * size);
    canvas.lay (cover, height, { tint * 1.1f, metal, 0.16f, 1, 0, 0.12f });
}

int rowsOfControls (const std::vector<const Control*>& controls, float width)
{
    return roomFor (controls) > width ? 2 : 1;
}

void placeControls (Panel& panel, const Device& device, const std::vector<const Control*>& controls, Area area,
                    const juce::String& ink)
{
    const auto rows = rowsOfControls (controls, area.getWidth());
    const auto inFirst = (controls.size() + (size_t) rows - 1) / (size_t) rows;
    for (int row = 0; row < rows; ++row)
    {
        const std::vector<const Control*> inRow (controls.begin() + (row == 0 ? 0 : (int) inFirst),
                                                 row == rows - 1 ? controls.end() : controls.begin() + (int) inFirst);
        // Equally far apart if there is room, else as close as their labels allow.
        float widest = 0;
        for (const auto* control : inRow)
            widest = std::max (widest, roomFor (*control));
        const auto count = (float) inRow.size();
        const auto even = std::min (104.0f, area.getWidth() / count),
                   spare = (area.getWidth() - roomFor (inRow)) / count;
        const auto isEven = even >= widest;
        const auto size = (isEven ? even : area.getWidth() / count) < 54 ? 40 : 56;
        const auto y = area.getY() + rowHeight * (float) row + 34;
        auto x = isEven ? area.getCentreX() - even * count / 2 : area.getX();
        for (const auto* control : inRow)
        {
            const auto room = isEven ? even : roomFor (*control) + spare;
            const Place at (x + room / 2, y);
            x += room;
            if (control->isSwitch())
                panel.addSwitch (*control, at.translated (0, 1));
            else
                panel.addKnob (*control, at, size, device.look ("knob", "Pointer"), device.look ("scale", "Ticks"),
                               ink);
            panel.addLabel (control->label.toUpperCase(), { at.x, y + 28 }, labelSize, ink);
        }
    }
}
