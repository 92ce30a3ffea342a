#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

/** Where a power stage takes its negative feedback. That reaches the phase splitter one sample late, which makes it
    positive near half the sample rate: with a speaker, whose impedance rises to the top, the amplifier would howl
   there. The curves of the power tubes, heard as their mean, pass nothing of half the rate itself. The tap holds back
   what lies below, as far down as a quarter of the rate, and makes up for their delay; all below a tenth passes nearly
   as it is.

    With this, the feedback of every starter amplifier could be half as strong again. */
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

        const T w1 = h.w1, w2 = h.w2;
        h.w1 = h.shelved - (pole1 * w1 + pole2 * w2);
        h.w2 = w1;
        return (h.shelved + ((zero1 - pole1) * w1 + (zero2 - pole2) * w2)) * level;
    }

private:
    struct History
    {
        T v = 0, shelved = 0, w1 = 0, w2 = 0;
    };

    static constexpr T pole1 = T (1.012), pole2 = T (0.06), zero1 = T (1.17), zero2 = T (0.447);
    static constexpr T level = (1 + pole1 + pole2) / (1 + zero1 + zero2); // a constant passes unchanged

    T now = 1, before = 0, back = 0; // a shelf against the lift of the speaker
    std::array<History, 2> history{};
};
