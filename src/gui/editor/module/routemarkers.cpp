#include "gui/editor/module/routemarkers.h"

namespace
{
constexpr float inset = 4, thin = 4, wide = 20, bendLength = 40;

/** Runs along an edge: positions along it, widths away from it. */
struct Route
{
    juce::Path path;

    void addLine (float from, float to, float width, bool isRoundAtStart = false, bool isRoundAtEnd = false)
    {
        if (to > from)
            path.addRoundedRectangle (from, inset, to - from, width, width / 2, width / 2, isRoundAtStart, isRoundAtEnd,
                                      isRoundAtStart, isRoundAtEnd);
    }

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
Route getFirstRoute (float length, RoutePlace place)
{
    Route r;
    if (place.role == 7)
    {
        r.addBend (0, thin, wide);
        r.addLine (bendLength, length - 10, wide, false, true);
    }
    else if (place.role == 3)
    {
        r.addBend (0, wide, thin);
        r.addLine (bendLength, length, thin);
    }
    else if (place.context == 3)
        r.addLine (0, length, thin);
    else
        r.addLine (place.role == 2 ? 10.0f : 0.0f, length, wide, place.role == 2);
    return r;
}

Route getSecondRoute (float length, RoutePlace place)
{
    Route r;
    if (place.context == 2)
        r.addLine (place.role == 2 ? 18.0f : 0.0f, length, thin, place.role == 2);
    else if (place.role == 3)
    {
        r.addBend (0, thin, wide);
        r.addLine (bendLength, length, wide);
    }
    else
        r.addLine (0, place.role == 7 ? length - 10 : length, wide, false, place.role == 7);
    return r;
}
} // namespace

void paintRouteMarkers (juce::Graphics& g, int width, int height, bool isPedal, RoutePlace place)
{
    if (place.context != 2 && place.context != 3 && place.context != 7)
        return;

    const auto length = (float) (isPedal ? width : height), breadth = (float) (isPedal ? height : width);
    const juce::AffineTransform fromOtherEdge (1, 0, 0, 0, -1, breadth);
    const auto turn = isPedal ? juce::AffineTransform() : juce::AffineTransform (0, 1, 0, 1, 0, 0);

    g.setColour (juce::Colour (0x770000ff));
    g.fillPath (getFirstRoute (length, place).path, turn);
    g.setColour (juce::Colour (0x77ff0000));
    g.fillPath (getSecondRoute (length, place).path, fromOtherEdge.followedBy (turn));
}
