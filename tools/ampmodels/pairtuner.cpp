#include "ampmodels/pairtuner.h"

#include "ampmodels/engineplayer.h"

namespace
{
constexpr double inaudible = -50; // dB against the tone

/** How differently two tones distort; what nobody hears counts as nothing. */
double rate (const ToneResult& a, const ToneResult& b)
{
    const auto difference = [] (double x, double y) { return std::max (x, inaudible) - std::max (y, inaudible); };
    double error = std::pow (difference (a.distortionDb, b.distortionDb) / 2, 2);
    for (size_t i = 0; i < a.harmonicsDb.size(); ++i)
        error += std::pow (difference (a.harmonicsDb[i], b.harmonicsDb[i]) / 6, 2);
    return error;
}
} // namespace

juce::StringPairArray tunePair (const AmpSheet& sheet, AmpNetwork& network, RecordBuilder& builder)
{
    const auto all = measureDistortion ([&] (std::span<float> s) { network.play (s); });
    const double from = findDistortion (all, -43).inputDb;
    std::vector<ToneResult> wanted;
    for (const auto& result : all)
        if (result.inputDb >= from)
            wanted.push_back (result);

    EnginePlayer engine (sheet.record);
    const auto evaluate = [&] (const RecordBuilder::PairTrim& trim)
    {
        builder.setPairTrim (trim);
        engine.reload();
        double error = 0;
        for (const auto& result : wanted)
            error += rate (playTone ([&] (std::span<float> s) { engine.play (s); }, result.inputDb), result);
        return error / (double) wanted.size();
    };

    // One number after the other, in smaller and smaller steps.
    RecordBuilder::PairTrim best;
    std::array<double*, RecordBuilder::trimNames.size()> numbers;
    for (size_t i = 0; i < numbers.size(); ++i)
    {
        numbers[i] = i < best.sagged.size() ? &best.sagged[i] : &best.cold;
        *numbers[i] = sheet.getNumber (RecordBuilder::trimNames[i], i < best.sagged.size() ? 0.3 : 0);
    }
    double least = evaluate (best);
    std::array<double, numbers.size()> steps;
    steps.fill (0.25);
    for (int round = 0; round < 14 && least > 0.02; ++round)
        for (size_t i = 0; i < numbers.size(); ++i)
        {
            const double start = *numbers[i], reach = i < best.sagged.size() ? 1.2 : 3;
            bool better = false;
            for (const double step : { steps[i], -steps[i] })
            {
                *numbers[i] = std::clamp (start + step, 0.2 - (i < best.sagged.size() ? 0.4 : reach), reach);
                if (const double error = evaluate (best); error < least)
                {
                    least = error;
                    steps[i] = 1.5 * step;
                    better = true;
                    break;
                }
            }
            if (!better)
            {
                *numbers[i] = start;
                steps[i] *= 0.5;
            }
        }

    evaluate (best);
    juce::StringPairArray result;
    for (size_t i = 0; i < numbers.size(); ++i)
        result.set (RecordBuilder::trimNames[i], juce::String (*numbers[i], 3));
    return result;
}
