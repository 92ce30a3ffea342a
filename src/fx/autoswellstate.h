#pragma once

#include "fx/fxdelayline.h"
#include "fx/fxenvelope.h"
#include "fx/fxfadefilter.h"

/** Takes the pick off every note and lets it rise, like a bow. It hears each note a moment before it plays it, and has
    silenced the last one by then. */
template <typename T>
class AutoSwellState
{
public:
    struct Settings
    {
        T threshold = T (0.2); ///< how much harder than the last ones a stroke has to be: 2 dB at 0, 22 dB at 1
        T aheadMs = 40;        ///< between hearing and playing; 0 to 500
        T holdMs = 40;         ///< how long a stroke silences it; 0 to 1000
        T riseMs = 400;        ///< 0 to 1000
        T windowMs = 100;      ///< how long a stroke is compared with what came before it; 0 to 1000
    };

    /** Allocates, and forgets everything. design() has to follow. */
    void prepare (T newRate)
    {
        sampleRate = newRate;
        line.prepare (sampleRate, (std::size_t) std::lround (T (0.5) * sampleRate) + 1, T (0.2));
        darkening.design ((double) sampleRate, 20000);
        slowLevel.design (sampleRate, 1, 400);
        quickLevel.design (sampleRate, 1, 30);
        reset();
    }

    void design (const Settings& settings)
    {
        const auto toSamples = [this] (T ms, T longest)
        { return std::clamp (ms, T (0), longest) * T (0.001) * sampleRate; };
        ahead = toSamples (settings.aheadMs, 500);
        hold = toSamples (settings.holdMs, 1000);
        window = toSamples (settings.windowMs, 1000);
        rise = 1 / std::max (T (1), toSamples (settings.riseMs, 1000));
        fall = T (1.2) / std::max (T (1), ahead);
        hardness = std::pow (T (10), settings.threshold * settings.threshold + T (0.1));
    }

    T process (T x)
    {
        listen (x);
        gain = std::clamp (gain + (isRising ? rise : -fall), T (0), T (1));
        line.store (x);
        const T y = darkening.process (gain * line.read ((int) ahead), isRising ? T (1) : gain);
        line.advance();
        return y;
    }

    void reset()
    {
        line.reset();
        darkening.reset();
        slowLevel.reset();
        quickLevel.reset();
        last = fastest = threshold = 0;
        windowLeft = muteLeft = decayLeft = 0;
        isRising = true;
        gain = 0;
    }

private:
    /** Notices strokes: the signal moves faster than it did in the last window. */
    void listen (T x)
    {
        const T difference = last - x, speed = std::abs (difference) + T (0.005) * std::abs (x);
        last = x;
        fastest = std::max (fastest, speed);

        // While a note dies away, the next one may be half as hard.
        slowLevel.follow (std::abs (x));
        quickLevel.follow (std::abs (x));
        const bool isDecaying = slowLevel.get() > 3 * quickLevel.get();
        decayLeft = isDecaying ? T (0.002) * sampleRate : std::max (T (0), decayLeft - 1);

        if (--windowLeft < 0)
        {
            windowLeft = window;
            threshold = hardness * fastest;
            fastest = 0;
        }

        constexpr T quietest = T (0.000316228);
        if (speed > quietest && speed > (decayLeft > 0 ? threshold / 2 : threshold))
        {
            isRising = false;
            muteLeft = hold;
            threshold = difference; // with its sign: until the window ends, a rising edge goes on muting
        }
        if (--muteLeft < 0)
        {
            isRising = true;
            muteLeft = 0;
        }
    }

    T sampleRate = 44100;
    T ahead = 0, hold = 0, window = 0, rise = 1, fall = 1, hardness = 1;

    FxCrossfadeDelayLine<T> line;
    FxFadeFilter<T> darkening;
    FxEnvelopeFollower<T> slowLevel, quickLevel;
    T last = 0, fastest = 0, threshold = 0;
    T windowLeft = 0, muteLeft = 0, decayLeft = 0; ///< in samples
    bool isRising = true;
    T gain = 0;
};
