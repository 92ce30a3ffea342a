#pragma once

#include "fx/fxdelayline.h"
#include "fx/fxenvelope.h"
#include "fx/fxfilters.h"
#include "fx/fxsinclowpass.h"
#include "fx/fxwindowtable.h"

/** The sound of one string, and its shape: the same below 1 kHz and at one loudness, where places that are alike can be
    found. Any number of taps may run through it. */
template <typename T>
class FxPitchSource
{
public:
    /** How fast the shape follows the loudness. */
    struct Times
    {
        T attackMs = 10, releaseMs = 4500;
    };

    /** The lowest note that the taps have to follow decides about its length. */
    void prepare (T sampleRate, T lowestHz, const Times& times = {});
    void reset();
    void process (T x);

    const FxDelayLine<T>& getSound() const { return sound; }
    const FxDelayLine<T>& getShape() const { return shape; }

private:
    FxDelayLine<T> sound, shape;
    FxBiquadChain<2> inputLowPass;
    FxSincLowpass<T> shapeLowPass;
    FxEnvelopeFollower<T> loudness;
};

/** Runs through a sound faster or slower than it was written. When it comes too near to either end, it jumps to where
   the wave looks the same, and fades over. */
template <typename T>
class FxPitchTap
{
public:
    struct Settings
    {
        T lowestHz = 60;
        T search = 0;         ///< from 0 to 1 it looks for higher notes, in coarser steps
        T fadePeriods = 0.5;  ///< of the lowest note: the longest ordinary fade
        bool fadesOn = false; ///< fast taps fade until they have to jump again
    };

    void prepare (T sampleRate, const Settings& newSettings);
    /** The tap stays where it is. */
    void reset();

    /** 2 is an octave up. */
    void setRatio (T ratio) { speed = std::clamp (ratio, T (0), T (64)) - 1; }

    T process (const FxPitchSource<T>& source);

private:
    void jump (T distance);
    T findJump (const FxDelayLine<T>& shape, int hereFrom, int thereFrom, int step, int candidates, int count);
    int findBestMatch (int candidates, int count) const;

    Settings settings;
    FxWindowTable<T> fadeCurve;
    int fadeLength = 0;            ///< samples of an ordinary fade
    T fadePlace = 0, fadeStep = 1; ///< no fade from fadeLength on
    T hurriedFade = 1;             ///< samples of a fade that a jump waits for
    T jumpLength = 0;
    T tap = 0, oldTap = 0;       ///< delays in samples
    T speed = 0;                 ///< samples that the tap gains on the writer with each sample
    T nearest = 0, farthest = 0; ///< where the tap has to jump
    int searchLength = 0, compareLength = 0, searchStep = 1;
    T searchOrigin = 0;
    std::vector<T> here, there; ///< every searchStep-th sample around the tap and where it may jump to
};

/** Bends the pitch of one string. */
template <typename T>
class FxPitchShifter
{
public:
    /** See FxPitchTap::Settings. */
    void prepare (T sampleRate, T lowestHz, T search = 0)
    {
        source.prepare (sampleRate, lowestHz);
        tap.prepare (sampleRate, { .lowestHz = lowestHz, .search = search });
    }

    void reset()
    {
        source.reset();
        tap.reset();
    }

    /** 2 is an octave up. */
    void setRatio (T ratio) { tap.setRatio (ratio); }

    T process (T x)
    {
        source.process (x);
        return tap.process (source);
    }

private:
    FxPitchSource<T> source;
    FxPitchTap<T> tap;
};

extern template class FxPitchSource<float>;
extern template class FxPitchSource<double>;
extern template class FxPitchTap<float>;
extern template class FxPitchTap<double>;
