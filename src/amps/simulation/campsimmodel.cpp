// What a model record makes of the stages.

#include "amps/simulation/campsimalgorithmprocess.h"
#include "amps/simulation/shapertables.h"

namespace
{
/** Stages that a topology plays as fed-back curves, a bit for each. */
constexpr unsigned getLoopedStages (int topologyId)
{
    // The place in the list is the topology, and bit i stands for stage i. Topology 3 has 2 + 8,
    // so stages 1 and 3 are looped. Numbers past the end give 0, and so do negative ones, as the
    // cast makes them huge.
    constexpr std::array<unsigned, 11> loops{ 2, 2, 4, 2 + 8, 0, 4, 2, 0, 2 + 4, 0, 2 + 4 };
    return (size_t) topologyId < loops.size() ? loops[(size_t) topologyId] : 0;
}

BiquadDesign makeDesign (const FilterParameterSet& set)
{
    // The two gains differ in unit: the filter's own stays in dB, and the output's becomes a
    // factor.
    return { set.type, set.frequency, set.gainDb, decibelsToGain (set.outputGainDb), set.q };
}
} // namespace

void CAmpSimAlgorithmProcess::loadModel()
{
    // The clamped number is written back, so the caller can read which model really plays.
    modelNumber = std::clamp (modelNumber, 0, ampModelCount - 1);
    record = &getAmpModelRecord (modelNumber);

    inputSection.designFirstOrderSection (FirstOrderType::lowShelf, record->inputShelfFrequency,
                                          decibelsToGain (record->inputShelfGainDb));
    // The gains come first, since designStageSections() builds them into filters and feedback
    // curves.
    for (size_t i = 0; i < stages; ++i)
        stageGains[i] = (float) getSignedGain (record->shaperGainDb[i]);
    stageGains[0] *= 0.7f;

    designStageSections();
    // Has to follow designStageSections(), because bending a looped curve needs the coefficient of
    // its loop filter.
    buildStageShapers();
    limiterLowPass.designOnePoleCoefficients (OnePoleType::lowPass, record->couplingFrequency, record->couplingGain);
    limiterGain = (float) record->polarityA;
    limiterCeiling = (float) record->polarityB;

    // The fifth pot is at its end for now. A stack that follows gain1 is computed again below,
    // when the bright control leads on to derivePreampInput().
    deriveToneStack (1.0);
    if (record->topologyId == 8)
        deriveFixedEq();
    else if (record->topologyId == 10)
    {
        deriveLowPeak();
        deriveMidPeak();
    }
    designPowerStage();

    // The table is made in tremoloLines. Without a curve the former wave stays in place, and the
    // depth control answers with 0.
    if (!record->tremolo.empty())
        tremoloWave = { tremoloLines, 0, 1, [&] (double x) { return interpolateBreakpoints (record->tremolo, x); } };
    tremoloSmoother.designOnePoleCoefficients (OnePoleType::lowPass, record->tremoloSmoothingFrequency);

    // gain1 isn't in the list because bright sets it. All of them need designPowerStage() first:
    // the master reads its shelf and output gain, and presence reads feedbackGain.
    for (const auto control : { AmpControl::bright, AmpControl::gain2, AmpControl::master, AmpControl::presence,
                                AmpControl::tremoloDepth, AmpControl::tremoloRate })
        setControl (control);
    updateControls();
    reset();
    setControl (AmpControl::outputLevel);
}

void CAmpSimAlgorithmProcess::designStageSections()
{
    lowShelf[1].setSampleRate (record->startsAtSampleRate() ? (double) sampleRate : getStageRate());

    for (size_t i = 0; i < stages; ++i)
    {
        const double lowPassHz = record->stageLowpassKhz[i] * 1000;
        // The same corner goes to the plain low-pass and to the fed-back curve, as the topology
        // decides which of the two plays the stage.
        lowPass[i].designOnePoleCoefficients (OnePoleType::lowPass, lowPassHz);
        feedbackCurve[i].design (lowPassHz, stageGains[i]);
        highPass[i].designFirstOrderSection (FirstOrderType::highPass, record->stageHighpassHz[i]);
        lowShelf[i].designFirstOrderSection (FirstOrderType::lowShelf, record->stageShelfHz[i],
                                             decibelsToGain (record->stageShelfGainDb[i]), 1, false, true, 2);
        // The record's number is cast straight to the enum, so the order of FirstOrderType must
        // not change without the records.
        stageFilter[i].designFirstOrderSection ((FirstOrderType) (int) record->stageFilterType[i],
                                                record->stageFilterHz[i], decibelsToGain (record->stageFilterGainDb[i]),
                                                1, false, true, 2);
    }

    if (record->startsAtSampleRate()) // its gains are part of the filters
    {
        // Uses the targets, because the current coefficients may still be gliding. Anything that
        // designs lowPass[0] anew drops this gain.
        lowPass[0].setOnePoleCoefficients (lowPass[0].getTargetA1(), lowPass[0].getTargetB0() * stageGains[0]);
        // The high-pass of stage i takes the gain of the stage after it, so 1 to 4 carry the gains
        // 2 to 5. The gain of stage 1 is left out, as its feedback curve already has it.
        for (size_t i = 1; i < 5; ++i)
            highPass[i].scaleNumerator (stageGains[i + 1]);
    }
    fixedEqModels41And42.designBiquadCoefficients (makeDesign (record->preampFilter), false);
    if (record->hasDriveSection())
        driveFilterModels46To49.setNetwork (record->driveCoupling, getStageRate(),
                                            decibelsToGain (record->driveCouplingDb));
}

