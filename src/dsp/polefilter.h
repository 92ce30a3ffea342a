#pragma once

#include "dsp/mathkernel.h"
#include "dsp/polezeroset.h"

#include <algorithm>
#include <array>
#include <cmath>

/** A section of a pole filter: the constant and linear coefficient of the monic numerator, then the negated ones of
    the monic denominator. A first-order section uses the constant ones only. */
template <typename T>
using poleFilterSection = std::array<T, 4>;

/** Fits a cascade of digital sections to the poles, zeros and measured response of one path through a circuit.

    This is no bilinear transform: the roots keep their places for slow signals and are compressed below the Nyquist
    angle, and the measured response then settles gain and polarity. */
class polefilter_base : public mathkernel
{
public:
    /** Result of the last build, not installed yet. */
    struct StagingBlock
    {
        std::vector<poleFilterSection<double>> sections;
        double gain = 1.0;
        int zPoleCount = 0;
    };

    double sampleRate = 0.0;
    bool structureChanged = true;  ///< the last valid build differs too much from the installed one for a ramp
    bool fitValid = false;         ///< the last build met its tolerance
    double lastFitDeviation = 1.0; ///< of the last build: the largest factor between its response and the measured one

    poleZeroSet analogSet, digitalSet, installedSet;
    StagingBlock stagingBlock, installedBlock;

    std::vector<double> referenceFrequencies; ///< Hz
    std::vector<double> referenceMagnitudes;
    complexList referencePhasors; ///< the responses at unit magnitude

    /** Forgets the paired roots and the reference response. */
    void clear();

    /** Fits the filter to the roots (in radians per second) and responses of a path, up to a quarter of the sample
        rate. `tolerance` 0, 1, 2... allows 5 %, 10 %, 16 %... of deviation; fitValid tells the outcome. */
    void setFromPathResult (double rate, const complexList& poles, const complexList& zeros,
                            const std::vector<double>& frequencies, const complexList& responses, int tolerance);

    /** Stages an empty filter with gain 0. */
    void stageSilence();

    // The steps of a fit, for those who give the roots themselves.

    /** Fills digitalSet. Variants above 0 turn an unstable pole and the variant-th stable real pole into a resonance;
        false when there is no such pole. */
    bool mapToZPlane (int variant);

    /** Adds a section to digitalSet that only turns the phase: a pole at an angle (1 is half the sample rate) with the
        zero that mirrors it. An angle of 0 gives a first-order section. */
    void addAllpassSection (double angle, double radius);

    /** Fills stagingBlock from digitalSet and checks it against the reference response, if there is one. */
    void buildSections (int tolerance);

    void appendPlotImage (std::vector<plotImageEntry>&, int width, int height, const plotPanel& = {}) override;

protected:
    explicit polefilter_base (int maximumSections) : sectionCapacity (maximumSections) {}
    ~polefilter_base() = default;

private:
    /** One or two roots of each kind, as polynomials. */
    struct Factor
    {
        complexList numerator, denominator;
    };

    void fitGain (const std::vector<Factor>& factors, int tolerance);

    int sectionCapacity;
    double allpassGain = 1.0; ///< what the all-pass sections need to be heard at unity gain
};

/** A pole filter with room for S sections and four channels. processSample() runs up to 12 poles; more are silence.

    Coefficients change while audio plays: by a linear ramp, or, where the shape of the filter changed, by a crossfade
    in which the new filter first settles unheard. Installs and processing must not overlap. */
template <typename T, int S>
class polefilter final : public polefilter_base
{
public:
    polefilter() : polefilter_base (S) {}

    /** Installs the last valid build: at once, or over a number of calls of processSample(). True when a crossfade
        began, which lasts a twelfth of a second. */
    bool beginCoefficientChange (int rampCalls);

    T processSample (T x, int channel);

    /** The same for any number of poles, section by section. Of the changes it knows ramps, no crossfades. */
    T processAnyOrder (T x, int channel);

    /** Runs the coefficients between this filter and another of the same shape; weight 1 is the other. */
    T processSampleBlended (T x, int channel, const polefilter& other, double weight);

    bool isChanging() const { return rampRemaining > 0; }

    /** Forgets the signal. Coefficients and a change that is under way stay. */
    void clearHistory()
    {
        silence (activeState);
        silence (crossfadeState);
    }

private:
    template <typename Number>
    struct Block
    {
        int zPoleCount = 0, sectionCount = 0;
        Number gain = 1;
        std::array<poleFilterSection<Number>, S> sections{};
    };

    /** The last two values between the sections: the input of each is the output of the one before. */
    struct Tap
    {
        T last = 0, beforeLast = 0;
    };
    using State = std::array<std::array<Tap, S + 1>, 4>;

    // A filter of many sections is large: nothing here makes a copy on the stack.
    static void takeStaging (Block<T>& block, const StagingBlock&);
    static void silence (State& state)
    {
        for (auto& channel : state)
            std::fill (channel.begin(), channel.end(), Tap{});
    }

    T processChange (T x, T y, int channel);
    void stepCoefficientRamp();

    int rampRemaining = 0; ///< calls left of a ramp, or of channel 0 in a crossfade
    bool linearRamping = false;
    Block<T> activeBlock;
    State activeState{};

    Block<T> crossfadeBlock, rampTargetBlock;
    Block<double> rampCurrentBlock, rampStepBlock;
    State crossfadeState{};
    T crossfadePhase = 0, crossfadeStep = 0;
};

extern template class polefilter<double, 24>; // transfer paths of the stages
extern template class polefilter<float, 2>;   // all-pass sections of phasers
extern template class polefilter<double, 2>;
extern template class polefilter<float, 1024>; // long chains of all-pass sections
extern template class polefilter<double, 1024>;
