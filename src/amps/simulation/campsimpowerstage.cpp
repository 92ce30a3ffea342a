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

template <size_t K>
void halveRate (const std::array<float, 2 * K>& doubled, UpDownConverter<2>& converter, std::array<float, K>& block)
{
    for (size_t i = 0; i < K; ++i)
        block[i] = converter.downsample ({ doubled[2 * i], doubled[2 * i + 1] });
}
} // namespace

/** The grid of the splitter and those of the pair charge their capacitors while current flows. */
CAmpSimProcessASRTAS::PowerBias CAmpSimProcessASRTAS::shiftBias (float driver, float upperSwing, float lowerSwing)
{
    return { biasFollower.next (std::min (gridLimit, driver)), upperBiasFilter.next (upperSwing),
             lowerBiasFilter.next (lowerSwing) };
}

/** The variant whose feedback passes a whole network with presence and resonance controls. */
template <size_t K>
void CAmpSimProcessASRTAS::runPowerStageIir (Converters<K>& converter, Block<K>& block)
{
    const float swing = splitterOutput > 1 ? 1 : std::max (splitterOutput, -swingLimit);
    const auto bias = shiftBias (-driverInput, -swing * upperBiasDepth, -swing * lowerBiasDepth);

    const auto& v = powerValues;
    const auto driver = driverCurve, pair = powerCurve;

    auto samples = doubleRate (block, lastPowerInput);
    powerInputLowPass.process (samples);
    for (auto& x : samples)
    {
        driverInput = x - (float) presenceNetwork.next (powerOutput);
        const float d = driver (driverInput - bias.driver);

        const float y = d + splitterState1, p = y - v[piA1b] * splitterState2;
        splitterOutput = v[piGain0] * p + v[piGain1] * splitterState2;
        splitterState1 = v[piB1] * d - v[piA1] * y;
        splitterState2 = p;

        const float w = (pair (bias.upper + splitterOutput) - pair (bias.lower - splitterOutput)) * v[outGain];
        const float z = w + outputState1;
        outputState1 = v[outB1] * w - v[outA1] * z;
        powerOutput = z;
        x = -z;
    }
    halveRate (samples, converter.half, block);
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

    auto samples = doubleRate (block, lastPowerInput);
    powerInputLowPass.process (samples);
    for (auto& x : samples)
    {
        const float source = powerOutput, fedBack = v[fbGain0] * source + feedbackState1;
        driverInput = x - fedBack;
        const float d = driver (driverInput - bias.driver);

        if constexpr (masterBehindSplitter)
        {
            Block<1> single{ (float) masterNetwork.next (d) };
            powerSectionG.process (single);
            splitterOutput = single[0];
        }
        else
        {
            const float y = d + splitterState1, p = y - v[piA1b] * splitterState2;
            splitterOutput = splitterGain0 * p + splitterGain1 * splitterState2;
            splitterState1 = v[piB1] * d - v[piA1] * y;
            splitterState2 = p;
        }

        const float u = (pair (bias.upper + splitterOutput) - pair (bias.lower - splitterOutput)) * pairGain;
        const float first = u + outputState1, w = first + outputState2;
        powerOutput = w + feedbackState2;
        outputState1 = v[outB1] * u - v[outA1] * first;
        outputState2 = v[out2B1] * first - v[out2A1] * w;
        feedbackState1 = v[fbGain1] * source - v[fbSectionA1] * fedBack;
        feedbackState2 = v[fbB1] * w - v[fbA1] * powerOutput;
        x = w;
    }
    halveRate (samples, converter.half, block);
}

#define INSTANTIATE(K)                                                                                                 \
    template void CAmpSimProcessASRTAS::runPowerStageIir (Converters<K>&, Block<K>&);                                  \
    template void CAmpSimProcessASRTAS::runPowerStageRipple<false> (Converters<K>&, Block<K>&);                        \
    template void CAmpSimProcessASRTAS::runPowerStageRipple<true> (Converters<K>&, Block<K>&);

INSTANTIATE (1)
INSTANTIATE (2)
INSTANTIATE (4)
