#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

/** Where a power stage takes its negative feedback. That reaches the phase splitter one sample late, which makes it
    positive at half the sample rate: with a speaker, whose impedance rises to the top, the amplifier would howl there.
    So the tap passes half the rate at 0.4 of its size, and all below a tenth of the rate nearly as it is. */
template <typename T>
class FeedbackTap
{
public:
    /** How much the speaker lifts what lies above hearing. Ordinary ones stay within twice; of a steeper one, only that
        much comes back. */
    void setSpeakerLift (double lift, double sampleRate)
    {
        constexpr double mostLift = 2, hz = 500; // low enough for the loop to be calm before its phase turns
        const double top = std::min (1.0, mostLift / lift), k = std::tan (std::numbers::pi * hz / sampleRate);
        now = T ((k + top) / (k + 1));
        before = T ((k - top) / (k + 1));
        back = T ((1 - k) / (1 + k));
    }

    void clearHistory() { history = {}; }

    T processSample (T v, int channel)
    {
        auto& h = history[size_t (channel)];
        h.shelved = now * v + before * h.v + back * h.shelved;
        h.v = v;

        const T w = h.shelved + T (0.084) * h.w1 - T (0.279) * h.w2;
        const T result = w + T (0.420) * h.w1 + T (0.163) * h.w2;
        h.w2 = h.w1;
        h.w1 = w;
        return result * T ((1 - 0.084 + 0.279) / (1 + 0.420 + 0.163)); // a constant passes unchanged
    }

private:
    struct History
    {
        T v = 0, shelved = 0, w1 = 0, w2 = 0;
    };

    T now = 1, before = 0, back = 0; // a shelf against the lift of the speaker
    std::array<History, 2> history{};
};
