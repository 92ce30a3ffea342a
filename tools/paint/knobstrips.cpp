/*
 * Lists the paintings of knobs: a strip of frames with a thumbnail for each look and width, three
 * kinds of scale for each width, and one strip of a fixed size for the wizard. paintKnobs only
 * collects names and callbacks; the drawing happens when a callback is given a Gallery. Strips,
 * thumbnails and scales all take the knob's radius from knobRadius, so a scale stays clear of the
 * knob of the same width.
 */
#include "paint/hardware.h"
#include "paint/knobs.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
/** The widths of a knob's frame. Players swap knobs of the same width, so there are few. */
constexpr std::array widths{ 40, 56, 88 };

/** Enough for a slow turn to look smooth. */
int framesFor (int width) { return width > 60 ? 81 : 101; }

// Degrees clockwise from the top, as onCircle counts them; they must span the same 300 degrees as
// a KnobPainter.
constexpr float scaleFrom = -150, scaleTo = 150;

juce::String stripName (const juce::String& look, int width) { return look + " " + juce::String (width); }

// 0 degrees is straight up and positive ones go clockwise, as y grows downwards: 90 degrees lands
// at (centre.x + radius, centre.y).
Place onCircle (Place centre, float radius, float degrees)
{
    const auto angle = juce::degreesToRadians (degrees);
    return { centre.x + radius * std::sin (angle), centre.y - radius * std::cos (angle) };
}

/** A scale around the knob, in white: the program gives it the colour of the letters. */
void paintScale (Gallery& gallery, const juce::String& kind, int width)
{
    const auto size = (float) width;
    const Place centre (size / 2, size / 2);
    // At width 40 the knob's radius is 12.6 and the scale starts at 15, which leaves 5 up to the
    // edge of the frame.
    const auto inner = knobRadius (width) + 0.060f * size;
    Canvas canvas (size, size);
    const auto white = colour ("ffffff");
    for (int i = 0; i <= 10; ++i)
    {
        const auto degrees = scaleFrom + (scaleTo - scaleFrom) * (float) i / 10;
        const auto isMain = i % 5 == 0;
        if (kind == "Dots")
            canvas.ink (
                disc (canvas, onCircle (centre, inner + 0.022f * size, degrees), (isMain ? 0.021f : 0.013f) * size),
                white);
        else if (kind == "Ticks")
        {
            juce::Path tick;
            tick.startNewSubPath (onCircle (centre, inner, degrees));
            tick.lineTo (onCircle (centre, inner + (isMain ? 0.075f : 0.045f) * size, degrees));
            canvas.ink (canvas.line (tick, 0.016f * size), white);
        }
        else
        {
            // The baseline goes below the point on the circle, by about a third of the figure's
            // size, so that the middle of the figure meets the point.
            const auto at = onCircle (centre, inner + 0.050f * size, degrees);
            const auto figure = setLine (juce::String (i), "Inter-Bold", 0.092f * size);
            canvas.ink (canvas.shape (placeLine (figure, at.x, at.y + 0.033f * size)), white);
        }
    }
    gallery.picture (kind + " " + juce::String (width) + ".bg.png", canvas);
}

void paintStrip (Gallery& gallery, const KnobLook& look, int width)
{
    const auto size = (float) width;
    const Place centre (size / 2, size / 2);
    const auto name = stripName (look.name, width);
    gallery.strip (name + "_E.r.filmstrip", width, width, framesFor (width),
                   [&] (Canvas& canvas, float place) { look.paint (canvas, centre, knobRadius (width), place); });

    Canvas thumbnail (size, size);
    look.paint (thumbnail, centre, knobRadius (width), 0.62f);
    gallery.picture (name + "_jcontrolfilmstrip_thumbnail.png", thumbnail, false);
}

/** The one that chooses what kind of amplifier is cloned. */
void paintWizardKnob (Gallery& gallery)
{
    constexpr int width = 100;
    gallery.strip ("rz28 2larger wider brighter_E.r.filmstrip", width, width, 51,
                   [] (Canvas& canvas, float place) {
                       findKnobLook ("Teal").paint (canvas, { width / 2, width / 2 }, knobRadius (width), place);
                   });
}
} // namespace

Paintings paintKnobs()
{
    Paintings result{ { "shared", "knob of the wizard", paintWizardKnob } };
    for (const auto width : widths)
    {
        // look is borrowed from knobLooks(), whose vector must not change while the paintings
        // exist; width is copied, as the loop's variable is gone by then.
        for (const auto& look : knobLooks())
            result.push_back ({ "shared", stripName (look.name, width),
                                [&look, width] (Gallery& gallery) { paintStrip (gallery, look, width); } });
        for (const auto* kind : { "Ticks", "Dots", "Numbers" })
            result.push_back ({ "shared", kind + juce::String (width),
                                [kind, width] (Gallery& gallery) { paintScale (gallery, kind, width); } });
    }
    return result;
}
