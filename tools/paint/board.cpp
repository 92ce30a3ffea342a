/*
 * Paints the floor, the pedal board and its shadow, the light over it, a strip of tape and two
 * glows, and gives the pictures to a gallery. paintPedalboard only returns the list of these
 * paintings; each entry makes its own canvas and needs none of the others. The board is painted as
 * a whole and then cut into two ends and a tile, and its shadow is cut into the same three parts,
 * so both depend on the measures at the top.
 */
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
// The board lies on a floor as high as the view of the tallest window; pedals of 288 stand 105 below its upper edge,
// cables have their place above.
constexpr float boardHeight = 500, railTop = 14, railBottom = 22, endWidth = 62, inset = 16;
constexpr float topMargin = 2; ///< the program leaves out the first pixels between the ends
// The whole board is painted longer than ends and tile by seam, to have something to lay over the
// tile's beginning. lowerTile is the height of the strip that becomes a tile of its own.
constexpr float tileWidth = 240, lowerTile = 70, seam = 30;

juce::Path rectangle (Area area, float corner = 0)
{
    juce::Path path;
    if (corner > 0)
        path.addRoundedRectangle (area, corner);
    else
        path.addRectangle (area);
    return path;
}

/** Dark planks, seen from above. The program stretches them sideways. */
void paintFloor (Gallery& gallery)
{
    Canvas canvas (760, 740);
    const auto whole = canvas.wholeArea();
    const auto pixels = canvas.pixelsOf (whole);
    constexpr float plank = 45;
    auto fibres = grain (pixels, canvas.scale, 60, 0.35f, 1);
    fibres.add (grain (pixels, canvas.scale, 25, 0.8f, 2), 0.8f);
    const auto clouds = grain (pixels, canvas.scale, 90, 9, 3);
    const auto height = canvas.field (whole).fill (
        [&] (float x, float y)
        {
            // The distance to the nearer edge of the plank counts: the joint is deepest on the
            // edge and gone 0.9 away from it, on either side.
            const auto inPlank = std::fmod (y, plank);
            const auto joint = smoothStep (0.9f, 0, std::min (inPlank, plank - inPlank));
            // grain holds one value for each pixel, so canvas units have to be multiplied by the
            // scale.
            const auto px = (int) (x * canvas.scale), py = (int) (y * canvas.scale);
            return 0.035f * fibres.at (px, py) - 1.1f * joint;
        });
    canvas.layEach (canvas.shape (rectangle (whole)), height,
                    [&] (float x, float y) -> Material
                    {
                        // The tone hangs on the number of the plank alone, so a plank keeps it
                        // along its whole length and gets the same one each time; it lies between
                        // 0.82 and 1.12.
                        const auto number = std::floor (y / plank);
                        const auto tone = 0.82f + 0.30f * std::abs (std::sin (number * 12.9898f + 1.3f));
                        const auto px = (int) (x * canvas.scale), py = (int) (y * canvas.scale);
                        const auto wood = 1 + 0.10f * fibres.at (px, py) + 0.10f * clouds.at (px, py);
                        return { colour ("4a3a31") * (tone * std::max (0.3f, wood) * 0.62f), 0, 0.5f, 0.7f };
                    });
    gallery.photo ("floor_760x630.jpg", canvas, juce::Colours::black);
}

/** The part of an image, faded out on the side where the next one goes on. */
juce::Image cut (const juce::Image& source, juce::Rectangle<int> area, int fadeLeft, int fadeRight)
{
    juce::Image part (juce::Image::ARGB, area.getWidth(), area.getHeight(), true, juce::SoftwareImageType());
    for (int y = 0; y < area.getHeight(); ++y)
        for (int x = 0; x < area.getWidth(); ++x)
        {
            // The half pixel makes both sides fade alike: with a fade of 10 the outermost pixel
            // keeps 0.05 and the tenth 0.95. 0 means no fade.
            const auto fromLeft = fadeLeft > 0 ? ((float) x + 0.5f) / (float) fadeLeft : 1.0f;
            const auto fromRight = fadeRight > 0 ? ((float) (area.getWidth() - x) - 0.5f) / (float) fadeRight : 1.0f;
            part.setPixelAt (x, y,
                             source.getPixelAt (area.getX() + x, area.getY() + y)
                                 .withMultipliedAlpha (std::min ({ 1.0f, fromLeft, fromRight })));
        }
    return part;
}

