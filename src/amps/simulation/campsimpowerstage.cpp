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

/** Splitter, coupling capacitors and the grids of the pair. */
inline CAmpSimProcessASRTAS::Swing CAmpSimProcessASRTAS::split (const StageCurve& driver, float place, float gainNow,
                                                                float gainLater)
{
    const auto& v = powerValues;
    const float d = driver.readAt (place), before = splitterState1 - v[piA1b] * splitterState2;
    const Swing swing{ gainNow * before + gainLater * splitterState2, driver.readAt (place, gainNow) };
    splitterState1 = v[piB1] * d - v[piA1] * (d + splitterState1);
    splitterState2 = d + before;
    return swing;
}

// With feedback each sample waits until the one before has come through the whole stage. So both variants add up
// beforehand what is known earlier, and what the pair has just put out returns last. Grids are counted in lines of
// their curves. Since it comes late, strong feedback would whistle at half the rate: what is fed back is smoothed
// first, far above all that is heard.

/** The variant whose feedback passes a whole network with presence and resonance controls. */
template <size_t K>
void CAmpSimProcessASRTAS::runPowerStageIir (Converters<K>& converter, Block<K>& block)
{
    const float held = splitterOutput > 1 ? 1 : std::max (splitterOutput, -swingLimit);
    const auto bias = shiftBias (-driverInput, -held * upperBiasDepth, -held * lowerBiasDepth);

    const auto& v = powerValues;
    const auto driver = driverCurve, pair = powerCurve;
    const float driverScale = driver.getScale(), pairScale = pair.getScale();
    const float splitterGain0 = v[piGain0] * pairScale, splitterGain1 = v[piGain1] * pairScale;
    const float upperBias = bias.upper * pairScale, lowerBias = bias.lower * pairScale;
    const float backGain = 0.5f * (float) presenceNetwork.getGain(), returnGain = backGain * v[outGain] * driverScale;

    auto samples = doubleRate (block, lastPowerInput);
    powerInputLowPass.process (samples);
    Swing swing{};
    float known = powerOutput, returning = 0;
    for (auto& x : samples)
    {
        const float fedBack = backGain * (known + feedbackSource) + (float) presenceNetwork.getRest();
        const float place = (x - bias.driver - fedBack) * driverScale - returning;
        feedbackSource = 0.5f * (feedbackSource + powerOutput);
        driverInput = x - (float) presenceNetwork.next (feedbackSource);

        swing = split (driver, place, splitterGain0, splitterGain1);
        const float upper = (upperBias + swing.known) + swing.added, lower = (lowerBias - swing.known) - swing.added;
        returning = pair.readAt (upper, returnGain) - pair.readAt (lower, returnGain);
        known = outputState1;
        const float w = pair.readAt (upper, v[outGain]) - pair.readAt (lower, v[outGain]);
        powerOutput = w + outputState1;
        outputState1 = v[outB1] * w - v[outA1] * powerOutput;
        x = -powerOutput;
    }
    splitterOutput = (swing.known + swing.added) / pairScale;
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
    const float driverScale = driver.getScale(), pairScale = pair.getScale();
    const float splitterGain0 = (1 + r) * v[piGain0] * pairScale, splitterGain1 = (1 + r) * v[piGain1] * pairScale;
    const float upperBias = bias.upper * pairScale, lowerBias = bias.lower * pairScale;
    const float backGain0 = v[fbGain0] * driverScale, backGain1 = v[fbGain1] * driverScale;
    const float returnGain = 0.5f * backGain0 * pairGain;

    auto samples = doubleRate (block, lastPowerInput);
    powerInputLowPass.process (samples);
    Swing swing{};
    float fedBack = 0;
    const auto play = [&] (auto isFedBack)
    {
        float known = powerOutput, returning = 0;
        for (auto& x : samples)
        {
            float place = (x - bias.driver) * driverScale;
            if constexpr (isFedBack)
            {
                place = (place - (feedbackState1 + 0.5f * backGain0 * (known + feedbackSource))) - returning;
                feedbackSource = 0.5f * (feedbackSource + powerOutput);
                fedBack = backGain0 * feedbackSource + feedbackState1;
                feedbackState1 = backGain1 * feedbackSource - v[fbSectionA1] * fedBack;
            }

            if constexpr (masterBehindSplitter)
            {
                Block<1> single{ (float) masterNetwork.next (driver.readAt (place)) };
                powerSectionG.process (single);
                swing.added = single[0] * pairScale;
            }
            else
                swing = split (driver, place, splitterGain0, splitterGain1);

            const float upper = (upperBias + swing.known) + swing.added;
            const float lower = (lowerBias - swing.known) - swing.added;
            if constexpr (isFedBack)
                returning = pair.readAt (upper, returnGain) - pair.readAt (lower, returnGain);
            known = outputState1 + outputState2 + feedbackState2;
            const float u = pair.readAt (upper, pairGain) - pair.readAt (lower, pairGain);
            const float first = u + outputState1, w = first + outputState2;
            powerOutput = w + feedbackState2;
            outputState1 = v[outB1] * u - v[outA1] * first;
            outputState2 = v[out2B1] * first - v[out2A1] * w;
            feedbackState2 = v[fbB1] * w - v[fbA1] * powerOutput;
            x = w;
        }
    };
    const float lastInput = samples.back();
    if (feedbackGain != 0)
        play (std::true_type());
    else
        play (std::false_type());
    driverInput = lastInput - fedBack / driverScale;
    splitterOutput = (swing.known + swing.added) / pairScale;
    block = converter.half.template downsample<K> (samples);
}

#define INSTANTIATE(K)                                                                                                 \
    template void CAmpSimProcessASRTAS::runPowerStageIir (Converters<K>&, Block<K>&);                                  \
    template void CAmpSimProcessASRTAS::runPowerStageRipple<false> (Converters<K>&, Block<K>&);                        \
    template void CAmpSimProcessASRTAS::runPowerStageRipple<true> (Converters<K>&, Block<K>&);

INSTANTIATE (1)
INSTANTIATE (2)
INSTANTIATE (4)
