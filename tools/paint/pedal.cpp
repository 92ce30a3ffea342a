/*
 * Lays out and paints a pedal from the description of a device. First a plan is made with numbers
 * alone: the width of the case, the rows of knobs, the room for the name and the places of the
 * switches. Then the body is painted by that plan, and the ink that can be read on it is handed on
 * to the knobs and switches. The order matters, because the inks are chosen by looking at what is
 * already on the canvas. The plan points into the device, which has to live as long as the plan
 * does.
 */
#include "paint/contrast.h"
#include "paint/faces.h"
#include "paint/finish.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/panel.h"
#include "paint/prints.h"

#include <iostream>

namespace
{
// The case starts at 3 and is 275 high, so 10 units are left below it for the shadow.
constexpr float height = 288;

/** The case inside its panel; the rest is for the shadow. */
Area caseOf (float width) { return { 6, 3, width - 12, 275 }; }

/** The outline of a case, seen from above. */
juce::Path outlineOf (const juce::String& shape, Area box)
{
    juce::Path path;
    const auto left = box.getX(), right = box.getRight(), top = box.getY(), bottom = box.getBottom(),
               middle = box.getCentreX();
    if (shape == "box")
        path.addRoundedRectangle (box, 8);
    else if (shape == "soap")
        path.addRoundedRectangle (box, 26);
    else if (shape == "cut")
    {
        // The corners sawn off.
        constexpr float corner = 17;
        // Goes around the eight corners clockwise, then takes the sharpness off each with a radius
        // of 3.
        path.startNewSubPath (left + corner, top);
        for (const auto& point :
             { Place (right - corner, top), Place (right, top + corner), Place (right, bottom - corner),
               Place (right - corner, bottom), Place (left + corner, bottom), Place (left, bottom - corner),
               Place (left, top + corner) })
            path.lineTo (point);
        path.closeSubPath();
        path = path.createPathWithRoundedCorners (3);
    }
    else if (shape == "wedge" || shape == "shoulders" || shape == "waist")
    {
        // Narrower at the top, rounded like a bottle, or drawn in at the middle.
        const auto in = shape == "wedge" ? 13.0f : 0.0f, waist = shape == "waist" ? 9.0f : 0.0f;
        // Three shapes share one path, and the numbers that a shape doesn't need are zero: in
        // moves the upper corners inwards, waist draws in the sides, and round is the size of the
        // upper corners.
        const auto round = shape == "shoulders" ? 46.0f : 9.0f;
        path.startNewSubPath (left + in + round, top);
        path.lineTo (right - in - round, top);
        path.quadraticTo (right - in, top, right - in, top + round);
        // Both handles of a waist lie 12.6 inside the edge, which draws the side in by about 9.5
        // at its deepest. For a wedge they lie at 7.8 and 3.9, on the way from 13 at the top to 0
        // at the bottom.
        path.cubicTo (right - waist * 1.4f - in * 0.6f, box.getCentreY() - 40, right - waist * 1.4f - in * 0.3f,
                      box.getCentreY() + 40, right, bottom - 9);
        path.quadraticTo (right, bottom, right - 9, bottom);
        path.lineTo (left + 9, bottom);
        path.quadraticTo (left, bottom, left, bottom - 9);
        // The left side is the mirror of the right one, but is drawn upwards, so its handles come
        // in the opposite order.
        path.cubicTo (left + waist * 1.4f + in * 0.3f, box.getCentreY() + 40, left + waist * 1.4f + in * 0.6f,
                      box.getCentreY() - 40, left + in, top + round);
        path.quadraticTo (left + in, top, left + in + round, top);
        path.closeSubPath();
    }
    else if (shape == "arch")
    {
        path.startNewSubPath (left, bottom - 8);
        path.lineTo (left, top + 34);
        path.quadraticTo (left + 4, top, middle, top);
        path.quadraticTo (right - 4, top, right, top + 34);
        path.lineTo (right, bottom - 8);
        path.quadraticTo (right, bottom, right - 8, bottom);
        path.lineTo (left + 8, bottom);
        path.quadraticTo (left, bottom, left, bottom - 8);
        path.closeSubPath();
    }
    else
    {
        // A wrong name in a device ends the whole run with an error, so no pedal is painted in
        // some other shape instead.
        std::cerr << "There is no shape \"" << shape << "\", but these: arch box cut shoulders soap waist wedge\n";
        std::exit (1);
    }
    return path;
}

// The plan measures with this size and the labels are written in it; two different sizes would
// break the spacing.
constexpr float labelSize = 9.6f;

/** One row of knobs, all equally far apart. */
struct Row
{
    std::vector<const Control*> knobs;
    // One of 88, 56 and 40, as makeRows chooses it; the numbers below are made for these three.
    int size; ///< of a knob's frame