/** The frame and the rug of a board that is as long as two ends and one tile. */
Canvas paintWholeBoard()
{
    // 62 + 240 + 30 + 62 = 394 wide. The frame's sides and the rug's edges lie 16 + 13 = 29 from
    // either side, well inside an end of 62, so the tile has none of them.
    Canvas canvas (2 * endWidth + tileWidth + seam, boardHeight);
    const auto whole = canvas.wholeArea();
    const auto pixels = canvas.pixelsOf (whole);
    const auto outside = whole.reduced (inset, 0).withTrimmedTop (topMargin);
    const auto rugArea = outside.reduced (13, 0).withTrimmedTop (railTop).withTrimmedBottom (railBottom);

    // Aluminium, brushed lengthways, with rounded edges.
    const auto frame = canvas.shape (rectangle (outside, 9));
    const auto brushed = grain (pixels, canvas.scale, 40, 0.3f, 4);
    canvas.layEach (frame, frame.rounded (5, 4.5f),
                    [&] (float x, float y) -> Material
                    {
                        const auto line = brushed.at ((int) (x * canvas.scale), (int) (y * canvas.scale));
                        return { colour ("8b8e94") * (1 + 0.035f * line), 0.85f, 0.34f };
                    });

    // Loops of black yarn, hollowed where the frame shades them.
    const auto rug = canvas.shape (rectangle (rugArea, 4));
    auto loops = grain (pixels, canvas.scale, 0.75f, 0.75f, 7);
    loops.add (grain (pixels, canvas.scale, 1.9f, 1.5f, 8), 0.6f);
    // Clamped so that single loops don't stick out: the heights stay between -0.48 and 0.54.
    loops.change ([] (float value) { return 0.30f * std::clamp (value, -1.6f, 1.8f); });
    canvas.layEach (
        rug, loops,
        [] (float, float) -> Material {
            return { colour ("2b2c2f"), 0, 0.85f, 0.5f };
        },
        0.9f);
    canvas.ink (canvas.field (rugArea).fill (
                    [&] (float x, float y)
                    {
                        // Each edge darkens the rug and fades inwards, the upper one the most and
                        // the furthest: 5 below it, 0.85 has dropped to 0.31.
                        const auto above = std::exp (-(y - rugArea.getY()) / 5);
                        const auto left = std::exp (-(x - rugArea.getX()) / 3.5f);
                        const auto right = std::exp (-(rugArea.getRight() - x) / 2.5f);
                        const auto below = std::exp (-(rugArea.getBottom() - y) / 2);
                        // Multiplied with the rug's cover, so that no shade falls on the frame at
                        // the rounded corners.
                        return std::min (0.85f, 0.85f * above + 0.6f * left + 0.4f * right + 0.5f * below) *
                               rug.at ((int) (x * canvas.scale), (int) (y * canvas.scale));
                    }),
                {});
    return canvas;
}

