#pragma once

#include <cmath>
#include <cstddef>
#include <vector>

/** A steep low-pass that delays all frequencies alike, by half its length. */
template <typename T>
class FxSincLowpass
{
public:
    /** An even length in samples; one tap more than that. */
    void prepare (T sampleRate, T hz, std::size_t length)
    {
        constexpr T pi = T (3.141592653589793);
        const std::size_t taps = length + 1;
        const T step = 2 * pi * hz / sampleRate;
        kernel.resize (taps);
        for (std::size_t i = 0; i < taps; ++i)
        {
            const T t = T (i) - T (length) * T (0.5);
            kernel[i] = t != 0 ? std::sin (step * t) / (pi * t) : step / pi;
        }
        history.assign (2 * taps, T (0));
        next = 0;
    }

    void reset() { std::fill (history.begin(), history.end(), T (0)); }

    T process (T x)
    {
        // Every sample is kept twice, so that the taps find the last ones in a row.
        const std::size_t taps = kernel.size();
        history[next] = history[next + taps] = x;
        next = next + 1 < taps ? next + 1 : 0;

        const T* const samples = history.data() + next;
        const std::size_t half = taps / 2;
        T sum = taps % 2 != 0 ? kernel[half] * samples[half] : T (0);
        for (std::size_t i = 0; i < half; ++i)
            sum += kernel[i] * (samples[i] + samples[taps - 1 - i]);
        return sum;
    }

private:
    std::vector<T> kernel, history;
    std::size_t next = 0;
};
