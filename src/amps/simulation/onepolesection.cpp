/*
 * Places one pole by frequency and sets it with its gain as glide targets, rounded on request; 0
 * Hz or less also leaves only the gain.
 */
#include "amps/simulation/onepolesection.h"

#include "amps/simulation/fixed24.h"

#include <numbers>

void OnePoleSection::designOnePoleCoefficients (OnePoleType type, double frequency, double gain, bool quantise,
                                                int headroomBits)
{
    double a1 = 0, b0 = gain;
    if (frequency > 0 && frequency < sampleRate / 2)
    {
        const double w = 2 * std::numbers::pi * frequency / sampleRate;
        const bool fromCosine = type == OnePoleType::cosineLowPass || type == OnePoleType::cosineHighPass;
        const double c = std::cos (w);
        // The smaller root of p^2 - 2 (2 - c) p + 1 = 0 puts half power exactly at the frequency
        // before mirroring. At a quarter of the sample rate it is 0.268, where exp (-w) gives
        // 0.208.
        const double pole = fromCosine ? 2 - c - std::sqrt (3 - 4 * c + c * c) : std::exp (-w);
        const bool mirrored = type == OnePoleType::highPass || type == OnePoleType::cosineHighPass;
        a1 = mirrored ? pole : -pole;
        if (type != OnePoleType::rawLowPass)
            b0 *= 1 - pole;
    }
    if (quantise)
        coefficients.setTargets ({ roundToFixed24 (b0, headroomBits), roundToFixed24 (a1, 0) });
    else
        coefficients.setTargets ({ b0, a1 });
}
