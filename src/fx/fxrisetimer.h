#pragma once

#include <algorithm>
#include <cmath>

/** Times how long a held note takes to rise once, twice, four times ... What fits last into the usual time is a period,
   or some octaves of it. */
template <typename T>
class FxRiseTimer
{
public:
    struct Settings
    {
        T usualSeconds = T (0.01354);
        T longestSeconds = 0; ///< it waits that long for a low note
        T edge = T (0.75);    ///< the share of the highest peak at which a rise counts
    };

    void prepare (T sampleRate, const Settings& settings = {})
    {
        edge = settings.edge;
        usual = settings.usualSeconds * sampleRate;
        longest = settings.longestSeconds * sampleRate;
        shortest = T (0.004167) * sampleRate;
        headStart = T (0.000625) * sampleRate;
        decay = std::pow (T (0.999), 48000 / sampleRate);
        reset();
    }

    void reset()
    {
        peak = valley = samples = span = measured = 0;
        rises = 0;
        nextMark = 1;
        periods = 1;
        isHigh = isCounting = false;
    }

    /** True when a measurement has ended. */
    bool process (T x)
    {
        peak = std::max (peak, x);
        valley = std::min (valley, x);
        if (!isHigh && x > edge * peak)
        {
            isHigh = isCounting = true;
            if (++rises >= nextMark)
            {
                span = samples;
                nextMark *= 2;
            }
        }
        if (x < edge * valley)
            isHigh = false;
        peak *= decay;
        valley *= decay;

        if (isCounting)
            ++samples;
        const bool ends = samples > usual && (nextMark > 1 || samples > longest);
        if (ends)
            finish();
        return ends;
    }

    /** The note was struck: starts anew, a little later. */
    void restart()
    {
        isHigh = isCounting = true;
        rises = nextMark = 1;
        samples = headStart;
    }

    /** In samples; 0 before the first measurement. */
    T getPeriod() const { return measured / periods; }
    /** The time that was measured: a period, or some octaves of it. */
    T getSpan() const { return measured; }

private:
    void finish()
    {
        if (nextMark > 1 && span > shortest)
        {
            measured = span;
            periods = T (nextMark) / 2;
        }
        rises = -1; // the next rise starts the clock
        nextMark = 1;
        samples = 0;
        isHigh = true;
        isCounting = false;
    }

    T edge = 1, usual = 0, longest = 0, shortest = 0, headStart = 0, decay = 0;
    T peak = 0, valley = 0, samples = 0, span = 0, measured = 0, periods = 1;
    int rises = 0, nextMark = 1;
    bool isHigh = false, isCounting = false;
};
