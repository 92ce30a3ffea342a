#pragma once

#include "amps/audiofilter.h"
#include "common/glide.h"
#include "fx/fxdelayline.h"

namespace crvRD
{
/** The colour of the combo in front of everything: full lows, glassy highs, and a hollow middle with a hump in it. */
class JCVoicingFilter
{
public:
    void setSampleRate (double rate)
    {
        input.designCoefficients (rate, { FilterKind::highpass1, 9 });
        middle.designCoefficients (rate, { FilterKind::peakingNonConstantQ, 499.75, 2.25, 6.8 });
        low.designCoefficients (rate, { FilterKind::bandpass2, 73.65, 0.38 });
        high.designCoefficients (rate, { FilterKind::matchedBandpassNyquist, 5235, 0.58 });
    }

    template <typename T>
    T process (T x)
    {
        const T y = middle.process (input.process (x));
        return high.process (y) * T (0.95499) + low.process (y) * T (0.40738);
    }

    void clearHistory()
    {
        for (auto* filter : { &input, &middle, &low, &high })
            filter->clearHistory();
    }

private:
    AudioFilter input, middle, low, high;
};

/** The slow swing of the chorus: a hump that rises for 65 % of its time. */
template <typename T>
class JCLFO
{
public:
    void setFrequency (double sampleRate, double hz) { increment = hz / sampleRate; }

    /** From 0 up to 1 and back. */
    T next()
    {
        constexpr T top = T (0.65);
        const T now = T (phase), place = now <= top ? now * T (0.5) / top : 1 - (1 - now) * T (0.5) / (1 - top);
        phase += increment;
        if (phase >= 1)
            phase -= 1;

        // Half a sine out of parabolas.
        const T x = 4 * place * (1 - place);
        return x + T (0.225) * (x * x - x);
    }

    void resetPhase() { phase = 0; }

private:
    double phase = 0, increment = 0;
};

/** The chorus that made the combo famous: one loudspeaker plays the note, the other one a copy whose pitch sways. */
template <typename T>
class JC120Chorus
{
public:
    void setSampleRate (T);

    /** Speed and depth go from 0 to 1. In the fixed mode of the switch it sways slowly and deep; the way there goes
       from 0 to 1, too. The depth arrives after some samples. */
    void setMotion (T speed, T depth, T fixed, int glideLength);

    /** Both loudspeakers in one. */
    T processSample (T x) { return T (0.5) * (T (0.70795) * sway (x) + x); }
    /** The right side sways. */
    void processStereo (T& /*left*/, T& right) { right = sway (right); }

    void clearState();

private:
    T sway (T x);

    FxDelayLine<T> line;
    JCLFO<T> lfo;
    AudioFilter lowCut, highCut;
    T sampleRate = 44100;
    glide<T> depth;
};

extern template class JC120Chorus<float>;
extern template class JC120Chorus<double>;
} // namespace crvRD
