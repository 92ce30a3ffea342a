#pragma once

#include "dsp/genfilter.h"

/** A band of an equaliser that is turned while it is heard. A filter that jumps, as when its knob is double-clicked,
    thumps, for it remembers the sound of the old one. This one sweeps there, as if the knob were turned quickly. */
class SweptFilter
{
public:
    struct Values
    {
        double frequency, gainDb, q;
        bool operator== (const Values&) const = default;
    };

    Values wanted; ///< frequency and quality above 0

    SweptFilter (const char* type, const Values& values) : wanted (values), now (values) { filter.type = type; }

    void setSampleRate (double sampleRate)
    {
        filter.sampleRate = sampleRate;
        design();
    }

    void clearHistory()
    {
        filter.clearHistory();
        isFresh = true;
    }

    /** To be called before the next few samples; false when it has arrived. */
    bool sweep()
    {
        if (const bool jumps = std::exchange (isFresh, false); now == wanted)
            return false;
        else if (jumps) // nobody has heard it yet
            now = wanted;
        else
            now = { std::clamp (wanted.frequency, now.frequency / step, now.frequency * step),
                    std::clamp (wanted.gainDb, now.gainDb - stepDb, now.gainDb + stepDb),
                    std::clamp (wanted.q, now.q / step, now.q * step) };
        design();
        return true;
    }

    float processSample (float x, int channel) { return filter.processSample (x, channel); }
    float onePoleStep (float x, int channel) { return filter.onePoleStep (x, channel); }

private:
    static constexpr double step = 1.05, stepDb = 0.35;

    void design()
    {
        filter.frequency = now.frequency;
        filter.gainDb = now.gainDb;
        filter.q = now.q;
        filter.updateCoefficients();
    }

    genfilter<float> filter;
    Values now;
    bool isFresh = true;
};

/** Plays a block through bands, in short pieces while one of them sweeps. `play` gets the first sample of a piece and
    the one behind it. */
template <typename Bands, typename Play>
void playSwept (Bands& bands, int count, Play&& play)
{
    constexpr int piece = 32;
    for (int start = 0, end = 0; start < count; start = end)
    {
        bool isSweeping = false;
        for (auto& band : bands)
            isSweeping |= band.sweep();
        end = isSweeping ? std::min (start + piece, count) : count;
        play (start, end);
    }
}