    // Measured in capitals, because that is how the label is written.
    static float widthOf (const Control& control) { return widthOfLabel (control.label.toUpperCase(), labelSize); }
    float leastStep() const { return size == 56 ? 47.0f : 40.0f; }
    // Room for the frame and the label under it: with a knob of 56 the label starts about 47 below
    // the top of the row and ends near 57, within 66.
    float height() const { return size == 88 ? 98.0f : size == 56 ? 66.0f : 50.0f; }

    /** So far apart that their labels don't touch. */
    float step() const
    {
        // Two neighbours need half of each label and 7 between them: labels of 50 and 60 ask for
        // 62, which then holds for the whole row.
        auto result = leastStep();
        for (size_t i = 1; i < knobs.size(); ++i)
            result = std::max (result, (widthOf (*knobs[i - 1]) + widthOf (*knobs[i])) / 2 + 7);
        return result;
    }
    float widthWith (float step) const
    {
        // Half a knob or half a label sticks out at either end; the widest of them counts for
        // both. The row must have at least one knob.
        const auto ends = std::max ({ leastStep(), widthOf (*knobs.front()), widthOf (*knobs.back()) });
        return step * (float) (knobs.size() - 1) + ends;
    }
};

/** Up to three large knobs stand in one row, four on a wide case; more are smaller and stand in two. */
std::vector<Row> makeRows (const std::vector<const Control*>& knobs, bool isWide)
{
    // With a footswitch beside its own the case is wide, and four knobs still fit in one row.
    const auto count = knobs.size();
    if (count == 0)
        return {};
    if (count <= (isWide ? 4 : 3))
        return { { knobs, count == 1 ? 88 : 56 } };
    // An odd one goes to the upper row: five knobs become three and two. There are at least four
    // here, so neither row is empty.
    const auto half = knobs.begin() + (std::ptrdiff_t) ((count + 1) / 2);
    return { { { knobs.begin(), half }, 40 }, { { half, knobs.end() }, 40 } };
}

/** A bat or a second footswitch, and where it stands. */
struct Switch
{
    // Points into the controls of the device.
    const Control* control;
    Place at;

    bool isFoot() const { return control->look == "footswitch"; }
    juce::String text() const { return control->label.toUpperCase(); }
    Place label() const { return at.translated (0, isFoot() ? 21.0f : 22.0f); }
};

/** Where everything is. The switch that takes the boot is at the bottom; above it stand the knobs and the name, one or
    the other on top. */
struct Plan
{
    explicit Plan (const Device& device);

