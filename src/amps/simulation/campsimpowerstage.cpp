// The push-pull power stage: splitter, output pair and the negative feedback around them, at twice the rate of the
// stages in front.

#include "amps/simulation/campsimprocessasrtas.h"

namespace
{
/** A sample in front of each one, halfway from the last. */
template <size_t K>
std::array<float, 2 * K> doubleRate (const std::array<float, K>& block, float& last)
{
    std::array<float, 2 * K> doubled;
    for (size_t i = 0; i < K; ++i)
    {
        doubled[2 * i] = 0.5f * (last + block[i]);
        doubled[2 * i + 1] = last = block[i];
    }
    return doubled;
}

} // namespace

/** The grid of the splitter and those of the pair charge their capacitors while current flows. */
CAmpSimProcessASRTAS::PowerBias CAmpSimProcessASRTAS::shiftBias (float driver, float upperSwing, float lowerSwing)
{
    return { biasFollower.next (std::min (gridLimit, driver)), upperBiasFilter.next (upperSwing),
             lowerBiasFilter.next (lowerSwing) };
}

// With feedback each sample waits until the one before has come through the whole stage. So both variants add up
// beforehand what is known earlier. Since it comes late, strong feedback would whistle at half the rate: what is fed
// back is smoothed first, far above all that is heard.

/** The variant whose feedback passes a whole network with presence and resonance controls. */
template <size_t K>
void CAmpSimProcessASRTAS::runPowerStageIir (Converters<K>& converter, Block<K>& block)
{
    const float held = splitterOutput > 1 ? 1 : std::max (splitterOutput, -swingLimit);
    const auto bias = shiftBias (-driverInput, -held * upperBiasDepth, -held * lowerBiasDepth);

    const auto& v = powerValues;
    const auto driver = driverCurve, pair = powerCurve;
    const float driverScale = driver.getScale(), pairScale = pair.getScale();

    auto samples = doubleRate (block, lastPowerInput);
    powerInputLowPass.process (samples);
    for (auto& x : samples)
    {
        feedbackSource = 0.5f * powerOutput + 0.5f * feedbackSource;
        const float fedBack = (float) presenceNetwork.next (feedbackSource);
        driverInput = x - fedBack;
        const float d = driver.readAt ((x - bias.driver) * driverScale - fedBack * driverScale);

        const float known = splitterState1 - v[piA1b] * splitterState2;
        const float rest = v[piGain0] * known + v[piGain1] * splitterState2;
        splitterOutput = v[piGain0] * d + rest;
        const float swing = v[piGain0] * pairScale * d + rest * pairScale; // of the grids, in lines of their curve
        splitterState1 = v[piB1] * d - v[piA1] * (d + splitterState1);
        splitterState2 = d + known;

        const float w =
            (pair.readAt (bias.upper * pairScale + swing) - pair.readAt (bias.lower * pairScale - swing)) * v[outGain];
        powerOutput = w + outputState1;
        outputState1 = v[outB1] * w - v[outA1] * powerOutput;
        x = -powerOutput;
    }
    block = converter.half.template downsample<K> (samples);
}

/** The variant on a supply that hums, with a shelf in its feedback. */
template <bool masterBehindSplitter, size_t K>
void CAmpSimProcessASRTAS::runPowerStageRipple (Converters<K>& converter, Block<K>& block)
{
    const float below = splitterOutput > 1 ? 1 : std::max (splitterOutput, -swingLimit);
    const float above = splitterOutput > swingLimit ? swingLimit : std::max (splitterOutput, -1.0f);
    const auto bias = shiftBias (gridSlope * driverInput, above * upperBiasCross - below * upperBiasDepth,
                                 above * lowerBiasCross - below * lowerBiasDepth);

    ripplePhaseA -= rippleStep * ripplePhaseB;
    ripplePhaseB += rippleStep * ripplePhaseA;
    const float r = ripplePhaseB * rippleDepth;

    const auto& v = powerValues;
    const float pairGain = (1 - r + r * r - r * r * r + r * r * r * r) * v[outGain];
    const float splitterGain0 = (1 + r) * v[piGain0], splitterGain1 = (1 + r) * v[piGain1];
    const auto driver = driverCurve, pair = powerCurve;
    const float driverScale = driver.getScale(), pairScale = pair.getScale();

    auto samples = doubleRate (block, lastPowerInput);
    powerInputLowPass.process (samples);
    const auto play = [&] (auto isFedBack)
    {
        float pulled = 0, known = powerOutput; // what the pair has just put out, and what was known before
        for (auto& x : samples)
        {
            float fedBack = 0, place = (x - bias.driver) * driverScale;
            if constexpr (isFedBack)
            {
                place -= (feedbackState1 + 0.5f * v[fbGain0] * (known + feedbackSource)) * driverScale;
                place -= 0.5f * v[fbGain0] * pairGain * driverScale * pulled;
                feedbackSource = 0.5f * powerOutput + 0.5f * feedbackSource;
                fedBack = v[fbGain0] * feedbackSource + feedbackState1;
                feedbackState1 = v[fbGain1] * feedbackSource - v[fbSectionA1] * fedBack;
            }
            driverInput = x - fedBack;
            const float d = driver.readAt (place);

            float swing; // of the grids, in lines of their curve
            if constexpr (masterBehindSplitter)
            {
                Block<1> single{ (float) masterNetwork.next (d) };
                powerSectionG.process (single);
                splitterOutput = single[0];
                swing = splitterOutput * pairScale;
            }
            else
            {
                const float before = splitterState1 - v[piA1b] * splitterState2;
                const float rest = splitterGain0 * before + splitterGain1 * splitterState2;
                splitterOutput = splitterGain0 * d + rest;
                swing = splitterGain0 * pairScale * d + rest * pairScale;
                splitterState1 = v[piB1] * d - v[piA1] * (d + splitterState1);
                splitterState2 = d + before;
            }

            pulled = pair.readAt (bias.upper * pairScale + swing) - pair.readAt (bias.lower * pairScale - swing);
            known = outputState1 + outputState2 + feedbackState2;
            const float u = pulled * pairGain, first = u + outputState1, w = first + outputState2;
            powerOutput = u + known;
            outputState1 = v[outB1] * u - v[outA1] * first;
            outputState2 = v[out2B1] * first - v[out2A1] * w;
            feedbackState2 = v[fbB1] * w - v[fbA1] * powerOutput;
            x = w;
        }
    };
    if (feedbackGain != 0)
        play (std::true_type());
    else
        play (std::false_type());
    block = converter.half.template downsample<K> (samples);
}

#define INSTANTIATE(K)                                                                                                 \
    template void CAmpSimProcessASRTAS::runPowerStageIir (Converters<K>&, Block<K>&);                                  \
    template void CAmpSimProcessASRTAS::runPowerStageRipple<false> (Converters<K>&, Block<K>&);                        \
    template void CAmpSimProcessASRTAS::runPowerStageRipple<true> (Converters<K>&, Block<K>&);

INSTANTIATE (1)
INSTANTIATE (2)
INSTANTIATE (4)
