/*
 * Prints a named picture on a case in two inks, and turns short lettering names into font names.
 * layPrint looks the picture up in a table of functions, packs canvas, mask, place and inks into a
 * Press and hands that to the function found. The functions build paths in drawing units and pass
 * them to Press::fill or Press::line, which both end in Press::print, where the coverage is cut to
 * the mask and inked. Later shapes lie over earlier ones, so the order of calls within a function
 * is part of the picture. An unknown name in either table lists the known ones and ends the
 * program.
 */
#include "paint/prints.h"

#include <iostream>
#include <map>

namespace
{
constexpr float pi = 3.14159265f;

// Holds references to the canvas and the mask, so it must not outlive the call that made it. The
// place is a copy.
struct Press
{
    Canvas& canvas;
    const Field& within; ///< the case: nothing is printed beside it
    PrintPlace place;
    Rgb ink, second;

    // Takes the cover by value because it is changed here: callers may pass a temporary or move
    // their own in.
    void print (Field cover, Rgb colour, float opacity = 0.94f)
    {
        const auto& area = cover.pixels;
        auto* value = cover.values.data();
        // Values lie row by row without gaps, so one running pointer keeps step with x and y.
        // Pixels outside the mask's rectangle become 0 before at() would be asked for them, so a
        // path may run past the case and is simply cut off.
        for (int y = area.getY(); y < area.getBottom(); ++y)
            for (int x = area.getX(); x < area.getRight(); ++x)
                *value++ *= within.pixels.contains (x, y) ? within.at (x, y) : 0;
        canvas.ink (cover, colour, opacity);
    }
    // Fades a cover out around each place. The factors multiply, so where two places are near each
    // other both take their share, and an empty list changes nothing.
    static void stopAt (const std::vector<Area>& places, Field& cover)
    {
        for (const auto& place : places)
        {
            auto* value = cover.values.data();
            for (int y = cover.pixels.getY(); y < cover.pixels.getBottom(); ++y)
                for (int x = cover.pixels.getX(); x < cover.pixels.getRight(); ++x)
                {
                    // Pixels are divided by the scale to get drawing units, in which the places
                    // are given. The nearest point of a place to a point inside it is that point
                    // itself, so the distance there is 0 and the cover vanishes. It comes back
                    // between 0.5 and 4 units from the edge, whatever the scale.
                    const Place at ((float) x / cover.scale, (float) y / cover.scale);
                    *value++ *= smoothStep (0.5f, 4, at.getDistanceFrom (place.getConstrainedPoint (at)));
                }
        }
    }
    // Fills do not stop around labels or hardware; they are cut by the mask alone.
    void fill (const juce::Path& path, Rgb colour, float opacity = 0.94f)
    {
        print (canvas.shape (path), colour, opacity);
    }
    void line (const juce::Path& path, float width, Rgb colour, float opacity = 0.94f)
    {
        auto cover = canvas.line (path, width);
        stopAt (place.labels, cover);
        // The width decides what a line does at the hardware: the 2.4 line of the rays stops
        // there, the 6.6 bands run on beneath it. Changing a width across 3 therefore changes more
        // than its look.
        if (width < 3)
            stopAt (place.hardware, cover);
        print (std::move (cover), colour, opacity);
    }
};

juce::Path lineOf (Place from, Place to)
{
    juce::Path path;
    path.startNewSubPath (from);
    path.lineTo (to);
    return path;
}

// Samples yAt once per unit of x and joins the points with straight lines. The last point can fall
// up to one unit short of the end: from 0 to 10.5 it lies at 10. With an end before the start only
// the first point remains.
template <typename Function>
juce::Path curve (float from, float to, Function&& yAt)
{
    juce::Path path;
    path.startNewSubPath (from, yAt (from));
    for (auto x = from + 1; x <= to; x += 1)
        path.lineTo (x, yAt (x));
    return path;
}

/** Two rules above and below the name. */
void rules (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    const auto left = area.getX() + 11, right = area.getRight() - 11;
    // Both heights are edges of the name's rectangle, so the rules move with the name; a thinner
    // one follows 2.6 below the lower edge.
    for (const auto y : { name.getY(), name.getBottom() })
        press.line (lineOf ({ left, y }, { right, y }), 1.2f, press.ink);
    press.line (lineOf ({ left, name.getBottom() + 2.6f }, { right, name.getBottom() + 2.6f }), 0.6f, press.ink);
}

/** Waves that roll in from the bottom. */
void waves (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    for (int i = 0; i < 9; ++i)
    {
        // Nine waves from calm + 8 to calm + 84, whose height grows from 2.2 to 6.6 on the way
        // down. The topmost crest reaches calm + 5.8, which keeps the picture below the calm line.
        const auto y = calm + 8 + 9.5f * (float) i;
        const auto height = 2.2f + 0.55f * (float) i;
        press.line (curve (area.getX(), area.getRight(),
                           [&] (float x) {
                               // One wave is 48 units long. Each row is shifted by 0.9 radians
                               // against the one above, so the crests do not stand in columns, and
                               // the seed shifts all rows together.
                               return y + height * std::sin ((x - area.getX()) * 2 * pi / 48 + 0.9f * (float) i + seed);
                           }),
                    1.1f, i % 3 == 2 ? press.second : press.ink, 0.85f);
    }
}

/** A sun that stands behind the name. */
void rays (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    const Place sun (area.getCentreX(), name.getBottom() + 6);
    for (int i = 0; i < 18; ++i)
    {
        // Angles from pi to 2 pi point upwards, as y grows downwards. Each ray starts 10 degrees
        // after the last and is 5 degrees wide, so ray and gap are equal.
        const auto from = pi + (float) i * pi / 18, to = from + pi / 36;
        juce::Path ray;
        ray.startNewSubPath (sun);
        ray.lineTo (sun + Place (std::cos (from), std::sin (from)) * 260);
        ray.lineTo (sun + Place (std::cos (to), std::sin (to)) * 260);
        ray.closeSubPath();
        press.fill (ray, press.ink, 0.30f);
    }
    // Laid after the rays, so that it covers the point where they meet.
    press.line (lineOf ({ area.getX(), sun.y }, { area.getRight(), sun.y }), 2.4f, press.second);
}

/** Rings that spread from a drop. */
void rings (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    const Place drop (area.getCentreX(), area.getBottom() - 50);
    // The index sets radius, width and opacity at once: from radius 22, width 1.74 and opacity
    // 0.72 to radius 132, width 0.44 and opacity 0.07. The bound matters, because from 14 on the
    // opacity would be negative.
    for (int i = 2; i < 13; ++i)
    {
        juce::Path ring;
        const auto r = 11.0f * (float) i;
        ring.addEllipse (drop.x - r, drop.y - r, 2 * r, 2 * r);
        press.line (ring, 2.0f - 0.13f * (float) i, press.ink, 0.85f - 0.065f * (float) i);
    }
}

/** Mountains, one range behind the other. */
void ridges (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    // From the back to the front: each range starts 19 lower and is laid over the one before,
    // hiding its lower part. Reversed, the first range would cover the others.
    for (int i = 0; i < 4; ++i)
    {
        const auto level = calm + 14 + 19 * (float) i;
        const auto part = (float) i / 3;
        auto range = curve (area.getX(), area.getRight(),
                            [&] (float x)
                            {
                                const auto a = x * (0.043f + 0.011f * (float) i) + seed + 2.1f * (float) i;
                                // Subtracting lifts the line, as y grows downwards. The absolute
                                // sines give rounded tops with sharp valleys between them, and the
                                // last, quick sine roughens the slope.
                                return level - 9 * std::abs (std::sin (a)) - 5 * std::abs (std::sin (2.3f * a + 1)) -
                                       1.6f * std::sin (6.1f * a);
                            });
        // The outline goes down to both lower corners so that a closed area is filled, not just
        // the skyline. This also bridges the last bit that the curve may leave at the right.
        range.lineTo (area.getRight(), area.getBottom());
        range.lineTo (area.getX(), area.getBottom());
        range.closeSubPath();
        press.fill (range, mix (press.ink, press.second, part), 0.92f);
    }
}

/** Racing stripes, aslant below the name. */
void stripes (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    // The shift grows with the height, so the stripes keep about the same angle on any case: 100
    // units of height give 55 to the right.
    const auto height = area.getBottom() - calm, slant = 0.55f * height;
    auto x = area.getX() + 0.10f * area.getWidth();
    // Width, gap to the next stripe, and whether it takes the second ink. The left edges lie 0, 32
    // and 48 units from the first, and the group is 52 wide at its foot.
    for (const auto& [width, gap, isSecond] :
         { std::tuple (26.0f, 6.0f, false), std::tuple (11.0f, 5.0f, true), std::tuple (4.0f, 0.0f, false) })
    {
        juce::Path stripe;
        stripe.startNewSubPath (x, area.getBottom());
        stripe.lineTo (x + width, area.getBottom());
        stripe.lineTo (x + width + slant, calm + 4);
        stripe.lineTo (x + slant, calm + 4);
        stripe.closeSubPath();
        press.fill (stripe, isSecond ? press.second : press.ink, 0.9f);
        x += width + gap;
    }
}

/** The lower part in another colour. */
void split (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    juce::Path lower;
    lower.startNewSubPath (area.getX(), calm + 4);
    // The border rises by 16 units from left to right, so at the right the colour reaches 12 above
    // the calm line.
    lower.lineTo (area.getRight(), calm - 12);
    lower.lineTo (area.getRight(), area.getBottom());
    lower.lineTo (area.getX(), area.getBottom());
    lower.closeSubPath();
    press.fill (lower, press.second, 0.97f);
    // Follows the same two points as the upper edge of the fill and has to come after it to lie on
    // top.
    press.line (lineOf ({ area.getX(), calm + 4 }, { area.getRight(), calm - 12 }), 1.6f, press.ink);
}

/** Dots of a coarse print that get smaller towards the top. */
void dots (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    // All dots go into one path and are printed once, so the opacity is applied once where
    // neighbours touch.
    juce::Path all;
    constexpr float step = 6.2f;
    int row = 0;
    // Odd rows are shifted by half a step and rows lie 0.866 steps apart, so each dot is equally
    // far from its six neighbours. The extra step at the right fills the edge in the shifted rows
    // too.
    for (auto y = area.getBottom(); y > calm + 2; y -= step * 0.866f, ++row)
        for (auto x = area.getX() + (row % 2 != 0 ? step / 2 : 0); x < area.getRight() + step; x += step)
        {
            // Runs from 1 at the bottom towards 0 at the calm line. The loop only enters with more
            // than 2 units between them, so the divisor cannot be 0.
            const auto part = (y - calm) / (area.getBottom() - calm);
            // The root makes the inked area, not the radius, grow evenly with the height. Halfway
            // up, a radius of 2.33 covers half of what 3.3 does. At the very bottom 3.3 is more
            // than half a step, so dots merge there.
            const auto r = 3.3f * std::sqrt (std::max (0.0f, part));
            all.addEllipse (x - r, y - r, 2 * r, 2 * r);
        }
    press.fill (all, press.ink, 0.85f);
}

/** A plain that runs towards a horizon. */
void horizon (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    const auto top = calm + 5, height = area.getBottom() - top;
    for (int i = 0; i < 9; ++i)
    {
        // The power crowds the lines near the horizon: the second lies 1.5 percent of the way
        // down, the ninth 80 percent.
        const auto y = top + height * std::pow ((float) i / 9, 1.9f);
        press.line (lineOf ({ area.getX(), y }, { area.getRight(), y }), 0.5f + 0.11f * (float) i, press.ink, 0.85f);
    }
    // The uprights are 5 apart at the horizon and 27 at the bottom, spread evenly about the
    // centre, which gives the depth. The outer ones may leave the area and are cut by the mask.
    for (int i = -9; i <= 9; ++i)
        press.line (lineOf ({ area.getCentreX() + 5.0f * (float) i, top },
                            { area.getCentreX() + 27.0f * (float) i, area.getBottom() }),
                    0.8f, press.ink, 0.85f);
    // Comes last to cover the upper ends of the uprights and the first level line.
    press.line (lineOf ({ area.getX(), top }, { area.getRight(), top }), 1.8f, press.second);
}

/** A flash that strikes from the name to the ground. */
void flash (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    // The bolt is drawn 182 high, so this is the scale that fits it between the calm line and the
    // bottom. With 91 units there it is 0.5, and after the factor 0.92 the bolt is 83.7 high; from
    // calm + 5 it still ends above the bottom.
    const auto size = (area.getBottom() - calm) / 182;
    juce::Path bolt;
    // The points reach from -58 to 58 across, so the origin is the middle of the bolt and the
    // translation below places that middle.
    bolt.startNewSubPath (58, 0);
    for (const auto& point :
         { Place (-6, 82), Place (18, 84), Place (-58, 182), Place (-14, 104), Place (-40, 102), Place (-2, 20) })
        bolt.lineTo (point);
    bolt.closeSubPath();
    for (const auto side : { -1.0f, 1.0f })
    {
        // A fresh copy for each side, because the transform changes the path itself and would
        // otherwise add up.
        auto one = bolt;
        one.applyTransform (juce::AffineTransform::scale (size * 1.1f, size * 0.92f)
                                .translated (area.getCentreX() + side * 0.30f * area.getWidth(), calm + 5));
        press.fill (one, press.second, 0.9f);
        press.line (one, 1.2f, press.ink);
    }
}

/** Bands of three tones around a bend, as the seventies had them. */
void bands (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    for (int i = 0; i < 3; ++i)
    {
        // Bands are 8.5 apart and 6.6 wide, which leaves 1.9 between them. The same gap goes down
        // before the bend and to the left after it, so that they stay nested and do not cross.
        const auto gap = 8.5f * (float) i;
        juce::Path band;
        // Starts 5 outside the left edge and ends 5 below the bottom, so the mask cuts the ends
        // flush with the case.
        band.startNewSubPath (area.getX() - 5, calm + 10 + gap);
        band.lineTo (area.getRight() - 52 + 0.4f * gap, calm + 10 + gap);
        band.quadraticTo (area.getRight() - 22 - gap, calm + 10 + gap, area.getRight() - 22 - gap,
                          calm + 44 + gap * 0.4f);
        band.lineTo (area.getRight() - 22 - gap, area.getBottom() + 5);
        press.line (band, 6.6f, mix (press.ink, press.second, (float) i / 2), 0.95f);
    }
}

/** Stars, and the lines by which somebody remembered them. */
void stars (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    Place last;
    for (int i = 0; i < 34; ++i)
    {
        // The fraction of a large multiple of a sine scatters the stars but depends only on index
        // and seed, so a device gets the same sky on each run. Changing any of these numbers moves
        // every star.
        const auto a = std::abs (std::sin (12.99f * (float) i + seed) * 4375.8f),
                   b = std::abs (std::sin (78.23f * (float) i + seed) * 9375.4f);
        const Place at (area.getX() + 8 + (area.getWidth() - 16) * (a - std::floor (a)),
                        area.getY() + 8 + (area.getHeight() - 16) * (b - std::floor (b)));
        // A star that is left out does not become the last one either, so the next line runs from
        // the bright star before it.
        if (name.contains (at))
            continue;
        // Every seventh star is bright, other multiples of three are middling, the rest small.
        const auto size = i % 7 == 0 ? 1.9f : i % 3 == 0 ? 1.1f : 0.65f;
        juce::Path star;
        star.addStar (at, 4, size * 0.42f, size * 2.1f, seed);
        press.fill (star, i % 7 == 0 ? press.second : press.ink);
        // Both ends must lie below the calm line, so no line crosses the part above it. The last
        // star begins at 0, 0, so with a calm of 0 or more the first bright star gets no line from
        // that corner.
        if (i % 7 == 0 && last.y > calm && at.y > calm)
            press.line (lineOf (last, at), 0.45f, press.ink, 0.55f);
        if (i % 7 == 0)
            last = at;
    }
}

/** A frame with notched corners around everything. */
void frame (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    const auto inner = area.reduced (6.5f);
    const auto notched = [] (Area a, float notch)
    {
        juce::Path path;
        path.startNewSubPath (a.getX() + notch, a.getY());
        path.lineTo (a.getRight() - notch, a.getY());
        // The control point is the inner corner of the notch, so the curve bites into the frame
        // instead of rounding it off. The other three corners do the same.
        path.quadraticTo (a.getRight() - notch, a.getY() + notch, a.getRight(), a.getY() + notch);
        path.lineTo (a.getRight(), a.getBottom() - notch);
        path.quadraticTo (a.getRight() - notch, a.getBottom() - notch, a.getRight() - notch, a.getBottom());
        path.lineTo (a.getX() + notch, a.getBottom());
        path.quadraticTo (a.getX() + notch, a.getBottom() - notch, a.getX(), a.getBottom() - notch);
        path.lineTo (a.getX(), a.getY() + notch);
        path.quadraticTo (a.getX() + notch, a.getY() + notch, a.getX() + notch, a.getY());
        path.closeSubPath();
        return path;
    };
    press.line (notched (inner, 12), 1.5f, press.ink);
    // The inner frame lies 3.2 further in, with a notch smaller by 1.
    press.line (notched (inner.reduced (3.2f), 11), 0.6f, press.second);
}

/** Feathers of a wing below the name. */
void feathers (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    for (int i = 0; i < 8; ++i)
    {
        // The feathers fan out from 0.32 to 1.405 radians, about 18 to 80 degrees below level,
        // while their length falls from 112 to 59.5.
        const auto angle = 0.32f + 0.155f * (float) i;
        const auto length = 112 - 7.5f * (float) i;
        juce::Path feather;
        feather.startNewSubPath (0, 0);
        feather.cubicTo (length * 0.3f, -7, length * 0.8f, -6.5f, length, 0);
        feather.cubicTo (length * 0.75f, 5.5f, length * 0.3f, 4.5f, 0, 0);
        // Rotation comes before translation: the feather turns about its root at the origin, and
        // all eight roots then land on the same point.
        feather.applyTransform (juce::AffineTransform::rotation (angle).translated (area.getX() + 14, calm + 8));
        press.fill (feather, mix (press.ink, press.second, (float) i / 7), 0.9f);
    }
}

/** A pulse that runs across a screen. */
void pulse (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    const auto middle = calm + 31;
    for (int i = 0; i < 3; ++i)
        press.line (curve (area.getX(), area.getRight(),
                           [&] (float x)
                           {
                               // Each trace is moved by 12: the first to the left of the centre,
                               // the second on it, the third to the right.
                               const auto t = (x - area.getCentreX() - 12.0f * (float) (i - 1)) / 15;
                               // The bell curve flattens the line away from the beat, and the
                               // cosine gives a peak with a dip on either side. The peaks are 26,
                               // 18.2 and 10.4 high; the tallest reaches calm + 5.
                               return middle - 26 * std::exp (-t * t) * std::cos (3.4f * t) * (1 - 0.3f * (float) i);
                           }),
                    1.8f - 0.5f * (float) i, i == 0 ? press.second : press.ink, 0.95f - 0.25f * (float) i);
}

/** Squares in two tones, like the floor of a diner. */
void checks (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    constexpr float size = 12;
    juce::Path squares;
    for (int row = 0; row < 3; ++row)
        for (int i = 0; (float) i * size < area.getWidth() + size; ++i)
            if ((row + i) % 2 == 0)
                squares.addRectangle (area.getX() + (float) i * size, area.getBottom() - (float) (3 - row) * size, size,
                                      size);
    press.fill (squares, press.ink);
    press.line (lineOf ({ area.getX(), area.getBottom() - 3 * size }, { area.getRight(), area.getBottom() - 3 * size }),
                1.4f, press.second);
}

/** Traces of a circuit board. */
void traces (Press& press)
{
    const auto& [area, name, calm, seed, labels, hardware] = press.place;
    for (int i = 0; i < 9; ++i)
    {
        const auto x = area.getX() + 14 + (area.getWidth() - 28) * (float) i / 8;
        // Steps of 5 taken modulo 6 give six neighbouring traces six different heights: with a
        // seed of 0 they are 0, 5, 4, 3, 2, 1. Only the whole part of the seed counts here.
        const auto bend = area.getBottom() - 30 - 9.5f * (float) ((i * 5 + (int) seed) % 6);
        const auto side = (i % 2 == 0 ? 1.0f : -1.0f) * 9;
        juce::Path trace;
        trace.startNewSubPath (x, area.getBottom());
        trace.lineTo (x, bend);
        trace.lineTo (x + side, bend - 9);
        trace.lineTo (x + side, calm + 12 + 4.0f * (float) (i % 3));
        press.line (trace, 1.3f, press.ink, 0.85f);
        juce::Path pad;
        // The pad sits on the last point of the trace and is drawn as a line, so its middle stays
        // open.
        pad.addEllipse (Area (5, 5).withCentre (trace.getCurrentPosition()));
        press.line (pad, 1.5f, press.second);
    }
}

/** The way of the sound from left to right; what the module stands for is drawn wide. */
struct Signpost
{
    explicit Signpost (const Press& press)
        : left (press.place.area.getX() - 5), right (press.place.area.getRight() + 5),
          middle ((press.place.calm + press.place.area.getBottom()) / 2)
    {
    }