    float width = 158;
    std::vector<Row> rows;
    float apart = 0; ///< the knobs of a row
    float knobsTop = 0;
    Area box, name;
    float calm = 0; ///< where the last letters end
    std::vector<Switch> switches;
    Place foot; ///< the module's own switch
};

Plan::Plan (const Device& device)
{
    std::vector<const Control*> knobs, feet, bats;
    // The order within the device is kept in each of the three lists, and so decides who stands
    // where.
    for (const auto& control : device.controls)
        (!control.isSwitch() ? knobs : control.look == "footswitch" ? feet : bats).push_back (&control);

    rows = makeRows (knobs, !feet.empty());
    // Each further pair of bats takes 92 more: three or four of them make the case 258 wide.
    if (bats.size() > 2)
        width = 74 + 92 * (float) ((bats.size() + 1) / 2); // one of a pair stands on either side
    if (!feet.empty())
        width = 216;
    // Both rows take the larger step, so that the labels of neither touch.
    for (const auto& row : rows)
        apart = std::max (apart, row.step());
    const auto margins = device.look ("print", {}) == "frame" ? 38.0f : 26.0f; // labels stay inside a frame
    // Long labels can widen the case beyond what the switches ask for, but don't make it narrower.
    for (const auto& row : rows)
        width = std::max (width, std::ceil (row.widthWith (apart)) + margins);
    box = caseOf (width);

    // What the case leaves over goes between the knobs.
    auto widest = rows.size() == 1 ? 62.0f : 56.0f;
    // Shares the spare width among the knobs, up to 62 or 56. Two knobs with short labels on a
    // case of 158 need steps of 47 and have 34 to spare, which would make 64, so they get 62. The
    // row with the least to spare decides.
    for (const auto& row : rows)
        widest = std::min (widest,
                           apart + (box.getWidth() + 8 - margins - row.widthWith (apart)) / (float) row.knobs.size());
    // The spare width can come out below zero; the step that the labels need still holds.
    apart = std::max (apart, widest);

    // Displays take a strip at the top, so everything else starts lower.
    const auto top = device.displays.empty() ? 12.0f : 40.0f;
    constexpr float bottom = 190;
    auto free = bottom - top;
    // What remains for the name once the rows have their height.
    for (const auto& row : rows)
        free -= row.height();
    const auto nameFirst = device.look ("order", {}) == "name first";
    // Up to 10 units between the knobs and the edge, given when the name has more than 44. Two
    // rows of small knobs leave 78: the air is 8.5, and the name gets 59.5 after 5 above and 5
    // below.
    const auto air = std::clamp ((free - 44) / 4, 0.0f, 10.0f);
    const auto knobsHeight = bottom - top - free;
    knobsTop = nameFirst ? bottom - knobsHeight - air : top + air;
    name = { box.getX() + 12, nameFirst ? top + 5 : knobsTop + knobsHeight + 5, box.getWidth() - 24, free - air - 10 };
    // Below this line no print has to spare the letters of a name or a knob.
    calm = nameFirst ? bottom : name.getBottom();

    const auto middle = box.getCentreX();
    // Two footswitches have labels, and stand a little higher for them.
    foot = feet.empty() ? Place (middle, 241) : Place (middle - 56, 237);
    // A second footswitch stands as far to the right of the middle as the module's own to the
    // left.
    if (!feet.empty())
        switches.push_back ({ feet.front(), { middle + 56, 237 } });
    for (size_t i = 0; i < bats.size(); ++i)
    {
        // Beside the footswitch, or between two of them.
        const auto side = i % 2 == 0 ? -1.0f : 1.0f;
        // Without a second footswitch the pairs stand 45 and 89 from the middle, on both sides of
        // the foot. Between two footswitches a single bat is in the middle, and a pair is 18 to
        // either side.
        const auto away = feet.empty() ? 45 + 44 * (float) (i / 2) : bats.size() == 1 ? 0.0f : 18.0f;
        switches.push_back ({ bats[i], { middle + side * away, 218 } });
    }
}

/** From a footswitch to its lamp. */
const Place aboveFoot (0, -37);

/** The letters of the name fill the room they get; what the pedal does stands below. */
struct Title
{
    Title (const Device& device, Area room);

