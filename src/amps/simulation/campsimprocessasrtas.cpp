/*
 * Turns input samples into output samples through a simulated amplifier. Once per block the
 * controls glide and the tremolo gains are worked out. Then each sample passes the input sections,
 * rises to 1, 2 or 4 times the rate, runs through the chain and power stage that its topology
 * picks, and comes back down. The sag gains link the blocks: the load of one sets the gains that
 * the next is multiplied by. Control changes reach the power stage as targets in powerValues,
 * which glide there. prepare() has to come before playing, since it picks the converters for the
 * oversampling.
 */
#include "amps/simulation/campsimprocessasrtas.h"

#include <juce_core/juce_core.h>

namespace
{
/** A supply that gives way leaves the signal smaller and the tubes with less room: more drive in front of them, less
    level behind. */
class SagTables
{
    static constexpr double range = 16;
    // Declared ahead of the curves, because members are initialised in this order and the curves
    // are constructed over these arrays.
    std::array<StageCurve::Line, 512> driveLines, levelLines;

public:
    // The two curves are reciprocals: at x = 2 the drive is 2 / 0.964 = 2.07 and the level 0.48.
    // The branch gives the limit 1 at x = 0, where the quotient would be 0 / 0.
    const StageCurve drive{ driveLines, 0, range, [] (double x) { return x > 0 ? x / std::tanh (x) : 1; } };
    const StageCurve level{ levelLines, 0, range, [] (double x) { return x > 0 ? std::tanh (x) / x : 1; } };
};

const SagTables sagTables{};

// Gives a bare factor the process() that pass() calls, so a level can stand between filters and
// curves in a chain.
struct Gain
{
    float gain;

    template <size_t K>
    void process (std::array<float, K>& block) const
    {
        for (auto& x : block)
            x *= gain;
    }
};

/** The way of a block through stages, one after the other. */
template <size_t K, typename... Stages>
void pass (std::array<float, K>& block, Stages&&... stages)
{
    (stages.process (block), ...);
}

// Takes the block by value, so the caller keeps the unprocessed one to mix with. The stages bind
// by reference, so filters keep their state from block to block. The comma fold runs them from
// left to right.
template <size_t K, typename... Stages>
std::array<float, K> passed (std::array<float, K> block, Stages&&... stages)
{
    (stages.process (block), ...);
    return block;
}

// Fills an array of its own, so the result may be assigned to one of the inputs, as in x = mix (1,
// x, ...).
template <size_t K>
std::array<float, K> mix (float gainA, const std::array<float, K>& a, float gainB, const std::array<float, K>& b)
{
    std::array<float, K> sum;
    for (size_t i = 0; i < K; ++i)
        sum[i] = gainA * a[i] + gainB * b[i];
    return sum;
}
} // namespace

void CAmpSimProcessASRTAS::prepare (int newSampleRate, int newBlockLength)
{
    // The sag and tremolo gains are arrays of longestBlock = 16 entries, indexed by the position
    // in the block, so a longer block would run past their ends.
    jassert (newBlockLength <= longestBlock);
    CAmpSimAlgorithmProcess::prepare (newSampleRate, newBlockLength);
    // Chosen after the base class has prepared. emplace builds new converters even if the factor
    // stays the same, so nothing of an earlier signal is left in them.
    if (oversampling == 4)
        converters.emplace<Converters<4>>();
    else if (oversampling == 2)
        converters.emplace<Converters<2>>();
    else
        converters.emplace<Converters<1>>();
    powerValues.setGlide (smoothCoeff80);
    fedBackOutput = 0;
}

void CAmpSimProcessASRTAS::setControl (AmpControl control)
{
    CAmpSimAlgorithmProcess::setControl (control);
    // Wakes glideControls(), which returns at once while this is false.
    moving = true;
    if (control == AmpControl::modelSelect)
        glidingOutputLevel.jump();
    // The controls that lead to new power stage targets. Another control that changes one of
    // powerSectionA to powerSectionF or feedbackGain belongs in this list, or powerValues would
    // keep the old targets.
    if (control == AmpControl::modelSelect || control == AmpControl::presence || control == AmpControl::master ||
        control == AmpControl::resonance)
        derivePowerStageValues();
}

