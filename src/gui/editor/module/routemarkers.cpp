/*
 * Paints the two routes of a split as translucent bands along opposite edges of a panel. Both are
 * laid out as if they ran along the upper edge, then mirrored and turned into place. The wide band
 * is the route that the module lies on, the thin one the other, and a bend shows where this
 * changes.
 */
#include "gui/editor/module/routemarkers.h"

namespace
{
constexpr float inset = 4, thin = 4, wide = 20, bendLength = 40;

/** Runs along an edge: positions along it, widths away from it. */
struct Route
{
    juce::Path path;

    // Adds nothing if no length is left, as on a panel shorter than the bend.
    void addLine (float from, float to, float width, bool isRoundAtStart = false, bool isRoundAtEnd = false)
    {
        if (to > from)
            path.addRoundedRectangle (from, inset, to - from, width, width / 2, width / 2, isRoundAtStart, isRoundAtEnd,
                                      isRoundAtStart, isRoundAtEnd);
    }

    // The outer edge stays straight and the inner one swings in an S: from thin to wide it goes
    // from 8 to 24 within 40.
    void addBend (float from, float widthBefore, float widthAfter)
    {
        const auto to = from + bendLength, middle = from + bendLength / 2;
        path.startNewSubPath (from, inset);
        path.lineTo (to, inset);
        path.lineTo (to, inset + widthAfter);
        path.cubicTo (middle, inset + widthAfter, middle, inset + widthBefore, from, inset + widthBefore);
        path.closeSubPath();
    }
};

/** On the first route until the second opens, and again where they merge. */
Route getFirstRoute (float length, const jcModule& module)
{
    Route r;
    if (module.mergesBranches())
    {
        r.addBend (0, thin, wide);
        r.addLine (bendLength, length - 10, wide, false, true);
    }
    else if (module.splitPlace.isOnBranch (0))
        r.addLine (module.opensSplit() ? 10.0f : 0.0f, length, wide, module.opensSplit());
    else if (module.opensBranch())
    {
        r.addBend (0, wide, thin);
        r.addLine (bendLength, length, thin);
    }
    else
        r.addLine (0, length, thin);
    return r;
}

Route getSecondRoute (float length, const jcModule& module)
{
    Route r;
    // The starts differ so that the round ends share a centre: 18 plus a radius of 2 and, on the
    // first route, 10 plus a radius of 10 both give 20.
    if (module.splitPlace.isOnBranch (0))
        r.addLine (module.opensSplit() ? 18.0f : 0.0f, length, thin, module.opensSplit());
    else if (module.opensBranch())
    {
        r.addBend (0, thin, wide);
        r.addLine (bendLength, length, wide);
    }
    else
        r.addLine (0, module.mergesBranches() ? length - 10 : length, wide, false, module.mergesBranches());
    return r;
}
} // namespace

void paintRouteMarkers (juce::Graphics& g, int width, int height, bool isPedal, const jcModule& module)
{
    const auto& place = module.splitPlace;
    if (!place.isOnBranch (0) && !place.isOnBranch (1) && !module.mergesBranches())
        return;

    const auto length = (float) (isPedal ? width : height), breadth = (float) (isPedal ? height : width);
    // Flips across the panel, then turn swaps x and y if the routes run down the sides. At a width
    // of 200, the point (30, 4) becomes (30, 196) and then (196, 30).
    const juce::AffineTransform fromOtherEdge (1, 0, 0, 0, -1, breadth);
    const auto turn = isPedal ? juce::AffineTransform() : juce::AffineTransform (0, 1, 0, 1, 0, 0);

    g.setColour (juce::Colour (0x770000ff));
    g.fillPath (getFirstRoute (length, module).path, turn);
    g.setColour (juce::Colour (0x77ff0000));
    g.fillPath (getSecondRoute (length, module).path, fromOtherEdge.followedBy (turn));
}
