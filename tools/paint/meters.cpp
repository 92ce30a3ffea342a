/*
 * Paints two kinds of meter. Rows of lights come as a dark and a lit picture of the same layout;
 * needle meters come as five layers of one size, numbered from back to front, without the needle
 * itself. A Dial carries what differs between the level meter and the tuner, already turned into
 * degrees, and onArc and arc place it around the needle's pivot. paintMeters only lists callbacks,
 * which build the dials when they run.
 */
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
/** A row of lights behind dark glass, from green to red. */
void paintLights (Gallery& gallery, const juce::String& name, int length, int thickness, bool isUpright, int count)
{
    const auto along = (float) length, across = (float) thickness;
    for (const auto isLit : { false, true })
    {
        Canvas canvas (isUpright ? across : along, isUpright ? along : across);
        juce::Path glass;
        glass.addRoundedRectangle (canvas.wholeArea(), 2);
        canvas.ink (canvas.shape (glass), colour ("0b0c0f"));

        // 1.5 stays free at each end: a length of 120 with 24 lights gives steps of 4.875.
        const auto step = (along - 3) / (float) count;
        for (int i = 0; i < count; ++i)
        {
            // Runs from 0 to 1, so count must be at least 2. With 24 lights the first 16 are
            // green, the next 5 amber and the last 3 red.
            const auto part = (float) i / (float) (count - 1);
            const auto light = colour (part < 0.68f ? "08d8b0" : part < 0.88f ? "febf3a" : "ff5a4d");
            const auto from = 1.5f + step * (float) i;
            // Upright meters fill from the bottom, so the first light has the greatest y. A light
            // is 1 shorter than its step, with half of that gap at either end.
            const auto area = isUpright ? Area (2, along - from - step + 0.5f, across - 4, step - 1)
                                        : Area (from + 0.5f, 2, step - 1, across - 4);
            juce::Path segment;
            segment.addRoundedRectangle (area, std::min (0.8f, 0.3f * step));
            const auto cover = canvas.shape (segment);
            canvas.ink (cover, isLit ? light : mix (colour ("202228"), light, 0.05f));
            if (isLit)
                canvas.shine (cover.grown (2.5f).blurred (1.1f), light * 0.20f);
        }
        gallery.picture (name + (isLit ? "_max.png" : "_min.png"), canvas);
    }
}

/** Where the needle of the big meter turns, how long it is and how far it goes; skins need the same numbers. */
constexpr float needleX = 64, needleY = 92, needleLength = 66, needleReach = 42;

/** What is printed on a dial. Between two of its degrees the scale is broad and coloured. */
struct Dial
{
    struct Mark
    {
        float degrees;
        // Empty for a mark without a figure, which also gets the shorter tick.
        juce::String figure;
    };
    std::vector<Mark> marks;
    juce::String unit;
    juce::Range<float> zone;
    const char* zoneColour;
};

/** A needle follows the voltage, so the loud end has most of the way. */
float degreesOf (float db)
{
    // The voltages of -20 dB and +3 dB, which land on -42 and 42 degrees. 0 dB comes to 2 * 0.9 /
    // 1.3125 - 1 = 0.371 of the reach, which is 15.6 degrees.
    const auto quietest = std::pow (10.0f, -1.0f), loudest = std::pow (10.0f, 0.15f);
    return needleReach * (2 * (std::pow (10.0f, db / 20) - quietest) / (loudest - quietest) - 1);
}

Dial makeLevelDial()
{
    Dial dial{ {}, "VU", { degreesOf (0), degreesOf (3) }, "c4281c" };
    for (const int db : { -20, -10, -7, -5, -3, -2, -1, 0, 1, 2, 3 })
        dial.marks.push_back (
            { degreesOf ((float) db), db <= -3 || db == 0 || db == 3 ? juce::String (std::abs (db)) : "" });
    return dial;
}