void CAmpSimProcessASRTAS::reset()
{
    CAmpSimAlgorithmProcess::reset();
    std::visit ([] (auto& c) { c.up.clear(), c.down.clear(), c.half.clear(); }, converters);
    // Gains of 0 mute the first block after a reset, since followSag() writes what only the
    // following block reads.
    inputSag = outputSag = {};
    lastPowerInput = driverInput = splitterOutput = powerOutput = 0;
    splitterState1 = splitterState2 = outputState1 = outputState2 = 0;
    feedbackSource = feedbackState1 = feedbackState2 = 0;
    fedBackOutput = 0;
    // runPowerStageRipple() turns this pair of phases step by step, each from the other. From 0
    // and 0 it would never leave 0, so one of them has to start at 1.
    ripplePhaseA = 0;
    ripplePhaseB = 1;
}

void CAmpSimProcessASRTAS::updateControls()
{
    CAmpSimAlgorithmProcess::updateControls();
    // Puts the coefficients on their targets at once instead of letting them glide.
    powerValues.jump();
}

// Divides the b0 out of the sections and gathers it in gains. A section with b0 = 0.5 and b1 =
// 0.25 runs with 1 and 0.5, and its 0.5 goes into the gain. That gain is applied where a curve is
// read, and the newest sample then enters each section with weight 1. The b0 of a, c, d and f are
// divisors and must not be 0.
void CAmpSimProcessASRTAS::derivePowerStageValues()
{
    const auto &a = powerSectionA, &b = powerSectionB, &c = powerSectionC, &d = powerSectionD, &e = powerSectionE,
               &f = powerSectionF;
    // Starts without values, so each entry of PowerValue needs its line below before setTargets()
    // reads the array.
    std::array<double, numPowerValues> values;
    values[fbSectionA1] = e.getA1();
    // The b0 of f is made up for here, because powerOutput leaves that section without it and goes
    // on into the feedback.
    values[fbGain0] = f.getB0() * e.getB0() * feedbackGain;
    values[fbGain1] = f.getB0() * e.getB1() * feedbackGain;
    values[piA1] = a.getA1();
    values[piB1] = a.getB1() / a.getB0();
    values[piA1b] = b.getA1();
    values[piGain0] = b.getB0() * a.getB0();
    values[piGain1] = b.getB1() * a.getB0();
    values[outGain] = d.getB0() * c.getB0();
    values[outA1] = c.getA1();
    values[outB1] = c.getB1() / c.getB0();
    values[out2A1] = d.getA1();
    values[out2B1] = d.getB1() / d.getB0();
    values[fbA1] = f.getA1();
    values[fbB1] = f.getB1() / f.getB0();
    powerValues.setTargets (values);
}

void CAmpSimProcessASRTAS::glideControls()
{
    if (!moving)
        return;
    // Cleared first and set again by whichever element still moves after its step, so the last
    // step of the last element ends the work.
    moving = false;
    const auto glide = [&] (auto& element)
    {
        element.glide();
        moving = moving || element.isMoving();
    };
    // Asked before the glide: the step that ends a movement leaves isMoving() false, yet the pots
    // still have to follow that step.
    const bool turnsPots = record->hasPotsBehindSplitter() && masterPosition.isMoving();
    forEachGliding (glide);
    glide (powerValues);
    if (turnsPots)
        turnSplitterPots();
}

void CAmpSimProcessASRTAS::processBlock (const float* input, float* output)
{
    glideControls();
    advanceTremolo();
    // The variant is resolved once per block, so the loop inside runs with a fixed K.
    std::visit (
        [&] (auto& converter)
        {
            for (int i = 0; i < blockLength; ++i)
                output[i] = processOne (converter, input[i], i);
        },
        converters);
}

