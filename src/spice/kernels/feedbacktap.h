#pragma once

#include "dsp/genfilter.h"

#include <array>

/** Where a power stage takes its negative feedback. That reaches the phase splitter one sample late, which makes it
    positive at half the sample rate: with a speaker, whose impedance rises to the top, the amplifier would howl there.
    So the tap passes half the rate at 0.4 of its size, and all below a tenth of the rate nearly as it is. */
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
        const T w = v + T (0.084) * h.w1 - T (0.279) * h.w2;
        const T result = w + T (0.420) * h.w1 + T (0.163) * h.w2;
        h.w2 = h.w1;
        h.w1 = w;
        return result * T ((1 - 0.084 + 0.279) / (1 + 0.420 + 0.163)); // a constant passes unchanged
    }

private:
    struct History
    {
        T w1 = 0, w2 = 0;
    };

    std::array<History, 2> history{};
};