/** Half a semitone to both sides of the note. */
Dial makeTunerDial()
{
    // 0.84 degrees a cent, so the zone of 5 cents to both sides spans -4.2 to 4.2 degrees. With
    // marks ten cents apart, only the one at 0 falls inside.
    constexpr float degreesPerCent = needleReach / 50;
    Dial dial{ {}, "CENT", { -5 * degreesPerCent, 5 * degreesPerCent }, "12924f" };
    for (int cents = -50; cents <= 50; cents += 10)
        dial.marks.push_back ({ (float) cents * degreesPerCent,
                                cents % 50 == 0 || std::abs (cents) == 20 ? juce::String (std::abs (cents)) : "" });
    return dial;
}

// 0 degrees is straight up and positive ones lean to the right. The pivot at y = 92 lies below the
// picture, which is 84 high.
Place onArc (float radius, float degrees)
{
    const auto angle = juce::degreesToRadians (degrees);
    return { needleX + radius * std::sin (angle), needleY - radius * std::cos (angle) };
}

juce::Path arc (float radius, float from, float to)
{
    juce::Path path;
    path.addCentredArc (needleX, needleY, radius, radius, 0, juce::degreesToRadians (from), juce::degreesToRadians (to),
                        true);
    return path;
}

void paintNeedleMeter (Gallery& gallery, const juce::String& name, const Dial& scale)
{
    const Area whole (0, 0, 128, 84), window (5, 5, 118, 74);
    juce::Path opening;
    opening.addRoundedRectangle (window, 3);

    // The dial of warm paper, lit by a lamp behind its lower edge, in a black frame.
    Canvas dial (whole.getWidth(), whole.getHeight());
    juce::Path outside;
    outside.addRoundedRectangle (whole.reduced (0.5f), 5);
    const Material plastic{ colour ("1b1c1f"), 0, 0.25f };
    const auto frame = dial.shape (outside), frameHeight = frame.rounded (2.5f, 2);
    dial.lay (frame, frameHeight, plastic);
    const auto paper = dial.shape (opening);
    dial.layEach (paper, dial.field (window),
                  [] (float x, float y) -> Material
                  {
                      // 1 at (64, 88), just below the window, and less with distance: about 0.03
                      // in the window's upper corners.
                      const auto near = std::exp (-((x - 64) * (x - 64) / 3600 + (y - 88) * (y - 88) / 2600));
                      return { mix (colour ("e6d6ac"), colour ("ffe9b4"), near), 0, 1, 0, 0, 0, 0.15f + 0.5f * near };
                  });
    gallery.picture (name + "_0.png", dial);

    Canvas print (whole.getWidth(), whole.getHeight());
    const auto black = colour ("1d1712"), bright = colour (scale.zoneColour);
    print.ink (print.line (arc (60, -needleReach, needleReach), 0.7f), black);
    // At radius 60.6 and 2 wide, its inner edge lies close to that of the thin arc, so the scale
    // gets broader outwards.
    print.ink (print.line (arc (60.6f, scale.zone.getStart(), scale.zone.getEnd()), 2.0f), bright);
    for (const auto& [degrees, number] : scale.marks)
    {
        // Comparing floats exactly works here: the mark at 0 dB and the start of the zone are the
        // same call of degreesOf.
        const auto ink = scale.zone.getStart() <= degrees && degrees <= scale.zone.getEnd() ? bright : black;
        juce::Path tick;
        tick.startNewSubPath (onArc (60, degrees));
        tick.lineTo (onArc (number.isNotEmpty() ? 65.5f : 63.5f, degrees));
        print.ink (print.line (tick, 0.8f), ink);
        if (number.isNotEmpty())
        {
            const auto at = onArc (69, degrees);
            auto figure = placeLine (setLine (number, "Inter-Bold", 6.4f), at.x, at.y + 1.6f);
            // Turned around the point where it was placed, so that the figure leans with its tick.
            figure.applyTransform (juce::AffineTransform::rotation (juce::degreesToRadians (degrees), at.x, at.y));
            print.ink (print.shape (figure), ink);
        }
    }
    print.ink (print.shape (placeLine (setLine (scale.unit, "Inter-Bold", 10), needleX, 58)), black);
    gallery.picture (name + "_1.png", print);

    // Light on the glass near the middle of the view.
    Canvas glow (whole.getWidth(), whole.getHeight());
    glow.ink (glow.field (window).fill (
                  [] (float x, float y)
                  { return 0.22f * std::exp (-((x - 64) * (x - 64) / 1500 + (y - 84) * (y - 84) / 900)); }),
              colour ("ffdf9a"));
    gallery.picture (name + "_2.png", glow);

    // What the glass throws back, and the shadow that the frame throws on the dial.
    Canvas glass (whole.getWidth(), whole.getHeight());
    // The reflection ends along x + 1.3 * y = 74, a slanting line from (74, 0) to about (0, 57),
    // and weakens downwards.
    glass.ink (glass.field (window).fill (
                   [&] (float x, float y)
                   { return 0.13f * smoothStep (0.6f, -0.6f, x + 1.3f * y - 74) * smoothStep (90, 10, y); }),
               colour ("ffffff"));
    gallery.picture (name + "_3.png", glass);

    Canvas rim (whole.getWidth(), whole.getHeight());
    // Brought to the whole picture, so that the loops below can read it with the canvas's own
    // pixel coordinates.
    const auto hole = rim.shape (opening).within (rim.pixelsOf (whole));
    auto inner = hole.blurred (2.2f);
    // Moving the blurred copy down leaves the upper edge of the opening uncovered, so the shadow
    // is deepest there.
    inner.pixels += juce::Point<int> (0, juce::roundToInt (1.4f * rim.scale));
    // The shade is what the opening has and the moved copy lacks: 0 outside the opening, 0 in its
    // middle where both are 1, and 0.45 at its edge where the copy has 0.4.
    auto shade = rim.field (whole);
    for (int y = 0; y < rim.rows; ++y)
        for (int x = 0; x < rim.columns; ++x)
            shade.values[(size_t) (y * rim.columns + x)] = 0.75f * hole.at (x, y) * (1 - inner.at (x, y));
    rim.ink (shade, {});
    // The needle turns behind the frame, and a cover hides its bearing.
    auto ring = outside;
    ring.addPath (opening);
    // With even-odd filling the inner rectangle cuts a hole; otherwise the frame would cover the
    // dial.
    ring.setUsingNonZeroWinding (false);
    // frameHeight comes from the dial's canvas and fits here because both have the size of whole.
    rim.lay (rim.shape (ring), frameHeight, plastic);
    juce::Path cover;
    // Centred on needleX, it lies across the window's lower edge at y = 79, where the needle comes
    // in.
    cover.addRoundedRectangle (48, 71, 32, 10, 3);
    const auto cap = rim.shape (cover);
    rim.standOn (cap, 2);
    rim.lay (cap, cap.rounded (2, 1.6f), { colour ("232427"), 0, 0.25f });
    gallery.picture (name + "_4.png", rim);
}
} // namespace

