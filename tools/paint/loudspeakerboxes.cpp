// The cabinets of the library from the front, as the module "Cabinet" shows the one that plays.

#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/shared.h"

namespace
{
// One cabinet: its size in the canvas's units and what makeFinish needs for both surfaces.
// covering goes with colour and thread, cloth with cloth1 and cloth2; piping colours the cord
// around the opening.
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
// The last box must stay the last, as paintLoudspeakerBox takes it with back(); new cabinets go
// before it.
constexpr std::array boxes{
    Box{ "Halcyon 4x12 (BL)", 196, 196, 2, 2, "tolex", "1f2a44", "", "basket", "b9ab8c", "b9ab8c", "d8c48a" },
    Box{ "Magnolia 1x12", 210, 176, 1, 1, "tolex", "e4dccb", "", "linen", "7a4a42", "a8746a", "f1ede0" },
    Box{ "Tundra 4x10", 196, 200, 2, 2, "tolex", "17181a", "", "silver", "5a626a", "a9b2b8", "d8dadd" },
    Box{ "Vav 2x12", 236, 176, 2, 1, "tolex", "24485a", "", "diamonds", "6a4a30", "c9a468", "e6dfc8" },
    Box{ "1x8 Practice", 170, 160, 1, 1, "tolex", "7a2c27", "", "linen", "c9bd9c", "a08c5f", "ece5d2" },
    Box{ "1x10 Open", 186, 172, 1, 1, "tweed", "c49c5e", "5a3a1c", "basket", "5e3d2b", "5e3d2b", "dcc389" },
    Box{ "1x12 Open", 210, 186, 1, 1, "tolex", "55402f", "", "lattice", "c6b68c", "8a683a", "e6d6ae" },
    Box{ "1x12 Closed", 190, 186, 1, 1, "tolex", "2b2d31", "", "basket", "4a4d52", "4a4d52", "c0c3c8" },
    Box{ "1x15 Open", 220, 204, 1, 1, "tolex", "cdc3a8", "", "linen", "5c2f2c", "8f5a50", "efe9d8" },
    Box{ "2x10 Open", 236, 168, 2, 1, "tolex", "e3dccd", "", "silver", "7d858c", "cfd5d9", "8f959b" },
    Box{ "2x12 Closed", 236, 180, 2, 1, "tolex", "3d4a38", "", "diagonal", "c2b48e", "8c7647", "e3d5ac" },
    Box{ "4x10 Open", 200, 194, 2, 2, "tweed", "b58a4e", "3f2612", "lattice", "3a2417", "94713f", "d3b673" },
    Box{ "4x12 Vintage", 196, 196, 2, 2, "tolex", "191a1c", "", "lattice", "a89a78", "6f5d3b", "efe7d2" },
    Box{ "4x12 Modern", 202, 206, 2, 2, "carpet", "232528", "", "mesh", "70757b", "121315", "34373b" },
    Box{ "4x12 Dark", 198, 200, 2, 2, "tolex", "35231b", "", "diagonal", "241d19", "5a4634", "75604a" },
    Box{ "1x15 Bass", 192, 206, 1, 1, "carpet", "2c2f33", "", "mesh", "5a6066", "0e0f10", "1d1f22" },
    Box{ "2x10 Bass", 222, 176, 2, 1, "carpet", "1f2a38", "", "mesh", "868c92", "15171a", "2b2f35" },
    Box{ "8x10 Bass", 130, 232, 2, 4, "tolex", "17181a", "", "silver", "4c5258", "a2a9af", "d8dadd" },
    Box{ "tq47 2x12 Combo", 236, 182, 2, 1, "tweed", "b98f52", "4a2d14", "lattice", "2a1d14", "8a6a3a", "cdb06c" },
};

// Works from back to front: the case on its shadow, the cloth in the opening, the cones, the shade
// of the opening, and the cord over its edge. Later layers lie on earlier ones, so the order
// matters.
Canvas paintBox (const Box& box, float pixelsPerUnit = Canvas::finest)
{
    Canvas canvas (box.width, box.height, pixelsPerUnit);
    // The margin is wider below than above. A box of 196 by 196 has a case of 188 by 187 at (4, 2)
    // and an opening of 164 by 163 at (16, 14).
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
    // The smaller side of a cell decides, so the cones stay round and apart: cells of 82 by 81.5
    // give a radius of 37.5, which leaves at least 6.5 between neighbours.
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
    // The line runs 1 outside the opening and is 3 wide, so it reaches from 0.5 inside to 2.5
    // outside and hides the seam between cloth and case.
    const auto cord = canvas.line (roundedRectangle (hole.expanded (1), 5), 3);
    canvas.standOn (cord, 1.6f);
    canvas.lay (cord, cord.rounded (1.5f, 1.4f), { colour (box.piping), 0.5f, 0.25f });
    return canvas;
}
} // namespace

// The smaller ratio keeps the box's shape and fits it into the room: 236 by 182 in a room of 472
// by 273 gets min (2, 1.5) = 1.5 and fills 354 by 273. The canvas keeps the box's own units; only
// its pixels per unit change.
Canvas paintLoudspeakerBox (Place room, float pixelsPerUnit)
{
    const auto& box = boxes.back();
    return paintBox (box, pixelsPerUnit * std::min (room.x / box.width, room.y / box.height));
}

Paintings paintLoudspeakerBoxes()
{
    Paintings result;
    // The callbacks may hold a reference, as boxes lives as long as the program. The pictures are
    // all called cab.png, so the box's name has to keep them apart.
    for (const auto& box : boxes)
        result.push_back ({ juce::String ("composite ir/cabs/") + box.name, "cabinet",
                            [&box] (Gallery& gallery) { gallery.picture ("cab.png", paintBox (box), false); } });
    return result;
}
