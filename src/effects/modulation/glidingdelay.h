#pragma once

#include "dsp/alignedbuffer.h"

#include <algorithm>
#include <array>
#include <cmath>

/** A delay line for two channels whose reading heads walk to a new delay, like those of a tape machine: a changed time
    bends the pitch for a moment and never clicks. A delay of 0 is heard one sample late. */
template <typename T>
class GlidingDelay
{
public:
    double longestStep = 0.15; ///< of a head, in samples for each sample

    /** Starts from silence. jumpTo() says from where the heads start. */
    void setLength (int samples)
    {
        length = std::max (samples, 1);
        for (auto& line : lines)
            line.grow (length);
        clear();
    }

    /** The heads stay where they are. */
    void clear()
    {
        for (auto& line : lines)
            line.fill (T (0), 0, length);
        for (auto& head : heads)
            head = { 0, withinLine (head.delay) };
    }

    int getLength() const { return length; }
    double getDelay (int channel) const { return heads[size_t (channel)].delay; }
    void jumpTo (double delay, int channel) { heads[size_t (channel)].delay = withinLine (delay); }
    /** Takes both heads to a new delay at once, so that the next sound comes back in time. False, with the heads where
        they were, when there is a sound on their way: then they have to walk. */
    bool jumpOverSilence (double delay)
    {
        if (!isSilentUpTo (delay, 0) || !isSilentUpTo (delay, 1))
            return false;
        jumpTo (delay, 0);
        jumpTo (delay, 1);
        return true;
    }

    T process (T x, double targetDelay, int channel)
    {
        auto& line = lines[size_t (channel)];
        auto& head = heads[size_t (channel)];
        head.delay = withinLine (head.delay + std::clamp (targetDelay - head.delay, -longestStep, longestStep));

        const int whole = int (head.delay);
        const T fraction = T (head.delay - whole);
        const int newer = wrapped (head.next - 1 - whole), older = wrapped (newer - 1);
        const T y = line[newer] + fraction * (line[older] - line[newer]);

        line[head.next] = x;
        if (++head.next == length)
            head.next = 0;
        return y;
    }

private:
    struct Head
    {
        int next = 0; ///< where the next sample goes
        double delay = 0;
    };

    bool isSilentUpTo (double delay, int channel) const
    {
        constexpr T silence = T (3e-5); // -90 dB
        const auto& line = lines[size_t (channel)];
        const auto& head = heads[size_t (channel)];
        const auto [nearest, farthest] = std::minmax ({ head.delay, withinLine (delay) });
        for (int i = int (nearest); i < length && i <= int (farthest) + 1; ++i)
            if (std::abs (line[wrapped (head.next - 1 - i)]) > silence)
                return false;
        return true;
    }

    double withinLine (double delay) const { return std::clamp (delay, 0.0, double (length - 1)); }
    int wrapped (int index) const { return index < 0 ? index + length : index; }

    int length = 1;
    std::array<alignedbuffer<T>, 2> lines{ alignedbuffer<T> (1), alignedbuffer<T> (1) };
    std::array<Head, 2> heads;
};