void paintBoard (Gallery& gallery)
{
    const auto board = paintWholeBoard();
    for (const int size : { 1, 2 })
    {
        const auto image = board.image (size);
        const auto end = (int) endWidth * size, width = (int) tileWidth * size, join = (int) seam * size;
        const auto lower = (int) lowerTile * size, height = image.getHeight();

        // The end of the tile runs into its beginning.
        juce::Image tile (juce::Image::ARGB, width, height, true, juce::SoftwareImageType());
        juce::Graphics g (tile);
        g.drawImageAt (cut (image, { end, 0, width, height }, 0, 0), 0, 0);
        g.drawImageAt (cut (image, { end + width, 0, join, height }, 0, 2 * join), 0, 0);

        // The program puts the upper tile one pixel lower than the ends.
        gallery.image ("pedalboard_tile.png", cut (tile, { 0, 1, width, height - lower }, 0, 0), size);
        gallery.image ("pedalboard_b_tile.png", cut (tile, { 0, height - lower, width, lower }, 0, 0), size);
        // Each end fades out over 10 on the side towards the tile, the left one on its right and
        // the right one on its left.
        gallery.image ("pedalboard_left.png", cut (image, { 0, 0, end, height }, 0, 10 * size), size);
        gallery.image ("pedalboard_right.png", cut (image, { image.getWidth() - end, 0, end, height }, 10 * size, 0),
                       size);
    }
}

/** What the board throws on the floor, in the same three parts. */
void paintBoardShadow (Gallery& gallery)
{
    constexpr float reach = 46;
    Canvas canvas (2 * endWidth + tileWidth, boardHeight + reach);
    // The same outline as the frame in paintWholeBoard, with its inset, upper margin and corners
    // of 9, so change both together. The board itself isn't drawn here, only its shadow.
    const auto board = canvas.shape (
        rectangle (canvas.wholeArea().reduced (inset, 0).withHeight (boardHeight).withTrimmedTop (topMargin), 9));
    canvas.shadow (board, 12, 9, 0.75f);
    canvas.shadow (board, 3, 2, 0.6f);
    const auto left = Area (0, 0, endWidth, boardHeight + reach);
    gallery.part ("pedalboard_shadow_left.png", canvas, left);
    gallery.part ("pedalboard_shadow_right.png", canvas, left.withX (canvas.wholeArea().getRight() - endWidth));
    // Between the ends the shadow is the same all along, so 40 of the 240 are enough. The part
    // starts 30 above the board's lower edge and goes from 470 to 546.
    gallery.part ("pedalboard_shadow_tile.png", canvas, { endWidth, boardHeight - 30, 40, reach + 30 });
}

/** Light and shade that stand still while the board scrolls below them. */
void paintLight (Gallery& gallery)
{
    const auto shade = [&] (const char* name, float width, float height, auto&& amountAt, Rgb ink)
    {
        Canvas canvas (width, height, 2);
        canvas.ink (canvas.field (canvas.wholeArea()).fill (amountAt), ink);
        gallery.picture (name, canvas);
    };
    const Rgb black;
    // Full at way 0, a quarter at 0.5, and nothing from 1 on; the pictures for right and bottom
    // pass 1 minus the way to turn it round.
    const auto fall = [] (float way) { return std::pow (std::clamp (1 - way, 0.0f, 1.0f), 2.0f); };
    shade (
        "pedal_left_shadow.png", 130, 16, [&] (float x, float) { return fall (x / 130); }, black);
    shade (
        "pedal_right_shadow.png", 130, 16, [&] (float x, float) { return fall (1 - x / 130); }, black);
    shade (
        "pedal_top_shadow.png", 16, 70, [&] (float, float y) { return fall (y / 70); }, black);
    shade (
        "pedal_bottom_shadow.png", 16, 160, [&] (float, float y) { return fall (1 - y / 160); }, black);

    // Takes the distance in radii: 1 in the middle, 0.5 halfway and 0 from 1 on. No edge shows at
    // either end, since the cosine is level there.
    const auto spot = [] (float x, float y)
    {
        const auto r = std::min (1.0f, std::hypot (x, y));
        return 0.5f + 0.5f * std::cos (3.14159265f * r);
    };
    shade (
        "pedal_highlight.png", 720, 420,
        [&] (float x, float y) { return 0.30f * spot ((x - 360) / 360, (y - 130) / 290); }, colour ("fff1dc"));
    // Two radii, 110 upwards and 190 downwards, bring the light to nothing exactly at 0 and at
    // 300.
    shade (
        "rug-highlight.png", 680, 300,
        [&] (float x, float y) { return 0.13f * spot ((x - 340) / 340, (y - 110) / (y < 110 ? 110 : 190)); },
        colour ("fff4e4")); // reaches no edge of the picture, which would be seen
}

