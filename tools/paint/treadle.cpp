/*
 * Draws the rocking plate of a wah or volume pedal with a choice of treads, and the whole pedal
 * around it. Each tread is a pair of functions, one for relief and one for material, which a table
 * joins with names and a height. layTreadle asks them place by place and adds tilt, shadow and a
 * metal frame. paintTreadles makes a filmstrip per tread from it, while paintTreadlePedal lays out
 * case, print, well, words and controls and hands the chosen tread to its panel.
 */
#include "paint/treadle.h"

#include "paint/contrast.h"
#include "paint/faces.h"
#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/prints.h"
#include "paint/shared.h"

#include <array>
#include <iostream>

namespace
{
constexpr float pi = 3.14159265f;
constexpr float plateWidth = 104, plateLength = 184;

//==== What the foot stands on ====
// How high it rises at a place (0 to 1), and what it is made of. Places are counted from the middle of the plate.

Material rubberOf (const char* tint) { return { colour (tint), 0, 0.55f, 0.8f }; }

// A crest lies at y = 0 and every 7.4 from there. The cosine is lifted into 0 to 1 first, as the
// power of a negative number would be NaN. The power widens the crests: 0.5 becomes 0.66.
float ribs (float, float y) { return std::pow (0.5f + 0.5f * std::cos (y * 2 * pi / 7.4f), 0.6f); }
Material blackRubber (float, float) { return rubberOf ("232427"); }

/** Steel plate as on the steps of a lorry: small ridges, each across its neighbours. */
float ridges (float x, float y)
{
    constexpr float step = 11;
    const auto column = std::floor (x / step + 0.5f), row = std::floor (y / step + 0.5f);
    // Neighbouring cells lean opposite ways. Left of or above the middle an odd sum leaves -1
    // rather than 1, so the test asks for 0.
    const auto side = ((int) column + (int) row) % 2 == 0 ? 1.0f : -1.0f;
    // Measured from the centre of the cell and turned by 45 degrees: u runs along the ridge, v
    // across it.
    const auto u = (x - column * step + side * (y - row * step)) * 0.707f,
               v = (y - row * step - side * (x - column * step)) * 0.707f;
    // An ellipse that reaches about 5.1 along the ridge and 1.6 across. Outside it this is
    // negative, which the next line cuts off before the root.
    const auto inside = 1 - u * u / 26 - v * v / 2.6f;
    return std::sqrt (std::max (0.0f, inside));
}
Material steelPlate (float, float) { return { { 0.60f, 0.61f, 0.63f }, 1, 0.30f, 1, 0.05f, 0.15f }; }

/** Oak across the way, as on a bridge. */
constexpr float plank = 17.2f;
float planks (float, float y)
{
    // The distance to the nearer seam. One plank is centred on y = 0 and spans -8.6 to 8.6, so at
    // y = 8 the edge is 0.6 away and the wood still slopes.
    const auto edge = plank / 2 - std::abs (y - plank * std::floor (y / plank + 0.5f));
    return smoothStep (0, 1.6f, edge);
}
Material oak (float x, float y)
{
    // The number is the same all over a plank, so it shifts grain and tone from one plank to the
    // next without any stored state.
    const auto number = std::floor (y / plank + 0.5f), along = x * 0.045f + 2.1f * number;
    const auto ring = 0.5f + 0.5f * std::sin (1.7f * y + 2.4f * std::sin (along) + 5 * number);
    const auto tone = 0.80f + 0.16f * std::sin (4.3f * number) + 0.30f * ring * ring;
    // The relief darkens the wood as well: in a seam a quarter of the colour is left.
    return { colour ("8a5a30") * (tone * (0.25f + 0.75f * planks (x, y))), 0, 0.38f, 0.8f };
}

/** Ribs that point to the toe like the barbs of a feather. */
float barbs (float x, float y)
{
    // Leaves a smooth channel along the middle, flat up to 1.6 on either side.
    const auto quill = smoothStep (1.6f, 3.0f, std::abs (x));
    // A crest follows y = 0.75 |x|, so it lies further towards the heel the further it is from the
    // middle, and the point shows to the toe.
    return quill * std::pow (0.5f + 0.5f * std::cos ((y - 0.75f * std::abs (x)) * 2 * pi / 10.4f), 0.6f);
}
Material blueRubber (float, float) { return rubberOf ("2a333c"); }

/** Squares of a chessboard, every other one raised. */
constexpr float square = 16;
float squares (float x, float y)
{
    // The product is positive where both sines have the same sign, which makes every other square
    // high. The middle of the plate is a corner where four squares meet: (8, 8) is raised, (-8, 8)
    // is not.
    return smoothStep (-0.12f, 0.12f, std::sin (x * pi / square) * std::sin (y * pi / square));
}
Material chessboard (float x, float y)
{
    return { mix (colour ("1b1c1f"), colour ("b9b3a2"), squares (x, y)), 0, 0.5f, 0.8f };
}

/** Round studs in staggered rows. */
float studs (float x, float y)
{
    constexpr float step = 12, rise = step * 0.866f;
    // Rows are 0.866 of a step apart and odd ones shifted by half a step, so neighbouring studs
    // are 12 apart in every direction. Row -1 leaves -1 here and is rightly shifted too.
    const auto row = std::floor (y / rise + 0.5f), shift = (int) row % 2 == 0 ? 0.0f : step / 2;
    const auto column = std::floor ((x - shift) / step + 0.5f);
    // The limits stand in falling order: full height up to 2.9 from the centre of a stud, nothing
    // beyond 4.3.
    return smoothStep (4.3f, 2.9f, std::hypot (x - shift - column * step, y - row * rise));
}
Material creamStuds (float x, float y)
{
    return { mix (colour ("26282b"), colour ("d8cfb6"), studs (x, y)), 0, 0.5f, 0.8f };
}

/** Strips of rubber let into aluminium, from heel to toe. */
float strips (float x, float) { return smoothStep (-0.25f, 0.25f, std::cos (x * 2 * pi / 15.2f)); }
Material stripsInMetal (float x, float y)
{
    // One value drives colour, metal and roughness, so that all of them change exactly where the
    // relief does.
    const auto rubber = strips (x, y);
    return { mix ({ 0.36f, 0.37f, 0.39f }, colour ("1e1f22"), rubber), 1 - rubber, mix (0.42f, 0.55f, rubber), 0.9f };
}

// The functions of a row belong together: several materials call their own relief to place their
// colours. The first name is what findTread compares, the second goes into the name of the
// filmstrip.
constexpr std::array treads{ TreadLook{ "rubber", "Treadle", ribs, blackRubber, 1.5f },
                             TreadLook{ "steel", "Steel Treadle", ridges, steelPlate, 1.5f },
                             TreadLook{ "planks", "Plank Treadle", planks, oak, 1.2f },
                             TreadLook{ "feather", "Feather Treadle", barbs, blueRubber, 1.5f },
                             TreadLook{ "chess", "Chess Treadle", squares, chessboard, 1.0f },
                             TreadLook{ "studs", "Studded Treadle", studs, creamStuds, 1.4f },
                             TreadLook{ "strips", "Strip Treadle", strips, stripsInMetal, 1.2f } };
} // namespace

