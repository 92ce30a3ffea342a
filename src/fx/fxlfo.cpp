/*
 * Turns a phase of 0 to 1 turn into the height of the chosen wave. FxLfo::get() hands its phase to
 * evaluate(), which works out simple waves itself and passes two longer ones to the helpers.
 * Nothing is stored here, so taps at other phases don't disturb the swing.
 */
#include "fx/fxlfo.h"

#include <algorithm>
#include <cmath>

static float evaluateTrapezoid (float p, float width, float shape)
{
    const float W = std::max (shape, 0.001f); // edges need some width
    const float skew = std::abs (std::abs (W - 0.5f) - 0.5f) * (width - 0.5f) * 0.5f;
    // At shape 0.5 and width 0.5 both edges are 0.125: the top lasts from 0.125 to 0.375, the
    // bottom from 0.625 to 0.875.
    const float rise = 0.25f * W + skew, fall = 0.25f * W - skew;
    const float topEnd = (1 - W) * (width - 0.25f) + 0.25f, zero = topEnd + rise, bottom = zero + fall;
    if (p < rise)
        return p / rise;
    if (p <= topEnd)
        return 1;
    if (p <= zero)
        return std::abs ((p - topEnd) / rise - 1);
    if (p <= bottom)
        return std::abs ((p - zero) / fall - 1) - 1;
    return p <= 1 - fall ? -1 : (p - (1 - fall)) / fall - 1;
}

static float evaluateRoundTriangle (float p, float shape)
{
    // Power 1 gives straight lines. Each quarter keeps the base of pow from 0 to 1, so broken
    // powers work.
    const float power = shape + 1;
    if (p < 0.25f)
        return 1 - std::pow (1 - 4 * p, power);
    if (p < 0.5f)
        return 1 - std::pow (4 * (p - 0.5f) + 1, power);
    if (p < 0.75f)
        return std::pow (1 - 4 * (p - 0.5f), power) - 1;
    return std::pow (4 * (p - 1) + 1, power) - 1;
}

float FxLfo::evaluate (float p) const
{
    const float r = p <= 0.5f ? 2 * p : 2 * p - 2;
    switch (kind)
    {
        case triangle:
            return 2 * std::abs (std::abs (2 * p - 0.5f) - 1) - 1;
        case ramp:
            return r;
        case square:
            return width > p ? 1.0f : -1.0f;
        case shapedSine:
            return std::pow (1 - std::abs (r), shape) * (std::pow (4.0f, std::pow (shape, 0.70710677f)) * r);
        case rampTriangle:
        {
            // At shape 0, c is 0, but r never passes 1 or -1, so nothing is divided by it.
            const float c = 0.5f * shape;
            if (r > 1 - c)
                return (1 - r) / c;
            return r >= c - 1 ? (shape + 1) * r : -((r + 1) / c);
        }
        case trapezoid:
            return evaluateTrapezoid (p, width, shape);
        case roundTriangle:
            return evaluateRoundTriangle (p, shape);
        case sine:
        default:
            // Two parabolas stand in for the sine: an eighth of a turn gives 0.75, not 0.707.
            return (1 - std::abs (r)) * r * 4;
    }
}
