#include "amps/simulation/shapertables.h"

#include "dsp/monotonecurve.h"

StageCurve buildShaperTable (const WaveshaperDescriptor& shaper, double bias, std::span<float>& free)
{
    if (shaper.size == 0)
        return {};

    const auto size = (size_t) shaper.size;
    const auto table = free.first (size);
    free = free.subspan (size);

    const double step = (shaper.inputMax - shaper.inputMin) / shaper.size;
    const double atRest = interpolateMonotone (shaper.points, bias);
    for (size_t i = 0; i < size; ++i)
        table[i] = (float) (interpolateMonotone (shaper.points, shaper.inputMin + (double) i * step) - atRest);
    return { table.data(), shaper.size, shaper.inputMin - bias, shaper.inputMax - bias };
}

StageCurve bendForLoop (const StageCurve& curve, std::span<float> table, double pole)
{
    const int last = curve.getCount() - 1;
    if (last <= 0 || pole <= 0)
        return curve;

    constexpr size_t largest = 4096;
    std::array<float, largest> original;
    std::copy_n (table.begin(), last + 1, original.begin());
    const auto heardAt = [&] (int i) { return (1 - pole) * curve.getInput (i) + pole * original[(size_t) i]; };

    const double from = heardAt (0), to = heardAt (last), step = (to - from) / last;
    for (int i = 0, entry = 0; entry <= last; ++entry)
    {
        const double wanted = from + entry * step;
        while (i < last - 1 && heardAt (i + 1) < wanted)
            ++i;
        const double left = heardAt (i), right = heardAt (i + 1);
        const double t = right > left ? std::clamp ((wanted - left) / (right - left), 0.0, 1.0) : 0;
        table[(size_t) entry] = (float) (original[(size_t) i] + t * (original[(size_t) i + 1] - original[(size_t) i]));
    }
    return { table.data(), last + 1, from, from + (last + 1) * step };
}