const TreadLook& findTread (const juce::String& name)
{
    // The result refers to the table itself and so stays valid for the whole run. Names must agree
    // to the letter, capitals included.
    for (const auto& look : treads)
        if (name == look.name)
            return look;
    std::cerr << "There is no treadle of \"" << name << "\", but these:";
    for (const auto& look : treads)
        std::cerr << " " << look.name;
    std::cerr << "\n";
    std::exit (1);
}

void layTreadle (Canvas& canvas, Place centre, float position, const TreadLook& tread)
{
    // The axle lies in the middle: what is up is nearer to the eye, and its shadow further away.
    const auto tilt = 2 * position - 1; // 1: toe down
    // Height from about 0 to 1 along the plate. With the toe down (tilt 1) it is 0 at 92 above the
    // centre and 1 at 92 below; with the heel down it is the other way round, and level it is 0.5
    // throughout.
    const auto raisedAt = [=] (float y) { return 0.5f + 0.5f * tilt * (y - centre.y) / (plateLength / 2); };
    juce::Path plate;
    // The raised end is drawn slightly wider, as it is nearer to the eye: half the width is 51.2
    // at height 0 and 52.8 at height 1.
    const auto half = [=] (float y) { return plateWidth / 2 * (0.985f + 0.03f * raisedAt (y)); };
    // Both ends move by the same 2 at most, so the length stays 184 while the plate shifts.
    const auto toe = centre.y - plateLength / 2 - 2 * tilt, heel = centre.y + plateLength / 2 - 2 * tilt;
    constexpr float corner = 11;
    plate.startNewSubPath (centre.x - half (toe) + corner, toe);
    plate.lineTo (centre.x + half (toe) - corner, toe);
    plate.quadraticTo (centre.x + half (toe), toe, centre.x + half (toe), toe + corner);
    plate.lineTo (centre.x + half (heel), heel - corner);
    plate.quadraticTo (centre.x + half (heel), heel, centre.x + half (heel) - corner, heel);
    plate.lineTo (centre.x - half (heel) + corner, heel);
    plate.quadraticTo (centre.x - half (heel), heel, centre.x - half (heel), heel - corner);
    plate.lineTo (centre.x - half (toe), toe + corner);
    plate.quadraticTo (centre.x - half (toe), toe, centre.x - half (toe) + corner, toe);
    plate.closeSubPath();

    const auto cover = canvas.shape (plate);
    for (const auto part : { 0.25f, 0.5f, 0.75f, 1.0f })
    {
        // The shadow moves away with the height: laid in slices that reach further and further down the plate's tilt.
        auto slice = cover;
        // Keeps what is high enough for this slice. For the last one that means in full from a
        // height of 0.88 and nothing below 0.58. High places lie in several slices, and their
        // shadows add up.
        slice.fill (
            [&] (float x, float y)
            {
                const auto raised = raisedAt (y);
                // Places come in units of the canvas, but the cover is asked by pixel, hence the
                // scale.
                return cover.at ((int) (x * canvas.scale), (int) (y * canvas.scale)) *
                       smoothStep (part - 0.3f, part, raised + 0.12f);
            });
        canvas.shadow (slice, 1 + 6 * part, 0.8f + 2.6f * part, 0.28f);
    }

    // An edge of metal, and inside it what the sole holds on to.
    auto height = cover.rounded (2.2f, 2);
    juce::Path inner = plate;
    // Different factors give an even rim: 7% of half the width and 4% of half the length are both
    // about 3.7.
    inner.applyTransform (juce::AffineTransform::scale (0.93f, 0.96f, centre.x, (toe + heel) / 2));
    const auto sole = canvas.shape (inner).within (cover.pixels);
    const auto middle = (toe + heel) / 2;
    // Judged by the middle of the tread alone. Strips have rubber there and so count as rubber.
    const auto isMetal = tread.materialAt (0, 0).metal > 0.9f; // which mirrors more of the room when it tilts
    auto relief = canvas.field (cover.pixels.toFloat() / canvas.scale);
    relief.fill (
        [&] (float x, float y)
        {
            const auto inside = sole.at ((int) (x * canvas.scale), (int) (y * canvas.scale));
            // The sole stands 0.6 above the frame, plus its relief. The slope is added outside the
            // sole as well, so that the frame tilts with it: at 92 from the centre it comes to
            // 27.6 for rubber, but 12 for steel.
            return inside * (0.6f + tread.height * tread.reliefAt (x - centre.x, y - middle)) +
                   (isMetal ? 0.13f : 0.30f) * tilt * (y - centre.y);
        });
    height.add (relief.blurred (0.25f));
    const Material frame{ { 0.55f, 0.56f, 0.58f }, 1, 0.25f, 0.8f };
    canvas.layEach (
        cover, height,
        [&] (float x, float y) -> Material
        {
            // The edge of the sole is soft, so frame and tread are blended by its cover instead of
            // chosen.
            const auto inside = sole.at ((int) (x * canvas.scale), (int) (y * canvas.scale));
            auto material = tread.materialAt (x - centre.x, y - middle);
            material.colour = mix (frame.colour, material.colour, inside);
            material.metal = mix (frame.metal, material.metal, inside);
            material.roughness = mix (frame.roughness, material.roughness, inside);
            return material;
        },
        0.35f);
}

