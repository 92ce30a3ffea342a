#pragma once

#include "fx/fxdelayline.h"
#include "fx/fxenvelope.h"
#include "fx/fxfilters.h"
#include "fx/fxsinclowpass.h"

/** Bends the pitch of one string: a tap runs through a delay line faster or slower than the sound was written. When it
    comes too near to either end, it jumps to where the wave looks the same, and fades over. */
template <typename T>
class FxPitchShifter
{
public:
    /** The lowest note that it has to follow decides about its delay. A search from 0 to 1 looks for higher notes in
        coarser steps. */
    void prepare (T sampleRate, T lowestHz, T search = 0);
    void reset();

    /** 2 is an octave up. The tap stays where it is. */
    void setRatio (T ratio) { speed = std::clamp (ratio, T (0), T (64)) - 1; }

    T process (T x);

private:
    void spliceUpwards();
    void spliceDownwards();
    int findBestMatch (int candidates, int count) const;
    void jumpTo (T place, T distance);

    FxDelayLine<T> line, detector;
    FxBiquadChain<2> inputLowPass;
    FxSincLowpass<T> detectorLowPass;
    FxEnvelopeFollower<T> loudness;

    std::vector<T> fadeCurve;
    int fadeLength = 0;            ///< samples of an ordinary fade
    T fadePlace = 0, fadeStep = 1; ///< no fade from fadeLength on
    T jumpDistance = 0;
    T tap = 0, oldTap = 0;       ///< delays in samples
    T speed = 0;                 ///< samples that the tap gains on the writer with each sample
    T nearest = 0, farthest = 0; ///< where the tap has to jump
    int searchLength = 0, compareLength = 0, searchStep = 1;
    T searchOrigin = 0;
    std::vector<T> here, there; ///< every searchStep-th sample around the tap and where it may jump to
};

extern template class FxPitchShifter<float>;
extern template class FxPitchShifter<double>;
