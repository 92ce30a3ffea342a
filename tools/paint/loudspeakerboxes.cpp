// The cabinets of the library from the front, as the module "Cabinet" shows the one that plays.

#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/shared.h"

namespace
{
struct Box
{
    const char* name;
    float width, height;
    int columns, rows; ///< of loudspeakers
    const char* covering;
    const char* colour;
    const char* thread; ///< of a covering that is woven
    const char* cloth;
    const char* cloth1;
    const char* cloth2;
    const char* piping;
};
constexpr std::array boxes{
    Box{ "Halcyon 4x12 (BL)", 196, 196, 2, 2, "tolex", "1f2a44", "", "basket", "b9ab8c", "b9ab8c", "d8c48a" },
    Box{ "Magnolia 1x12", 210, 176, 1, 1, "tolex", "e4dccb", "", "linen", "7a4a42", "a8746a", "f1ede0" },
    Box{ "Tundra 4x10", 196, 200, 2, 2, "tolex", "17181a", "", "silver", "5a626a", "a9b2b8", "d8dadd" },
    Box{ "Vav 2x12", 236, 176, 2, 1, "tolex", "24485a", "", "diamonds", "6a4a30", "c9a468", "e6dfc8" },
    Box{ "tq47 2x12 Combo", 236, 182, 2, 1, "tweed", "b98f52", "4a2d14", "lattice", "2a1d14", "8a6a3a", "cdb06c" },
};

Canvas paintBox (const Box& box, float pixelsPerUnit = Canvas::finest)
{
    Canvas canvas (box.width, box.height, pixelsPerUnit);
    const auto whole = canvas.wholeArea(), outside = whole.reduced (4, 2).withTrimmedBottom (5),
               hole = outside.reduced (12);
    const auto cover = canvas.shape (roundedRectangle (outside, 8));
    canvas.standOn (cover, 6);
    layCase (canvas, cover, 7, 6,
             makeFinish (box.covering, { canvas, outside, colour (box.colour), colour (box.thread), 3 }), 0.1f);
    const auto opening = canvas.shape (roundedRectangle (hole, 4));
    layCase (canvas, opening, 0.1f, 0,
             makeFinish (box.cloth, { canvas, hole, colour (box.cloth1), colour (box.cloth2), 4 }), 0.05f);

    // The cones show through, and where they end the cloth lies on wood.
    const auto across = hole.getWidth() / (float) box.columns, down = hole.getHeight() / (float) box.rows;
    const auto radius = 0.46f * std::min (across, down);
    for (int column = 0; column < box.columns; ++column)
        for (int row = 0; row < box.rows; ++row)
        {
            const Place centre (hole.getX() + across * ((float) column + 0.5f),
                                hole.getY() + down * ((float) row + 0.5f));
            canvas.ink (disc (canvas, centre, radius).blurred (0.8f), {}, 0.34f);
            canvas.ink (disc (canvas, centre, 0.30f * radius).blurred (1.5f), {}, 0.22f);
        }
    shadeHole (canvas, opening, hole);
    const auto cord = canvas.line (roundedRectangle (hole.expanded (1), 5), 3);
    canvas.standOn (cord, 1.6f);
    canvas.lay (cord, cord.rounded (1.5f, 1.4f), { colour (box.piping), 0.5f, 0.25f });
    return canvas;
}
} // namespace

Canvas paintLoudspeakerBox (Place room, float pixelsPerUnit)
{
    const auto& box = boxes.back();
    return paintBox (box, pixelsPerUnit * std::min (room.x / box.width, room.y / box.height));
}

Paintings paintLoudspeakerBoxes()
{
    Paintings result;
    for (const auto& box : boxes)
        result.push_back ({ juce::String ("composite ir/cabs/") + box.name, "cabinet",
                            [&box] (Gallery& gallery) { gallery.picture ("cab.png", paintBox (box), false); } });
    return result;
}