    /** From one height to another, where it turns between the two places. */
    juce::Path lead (float from, float to) const
    {
        // Both heights are offsets from the middle, negative ones above it. The turn takes place
        // between 30 and 60 percent of the width. Its two control points share the x halfway, so
        // the curve leaves and arrives level; equal heights give a straight line.
        const auto start = left + 0.3f * (right - left), end = left + 0.6f * (right - left);
        juce::Path way;
        way.startNewSubPath (left, middle + from);
        way.lineTo (start, middle + from);
        way.cubicTo ((start + end) / 2, middle + from, (start + end) / 2, middle + to, end, middle + to);
        way.lineTo (right, middle + to);
        return way;
    }

    // Thin is below the 3 at which Press::line stops at the hardware, and wide is above it.
    static constexpr float apart = 15, thin = 2, wide = 6;
    float left, right, middle;
};

/** One way becomes two. */
void fork (Press& press)
{
    const Signpost post (press);
    // Both ways share the stretch before the turn. The thin one goes first, so that the wide one
    // covers it there.
    press.line (post.lead (0, post.apart), post.thin, press.ink);
    press.line (post.lead (0, -post.apart), post.wide, press.second);
}

/** Another way begins beside the first one. */
void secondWay (Press& press)
{
    const Signpost post (press);
    press.line (post.lead (-post.apart, -post.apart), post.thin, press.ink);
    press.line (post.lead (post.apart, post.apart), post.wide, press.second);
}

/** Two ways become one. */
void join (Press& press)
{
    const Signpost post (press);
    for (const auto from : { -post.apart, post.apart })
        press.line (post.lead (from, 0), post.wide, press.second);
}

// Makes "none" a known name, so that the lookup succeeds and nothing is printed, instead of ending
// the program.
void none (Press&) {}

// A new print needs a function of this signature and an entry here; the message for an unknown
// name takes its list from the same table.
const std::map<juce::String, void (*) (Press&)> prints{
    { "none", none },     { "rules", rules },     { "waves", waves },   { "rays", rays },   { "rings", rings },
    { "ridges", ridges }, { "stripes", stripes }, { "split", split },   { "dots", dots },   { "horizon", horizon },
    { "flash", flash },   { "bands", bands },     { "stars", stars },   { "frame", frame }, { "feathers", feathers },
    { "pulse", pulse },   { "checks", checks },   { "traces", traces }, { "fork", fork },   { "second way", secondWay },
    { "join", join }
};

const std::map<juce::String, const char*> letterings{ { "brush", "KaushanScript-Regular" },
                                                      { "diner", "LobsterTwo-Bold" },
                                                      { "jolly", "LeckerliOne-Regular" },
                                                      { "plain", "LeagueSpartan-Bold" },
                                                      { "heavy", "LeagueSpartan-Black" },
                                                      { "poster", "BebasNeue-Bold" },
                                                      { "hairline", "BebasNeue-Light" },
                                                      { "slab", "RobotoSlab-Bold" },
                                                      { "coffee", "YanoneKaffeesatz-Bold" },
                                                      { "round", "Comfortaa-Bold" },
                                                      { "soft", "Ubuntu-Title" },
                                                      { "neon", "TrainOne-Regular" },
                                                      { "chapel", "Blankenburg_UNZ1A" },
                                                      { "narrow", "le-murmure" },
                                                      { "marker", "YuseiMagic-Regular" },
                                                      { "dance", "DancingScript-Bold" },
                                                      { "engraved", "routed-gothic-wide" },
                                                      { "cuba", "Havana-Regular" },
                                                      { "fat", "Apropal-Bold" },
                                                      { "rocket", "f500" },
                                                      { "mirage", "SolideMirageEtroit" },
                                                      { "novel", "URWBookman-DemiItalic" },
                                                      { "quill", "Z003-MediumItalic" } };

// Returns a copy of the value found, here a pointer. The return type comes from that one return,
// and the other way ends in std::exit, so callers need not check for a missing entry.
template <typename Map>
auto findOrSay (const Map& map, const juce::String& name, const char* kind)
{
    if (const auto found = map.find (name); found != map.end())
        return found->second;
    std::cerr << "There is no " << kind << " \"" << name << "\", but these:";
    for (const auto& one : map)
        std::cerr << " " << one.first;
    std::cerr << "\n";
    std::exit (1);
}
} // namespace

void layPrint (Canvas& canvas, const Field& within, const juce::String& print, const PrintPlace& place, Rgb ink,
               Rgb second)
{
    Press press{ canvas, within, place, ink, second };
    // The Press lives until this call returns, longer than the print function that uses its
    // references.
    findOrSay (prints, print, "print") (press);
}

juce::String letteringFont (const juce::String& name) { return findOrSay (letterings, name, "lettering"); }