/** Works out what the tremolo does to each sample of the block. */
void CAmpSimProcessASRTAS::advanceTremolo()
{
    const float depth = tremoloDepthUsed[0];
    // These are the topologies whose chain in processOversampled() has a tremoloStep; the two
    // places have to agree.
    const bool hasTremolo = record->topologyId <= 6 || record->topologyId == 10;
    if (!hasTremolo || record->tremolo.empty())
    {
        tremoloGains.fill (1);
        return;
    }

    tremoloPhase += tremoloIncrement;
    // One turn is taken off, which is enough as long as the increment per block stays below 1.
    if (tremoloPhase > 1)
        tremoloPhase -= 1;
    // The wave is worked out once per block and joined by straight lines. From 0.2 to 0.6 over 4
    // samples the steps are 0.2, 0.3, 0.4 and 0.5, and the next block starts at 0.6.
    const float from = tremoloRamp, to = tremoloWave ((float) tremoloPhase);
    for (int i = 0; i < blockLength; ++i)
    {
        const float level = tremoloSmoother.next (from + (float) i * (to - from) / (float) blockLength);
        // A level of 1 leaves the signal alone at any depth, and a level of 0 takes away the share
        // depth: at 0.3 the gain is 0.7.
        tremoloGains[(size_t) i] = 1 - depth + depth * level;
    }
    tremoloRamp = to;
}

template <size_t K>
float CAmpSimProcessASRTAS::processOne (Converters<K>& converter, float x, int position)
{
    const auto i = (size_t) position;
    Block<1> single{ x * inputLevel[0] };
    pass (single, inputSection, lowShelf[0], lowPass[0], Gain{ inputSag[i] });
    // Here the first stage runs before upsampling, so the chain of such a record has to leave out
    // stage 0, as that of topology 11 does.
    if (record->startsAtSampleRate())
        pass (single, stageCurve[0].curve, feedbackNetworkModel43, lowShelf[1]);

    auto block = converter.up.upsample (single[0]);
    processOversampled (converter, block, tremoloGains[i]);
    const float beforeSag = converter.down.template downsample<1> (block)[0];

    single[0] = beforeSag * outputSag[i];
    // Has to follow both reads of the sag gains, since it overwrites them at this position.
    followSag (beforeSag, single[0], position);
    supplyFilter.process (single);
    return single[0] * glidingOutputLevel[0];
}

/** What the supply makes of this sample is heard in the next block. */
void CAmpSimProcessASRTAS::followSag (float beforeSag, float afterSag, int position)
{
    constexpr float fullLoad = 2;
    // Following peaks, the load is measured behind outputSag, so the gain acts back on it.
    // Otherwise it is the square in front of it, cut at 2: 1.2 gives 1.44, but 3 gives 2 and not
    // 9.
    const float load = sagFollowsPeaks ? std::abs (afterSag) : std::min (beforeSag * beforeSag, fullLoad);
    const float sag = sagFollower.next (load) - sagOffset;
    // A scale of 0 switches this side off with a gain of 1. At sag * scale = 1 the drive is 1.31
    // and the level 0.76.
    inputSag[(size_t) position] = sagScaleIn > 0 ? sagTables.drive (sag * sagScaleIn) : 1;
    outputSag[(size_t) position] = sagScaleOut > 0 ? sagTables.level (sag * sagScaleOut) : 1;
}

/** Grid current charges the coupling capacitor of a stage, which moves its bias for a while. */
template <size_t K>
void CAmpSimProcessASRTAS::limit (Block<K>& block)
{
    Block<K> current;
    // Only the upper side is capped. With a gain of 0.5 and a ceiling of 0.1, samples of 0.6 and
    // -0.6 give 0.1 and -0.3. The block itself stays as it is until the smoothed current is
    // subtracted.
    for (size_t i = 0; i < K; ++i)
        current[i] = std::min (limiterCeiling, limiterGain * block[i]);
    limiterLowPass.process (current);
    for (size_t i = 0; i < K; ++i)
        block[i] -= current[i];
}

