#pragma once

#include "dsp/genfilter.h"

#include <array>

/** Where a power stage takes its negative feedback. That reaches the phase splitter one sample late, which makes it
    positive near half the sample rate: with a speaker, whose impedance rises to the top, the amplifier would howl
   there. The curves of the power tubes, heard as their mean, pass nothing of half the rate itself. The tap holds back
   what lies below, as far down as a quarter of the rate, and makes up for their delay; all below a tenth passes nearly
   as it is. The feedback of every starter amplifier could be half as strong again before one howls. */
template <typename T>
class FeedbackTap
{
public:
    /** Filters against what a speaker has more than the feedback can bear; none for ordinary speakers. */
    std::array<genfilter<T>, 4> speakerRelief;
    bool isRelieved = false;

    void clearHistory()
    {
        history = {};
        for (auto& filter : speakerRelief)
            filter.clearHistory();
    }

    /** `hearsSpeaker` when the speaker's filters are in the loop. */
    template <bool hearsSpeaker>
    T processSample (T v, int channel)
    {
        if (hearsSpeaker && isRelieved)
            for (auto& filter : speakerRelief)
                v = filter.processSample (v, channel);

        auto& h = history[size_t (channel)];
        const T w1 = h.w1, w2 = h.w2;
        h.w1 = v - (pole1 * w1 + pole2 * w2);
        h.w2 = w1;
        return (v + ((zero1 - pole1) * w1 + (zero2 - pole2) * w2)) * level;
    }

private:
    static constexpr T pole1 = T (1.012), pole2 = T (0.06), zero1 = T (1.17), zero2 = T (0.447);
    static constexpr T level = (1 + pole1 + pole2) / (1 + zero1 + zero2); // a constant passes unchanged

    struct History
    {
        T w1 = 0, w2 = 0;
    };

    std::array<History, 2> history{};
};
