/*
 * Makes the surfaces of coverings and grilles, which callers pick by name from the map that
 * fabrics returns. Each maker works out a field of heights at once and returns it in a Finish,
 * together with a function that gives the material at a place. That function runs after the maker
 * has ended, so it holds colours, textures and patterns by value. Both halves must use the same
 * geometry, or the colours would slide off the relief.
 */
#include "paint/finish.h"

namespace
{
constexpr float pi = 3.14159265f;

// Negative values count up as well, -0.3 giving 0.7, so patterns run across zero without a
// mirrored seam.
float fraction (float value) { return value - std::floor (value); }

/** Vinyl with the grain of leather, as it covers most amplifiers. */
Finish tolex (const FinishPlace& place)
{
    const auto colour = place.colour;
    // This copies the texture's field, so the steps below may change it freely.
    auto height = *Texture (place, 0.85f, 0.65f, 0).field;
    height.add (*Texture (place, 2.1f, 1.6f, 1).field, 0.6f);
    // Folding the noise at 0 turns its crossings into narrow creases between bumps. The limit of
    // 1.1 flattens the tallest bumps at about 0.37. Blurring comes afterwards because the fold
    // leaves sharp edges.
    height.change ([] (float value) { return 0.34f * std::clamp (std::abs (value), 0.0f, 1.1f); });
    return { height.blurred (0.16f), [=] (float, float) -> Material { return { colour, 0, 0.36f, 1 }; }, 0.7f };
}

/** Cotton in a slanted weave with a darker thread, lacquered. */
Finish tweed (const FinishPlace& place)
{
    const auto colour = place.colour, second = place.second;
    const Texture wear (place, 14, 14, 0), fibres (place, 0.2f, 0.7f, 1);
    auto height = place.canvas.field (place.area)
                      .fill (
                          [] (float x, float y)
                          {
                              // Each ridge is the absolute value of a sine, which repeats every
                              // 1.7 units along x. The second, weaker set leans the other way and
                              // breaks the first into stitches; together they reach at most 0.32.
                              return 0.22f * std::abs (std::sin (pi * (x + y) / 1.7f)) +
                                     0.10f * std::abs (std::sin (pi * (x - 0.6f * y) / 1.7f));
                          });
    return { std::move (height),
             [=] (float x, float y) -> Material
             {
                 // The dark stripe repeats every 6.8 units along x, four ridges of the weave, so
                 // it keeps in step with them. The distance from the middle of the period is
                 // largest at its ends, which makes the stripe about 1.9 units wide there.
                 const auto stripe = smoothStep (0.30f, 0.42f, std::abs (fraction ((x + y) / 6.8f) - 0.5f));
                 const auto tone = 1 + 0.07f * wear (x, y) + 0.09f * fibres (x, y);
                 return { mix (colour, second, 0.75f * stripe) * tone, 0, 0.5f, 0.8f };
             } };
}

/** Scales like those of a snake, larger towards nowhere, each a little domed. */
Finish scales (const FinishPlace& place)
{
    const auto colour = place.colour, second = place.second;
    const Texture tones (place, 2.4f, 2.4f, 0), patches (place, 13, 10, 1);
    const auto inScale = [] (float x, float y)
    {
        // Every other row is shifted by half a scale, so each scale sits below the gap between two
        // others.
        const auto row = std::floor (y / 2.6f);
        const auto across = fraction (x / 4.4f + 0.5f * row) - 0.5f, down = fraction (y / 2.6f) - 0.5f;
        // The value is 1 in the middle of a scale, 0.1 at its sides and 0.2 at its top and bottom.
        // In the corners it would be -0.7, so it is held at 0, which the square root below needs.
        return std::max (0.0f, 1 - 3.6f * across * across - 3.2f * down * down);
    };
    auto height =
        place.canvas.field (place.area).fill ([&] (float x, float y) { return 0.7f * std::sqrt (inScale (x, y)); });
    return { std::move (height),
             [=] (float x, float y) -> Material
             {
                 // Noise below -0.1 leaves the first colour and noise above 0.5 gives the second,
                 // so the two meet in soft blotches rather than at hard borders.
                 const auto patch = smoothStep (-0.1f, 0.5f, patches (x, y));
                 return { mix (colour, second, patch) * (1 + 0.10f * tones (x, y)), 0, 0.22f, 1.1f };
             } };
}

/** Short carpet on boxes that travel. */
Finish carpet (const FinishPlace& place)
{
    const auto colour = place.colour;
    auto height = *Texture (place, 0.35f, 0.5f, 0).field;
    height.add (*Texture (place, 1.2f, 1.2f, 1).field, 0.5f);
    // Without the fold that tolex uses, heights swing to both sides of 0 and look like loose
    // fibres rather than bumps.
    height.change ([] (float value) { return 0.25f * value; });
    return { std::move (height), [=] (float, float) -> Material { return { colour, 0, 0.9f, 0.4f }; }, 0.8f };
}

/** Threads over and under each other; every some threads one of the second colour. */
struct Weave
{
    float thread;     ///< its width
    int across, down; ///< how many threads from one coloured thread to the next, 0 for none
    float slant;      ///< 0 upright, 1 diagonal
    // Applies to the coloured threads; the others get 0.
    float shine;
};

Finish weave (const FinishPlace& place, const Weave& pattern)
{
    const auto colour = place.colour, second = place.second;
    const Texture fibres (place, 0.9f, 0.25f, 0), wear (place, 20, 9, 1);
    // Turns a place into thread numbers, whose whole part says which thread and whose fraction
    // says where on it. A slant also stretches the coordinates: at 1 they grow by the root of 2,
    // so threads of 1.6 come out about 1.13 wide.
    const auto turned = [=] (float x, float y)
    {
        const auto u = x + pattern.slant * y, v = y - pattern.slant * x;
        return Place (u / pattern.thread, v / pattern.thread);
    };
    // A chessboard: in even cells the thread that runs across lies on top, in odd ones the one
    // that runs down. The test against 0 also works for negative sums.
    const auto isAcross = [=] (Place p) { return ((int) std::floor (p.x) + (int) std::floor (p.y)) % 2 == 0; };
    auto height = place.canvas.field (place.area)
                      .fill (
                          [&] (float x, float y)
                          {
                              const auto p = turned (x, y);
                              const auto over = isAcross (p);
                              // The first sine rounds the thread over its width, the second lets
                              // it rise in the middle of a cell and dip to 0.6 where it goes under
                              // its neighbour.
                              const auto thread = std::sin (pi * fraction (over ? p.y : p.x)),
                                         along = std::sin (pi * fraction (over ? p.x : p.y));
                              return 0.50f * pattern.thread * (std::sqrt (thread) * (0.6f + 0.4f * along));
                          });
    return { std::move (height),
             [=] (float x, float y) -> Material
             {
                 const auto p = turned (x, y);
                 // Threads that run across are counted by row, the others by column. The check for
                 // more than 0 must come first, as a remainder by 0 is undefined. Adding 4000
                 // shifts the count: with one in 7, threads 4 and 11 are coloured.
                 const auto isColoured =
                     isAcross (p) ? pattern.down > 0 && ((int) std::floor (p.y) + 4000) % pattern.down == 0
                                  : pattern.across > 0 && ((int) std::floor (p.x) + 4000) % pattern.across == 0;
                 // The noise has no firm limit, so the floor of 0.2 keeps strong dips from making
                 // the thread black.
                 const auto tone = std::max (0.2f, 1 + 0.10f * fibres (x, y) + 0.05f * wear (x, y));
                 return { (isColoured ? second : colour) * tone, isColoured ? pattern.shine : 0, 0.5f, 0.8f };
             },
             0.8f };
}

/** Sheet steel with round holes. */
Finish mesh (const FinishPlace& place)
{
    const auto colour = place.colour, second = place.second;
    // The distance to the rim of the nearest hole, negative inside. Rows lie 0.866 of a step apart
    // and alternate by half a step, so neighbouring holes are 5 units apart in all directions,
    // with 1.7 units of steel between them.
    const auto hole = [] (float x, float y)
    {
        constexpr float step = 5.0f;
        const auto row = std::floor (y / (step * 0.866f));
        const auto dx = (fraction (x / step + 0.5f * row) - 0.5f) * step,
                   dy = (fraction (y / (step * 0.866f)) - 0.5f) * step * 0.866f;
        return std::hypot (dx, dy) - 1.65f;
    };
    auto height = place.canvas.field (place.area)
                      .fill ([&] (float x, float y) { return 0.5f * smoothStep (-0.1f, 0.5f, hole (x, y)); });
    return { std::move (height),
             [=] (float x, float y) -> Material
             {
                 // Blends over 0.24 units around the rim, so holes show the second colour without
                 // jagged edges, and the metal's shine fades with it.
                 const auto metal = smoothStep (-0.12f, 0.12f, hole (x, y));
                 return { mix (second, colour, metal), 0.7f * metal, 0.35f, metal };
             },
             0.5f };
}
} // namespace

const std::map<juce::String, FinishMaker>& fabrics()
{
    // Binds a pattern to the shared weaver. The pattern is copied because the one passed in ends
    // with the call.
    static const auto woven = [] (const Weave& pattern)
    { return [pattern] (const FinishPlace& place) { return weave (place, pattern); }; };
    // Built at the first call and kept until the program ends, so references to it stay valid. In
    // patterns with 0 for both counts, such as basket, the second colour goes unused.
    static const std::map<juce::String, FinishMaker> all{ { "tolex", tolex },
                                                          { "tweed", tweed },
                                                          { "scales", scales },
                                                          { "carpet", carpet },
                                                          { "mesh", mesh },
                                                          { "linen", woven ({ 1.7f, 5, 5, 0, 0 }) },
                                                          { "lattice", woven ({ 2.2f, 7, 4, 0, 0.3f }) },
                                                          { "diagonal", woven ({ 1.6f, 0, 6, 1, 0.5f }) },
                                                          { "silver", woven ({ 1.5f, 3, 0, 0, 0.8f }) },
                                                          { "basket", woven ({ 3.4f, 0, 0, 0, 0 }) },
                                                          { "diamonds", woven ({ 1.8f, 8, 8, 1, 0.2f }) } };
    return all;
}