/** The last stage of topology 11 hears itself one sample later. */
template <size_t K>
void CAmpSimProcessASRTAS::processFedBackStage (Block<K>& block)
{
    // Goes sample by sample, because each input needs the output before it. fedBackOutput carries
    // the last one over to the next call, and the delay is one sample at the raised rate.
    for (auto& x : block)
    {
        Block<1> single{ x + fedBackOutput };
        pass (single, lowPass[5], stageCurve[5].curve, highPass[5]);
        x = fedBackOutput = single[0];
    }
}

template <size_t K>
void CAmpSimProcessASRTAS::processOversampled (Converters<K>& converter, Block<K>& x, float tremolo)
{
    // Lends limit() the shape of a stage, so that it can take its place in a chain.
    struct Limit
    {
        CAmpSimProcessASRTAS& engine;
        void process (Block<K>& block) const { engine.limit (block); }
    } limitStep{ *this };
    const Gain level2{ gain2Level[0] }, tremoloStep{ tremolo };
    const auto gain = [this] (size_t stage, float scale = 1) { return Gain{ stageGains[stage] * scale }; };
    auto& stack = toneStack.slot1;

    // The order within a chain matters, since a curve bends whatever the filters and gains before
    // it have left. Each chain ends in a power stage that replaces x with its output.
    switch (record->topologyId)
    {
        case 0:
            pass (x, gain (0), stageCurve[0], stack, gain1Shelf, feedbackCurve[1], highPass[1], brightSection,
                  stageFilter[1], gain (2), limitStep, stageCurve[2], highPass[2], tremoloStep, outputSection);
            return runPowerStageRipple<false> (converter, x);
        case 1:
            pass (x, gain (0), stageCurve[0], highPass[0]);
            // passed() works on a copy, so the last argument is still the signal that went around
            // the tone stack.
            x = mix (gain1Level[0], passed (x, brightSection, stack), level2.gain, x);
            pass (x, lowShelf[1], limitStep, feedbackCurve[1], tremoloStep, outputSection);
            return runPowerStageRipple<false> (converter, x);
        case 2:
            pass (x, gain (0), stageCurve[0], highPass[0], brightSection, gain1Shelf, lowPass[1], stageCurve[1],
                  highPass[1], stageFilter[1], lowShelf[2], feedbackCurve[2], highPass[2], stack, tremoloStep,
                  outputSection);
            return runPowerStageRipple<false> (converter, x);
        case 3:
            pass (x, gain (0), stageCurve[0], highPass[0], stageFilter[0], brightSection, gain1Shelf, lowShelf[1],
                  feedbackCurve[1], highPass[1], gain (2), stageCurve[2], highPass[2], stageFilter[2], lowShelf[3],
                  feedbackCurve[3], stack, tremoloStep, outputSection);
            return runPowerStageRipple<false> (converter, x);
        case 4:
            pass (x, gain (0), stageCurve[0], highPass[0], stageFilter[0], brightSection, gain1Shelf, stageCurve[1],
                  highPass[1], stageFilter[1], lowPass[2], gain (2), limitStep, stageCurve[2], stack, tremoloStep,
                  outputSection);
            return runPowerStageRipple<false> (converter, x);
        case 5:
        {
            // Has to come first: both paths start from the same x, and the next line overwrites
            // it.
            const auto other = passed (x, lowPass[1], gain (1), stageCurve[1], highPass[1], stageFilter[1]);
            pass (x, lowShelf[1], gain (0), stageCurve[0], highPass[0], stageFilter[0], gain1Shelf);
            x = mix (1, x, level2.gain, other);
            pass (x, lowShelf[2], limitStep, feedbackCurve[2], stack, tremoloStep, outputSection);
            return runPowerStageRipple<false> (converter, x);
        }
        case 6:
        {
            pass (x, gain (0), stageCurve[0], highPass[0]);
            // Copied after the shared first stage; the copy then goes around the tone stack and is
            // subtracted from what came through it.
            const auto other = x;
            pass (x, brightSection, stageFilter[0], gain1Shelf, limitStep, feedbackCurve[1], stack);
            x = mix (1, x, -level2.gain, other);
            pass (x, tremoloStep, outputSection);
            return runPowerStageRipple<false> (converter, x);
        }
        case 8:
            pass (x, stack, gain1Shelf, stageCurve[0], highPass[0], level2, feedbackCurve[1], highPass[1], lowShelf[2],
                  feedbackCurve[2], highPass[2], gain (3), stageCurve[3], highPass[3], lowPeak, midPeak, shelfProduct);
            return runPowerStageRipple<false> (converter, x);
        case 10:
            pass (x, lowPeak, gain1Shelf, brightSection, stageCurve[0], highPass[0], stack, midPeak, gain (1),
                  feedbackCurve[1], highPass[1], stageFilter[1], gain (2), limitStep, feedbackCurve[2], highPass[2],
                  stageFilter[2], tremoloStep);
            return runPowerStageRipple<false> (converter, x);
        case 11:
            pass (x, stageCurve[1], highPass[1], stageCurve[2], lowPass[2], highPass[2], lowPass[3], lowShelf[3],
                  stageCurve[3], highPass[3], lowPass[4], stageCurve[4], highPass[4]);
            processFedBackStage (x);
            pass (x, stageFilter[4], stack, stageFilter[0], stageFilter[5]);
            return runPowerStageIir (converter, x);
        case 12:
            pass (x, gain (0), stageCurve[0], fixedEqModels41And42, inputNetworkModel41, lowShelf[1], stageCurve[1],
                  highPass[1], lowPass[2], lowShelf[2], gain (2), stageCurve[2], highPass[2], brightSection, stack,
                  stageFilter[0], stageFilter[5]);
            return runPowerStageIir (converter, x);
        case 13:
            pass (x, gain (0), stageCurve[0], highPass[0], model42Peak, fixedEqModels41And42, lowPass[1], lowShelf[1],
                  gain (1), stageCurve[1], highPass[1], lowPass[2], lowShelf[2], gain (2), stageCurve[2], highPass[2],
                  stageFilter[2], brightSection, stack, stageFilter[3], stageFilter[5]);
            return runPowerStageIir (converter, x);
        case 14:
        case 15:
        {
            constexpr float pad = 0.7079f;
            // Topology 14 comes in at half the level of 15, 0.354 against 0.708. The master
            // network is not in this chain, because runPowerStageRipple<true> runs it behind the
            // splitter.
            pass (x, gain (0, record->topologyId == 14 ? 0.5f * pad : pad), stageCurve[0], inputNetworkModels44And45,
                  lowShelf[1], stageCurve[1], stack);
            return runPowerStageRipple<true> (converter, x);
        }
        case 16:
            pass (x, gain (0, 0.25f), stageCurve[0], highPass[0], driveSection, lowShelf[1], gain (1), stageCurve[1],
                  highPass[1], driveFilterModels46To49, lowPass[2], lowShelf[2], gain (2), stageCurve[2], highPass[2],
                  stack, gain (3), highPass[5], lowShelf[3], highPass[3], lowPass[4], highPass[4], outputSection,
                  stageFilter[5]);
            return runPowerStageIir (converter, x);
        case 17:
            pass (x, gain (0, 0.25f), stageCurve[0], highPass[0], driveSection, lowShelf[1], gain (1), stageCurve[1],
                  highPass[1], driveFilterModels46To49, lowShelf[2], gain (2), stageCurve[2], highPass[2], lowPass[3],
                  lowShelf[3], gain (3), stageCurve[3], highPass[3], toneStack.slot2, gain (4), lowShelf[4],
                  highPass[4], lowShelf[5], highPass[5], outputSection, stageFilter[5]);
            return runPowerStageIir (converter, x);
        default:
            // A topology without a case, such as 7 or 9, leaves x as it came, with no power stage
            // either.
            return;
    }
}