Paintings paintMeters()
{
    Paintings result;
    const auto add = [&] (const char* name, std::function<void (Gallery&)> paint) {
        result.push_back ({ "shared", name, std::move (paint) });
    };

    add ("Meter upright", [] (Gallery& gallery) { paintLights (gallery, "Meter Upright", 120, 12, true, 24); });
    add ("Meter short", [] (Gallery& gallery) { paintLights (gallery, "Meter Short", 60, 10, true, 12); });
    add ("Meter across", [] (Gallery& gallery) { paintLights (gallery, "Meter Across", 160, 12, false, 32); });
    add ("Meter of reduction", [] (Gallery& gallery) { paintLights (gallery, "Meter Reduction", 132, 12, false, 20); });
    add ("Meters of the title bar",
         [] (Gallery& gallery)
         {
             // Both rows have lights of nearly the same size, as 37 / 10 = 3.7 and 110 / 28 = 3.9;
             // a new length needs a new count to keep that.
             paintLights (gallery, "TitleBar/Input Level", 40, 9, false, 10);
             paintLights (gallery, "TitleBar/Output Level", 113, 9, false, 28);
         });
    add ("Needle", [] (Gallery& gallery) { paintNeedleMeter (gallery, "Needle", makeLevelDial()); });
    add ("Tuner needle", [] (Gallery& gallery) { paintNeedleMeter (gallery, "Needle Tuner", makeTunerDial()); });
    return result;
}
