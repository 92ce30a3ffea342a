#include "ampmodels/pairtuner.h"

#include "ampmodels/engineplayer.h"

namespace
{
constexpr double inaudible = -55; // dB against the tone

double rate (const Distortion::Point& a, const Distortion::Point& b)
{
    double error = std::pow ((a.inputDb - b.inputDb) / 4, 2);
    for (size_t i = 0; i < a.harmonicsDb.size(); ++i)
        error += std::pow ((std::max (a.harmonicsDb[i], inaudible) - std::max (b.harmonicsDb[i], inaudible)) / 6, 2);
    return error;
}
} // namespace

juce::String tunePair (const AmpSheet& sheet, AmpNetwork& network, RecordBuilder& builder)
{
    const auto wanted = measureDistortion ([&] (std::span<float> s) { network.play (s); });
    const double from = wanted.onePercent.inputDb - 12;
    EnginePlayer engine (sheet.record);
    const auto evaluate = [&] (const RecordBuilder::PairTrim& trim)
    {
        builder.setPairTrim (trim);
        engine.reload();
        const auto found = measureDistortion ([&] (std::span<float> s) { engine.play (s); }, from);
        return rate (found.onePercent, wanted.onePercent) + rate (found.tenPercent, wanted.tenPercent);
    };

    struct Number
    {
        const char* name;
        double RecordBuilder::PairTrim::*member;
        double start, step, low, high;
    };
    using Trim = RecordBuilder::PairTrim;
    std::array<Number, 4> numbers{ { { "sagged", &Trim::sagged, 0.3, 0.2, 0, 1 },
                                     { "cold", &Trim::cold, 0.5, 0.5, -5, 5 },
                                     { "skew", &Trim::skew, 0, 0.2, -2, 2 },
                                     { "swing", &Trim::swing, 0.1, 0.1, 0, 1 } } };
    Trim best;
    for (const auto& number : numbers)
        best.*number.member = sheet.getNumber (number.name, number.start);
    double least = evaluate (best);
    for (int round = 0; round < 12 && least > 0.05; ++round)
    {
        bool better = false;
        for (const auto& number : numbers)
            for (const double step : { number.step, -number.step })
            {
                auto trim = best;
                trim.*number.member = std::clamp (trim.*number.member + step, number.low, number.high);
                if (const double error = evaluate (trim); error < least)
                {
                    least = error;
                    best = trim;
                    better = true;
                    break;
                }
            }
        if (!better)
            for (auto& number : numbers)
                number.step /= 2;
    }

    evaluate (best);
    juce::String text;
    for (const auto& number : numbers)
        text << " " << number.name << "=" << juce::String (best.*number.member, 3);
    return text.trim();
}