    juce::Path name, subtitle;
};

Title::Title (const Device& device, Area room)
{
    const auto text = device.look ("subtitle", {});
    name = setLine (device.look ("word", device.name), letteringFont (device.look ("font", "plain")),
                    device.look ("size", "38").getFloatValue());
    // Shrinks the name to its room but doesn't enlarge it, as the scale ends at 1: letters 200 by
    // 40 in a room of 122 by 30 are scaled by 0.61.
    const auto fit = [this] (float across, float down)
    {
        const auto bounds = name.getBounds();
        name.applyTransform (
            juce::AffineTransform::scale (std::min ({ 1.0f, across / bounds.getWidth(), down / bounds.getHeight() })));
    };

    // Where many knobs leave but a low strip, both stand in one line.
    if (text.isNotEmpty() && room.getHeight() < 36 && room.getWidth() > 220)
    {
        constexpr float gap = 14;
        // The subtitle takes its share first, at most two fifths of the room, and the name is
        // fitted into the rest.
        subtitle = setSubtitle (text, 0.4f * room.getWidth());
        const auto rest = subtitle.getBounds().getWidth() + gap;
        fit (room.getWidth() - rest, room.getHeight());
        const auto bounds = name.getBounds();
        // Name, gap and subtitle are centred as one. Both parts are moved down by the same amount,
        // so they stay on one line.
        const auto left = room.getCentreX() - (bounds.getWidth() + rest) / 2,
                   down = room.getCentreY() - bounds.getCentreY();
        name.applyTransform (juce::AffineTransform::translation (left - bounds.getX(), down));
        subtitle = placeLine (subtitle, left + bounds.getWidth() + gap, down, 0);
        return;
    }

    // Height kept for the subtitle; the name moves up by half of it, so that both together are in
    // the middle of the room.
    const auto below = text.isEmpty() ? 0.0f : 15.0f;
    fit (room.getWidth(), room.getHeight() - below);
    const auto bounds = name.getBounds();
    const auto centre = room.getCentre().translated (0, -below / 2);
    // Moved into place first and then turned around its own middle; the other way round the tilt
    // would shift it. The subtitle below stays level and goes by the height before the tilt.
    name.applyTransform (
        juce::AffineTransform::translation (centre - bounds.getCentre())
            .rotated (juce::degreesToRadians (device.look ("tilt", "0").getFloatValue()), centre.x, centre.y));
    if (text.isNotEmpty())
        subtitle = placeLine (setSubtitle (text, room.getWidth()), centre.x, centre.y + bounds.getHeight() / 2 + 14.5f);
}

/** Says in which ink letters can be read on it. */
juce::String layBody (Canvas& canvas, const Device& device, const Plan& plan)
{
    // Everything the device leaves out has a default; the accent falls back to the ink, and the
    // second colour to the accent.
    const auto shape = device.look ("shape", "box"), wanted = device.look ("ink", "f4efe2"),
               accent = device.look ("accent", wanted);
    const auto tint = colour (device.look ("colour", "5a5d63"));
    const auto cover = canvas.shape (outlineOf (shape, plan.box));
    canvas.shadow (cover, 4, 3, 0.55f);
    canvas.shadow (cover, 1, 0.8f, 0.4f);
    layCase (canvas, cover, 5.5f, 5,
             makeFinish (device.look ("finish", "lacquer"), { canvas, plan.box, tint, tint, device.pick (1000) }),
             0.12f);

    // Judged on the bare case, so it has to come after layCase. It covers the ground from the top
    // down to where the last letters end.
    const auto ink = readableInk (canvas, { plan.box.reduced (14).withBottom (plan.calm) }, wanted);

    const Title title (device, plan.name.reduced (0, 4));
    // The print is told where small letters and hardware will stand, before any of them are there.
    std::vector<Area> labels{ title.subtitle.getBounds() },
        hardware{ Area (16, 16).withCentre (plan.foot + aboveFoot) };
    for (const auto& one : plan.switches)
    {
        labels.push_back (areaOfLabel (one.text(), one.label(), labelSize));
        // A footswitch is listed with the place of its lamp above it, a bat with its own.
        hardware.push_back (one.isFoot() ? Area (16, 16).withCentre (one.at + aboveFoot)
                                         : Area (22, 32).withCentre (one.at));
    }
    layPrint (canvas, cover, device.look ("print", "none"),
              { plan.box, plan.name, plan.calm, (float) device.pick (1000) * 0.01f, labels, hardware }, colour (accent),
              colour (device.look ("second", accent)));
    // Asked again, because the print now lies under the letters. The small subtitle asks for 6
    // where the large name is content with 3.
    canvas.ink (canvas.shape (title.name), colour (readableInk (canvas, { title.name.getBounds() }, ink, 3)), 0.96f);
    canvas.ink (canvas.shape (title.subtitle), colour (readableInk (canvas, { title.subtitle.getBounds() }, ink, 6)),
                0.94f);

    // On the other shapes at least the upper corners are cut, moved inwards or widely rounded, and
    // a screw 9 units in wouldn't suit them.
    if (shape == "box" || shape == "waist")
        for (const auto x : { plan.box.getX() + 9, plan.box.getRight() - 9 })
            for (const auto y : { plan.box.getY() + 9, plan.box.getBottom() - 9 })
                layScrew (canvas, { x, y }, 3.1f, x * 1.7f + y);
    return ink;
}

// Gathers all places first and adds the controls afterwards, because one ink has to be readable
// under every knob.
void placeKnobs (Panel& panel, const Device& device, const Plan& plan, const juce::String& wanted)
{
    struct Placed
    {
        const Control* control;
        Place at;
        int size;

        // Just below the drawn knob, which doesn't fill its frame: 23.4 under the middle for a
        // size of 56.
        Place label() const { return at.translated (0, 0.40f * (float) size + 1); }
        juce::String text() const { return control->label.toUpperCase(); }
    };
    std::vector<Placed> all;
    std::vector<Area> labels;
    auto y = plan.knobsTop;
    for (const auto& row : plan.rows)
    {
        // Centres each row by itself: three knobs 62 apart stand at -62, 0 and 62 from the middle.
        // A shorter second row therefore stands between the knobs of the first.
        auto x = plan.box.getCentreX() - plan.apart * (float) (row.knobs.size() - 1) / 2;
        for (const auto* control : row.knobs)
        {
            all.push_back ({ control, { x, y + 0.42f * (float) row.size }, row.size });
            labels.push_back (areaOfLabel (all.back().text(), all.back().label(), labelSize));
            x += plan.apart;
        }
        y += row.height();
    }

    // Starts from the ink of the body and checks it against what the print has left under the
    // labels.
    const auto ink = readableInk (panel.canvas, labels, wanted);
    for (const auto& one : all)
    {
        panel.addKnob (*one.control, one.at, one.size, device.look ("knob", "Skirt"), device.look ("scale", "none"),
                       ink);
        panel.addLabel (one.text(), one.label(), labelSize, ink);
    }
}

void placeSwitches (Panel& panel, const Device& device, const Plan& plan, const juce::String& ink)
{
    const auto lamp = device.look ("lamp", "red"), foot = device.look ("foot", "steel");
    // Each label is checked by itself here, so two switches may have different inks where the
    // ground differs. The device can name an ink for them that is tried before the body's.
    const auto addLabel = [&] (const juce::String& text, Place at)
    {
        panel.addLabel (
            text, at, labelSize,
            readableInk (panel.canvas, { areaOfLabel (text, at, labelSize) }, device.look ("switchink", ink)));
    };
    // A device that can't be switched gets neither the lamp nor the footswitch.
    if (device.canBeSwitched())
    {
        panel.addLamp (plan.foot + aboveFoot, lamp, false, "MODULE_ENABLE");
        panel.addFootswitch (moduleSwitch(), plan.foot, foot);
    }
    if (const auto label = device.look ("footlabel", {}); label.isNotEmpty())
        addLabel (label.toUpperCase(), plan.foot.translated (0, 21));
    for (const auto& one : plan.switches)
    {
        // The lamp above a second footswitch follows that control, not the module.
        if (one.isFoot())
        {
            panel.addLamp (one.at + aboveFoot, lamp, false, one.control->name);
            panel.addFootswitch (*one.control, one.at, foot);
        }
        else
            panel.addSwitch (*one.control, one.at);
        addLabel (one.text(), one.label());
    }
}
} // namespace

// The body has to be painted before the labels are placed, since their ink depends on it. Knobs
// and switches don't touch the canvas until write.
void paintPedal (Gallery& gallery, const Device& device)
{
    const Plan plan (device);
    Panel panel ("pedal", (int) plan.width, (int) height);
    const auto ink = layBody (panel.canvas, device, plan);
    // All displays share one row. It runs from 16 to 33, above the 40 at which the plan lets the
    // rest begin.
    panel.addDisplays (device, plan.box.reduced (18, 13), (int) device.displays.size());
    placeKnobs (panel, device, plan, ink);
    placeSwitches (panel, device, plan, ink);
    panel.write (gallery, false);
}
