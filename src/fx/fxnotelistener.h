#pragma once

#include "fx/fxfilters.h"
#include "fx/fxonsetgate.h"
#include "fx/fxperioddetector.h"

/** Listens to what a splicing shifter plays: where a string is struck, and after how long the sound repeats itself. */
template <typename T>
class FxNoteListener
{
public:
    /** The longest period that it finds. */
    static constexpr T longestSeconds = T (0.15625);

    void prepare (T sampleRate, const typename FxOnsetGate<T>::Settings& onsetSettings = {})
    {
        lowPass.design ({ .sampleRate = (double) sampleRate, .hz = 10000 });
        onset.prepare (sampleRate, onsetSettings);
        detector.prepare (sampleRate, { .longestSamples = longestSeconds * sampleRate });
        reset();
    }

    void reset()
    {
        lowPass.reset();
        onset.reset();
        detector.reset();
    }

    /** Begins the search at another period. */
    void setShortest (T seconds) { detector.setShortest (seconds); }

    /** Answers what it heard: the sound up to 10 kHz. */
    T process (T x)
    {
        x = lowPass.process (x);
        onset.process (x);
        detector.process (x);
        return x;
    }

    const FxOnsetGate<T>& getOnset() const { return onset; }
    /** In samples. */
    T getPeriod() const { return detector.getPeriod(); }

private:
    FxBiquadChain<2> lowPass;
    FxOnsetGate<T> onset;
    FxPeriodDetector<T> detector;
};
