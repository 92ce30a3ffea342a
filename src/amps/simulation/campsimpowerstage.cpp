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
// beforehand what is known earlier, and only what the pair has just put out comes last. Since it comes late, strong
// feedback would whistle at half the rate: what is fed back is smoothed first, far above all that is heard.

/** The variant whose feedback passes a whole network with presence and resonance controls. */
template <size_t K>
void CAmpSimProcessASRTAS::runPowerStageIir (Converters<K>& converter, Block<K>& block)
{
    const float held = splitterOutput > 1 ? 1 : std::max (splitterOutput, -swingLimit);
    const auto bias = shiftBias (-driverInput, -held * upperBiasDepth, -held * lowerBiasDepth);

    const auto& v = powerValues;
    const auto driver = driverCurve, pair = powerCurve;
    const float driverScale = driver.getScale(), pairScale = pair.getScale();
    const float backGain = 0.5f * (float) presenceNetwork.getGain();

    auto samples = doubleRate (block, lastPowerInput);
    powerInputLowPass.process (samples);
    float known = powerOutput, returning = 0; // of the last output: what was known before the pair, and its own part
    for (auto& x : samples)
    {
        const float rest = backGain * feedbackSource + (float) presenceNetwork.getRest();
        const float place = (x - bias.driver - rest - backGain * known) * driverScale - returning;
        feedbackSource = 0.5f * (feedbackSource + powerOutput);
        driverInput = x - (float) presenceNetwork.next (feedbackSource);

        const float d = driver.readAt (place), before = splitterState1 - v[piA1b] * splitterState2;
        const float swingBefore = v[piGain0] * before + v[piGain1] * splitterState2;
        const float swing = driver.readAt (place, v[piGain0] * pairScale); // of the grids, in lines of their curve
        splitterOutput = v[piGain0] * d + swingBefore;
        splitterState1 = v[piB1] * d - v[piA1] * (d + splitterState1);
        splitterState2 = d + before;

        const float upper = (bias.upper + swingBefore) * pairScale + swing;
        const float lower = (bias.lower - swingBefore) * pairScale - swing;
        const float returnGain = backGain * v[outGain] * driverScale;
        returning = pair.readAt (upper, returnGain) - pair.readAt (lower, returnGain);
        known = outputState1;
        const float w = (pair.readAt (upper) - pair.readAt (lower)) * v[outGain];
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
    const auto driver = driverCurve, pair = powerCurve;
    // Grids are counted in lines of their curves.
    const float driverScale = driver.getScale(), pairScale = pair.getScale();
    const float splitterGain0 = (1 + r) * v[piGain0] * pairScale, splitterGain1 = (1 + r) * v[piGain1] * pairScale;
    const float upperBias = bias.upper * pairScale, lowerBias = bias.lower * pairScale;
    const float backGain0 = v[fbGain0] * driverScale, backGain1 = v[fbGain1] * driverScale;

    auto samples = doubleRate (block, lastPowerInput);
    powerInputLowPass.process (samples);
    const float lastInput = samples.back();
    for (auto& x : samples)
        x = (x - bias.driver) * driverScale;

    float fedBack = 0, swing = 0;
    const auto play = [&] (auto isFedBack)
    {
        float known = powerOutput, u = 0; // of the last output: what was known before the pair, and its own part
        for (auto& x : samples)
        {
            float place = x;
            if constexpr (isFedBack)
            {
                place -= feedbackState1 + 0.5f * backGain0 * (known + feedbackSource);
                place -= 0.5f * backGain0 * u;
                feedbackSource = 0.5f * (feedbackSource + powerOutput);
                fedBack = backGain0 * feedbackSource + feedbackState1;
                feedbackState1 = backGain1 * feedbackSource - v[fbSectionA1] * fedBack;
            }

            const float d = driver.readAt (place);
            if constexpr (masterBehindSplitter)
            {
                Block<1> single{ (float) masterNetwork.next (d) };
                powerSectionG.process (single);
                swing = single[0] * pairScale;
                u = pair.readAt (upperBias + swing, pairGain) - pair.readAt (lowerBias - swing, pairGain);
            }
            else
            {
                const float before = splitterState1 - v[piA1b] * splitterState2;
                const float rest = splitterGain0 * before + splitterGain1 * splitterState2;
                swing = driver.readAt (place, splitterGain0);
                u = pair.readAt ((upperBias + rest) + swing, pairGain) -
                    pair.readAt ((lowerBias - rest) - swing, pairGain);
                swing += rest;
                splitterState1 = v[piB1] * d - v[piA1] * (d + splitterState1);
                splitterState2 = d + before;
            }

            known = outputState1 + outputState2 + feedbackState2;
            const float first = u + outputState1, w = first + outputState2;
            powerOutput = w + feedbackState2;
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
    driverInput = lastInput - fedBack / driverScale;
    splitterOutput = swing / pairScale;
    block = converter.half.template downsample<K> (samples);
}

#define INSTANTIATE(K)                                                                                                 \
    template void CAmpSimProcessASRTAS::runPowerStageIir (Converters<K>&, Block<K>&);                                  \
    template void CAmpSimProcessASRTAS::runPowerStageRipple<false> (Converters<K>&, Block<K>&);                        \
    template void CAmpSimProcessASRTAS::runPowerStageRipple<true> (Converters<K>&, Block<K>&);

INSTANTIATE (1)
INSTANTIATE (2)
INSTANTIATE (4)
