#pragma once

#include "dsp/polefilterfit.h"

#include <algorithm>
#include <cmath>

/** Plays what a polefilter_base has fitted, with room for S sections and four channels. processSample() runs up to
    12 poles; more are silence.

    Coefficients change while audio plays: by a linear ramp, or by a crossfade in which the new filter first settles
    unheard. Changes and processing must not overlap. */
template <typename T, int S>
class polefilter
{
public:
    /** Takes the last valid build of a fit: at once, or over a number of calls of processSample(). Where a ramp would
        be heard as more than that, it becomes a crossfade of a twelfth of a second. True when a crossfade began. */
    bool beginCoefficientChange (const polefilter_base& fit, int rampCalls);

    /** The same by a crossfade that lasts this long, whatever the shapes. */
    bool beginCrossfade (const polefilter_base& fit, double seconds);

    T processSample (T x, int channel);

    /** The same for a row of samples, in place. */
    void processBlock (T* samples, size_t count, int channel);

    /** The same for any number of poles, section by section. Of the changes it knows ramps, no crossfades. */
    T processAnyOrder (T x, int channel);

    /** Runs the coefficients between this filter and another of the same shape; weight 1 is the other. */
    T processSampleBlended (T x, int channel, const polefilter& other, double weight);

    bool isChanging() const { return rampRemaining > 0; }
    /** In calls for channel 0. */
    int getCrossfadeLeft() const { return linearRamping ? 0 : rampRemaining; }

    /** False also while the new filter of a crossfade settles: another one can still take its place. */
    bool isNewFilterHeard() const { return getCrossfadeLeft() > 0 && crossfadePhase > 0; }

    /** Forgets the signal. Coefficients and a change that is under way stay. */
    void clearHistory()
    {
        silence (activeState);
        silence (crossfadeState);
    }

private:
    template <typename Number>
    struct coefficientBlock
    {
        int zPoleCount = 0, sectionCount = 0;
        Number gain = 1;
        std::array<PoleFilterSection<Number>, S> sections{};
    };

    /** The last two values between the sections: the input of each is the output of the one before. */
    struct Tap
    {
        T last = 0, beforeLast = 0;
    };
    using State = std::array<std::array<Tap, S + 1>, 4>;

    // A filter of many sections is large: nothing here makes a copy on the stack.
    static void takeStaging (coefficientBlock<T>& block, const polefilter_base::StagingBlock&);
    static void silence (State& state)
    {
        for (auto& channel : state)
            std::fill (channel.begin(), channel.end(), Tap{});
    }

    void addNeutralRoot (T root);
    T processChange (T x, T y, int channel);
    void stepCoefficientRamp();

    // All that a filter at rest touches, then what only a change needs.
    int rampRemaining = 0; ///< calls left of a ramp, or of channel 0 in a crossfade
    bool linearRamping = false;
    coefficientBlock<T> activeBlock;
    State activeState{};

    coefficientBlock<T> crossfadeBlock, rampTargetBlock;
    coefficientBlock<double> rampCurrentBlock, rampStepBlock;
    State crossfadeState{};
    T crossfadePhase = 0, crossfadeStep = 0;
};

extern template class polefilter<double, 6>;   // transfer paths of the stages
extern template class polefilter<float, 1024>; // long chains of all-pass sections
extern template class polefilter<double, 1024>;