Paintings paintTreadles()
{
    Paintings result;
    for (const auto& tread : treads)
        result.push_back ({ "shared", tread.strip,
                            [&tread] (Gallery& gallery)
                            {
                                // Capturing the tread by reference is sound although this runs
                                // after the loop: it refers to the table, which lives as long as
                                // the program.
                                gallery.strip (juce::String (tread.strip) + "_E.r.filmstrip", treadleWidth,
                                               treadleLength, 17,
                                               [&tread] (Canvas& canvas, float position) {
                                                   layTreadle (canvas, canvas.wholeArea().getCentre(), position, tread);
                                               });
                            } });
    return result;
}

void paintTreadlePedal (Gallery& gallery, const Device& device)
{
    // The first control is the treadle, so there must be at least one; the others become knobs and
    // switches to its left.
    const auto& treadle = device.controls.front();
    // Rounded up to columns of at most four: no others need no column, four need one, five need
    // two. Each column widens the case by 62.
    const auto others = device.controls.size() - 1, columns = (others + 3) / 4;
    const auto width = 150 + 62 * (float) columns;
    const auto seed = device.pick (1000);
    Panel panel ("pedal", (int) width, 288);
    auto& canvas = panel.canvas;
    const Area box (6, 3, width - 12, 275);
    const auto cover = canvas.shape (roundedRectangle (box, 12));
    canvas.shadow (cover, 4, 3, 0.55f);
    canvas.shadow (cover, 1, 0.8f, 0.4f);
    const auto body = colour (device.look ("colour", "34363b"));
    layCase (canvas, cover, 7, 6, makeFinish (device.look ("finish", "hammered"), { canvas, box, body, body, seed }),
             0.12f);
    // Chosen once the case is laid, and used from here on for print, words and labels alike.
    const auto inkName = readableInk (canvas, { box }, device.look ("ink", "f4efe2"));
    const auto ink = colour (inkName);
    layPrint (canvas, cover, device.look ("print", "none"),
              { box, box.withTop (216).withHeight (20), 216, (float) seed }, ink,
              colour (device.look ("second", inkName)));

    // The well in which the treadle moves.
    const Place middle (box.getRight() - 69, 107);
    // Leaves 3 around the level plate, of which the tilt takes up to 2 at one end. Inked after the
    // print, which it covers.
    const auto well = Area (110, 190).withCentre (middle);
    const auto pit = canvas.shape (roundedRectangle (well, 13));
    canvas.ink (pit, colour ("0c0c0e"), 0.9f);

    const auto letters = setLine (device.look ("word", device.name), letteringFont (device.look ("font", "plain")),
                                  std::min (26.0f, device.look ("size", "26").getFloatValue()));
    // Keeps the words, which start at 18, clear of the lamp and footswitch at the right. A longer
    // name is shrunk as a whole.
    const auto room = width - 84;
    auto name = letters;
    if (const auto bounds = name.getBounds(); bounds.getWidth() > room)
        name.applyTransform (juce::AffineTransform::scale (room / bounds.getWidth()));
    canvas.ink (canvas.shape (placeLine (name, 18, 242, 0)), ink, 0.96f);
    if (const auto subtitle = device.look ("subtitle", {}); subtitle.isNotEmpty())
        canvas.ink (canvas.shape (placeLine (setSubtitle (subtitle, room), 18.6f, 257.5f, 0)), ink, 0.94f);

    panel.addLamp ({ width - 34, 214 }, device.look ("lamp", "red"), false, "MODULE_ENABLE");
    panel.addFootswitch (moduleSwitch(), { width - 34, 246 }, device.look ("foot", "steel"));
    panel.addTreadle (treadle, middle, findTread (device.look ("treadle", "rubber")));
    // Spreads the controls evenly: five in two columns make three and two. Without others the
    // division is avoided, and the loop below doesn't run.
    const auto inColumn = columns > 0 ? (others + columns - 1) / columns : 0;
    for (size_t i = 0; i < others; ++i)
    {
        const auto& control = device.controls[i + 1];
        // Counted from the middle of the column, so that it is centred beside the treadle: three
        // controls get -1, 0 and 1, two get -0.5 and 0.5.
        const auto row = (float) (i % inColumn) - (float) (inColumn - 1) / 2;
        const Place at (box.getX() + 34 + 62 * (float) (i / inColumn), 107 + row * (others > 3 ? 48.0f : 62.0f));
        if (control.isSwitch())
            panel.addSwitch (control, at.translated (0, -1));
        else
            panel.addKnob (control, at, others > 3 ? 40 : 56, device.look ("knob", "Skirt"),
                           device.look ("scale", "none"), inkName);
        panel.addLabel (control.label.toUpperCase(), { at.x, at.y + (others > 3 ? 17.0f : 23.0f) }, 9.6f, inkName);
    }
    panel.write (gallery, false);
}
