#include "paint/faces.h"
#include "paint/finish.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/panel.h"
#include "paint/prints.h"

namespace
{
constexpr float height = 288;

/** The case inside its panel; the rest is for the shadow. */
Area caseOf (float width) { return { 6, 3, width - 12, 275 }; }

/** One row of knobs. */
struct Row
{
    int knobs;
    float y;
    int width; ///< of a knob's frame
};

/** How a number of knobs is laid out on a pedal. */
std::vector<Row> rowsFor (int knobs)
{
    switch (knobs)
    {
        case 0:
            return {};
        case 1:
            return { { 1, 66, 88 } };
        case 2:
            return { { 2, 54, 56 } };
        case 3:
            return { { 3, 50, 56 } };
        case 4:
            return { { 4, 46, 40 } };
        case 5:
            return { { 3, 38, 40 }, { 2, 86, 40 } };
        case 6:
            return { { 3, 38, 40 }, { 3, 86, 40 } };
        default:
            return { { (knobs + 1) / 2, 38, 40 }, { knobs / 2, 86, 40 } };
    }
}

struct Plan
{
    std::vector<const Control*> knobs, switches;
    std::vector<Row> rows;
    float width = 158;
};

Plan makePlan (const Device& device)
{
    Plan plan;
    for (const auto& control : device.controls)
        (control.isSwitch() ? plan.switches : plan.knobs).push_back (&control);
    plan.rows = rowsFor ((int) plan.knobs.size());
    const auto most = plan.rows.empty() ? 0 : plan.rows.front().knobs;
    const auto isRow = plan.rows.size() == 1;
    plan.width = std::max (158.0f, 20 + (float) most * (isRow && most > 3 ? 46.0f : 44.0f));
    if (plan.switches.size() > 2)
        plan.width = std::max (plan.width, 70 + 46 * (float) plan.switches.size());
    return plan;
}
} // namespace

void paintPedal (Gallery& gallery, const Device& device)
{
    const auto plan = makePlan (device);
    const auto seed = device.pick (1000);
    const auto body = colour (device.look ("colour", "5a5d63"));
    const auto inkName = device.look ("ink", "f4efe2");
    const auto ink = colour (inkName), accent = colour (device.look ("accent", inkName));
    const auto box = caseOf (plan.width);
    const auto middle = box.getCentreX();

    Panel panel ("pedal", (int) plan.width, (int) height);
    auto& canvas = panel.canvas;
    juce::Path outline;
    outline.addRoundedRectangle (box, device.look ("corner", "8").getFloatValue());
    const auto cover = canvas.shape (outline);
    canvas.shadow (cover, 4, 3, 0.55f);
    canvas.shadow (cover, 1, 0.8f, 0.4f);
    layCase (canvas, cover, 5.5f, 5, makeFinish (device.look ("finish", "lacquer"), { canvas, box, body, body, seed }),
             0.12f);

    // Knobs with their labels take the upper part, the name the middle, the switch the lower one.
    const auto twoRows = plan.rows.size() > 1;
    const auto nameTop = plan.rows.empty() ? 60.0f : plan.rows.back().y + (float) plan.rows.back().width * 0.42f + 24;
    const Area name (box.getX() + 10, nameTop, box.getWidth() - 20, twoRows ? 46.0f : 184 - nameTop);
    layPrint (canvas, cover, device.look ("print", "none"), { box, name, (float) seed * 0.01f }, accent,
              colour (device.look ("second", inkName)));

    const auto word = device.look ("word", device.name), subtitle = device.look ("subtitle", {});
    auto size = device.look ("size", "34").getFloatValue();
    auto lettering = setLine (word, letteringFont (device.look ("font", "plain")), size);
    if (const auto room = name.getWidth() - 4; lettering.getBounds().getWidth() > room)
    {
        const auto factor = room / lettering.getBounds().getWidth();
        lettering.applyTransform (juce::AffineTransform::scale (factor));
        size *= factor;
    }
    const auto baseline = name.getCentreY() + size * (subtitle.isEmpty() ? 0.33f : 0.16f);
    lettering = placeLine (lettering, middle, baseline);
    const auto tilt = juce::degreesToRadians (device.look ("tilt", "0").getFloatValue());
    lettering.applyTransform (juce::AffineTransform::rotation (tilt, middle, baseline - size / 3));
    canvas.ink (canvas.shape (lettering), ink, 0.96f);
    if (subtitle.isNotEmpty())
        canvas.ink (canvas.shape (
                        placeLine (setLine (subtitle.toUpperCase(), "Inter-Bold", 7.4f, 1.7f), middle, baseline + 17)),
                    ink, 0.94f);

    constexpr float inset = 9;
    for (const auto x : { box.getX() + inset, box.getRight() - inset })
        for (const auto y : { box.getY() + inset, box.getBottom() - inset })
            layScrew (canvas, { x, y }, 3.1f, x * 1.7f + y);

    panel.addLamp ({ middle, 203 }, device.look ("lamp", "red"), false, "MODULE_ENABLE");
    panel.addFootswitch (moduleSwitch(), { middle, 240 });

    const auto look = device.look ("knob", "Skirt"), scale = device.look ("scale", "none");
    size_t next = 0;
    for (const auto& row : plan.rows)
        for (int i = 0; i < row.knobs; ++i)
        {
            const auto& control = *plan.knobs[next++];
            const auto step = std::min ((box.getWidth() - 6) / (float) row.knobs, 62.0f);
            const Place at (middle + ((float) i - (float) (row.knobs - 1) / 2) * step, row.y);
            panel.addKnob (control, at, row.width, look, scale, inkName);
            panel.addLabel (control.label.toUpperCase(), { at.x, at.y + (float) row.width * 0.42f }, 9.6f, inkName);
        }
    for (size_t i = 0; i < plan.switches.size(); ++i)
    {
        const auto& control = *plan.switches[i];
        const auto side = i % 2 == 0 ? -1.0f : 1.0f;
        const Place at (middle + side * (44.0f + 40 * (float) (i / 2)), 212);
        panel.addBat (control, at);
        panel.addLabel (control.label.toUpperCase(), { at.x, at.y + 22 }, 9.6f, inkName);
    }
    panel.write (gallery, false);
}
