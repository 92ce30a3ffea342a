/*
 * Builds thirteen tables of 1024 numbers that map inputs between -edge and edge to their bent
 * values. They are worked out together at the first call of getShaperSource() and only looked up
 * after that. An entry comes either from a formula, evaluated at the input that the entry stands
 * for, or from a short list of breakpoints, interpolated by the entry's index. A kind is both a
 * position in the edges and a case in computeEntry(), so the two have to stay in step.
 */
#include "fx/fxshapers.h"

#include "dsp/monotonecurve.h"

#include <array>
#include <cmath>

// Entries of the measured curves; between them they are smooth.
static constexpr Breakpoint unevenClipper[] = {
    { 0, -0.50471 },   { 64, -0.50143 },    { 128, -0.49756 }, { 192, -0.49283 }, { 256, -0.48673 }, { 320, -0.47815 },
    { 384, -0.46362 }, { 448, -0.4103 },    { 480, -0.21799 }, { 496, -0.10549 }, { 504, -0.04924 }, { 508, -0.02111 },
    { 510, -0.00705 }, { 511, -0.0000256 }, { 512, 0.00699 },  { 513, 0.01401 },  { 514, 0.02101 },  { 516, 0.03497 },
    { 520, 0.06276 },  { 528, 0.11777 },    { 544, 0.22564 },  { 576, 0.43351 },  { 640, 0.80418 },  { 704, 0.91692 },
    { 768, 0.95 },     { 832, 0.96879 },    { 896, 0.98188 },  { 960, 0.9919 },   { 1023, 0.9999 }
};
// Stays close to -1 for more than half of the entries and crosses zero just above entry 896. With
// an edge of 2 that is an input of 2 * (2 * 896.5 / 1024 - 1), about 1.5, so silence maps to
// almost -1 and not to 0.
static constexpr Breakpoint gridLimit[] = { { 0, -1 },
                                            { 64, -1 },
                                            { 128, -1 },
                                            { 192, -1 },
                                            { 256, -1 },
                                            { 320, -1 },
                                            { 384, -1 },
                                            { 448, -0.999999997 },
                                            { 480, -0.999999641 },
                                            { 496, -0.999997222 },
                                            { 504, -0.999992918 },
                                            { 508, -0.999988925 },
                                            { 510, -0.999986221 },
                                            { 511, -0.99998465 },
                                            { 512, -0.999982915 },
                                            { 513, -0.999980999 },
                                            { 514, -0.999978885 },
                                            { 516, -0.999973991 },
                                            { 520, -0.999960917 },
                                            { 528, -0.999915042 },
                                            { 544, -0.999652548 },
                                            { 576, -0.996551683 },
                                            { 640, -0.93715712 },
                                            { 704, -0.749338653 },
                                            { 768, -0.505678834 },
                                            { 832, -0.255858983 },
                                            { 867, -0.119140625 },
                                            { 896, -0.005859375 },
                                            { 928, 0.119140625 },
                                            { 960, 0.244140368 },
                                            { 1023, 0.490098213 } };
// Never reaches zero: it falls from 8.82 to 0.18 and is steepest around entry 512, where it passes
// 4.5.
static constexpr Breakpoint fallingStep[] = {
    { 0, 8.824524 },   { 64, 8.792525 },  { 128, 8.716412 },  { 192, 8.584607 },  { 256, 8.379364 },
    { 320, 8.070858 }, { 384, 7.601101 }, { 448, 6.821309 },  { 480, 6.15833 },   { 496, 5.638072 },
    { 504, 5.250227 }, { 508, 4.973273 }, { 510, 4.784428 },  { 511, 4.662605 },  { 512, 4.500038 },
    { 513, 4.337401 }, { 514, 4.21558 },  { 516, 4.026732 },  { 520, 3.749776 },  { 528, 3.361931 },
    { 544, 2.841671 }, { 576, 2.178692 }, { 640, 1.398899 },  { 704, 0.9291422 }, { 768, 0.6206362 },
    { 832, 0.415393 }, { 896, 0.283588 }, { 960, 0.2074743 }, { 1023, 0.1756805 }
};

/** A soft clipper that saturates at 1 and is the harder the higher n. */
static double clip (double x, double n)
{
    // The power is taken of the size alone, since a negative base with a fractional exponent gives
    // NaN; copysign() puts the sign back. At x = 1, n = 2 gives the root of 0.762, which is 0.873,
    // and n = 16 gives 0.983.
    return std::copysign (std::pow (std::tanh (std::pow (std::abs (x), n)), 1 / n), x);
}

static double computeEntry (int kind, double x, int entry)
{
    // One for each kind from 0 to 8. The default case reads it without a check, so a kind from 9
    // on needs a case of its own.
    constexpr double hardness[] = { 0.5, 0.75, 1, 1.5, 2, 3, 4, 8, 16 };
    switch (kind)
    {
        case 9:
            return x < 0 ? std::tanh (x) : clip (x, 2);
        case 10:
            return interpolateMonotone (unevenClipper, entry);
        case 11:
            return interpolateMonotone (gridLimit, entry);
        case 12:
            return interpolateMonotone (fallingStep, entry);
        default:
            return clip (x, hardness[kind]);
    }
}

const FxShaperSource& getShaperSource (int kind)
{
    static const auto sources = []
    {
        // Soft curves need a wide range to come near 1: with a hardness of 0.5, an input of 2
        // gives only 0.79, but 16 gives 0.999.
        constexpr double edges[] = { 16, 8, 4, 4, 2, 2, 2, 2, 2, 4, 2, 2, 2 };
        std::array<FxShaperSource, std::size (edges)> result;
        for (int k = 0; k < (int) result.size(); ++k)
        {
            auto& source = result[(size_t) k];
            source.edge = edges[k];
            // An entry stands for the middle of its step: with an edge of 2 they run from -1.998
            // to 1.998, and none is at exactly 0.
            for (int i = 0; i < (int) source.entries.size(); ++i)
                source.entries[(size_t) i] =
                    computeEntry (k, source.edge * (2 * (i + 0.5) / (double) source.entries.size() - 1), i);
        }
        return result;
    }();
    return sources[kind >= 0 && kind < (int) sources.size() ? (size_t) kind : 0];
}
