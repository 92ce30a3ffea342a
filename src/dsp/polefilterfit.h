#pragma once

#include "dsp/mathkernel.h"
#include "dsp/polezeroset.h"

#include <array>
#include <optional>

/** A section of a pole filter: the constant and linear coefficient of the monic numerator, then the negated ones of
    the monic denominator. A first-order section uses the constant ones only. */
template <typename T>
using PoleFilterSection = std::array<T, 4>;

/** The last section of a cascade with a pole and a zero more, both in the same place: it plays the same. Without poles
    it is a section of its own. */
template <typename T>
PoleFilterSection<T> withNeutralRoot (const PoleFilterSection<T>& section, bool hasPole, T root)
{
    if (!hasPole)
        return { -root, 0, root, 0 };
    return { -root * section[0], section[0] - root, -root * section[2], section[2] + root };
}

/** What a pole filter is made from: fits a cascade of digital sections to the poles, zeros and measured response of one
    path through a circuit. The filter that plays takes the result and needs nothing else of this.

    This is no bilinear transform: the roots keep their places for slow signals and are compressed below the Nyquist
    angle, and the measured response then settles gain and polarity. */
class polefilter_base final : public mathkernel
{
public:
    explicit polefilter_base (int maximumSections = 24) : sectionCapacity (maximumSections) {}

    /** Result of the last build. */
    struct StagingBlock
    {
        std::vector<PoleFilterSection<double>> sections;
        double gain = 1.0;
        int zPoleCount = 0;
    };

    double sampleRate = 0.0;
    bool structureChanged = true;  ///< the last valid build differs too much from the one before for a ramp
    std::vector<double> newRoots;  ///< real poles that it has more, each beside a zero: a ramp lets them come apart
    bool fitValid = false;         ///< the last build met its tolerance
    double lastFitDeviation = 1.0; ///< of the last build: the largest factor between its response and the measured one

    poleZeroSet analogSet, digitalSet, installedSet;
    StagingBlock stagingBlock, installedBlock; ///< the last build, and the last valid one

    std::vector<double> referenceFrequencies; ///< Hz
    std::vector<double> referenceMagnitudes;
    ComplexList referencePhasors; ///< the responses at unit magnitude

    /** Forgets the paired roots and the reference response. */
    void clear();

    /** Fits the filter to the roots (in radians per second) and responses of a path, up to a quarter of the sample
        rate. `tolerance` 0, 1, 2... allows 5 %, 10 %, 16 %... of deviation; fitValid tells the outcome. */
    void setFromPathResult (double rate, const ComplexList& poles, const ComplexList& zeros,
                            const std::vector<double>& frequencies, const ComplexList& responses, int tolerance);

    /** Builds an empty filter with gain 0. */
    void stageSilence (double rate);

    /** The sections as they are without a past: where a knob came from decides about their order. False when they were
        so already. */
    bool forgetPast();

    // The steps of a fit, for those who give the roots themselves.

    /** Fills digitalSet. Variants above 0 turn an unstable pole and the variant-th stable real pole into a resonance;
        false when there is no such pole. */
    bool mapToZPlane (int variant);

    /** Adds a section to digitalSet that only turns the phase: a pole at an angle (1 is half the sample rate) with the
        zero that mirrors it. An angle of 0 gives a first-order section. */
    void addAllpassSection (double angle, double radius);

    /** Fills stagingBlock from digitalSet and checks it against the reference response, if there is one. */
    void buildSections (int tolerance);

    void appendPlotImage (std::vector<plotImageEntry>&, int width, int height, const PlotPanel& = {}) override;

private:
    /** One or two roots of each kind, as polynomials. */
    struct Factor
    {
        ComplexList numerator, denominator;
    };

    void followInstalled();
    void fitGain (const std::vector<Factor>& factors, int tolerance);

    std::optional<std::pair<poleZeroSet, int>> ownOrder; ///< of the last valid build, with its tolerance
    int sectionCapacity;
    double allpassGain = 1.0; ///< what the all-pass sections need to be heard at unity gain
};
