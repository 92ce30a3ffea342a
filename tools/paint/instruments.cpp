// The instruments that a player's own can sound like: each from close by, with its strings over the pickups.

#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/shared.h"

namespace
{
// The side of the square picture; the places and sizes below are in the same units.
constexpr float size = 400;

struct Instrument
{
    const char* name;
    const char* finish;
    const char* colour;
    const char* guard; ///< the plate below the strings; empty for none
    int strings;
    // The width of the leftmost string, and the distance from the middle of one string to the
    // next.
    float thickest, spacing;
    std::vector<float> pickups; ///< how far down their middles are
    float pickupHeight;
    const char* pickupColour; ///< empty for polished covers
};

Material plastic (Rgb colour) { return { colour, 0, 0.25f, 0.8f }; }

void layPickup (Canvas& canvas, const Instrument& instrument, float middle)
{
    // Half a spacing and 13 more stay free outside the outer poles: 6 strings at 26 give a width
    // of 182, the poles span 130, and 26 is left on each side.
    const float width = instrument.spacing * (float) instrument.strings + 26;
    const Area area ((size - width) / 2, middle - instrument.pickupHeight / 2, width, instrument.pickupHeight);
    const auto cover = canvas.shape (roundedRectangle (area, std::min (14.0f, instrument.pickupHeight / 2)));
    canvas.standOn (cover, 5);
    const bool isPolished = juce::String (instrument.pickupColour).isEmpty();
    canvas.lay (cover, cover.rounded (5, 4), isPolished ? steel() : plastic (colour (instrument.pickupColour)));
    for (int i = 0; i < instrument.strings; ++i)
    {
        // The same sum as in layStrings, which puts each pole under its string: six strings at 26
        // run from 135 to 265. Both have to change together.
        const float x = size / 2 + ((float) i - 0.5f * (float) (instrument.strings - 1)) * instrument.spacing;
        // On a pickup higher than 45 the poles sit 13 below its middle. Their tops are slightly
        // domed, from 2 in the middle to 0.92 at the rim.
        layRound (canvas, { x, instrument.pickupHeight > 45 ? middle + 13 : middle }, 6, steel(),
                  [] (float far) { return 2 - 0.03f * far * far; });
    }
}

void layStrings (Canvas& canvas, const Instrument& instrument)
{
    for (int i = 0; i < instrument.strings; ++i)
    {
        const float x = size / 2 + ((float) i - 0.5f * (float) (instrument.strings - 1)) * instrument.spacing;
        // The strings get thinner in even steps from left to right, down to a quarter: from 4 to 1
        // on the guitars, from 8 to 2 on the bass. There must be at least two, or this divides by
        // 0.
        const float thickness = instrument.thickest * (1 - 0.75f * (float) i / (float) (instrument.strings - 1));
        juce::Path string;
        // Both ends lie outside the picture, so that their edges aren't seen.
        string.startNewSubPath (x, -5);
        string.lineTo (x, size + 5);
        const auto cover = canvas.line (string, thickness);
        canvas.shadow (cover, 7, 2.5f, 0.5f);
        canvas.lay (cover, cover.rounded (thickness / 2, thickness / 2), chrome());
    }
}

void paintInstrument (Gallery& gallery, const Instrument& instrument)
{
    Canvas canvas (size, size);
    const auto whole = canvas.wholeArea();
    // The body comes first, then the plate, the pickups and the strings, as each lies over the one
    // before.
    layCase (canvas, canvas.shape (roundedRectangle (whole, 0)), 0.1f, 0,
             makeFinish (instrument.finish, { canvas, whole, colour (instrument.colour), {}, 11 }), 0.35f);

    if (const juce::String guard (instrument.guard); guard.isNotEmpty())
    {
        // Starts 40 above the picture, which hides nearly all of the upper rounding; the lower
        // edge is at 340.
        const Area area (40, -40, size - 80, size - 20);
        const auto cover = canvas.shape (roundedRectangle (area, 46));
        canvas.standOn (cover, 3);
        canvas.lay (cover, cover.rounded (3, 2), plastic (colour (guard)));
        // The sum of x and y serves as the angle in radians, so the screws are turned differently,
        // yet the same way in each run.
        for (const float x : { 62.0f, size - 62.0f })
            for (const float y : { 40.0f, 190.0f, 310.0f })
                layScrew (canvas, { x, y }, 6, x + y);
    }
    for (const float middle : instrument.pickups)
        layPickup (canvas, instrument, middle);
    layStrings (canvas, instrument);
    gallery.photo (juce::String (instrument.name) + ".jpg", canvas, juce::Colours::black, false);
}
} // namespace

Paintings paintInstruments()
{
    // Static, because the paint functions keep references to these rows and run after this
    // function has returned.
    static const Instrument instruments[] = {
        { "Single Coil Guitar", "lacquer", "7fb7b0", "f1ede0", 6, 4, 26, { 70, 190, 310 }, 34, "f7f4ea" },
        { "Humbucker Guitar", "wood", "8a3b16", "", 6, 4, 26, { 95, 290 }, 74, "" },
        { "Electric Bass", "lacquer", "8c1d18", "16161a", 4, 8, 44, { 110, 290 }, 50, "1d1d22" },
    };
    Paintings paintings;
    for (const auto& instrument : instruments)
        paintings.push_back ({ "instruments", instrument.name,
                               [&instrument] (Gallery& gallery) { paintInstrument (gallery, instrument); } });
    return paintings;
}
