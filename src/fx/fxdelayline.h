#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <vector>

/** The memory of an echo: a ring of samples that is read anywhere behind its newest one.

        line.store (x);  y = line.readLinear (delay);  line.advance();

    A delay of 0 is the sample just stored, until advance() makes it 1. Every delay is held within the line; what is no
    number counts as 0. A line that remembers in std::int16_t takes less memory, is a little noisy, and clips at 2. */
template <typename T, typename Memory = T>
class FxDelayLine
{
public:
    /** Gives the line its length, in samples, and clears it. */
    void prepare (std::size_t length)
    {
        samples.assign (std::max<std::size_t> (length, 8), Memory (0));
        newest = 0;
    }

    /** Clears the line. */
    void reset()
    {
        std::fill (samples.begin(), samples.end(), Memory (0));
        newest = 0;
    }

    int size() const { return (int) samples.size(); }

    void store (T x)
    {
        if constexpr (isCoarse)
            samples[(std::size_t) newest] = x == x ? (Memory) std::clamp (x * one, T (INT16_MIN), T (INT16_MAX)) : 0;
        else
            samples[(std::size_t) newest] = x;
    }
    void advance() { newest = newest + 1 < size() ? newest + 1 : 0; }

    /** The sample at a whole delay. */
    T operator[] (int delay) const { return at (std::clamp (delay, 0, size() - 1)); }

    T readNone (T delay) const { return at (split (delay, 0, 0).whole); }

    T readLinear (T delay) const
    {
        const auto [k, f] = split (delay, 0, 1);
        return (1 - f) * at (k) + f * at (k + 1);
    }

    /** Four points, smooth; reads one sample later than asked. */
    T readCatmullRom (T delay) const
    {
        const auto [k, t] = split (delay, 0, 3);
        const T p0 = at (k), p1 = at (k + 1), p2 = at (k + 2), p3 = at (k + 3);
        return T (0.5) *
               (2 * p1 + t * (p2 - p0 + t * (2 * p0 - 5 * p1 + 4 * p2 - p3 + t * (3 * p1 - 3 * p2 - p0 + p3))));
    }

    /** Six points; reads one sample later than asked. The delay is at least 1. */
    T readHermite6 (T delay) const
    {
        const auto [k, f] = split (delay, 1, 4);
        const T b = at (k - 1), a0 = at (k), a1 = at (k + 1), a2 = at (k + 2), a3 = at (k + 3), a4 = at (k + 4);
        const T z = T (0.5) - f;
        const T c0 = (b + a4) * T (1.0 / 96) - (a0 + a3) * T (3.0 / 32) + (a1 + a2) * T (7.0 / 12);
        const T c1 = (a3 - a0) * T (7.0 / 48) - (a2 - a1) * T (4.0 / 3) - (a4 - b) * T (1.0 / 48);
        const T c2 = (a0 + a3) * T (3.0 / 8) - (a1 + a2) * T (1.0 / 3) - (b + a4) * T (1.0 / 24);
        const T c3 = (a4 - b) * T (1.0 / 12) - (a3 - a0) * T (7.0 / 12) + (a2 - a1) * T (4.0 / 3);
        return ((c3 * z + c2) * z + c1) * z + c0;
    }

    /** Four points. The delay is at least 1. */
    T readLagrange4 (T delay) const
    {
        const auto [k, f] = split (delay, 1, 2);
        const T u = 1 - f;
        return u * (u + 1) * (u - 1) * T (1.0 / 6) * at (k - 1) - u * (u + 1) * (u - 2) * T (0.5) * at (k) +
               (u - 1) * (u + 1) * (u - 2) * T (0.5) * at (k + 1) - (u - 1) * u * (u - 2) * T (1.0 / 6) * at (k + 2);
    }

private:
    static constexpr bool isCoarse = std::is_same_v<Memory, std::int16_t>;
    static constexpr T one = 16384; ///< as a coarse line remembers it

    struct Place
    {
        int whole;
        T fraction;
    };

    /** The delay, held so that the reader finds `after` samples behind it. */
    Place split (T delay, int lowest, int after) const
    {
        const int highest = size() - 1 - after;
        if (!(delay > T (lowest)))
            return { lowest, 0 };
        if (delay >= T (highest))
            return { highest, 0 };
        const int whole = (int) delay;
        return { whole, delay - T (whole) };
    }

    T at (int delay) const
    {
        const int i = newest - delay;
        const Memory sample = samples[(std::size_t) (i < 0 ? i + size() : i)];
        if constexpr (isCoarse)
            return T (sample) / one;
        else
            return sample;
    }

    std::vector<Memory> samples = std::vector<Memory> (8);
    int newest = 0;
};

/** A delay that jumps from one length to another without a click: both are heard while it fades over. The first one
    after a start is taken at once. */
template <typename T, typename Memory = T>
class FxCrossfadeDelayLine
{
public:
    void prepare (T sampleRate, std::size_t length, T fadeSeconds)
    {
        line.prepare (length);
        increment = sampleRate > 0 ? 1 / (sampleRate * fadeSeconds) : T (0.01);
        reset();
    }

    void reset()
    {
        line.reset();
        current = none;
        fading = false;
    }

    void store (T x) { line.store (x); }
    void advance() { line.advance(); }

    /** Another delay than the last one begins a fade. Until it ends, requests for a third one wait. */
    T read (int delay)
    {
        if (!fading)
        {
            if (current == none)
                current = delay;
            if (delay == current)
                return line[current];
            target = delay;
            position = 0;
            fading = true;
        }

        position += increment;
        if (position > 1)
        {
            current = target;
            fading = false;
            return read (delay);
        }
        return position * line[target] + (1 - position) * line[current];
    }

private:
    static constexpr int none = -1;

    FxDelayLine<T, Memory> line;
    T position = 0, increment = 1;
    int target = 0, current = none;
    bool fading = false;
};
