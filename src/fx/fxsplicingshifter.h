#pragma once

#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxmutedchange.h"
#include "fx/fxnotelistener.h"
#include "fx/fxwindowtable.h"

/** How the shifter is tuned for one interval. Times are in seconds, fades in shares of the jump that they hide. */
struct FxShifterTuning
{
    double strikingFade, fade, highFade; ///< of the low band just after an attack, and later; of the high band
    double fadeOffset;                   ///< samples between the place that a tap leaves and where its fade goes on
    double strikingPeriod;               ///< taken in place of the detected one during an attack
    double freshTap, freshFade;          ///< the tap that takes over at an attack: how late it is, how long that takes
    double highJump;                     ///< in periods
    double margin;                       ///< in windows: how near to the writer a tap may come
    double outputHz, lowHz, highHz;      ///< where the sound ends, where the low band ends, where the high one begins
    double highQ = 0.70710678;           ///< of the filters at the high band's beginning
    double highGain = 1;                 ///< of each of these filters
};

/** Moves a note by a fixed interval. A tap runs through the sound faster or slower than it was written, and jumps by
   one period of the note when it runs out of room; the highs have a tap of their own, which jumps by less. */
template <typename T>
class FxSplicingShifter
{
public:
    struct Settings
    {
        T windowSeconds = T (0.01);
        /** Up to this speed, in samples gained per sample, a fade of the low band lasts as long as the window. */
        T slowSpeed = T (0.05);
        /** Limits for the fades of the low band, in samples of the window per second. */
        T slowestFade = 0, fastestFade = T (1e12);
    };

    void prepare (T sampleRate, const Settings& settings);
    void reset();

    /** For another interval. It is taken in a short pause, so the tuning has to live on. */
    void setTuning (const FxShifterTuning& tuning);
    /** 2 is an octave up. */
    void setRatio (T ratio);
    /** How far the effect is in use, 0 to 1, for pedals with a treadle. */
    void setAmount (T newAmount)
    {
        amount = newAmount;
        if (!isPlaying)
            smoothAmount = amount;
    }

    /** What the listener has heard of the same sound decides about the jumps. */
    T process (T x, const FxNoteListener<T>& note);

private:
    struct Band
    {
        FxDelayLine<T> line;
        T tap = 0, oldTap = 0;         ///< delays in samples
        T fadePlace = 0, fadeStep = 1; ///< on the fade curve; no fade behind its end
        T fadeLength = 1, jump = 0;    ///< in samples
    };

    void placeTaps();
    void takeTuning();
    void chooseJumps (const FxNoteListener<T>& note);
    void chooseFades (bool isStriking);
    T read (Band& band);
    bool jump (Band& band, T offset);
    void prepareFreshTap();
    void takeFreshTap (T& lows, T& highs);

    bool isFading (const Band& band) const { return band.fadePlace < fadeCurve.getLength(); }
    T hold (T delay) const { return std::clamp (delay, T (0), longestDelay); }

    Settings settings;
    FxShifterTuning tuning{};
    const FxShifterTuning* nextTuning = nullptr;
    FxMutedChange change;
    bool isPlaying = false;
    T sampleRate = 44100, longestDelay = 0, margin = 0;
    T speed = 0;
    T amount = 1, smoothAmount = 1, amountStep = 0;

    Band low, high;
    FxBiquadChain<2> outputLowPass;
    FxBiquadChain<4> lowPass, highPass;
    FxWindowTable<T> fadeCurve;
    int shortFadesLeft = 0;                        ///< for some jumps after an attack
    T freshTap = 0, freshShare = 0, freshStep = 0; ///< no step after it has taken over
};

extern template class FxSplicingShifter<float>;
extern template class FxSplicingShifter<double>;
