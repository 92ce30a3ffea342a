#pragma once

#include "dsp/genfilter.h"
#include "engine/modules/stereobuffer.h"
#include <span>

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

    SweptFilter (const char* type, const Values& values, bool shouldBeFirstOrder = false)
        : wanted (values), now (values), isFirstOrder (shouldBeFirstOrder)
    {
        filter.type = type;
    }

    /** Any number will do. */
    void setFrequency (double hz) { wanted.frequency = withinLimits (hz, 0.1, 1e6); }
    void setGain (double dB) { wanted.gainDb = withinLimits (dB, -200.0, 200.0); }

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
    bool sweep (int count)
    {
        if (const bool jumps = std::exchange (isFresh, false); now == wanted)
            return false;
        else if (jumps) // nobody has heard it yet
            now = wanted;
        else
        {
            const double time = 1500.0 * count / filter.sampleRate; // 1 after 2/3 ms
            const double step = std::pow (1.05, time), stepDb = 0.35 * time;
            now = { std::clamp (wanted.frequency, now.frequency / step, now.frequency * step),
                    std::clamp (wanted.gainDb, now.gainDb - stepDb, now.gainDb + stepDb),
                    std::clamp (wanted.q, now.q / step, now.q * step) };
        }
        design();
        return true;
    }

    void process (float* samples, int start, int end, int channel)
    {
        if (isFirstOrder)
            for (int i = start; i < end; ++i)
                samples[i] = filter.onePoleStep (samples[i], channel);
        else
            for (int i = start; i < end; ++i)
                samples[i] = filter.processSample (samples[i], channel);
    }

private:
    void design()
    {
        filter.frequency = now.frequency;
        filter.gainDb = now.gainDb;
        filter.q = now.q;
        filter.updateCoefficients();
    }

    genfilter<float> filter;
    Values now;
    const bool isFirstOrder;
    bool isFresh = true;
};

/** Plays a block through bands, one behind the other, in short pieces while one of them sweeps. */
inline void playSwept (std::span<SweptFilter> bands, stereobuffer& block, int count)
{
    constexpr int piece = 32;
    for (int start = 0, end = 0; start < count; start = end)
    {
        end = std::min (start + piece, count);
        bool isSweeping = false;
        for (auto& band : bands)
            isSweeping |= band.sweep (end - start);
        if (!isSweeping)
            end = count;
        for (int channel = 0; channel < block.channelsInUse; ++channel)
            for (auto& band : bands)
                band.process (block.getChannels()[(size_t) channel], start, end, channel);
    }
}
