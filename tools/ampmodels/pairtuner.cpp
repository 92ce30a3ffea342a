/*
 * Adjusts four numbers of the output pair until the engine distorts like the circuits. The
 * circuits are measured once; each trial then rebuilds the pair in the record, reloads the engine
 * and plays the same input levels.
 */
#include "ampmodels/pairtuner.h"

#include "ampmodels/engineplayer.h"

#include <cstdio>

namespace
{
/** How differently two tones distort. */
double rate (const ToneResult& a, const ToneResult& b)
{
    // Below -50 dB tones count as equally clean. A difference of 4 dB in distortion costs (4 /
    // 2)^2 = 4, while a harmonic has to be 12 dB off for that.
    double error = std::pow ((std::max (a.distortionDb, -50.0) - std::max (b.distortionDb, -50.0)) / 2, 2);
    for (size_t i = 0; i < a.harmonicsDb.size(); ++i)
        error += std::pow ((a.getHeardHarmonic (i) - b.getHeardHarmonic (i)) / 6, 2);
    return error;
}
} // namespace

void tunePair (const AmpSheet& sheet, AmpNetwork& network, RecordBuilder& builder)
{
    const auto tones = measureDistortion (network);
    // Three copies give this tone more weight in the mean, and keep the list from being empty.
    std::vector<ToneResult> wanted (3, findDistortion (tones, -20)); // where one hears the most of it
    for (const auto& result : tones)
        if (result.distortionDb > -52)
            wanted.push_back (result);

    EnginePlayer engine (sheet.record);
    const auto evaluate = [&] (const RecordBuilder::PairTrim& trim)
    {
        builder.buildPair (trim);
        engine.reload();
        double error = 0;
        for (const auto& result : wanted)
            error += rate (playTone (engine, result.inputDb), result);
        return error / (double) wanted.size();
    };

    // One number after the other, in smaller and smaller steps.
    struct Number
    {
        double RecordBuilder::PairTrim::*value;
        double lowest, highest, step;
    };
    using Trim = RecordBuilder::PairTrim;
    std::array numbers{ Number{ &Trim::headroom, 0.4, 2.5, 0.15 }, Number{ &Trim::sagged, 0, 1, 0.25 },
                        Number{ &Trim::uneven, -0.3, 0.3, 0.05 }, Number{ &Trim::common, 0, 1, 0.5 } };
    Trim best = builder.getPairTrim();
    const double start = evaluate (best);
    double least = start;
    for (int round = 0; round < 7 && least > 0.02; ++round)
        for (auto& number : numbers)
        {
            bool better = false;
            for (const double step : { number.step, -number.step })
            {
                auto next = best;
                // At a limit the trial equals the best one and can't win, so the step shrinks.
                next.*number.value = std::clamp (next.*number.value + step, number.lowest, number.highest);
                if (const double error = evaluate (next); error < least)
                {
                    least = error;
                    best = next;
                    // The sign is kept: if -0.15 helped, the next round tries -0.195 first.
                    number.step = 1.3 * step;
                    better = true;
                    break;
                }
            }
            if (!better)
                number.step *= 0.5;
        }
    // The last trial may have been a worse one, so the best is built into the record again.
    evaluate (best);
    std::printf ("  pair: headroom %.2f, sagged %.2f, uneven %.2f, common %.2f; error %.2f, was %.2f\n", best.headroom,
                 best.sagged, best.uneven, best.common, least, start);
}
