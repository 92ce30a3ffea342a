/*
 * Makes window tables of a chosen shape and length, as a vector of factors between 0 and 1.
 */
#pragma once

#include <cmath>
#include <cstddef>
#include <vector>

enum class FxWindow
{
    hann,
    risingHann, ///< its first half, from 0 to just below 1
    triangle
};

template <typename T>
std::vector<T> makeWindow (FxWindow kind, std::size_t length)
{
    constexpr T twoPi = T (6.283185307179586);
    std::vector<T> window (length, T (1));
    // The shapes divide by length - 1, so a single point stays 1.
    if (length < 2)
        return window;

    for (std::size_t i = 0; i < length; ++i)
        switch (kind)
        {
            case FxWindow::hann:
                window[i] = T (0.5) * (1 - std::cos (twoPi * T (i) / T (length - 1)));
                break;
            case FxWindow::risingHann:
                window[i] = T (0.5) * (1 - std::cos (twoPi * T (i) / T (2 * length - 1)));
                break;
            case FxWindow::triangle:
                // Mirrored around the middle: a length of 5 gives 0, 0.5, 1, 0.5, 0.
                window[i] = 2 * T (i < length - i ? i : length - 1 - i) / T (length - 1);
                break;
        }
    return window;
}
