#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

/** How a tap comes in while it fades over another one: the rising half of a Hann window. */
template <typename T>
class FxWindowTable
{
public:
    /** The length of a fade in samples. Allocates. */
    void prepare (std::size_t newLength)
    {
        constexpr T twoPi = T (6.283185307179586);
        const auto length = std::max<std::size_t> (newLength, 2);
        end = T (length);
        points.assign (length + 2, T (1)); // one behind the end, so that it can be read, too
        points[0] = 0;
        for (std::size_t i = 1; i < length; ++i)
            points[i] = T (0.5) * (1 - std::cos (twoPi * T (i - 1) / T (2 * length - 1)));
    }

    /** In samples. */
    T getLength() const { return end; }

    /** From 0 to 1; level beyond both ends. */
    T operator() (T place) const
    {
        const T held = std::clamp (place, T (0), end);
        const auto i = (std::size_t) (int) held;
        const T f = held - T (i);
        return (1 - f) * points[i] + f * points[i + 1];
    }

private:
    std::vector<T> points{ 0, 1 };
    T end = 0;
};
