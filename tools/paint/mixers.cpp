/*
 * Paints the empty metal plates that lie behind the mixer's groups of controls and the gig
 * equalizer, one picture for each name and size in a table, all by the same painter.
 */
#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/shared.h"

namespace
{
/** A plate of dark metal with a margin for its shadow. */
void paintPlate (Gallery& gallery, const juce::String& name, Place size)
{
    Canvas canvas (size.x, size.y);
    // The 3 units around the plate are where its shadow falls; without them it would be cut off at
    // the edge of the picture.
    const auto plate = canvas.wholeArea().reduced (3);
    const auto cover = canvas.shape (roundedRectangle (plate, 4));
    canvas.shadow (cover, 1.2f, 1.2f, 0.6f);
    const auto tint = colour ("2c2e33");
    layCase (canvas, cover, 1.4f, 1, makeFinish ("brushed", { canvas, plate, tint, tint, 7 }), 0.22f);
    // A screw in each corner, with a number made from its place, so that every run gives the same
    // picture.
    for (const auto x : { plate.getX() + 7, plate.getRight() - 7 })
        for (const auto y : { plate.getY() + 7, plate.getBottom() - 7 })
            layScrew (canvas, { x, y }, 2.3f, 1.3f * x + y);
    gallery.picture (name + ".png", canvas);
}
} // namespace

Paintings paintMixers()
{
    Paintings result;
    // The painter is called later, when the tuple is gone, so it holds its own copies of name and
    // size.
    for (const auto& [name, width, height] :
         { std::tuple ("Mixer Level", 276, 112), std::tuple ("Mixer Chains", 404, 112),
           std::tuple ("Mixer Equalizer", 682, 172), std::tuple ("Mixer Compressor", 682, 102),
           std::tuple ("Mixer Sound", 682, 118), std::tuple ("Mixer Half", 326, 112),
           std::tuple ("Mixer Instrument", 654, 154), std::tuple ("Mixer Modeler", 602, 302),
           std::tuple ("Gig Equalizer", 682, 102) })
        result.push_back ({ "shared", name,
                            [name = juce::String (name), size = Place ((float) width, (float) height)] (
                                Gallery& gallery) { paintPlate (gallery, name, size); } });
    return result;
}