/** The equaliser without knobs at the end of topology 8. */
void CAmpSimAlgorithmProcess::deriveFixedEq()
{
    FirstOrderSection presenceShelf, topShelf;
    // These sections are local and know no sample rate yet, so it has to be set before the design.
    for (auto* section : { &presenceShelf, &topShelf })
        section->setSampleRate (getStageRate());
    presenceShelf.designFirstOrderSection (FirstOrderType::highShelf, 1500, 0.71, 1, false, false);
    topShelf.designFirstOrderSection (FirstOrderType::highShelf, 16000, 0, 1, false, false);
    const auto& a = presenceShelf;
    const auto& b = topShelf;
    // Multiplies two first-order filters out into one biquad. With -0.5 and -0.25 as the two A1,
    // the denominator becomes 1, -0.75 and 0.125; the numerator works alike, with its middle term
    // the sum of the cross products.
    shelfProduct.setBiquadFromPolynomials (
        { 1, a.getA1() + b.getA1(), a.getA1() * b.getA1() },
        { a.getB0() * b.getB0(), a.getB0() * b.getB1() + a.getB1() * b.getB0(), a.getB1() * b.getB1() }, true, 0, 1);

    lowPeak.designBiquadCoefficients ({ BiquadType::peak, 100, 2.5, 1, 1 }, true, 1, 1);
    midPeak.designBiquadCoefficients ({ BiquadType::peak, 570, -12.5, -1, 0.75 }, true, 1, 1);
}

void CAmpSimAlgorithmProcess::buildStageShapers()
{
    std::span<StageCurve::Line> free (waveshaperArena);
    driverCurve = buildShaperTable (record->powerShaper[0], record->powerBias, free);
    powerCurve = buildShaperTable (record->powerShaper[1], record->powerFactorC, free);
    for (size_t i = 0; i < stages; ++i)
    {
        // Marks the place of this curve before buildShaperTable() uses it up. The sizes of all
        // curves together must fit into waveshaperArena, since first() doesn't check.
        const auto memory = free.first ((size_t) record->shaper[i].size);
        const auto curve = buildShaperTable (record->shaper[i], record->shaperBias[i], free);
        stageCurve[i].curve = feedbackCurve[i].curve = curve;
        // Shifts the stage's bit to the bottom: for 2 + 8, stage 1 gives 5 and is bent, stage 2
        // gives 2 and isn't. A stage without a table has nothing to bend.
        if (!memory.empty() && (getLoopedStages (record->topologyId) >> i & 1) != 0)
            feedbackCurve[i].curve = bendForLoop (curve, memory, -feedbackCurve[i].loop.getTargetA1());
    }
}

void CAmpSimAlgorithmProcess::designPowerStage()
{
    biasFollower.designOnePoleCoefficients (OnePoleType::lowPass, record->powerSmoothingFrequency,
                                            record->powerSmoothingGain);
    for (auto* filter : { &upperBiasFilter, &lowerBiasFilter })
        filter->designOnePoleCoefficients (OnePoleType::lowPass, record->sagFrequency);
    gridLimit = (float) record->powerFactorA;
    gridSlope = (float) record->powerFactorB;
    swingLimit = (float) record->powerFactorD;
    upperBiasDepth = (float) record->powerFactorE;
    lowerBiasDepth = (float) record->powerFactorF;
    upperBiasCross = (float) record->powerFactorG;
    lowerBiasCross = (float) record->powerFactorH;

    powerOutputGain = decibelsToGain (record->powerInputGainDb);
    // Divides by powerOutputGain, so the product of both stays at powerDriveScale: 20 dB is 10,
    // and a scale of 5 gives 0.5. A record can change its output gain without changing that
    // product.
    feedbackGain = record->powerDriveScale / powerOutputGain;
    powerShelfFrequency = record->powerShelfFrequency;
    powerShelfGain = decibelsToGain (record->powerShelfGainDb);

    using enum FirstOrderType;
    outputSection.designFirstOrderSection (FirstOrderType::highPass, record->outputHighpassHz);
    powerSectionA.designFirstOrderSection (FirstOrderType::highPass, record->outputHighpass2Hz);
    // Needs the output gain and the shelf values set above. The gain of 1 holds until the master
    // control puts its own in.
    derivePairInput (1);
    powerSectionC.designFirstOrderSection (FirstOrderType::highPass, record->outputHighpass3Hz, 1, 0.5, false, false);
    powerSectionD.designFirstOrderSection (highShelf, record->presenceFrequency,
                                           decibelsToGain (record->presenceGainDb), 1, false, true, 2);
    constexpr double lowestHighShelf = 10000; // Hz
    // The corner decides the kind of shelf: 12000 Hz makes a high shelf, 5000 Hz a low one, and
    // exactly 10000 Hz counts as high.
    powerSectionF.designFirstOrderSection (record->outputShelfFrequency >= lowestHighShelf ? highShelf : lowShelf,
                                           record->outputShelfFrequency, decibelsToGain (record->outputShelfGainDb));
    powerSectionG.designFirstOrderSection (FirstOrderType::highPass, 55, 1, powerOutputGain, false, true, 6);

    sagFollower.designOnePoleCoefficients (OnePoleType::lowPass, record->envelopeFrequency);
    sagScaleIn = (float) decibelsToGain (record->envelopeGainADb);
    sagScaleOut = (float) decibelsToGain (record->envelopeGainBDb);
    sagOffset = (float) record->envelopeFactor;
    sagFollowsPeaks = record->envelopeFlag == 1;
    rippleDepth = (float) decibelsToGain (record->floorDb);

    supplyFilter.designBiquadCoefficients (makeDesign (record->filterSet[0]));
}
