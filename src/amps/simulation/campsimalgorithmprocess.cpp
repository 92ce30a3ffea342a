/*
 * Prepares the amplifier's filters for a sample rate and block length, empties their memories and
 * brings gliding values to their targets. Three rates are in use: the plain one, an oversampled
 * one for the stages, and twice that for the power stage. Glide speeds are worked out per block,
 * so a new block length needs prepare again, just like a new rate.
 */
#include "amps/simulation/campsimalgorithmprocess.h"

#include <numbers>

namespace
{
constexpr int highestRate = 192000; // of the stages in front of the power stage

/** The part of the way that a glide covers in a block, so that 90 % of it takes so many seconds. */
double getGlideRate (double blockSeconds, double seconds) { return 1 - std::pow (0.1, blockSeconds / seconds); }
} // namespace

void CAmpSimAlgorithmProcess::prepare (int newSampleRate, int newBlockLength)
{
    sampleRate = newSampleRate;
    blockLength = newBlockLength;
    // Halves the factor until the stages fit under the limit: 48000 keeps 4 and reaches 192000,
    // 96000 gets 2, and 192000 gets 1.
    oversampling = 4;
    while (oversampling > 1 && sampleRate * oversampling > highestRate)
        oversampling /= 2;

    // With 64 samples at 48000 a block lasts 1.33 ms, and the 80 ms glide covers about 3.8 % of
    // the remaining way in each; after 60 blocks 90 % is done.
    const double blockSeconds = (double) blockLength / sampleRate;
    smoothCoeff80 = getGlideRate (blockSeconds, 0.08);
    smoothCoeff150 = getGlideRate (blockSeconds, 0.15);

    const double stageRate = (double) sampleRate * oversampling, powerRate = 2 * stageRate;
    for (auto& section : lowPass)
        section.setSampleRate (stageRate);
    for (auto& curve : feedbackCurve)
        curve.loop.setSampleRate (stageRate);
    for (auto* group : { &highPass, &lowShelf, &stageFilter })
        for (auto& section : *group)
            section.setSampleRate (stageRate);
    for (auto* section : { &brightSection, &gain1Shelf, &outputSection })
        section->setSampleRate (stageRate);
    for (auto* biquad : { &lowPeak, &midPeak, &shelfProduct, &model42Peak, &fixedEqModels41And42 })
        biquad->setSampleRate (stageRate);
    limiterLowPass.setSampleRate (stageRate);
    toneStack.setCoefficientRate (stageRate);
    driveSection.setCoefficientRate (stageRate);

    for (auto* section : { &powerSectionA, &powerSectionB, &powerSectionC, &powerSectionD, &powerSectionE,
                           &powerSectionF, &powerSectionG })
        section->setSampleRate (powerRate);
    powerInputLowPass.setSampleRate (powerRate);

    inputSection.setSampleRate (sampleRate);
    // The loops above gave the first low-pass and the first low shelf the stage rate. These lines
    // must come after them, or both would be tuned for the wrong rate.
    lowPass[0].setSampleRate (sampleRate);
    lowShelf[0].setSampleRate (sampleRate);
    for (auto* section : { &biasFollower, &upperBiasFilter, &lowerBiasFilter, &sagFollower, &tremoloSmoother })
        section->setSampleRate (sampleRate);
    supplyFilter.setSampleRate (sampleRate);

    // Twice the sine of half the angle that 120 Hz turns in one sample; 0.0157 at 48000.
    rippleStep = (float) (2 * std::sin (std::numbers::pi * 120 / sampleRate));

    for (auto* section : { &brightSection, &gain1Shelf })
        section->setGlide (smoothCoeff80);
    for (auto* biquad : { &lowPeak, &midPeak, &model42Peak })
        biquad->setGlide (smoothCoeff80);
    for (auto* section : { &powerInputLowPass, &feedbackCurve[1].loop, &lowPass[0] })
        section->setGlide (smoothCoeff80);
    for (auto* level : { &gain1Level, &gain2Level, &inputLevel, &glidingOutputLevel, &tremoloDepthUsed })
        level->setGlide (smoothCoeff80);
    for (auto* network : { &presenceNetwork, &feedbackNetworkModel43, &driveFilterModels46To49 })
        network->setGlide (smoothCoeff150);
    inputNetworkModels44And45.setGlide (smoothCoeff150);
    masterPosition.setGlide (smoothCoeff150);
    driveSection.setGlide (smoothCoeff150);
    // A fifth of the share per block makes this glide take about five times as long. The tone
    // stack below gets half of its share, so about twice the time.
    inputNetworkModel41.setGlide (0.2 * smoothCoeff150);
    toneStack.setGlide (smoothCoeff80 / 2);
}

// Clears what the filters remember and starts the tremolo at the beginning of its turn. Rates,
// coefficients and glide targets stay, so prepare needn't follow.
void CAmpSimAlgorithmProcess::reset()
{
    for (auto& section : lowPass)
        section.clear();
    for (auto& curve : stageCurve)
        curve.clear();
    for (auto& curve : feedbackCurve)
        curve.clear();
    for (auto* group : { &highPass, &lowShelf, &stageFilter })
        for (auto& section : *group)
            section.clear();
    for (auto* section : { &inputSection, &brightSection, &gain1Shelf, &outputSection, &powerSectionG })
        section->clear();
    for (auto* biquad : { &lowPeak, &midPeak, &shelfProduct, &model42Peak, &fixedEqModels41And42, &supplyFilter })
        biquad->clear();
    for (auto* section : { &limiterLowPass, &powerInputLowPass, &biasFollower, &upperBiasFilter, &lowerBiasFilter,
                           &sagFollower, &tremoloSmoother })
        section->clear();
    for (auto* network : { &presenceNetwork, &feedbackNetworkModel43, &driveFilterModels46To49 })
        network->clear();
    for (auto* network : { &masterNetwork, &inputNetworkModels44And45 })
        network->clear();
    inputNetworkModel41.clear();
    driveSection.clear();
    toneStack.clear();
    tremoloPhase = 0;
    tremoloRamp = 0;
}

void CAmpSimAlgorithmProcess::updateControls()
{
    // Skips the glides, so the values are at their targets at once. The record must be set before
    // this is called, and the pots behind the splitter, found in topologies 14 and 15, have their
    // turn after the jump.
    forEachGliding ([] (auto& element) { element.jump(); });
    if (record->hasPotsBehindSplitter())
        turnSplitterPots();
}