/** A strip of white tape with a word to the crew. */
void paintTape (Gallery& gallery)
{
    Canvas canvas (190, 40);
    const Area strip (6, 8, 176, 22);
    juce::Path torn;
    torn.startNewSubPath (strip.getTopLeft());
    torn.lineTo (strip.getTopRight());
    // Torn off by hand: ragged at both ends.
    for (int i = 1; i < 11; ++i)
        torn.lineTo (strip.getRight() - 1.3f + 2.2f * std::sin ((float) i * 2.7f), strip.getY() + 2 * (float) i);
    torn.lineTo (strip.getBottomRight());
    torn.lineTo (strip.getBottomLeft());
    // Counts backwards, as the outline goes up again on this side.
    for (int i = 10; i > 0; --i)
        torn.lineTo (strip.getX() + 1.2f + 2.0f * std::sin ((float) i * 3.9f), strip.getY() + 2 * (float) i);
    torn.closeSubPath();
    // Turned about the middle of the canvas. The words get the same turn below, or they would
    // stand askew on the tape.
    torn.applyTransform (juce::AffineTransform::rotation (-0.022f, 95, 20));

    const auto tape = canvas.shape (torn);
    canvas.standOn (tape, 0.8f);
    auto weave = canvas.field (canvas.wholeArea())
                     .fill ([] (float x, float y) { return 0.05f * (std::sin (x * 5.2f) * std::sin (y * 5.2f)); });
    weave.add (grain (canvas.pixelsOf (canvas.wholeArea()), canvas.scale, 5, 2, 11), 0.16f);
    canvas.lay (tape, weave, { colour ("d9d5c8"), 0, 0.6f });
    auto words = placeLine (setLine ("no drinks on the board", "YuseiMagic-Regular", 13.5f), 94, 23.6f);
    words.applyTransform (juce::AffineTransform::rotation (-0.022f, 95, 20));
    canvas.ink (canvas.shape (words), colour ("1a1c22"), 0.92f);
    gallery.picture ("caution-chock.png", canvas);
}

/** The light around the line where a carried module will land. */
void paintInsertGlow (Gallery& gallery, const char* name, float width, float height)
{
    Canvas canvas (width, height, 2);
    // Runs along the longer side and ends 20 before either edge, which leaves room for the glow:
    // at 44 by 330 it is 2 wide and 290 high.
    const auto line = width > height ? canvas.wholeArea().withSizeKeepingCentre (width - 40, 2)
                                     : canvas.wholeArea().withSizeKeepingCentre (2, height - 40);
    const auto core = canvas.shape (rectangle (line, 1)).within (canvas.pixelsOf (canvas.wholeArea()));
    // A wide and a narrow blur together; times 2.6 and cut off at 1, the glow is strong near the
    // line and still soft outside. The core goes on last, or the glow would cover it.
    auto glow = core.blurred (5);
    glow.add (core.blurred (1.6f), 0.8f);
    glow.change ([] (float value) { return std::min (1.0f, 2.6f * value); });
    canvas.ink (glow, colour ("08d8b0"));
    canvas.ink (core, colour ("d8fff6"));
    gallery.picture (name, canvas);
}
} // namespace

Paintings paintPedalboard()
{
    // The two glows need a lambda, since paintInsertGlow takes a name and a size besides the
    // gallery.
    return { { "shared", "floor", paintFloor },
             { "shared", "pedal board", paintBoard },
             { "shared", "pedal board's shadow", paintBoardShadow },
             { "shared", "light on the board", paintLight },
             { "shared", "tape", paintTape },
             { "shared", "pedal glow",
               [] (Gallery& gallery) { paintInsertGlow (gallery, "insertpedal_glow.png", 44, 330); } },
             { "shared", "rack glow",
               [] (Gallery& gallery) { paintInsertGlow (gallery, "insertrack_glow.png", 790, 44); } } };
}
