#pragma once

#include <algorithm>
#include <cmath>

/** How loud the dry signal and the effect are at each position of a mix knob. */
template <typename T>
struct FxMixLaw
{
    T dry = 1, wet = 0;

    static FxMixLaw linear (T x) { return { 1 - x, x }; }
    static FxMixLaw equalPower (T x)
    {
        constexpr T quarterTurn = T (1.5707963267948966);
        return { std::cos (x * quarterTurn), std::sin (x * quarterTurn) };
    }
    /** Both at full level in the middle. */
    static FxMixLaw balance (T x) { return { std::min (T (1), 2 * (1 - x)), std::min (T (1), 2 * x) }; }

    /** The effect comes in before the dry signal goes. */
    static FxMixLaw overlapping (T x) { return { 1 - x * x, 2 * x - x * x }; }

    T mix (T drySample, T wetSample) const { return dry * drySample + wet * wetSample; }
};
