// What the cloning wizard shows.

#include "paint/hardware.h"
#include "paint/knobs.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
/** Lies on black. The first 40 pixels are beyond the edge of the page. */
void paintTitle (Gallery& gallery)
{
    Canvas canvas (301, 44);
    const auto name = placeLine (setLine ("rig mirror", "LeagueSpartan-Bold", 27), 56, 30, 0);
    canvas.ink (canvas.shape (name), colour ("f1ede4"));

    // Its reflection, as on a polished floor.
    auto reflection = name;
    reflection.applyTransform (juce::AffineTransform::verticalFlip (61).scaled (1, 0.6f, 0, 31));
    canvas.ink (canvas.shape (reflection), colour ("08d8b0"), 0.25f);
    gallery.picture ("wizard_title.png", canvas);
}

void paintKnob (Gallery& gallery)
{
    constexpr int width = 100, frames = 51;
    gallery.strip ("rz28 2larger wider brighter_E.r.filmstrip", width, width, frames,
                   [] (Canvas& canvas, float place) {
                       findKnobLook ("Teal").paint (canvas, { width / 2, width / 2 }, knobRadius (width), place);
                   });
}
} // namespace

Paintings paintWizard()
{
    return { { "shared", "title of the wizard", paintTitle }, { "shared", "knob of the wizard", paintKnob } };
}
