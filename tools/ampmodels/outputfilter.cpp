/*
 * Finds one filter that brings the engine's frequency response closest to that of the circuits.
 * The differences are measured first, with the knobs at half and then with single knobs moved,
 * while the record has no such filter. A search over a fixed grid then keeps the candidate whose
 * largest remaining deviation is smallest, and writes it to the record.
 */
#include "ampmodels/outputfilter.h"

#include "ampmodels/engineplayer.h"
#include "ampmodels/modeltables.h"

#include <complex>
#include <cstdio>
#include <numeric>

namespace
{
using Decibels = std::vector<double>;

/** The analog filter that a biquad follows. */
double respond (const FilterParameterSet& filter, double hz)
{
    const std::complex<double> s (0, hz / filter.frequency);
    // The gain is split into two equal factors, hence 40 instead of 20: 6 dB gives a = 1.41, and a
    // peak reaches a * a = 2 at its centre. A shelf reaches the same at its far end.
    const double a = std::pow (10.0, filter.gainDb / 40), width = std::sqrt (a) / filter.q;
    const auto sizeOf = [&]
    {
        switch (filter.type)
        {
            case BiquadType::peak:
                return std::abs ((s * s + s * a / filter.q + 1.0) / (s * s + s / a / filter.q + 1.0));
            case BiquadType::lowShelf:
                return std::abs (a * (s * s + width * s + a) / (a * s * s + width * s + 1.0));
            default:
                return std::abs (a * (a * s * s + width * s + 1.0) / (s * s + width * s + a));
        }
    };
    return 20 * std::log10 (sizeOf());
}

/** The largest deviation, with the level that the knobs have at half. */
double findWorst (const std::vector<Decibels>& missing, const Decibels& filter)
{
    const auto& usual = missing.front();
    // The mean difference in the first row, which has to be the one with all knobs at half.
    // Differences of 3, 3 and 5 dB with a filter of 0, 0 and 2 give a level of 3 and no deviation.
    // The other rows use this level too, so a knob that changes the loudness wrongly still counts.
    const double level =
        std::inner_product (usual.begin(), usual.end(), filter.begin(), 0.0, std::plus<>(), std::minus<>()) /
        (double) filter.size();
    double worst = 0;
    for (const auto& row : missing)
        for (size_t i = 0; i < row.size(); ++i)
            worst = std::max (worst, std::abs (row[i] - filter[i] - level));
    return worst;
}
} // namespace

void fitOutputFilter (const AmpSheet& sheet, AmpNetwork& network)
{
    auto& set = ModelTables::get().records[(size_t) sheet.record].filterSet[0];
    // Has to be empty before the engine is made and measured, or the old filter would be part of
    // the difference.
    set = {};
    if (sheet.record == 0)
    {
        set = { BiquadType::peak, 600, 1, 0, 0.39 }; // settled
        return;
    }
    EnginePlayer engine (sheet.record);
    // Responses are taken 35 dB below the input found for -40 dB of distortion, where the curves
    // of the tubes matter little.
    const double softDb = findDistortion (measureDistortion (network), -40).inputDb - 35;

    std::vector<Decibels> missing; // with all knobs at half, then with each one down and up
    const auto measure = [&]
    {
        auto row = measureResponse (network, softDb);
        const auto own = measureResponse (engine, softDb);
        // Circuits minus engine, in dB: what the filter would have to add.
        std::transform (row.begin(), row.end(), own.begin(), row.begin(), std::minus<>());
        missing.push_back (row);
    };
    measure();
    for (const char* knob : EnginePlayer::knobNames)
        if (network.hasKnob (knob) && !engine.isEvened (knob))
            for (const double position : { 0.2, 0.8, 0.5 })
            {
                // The last position, 0.5, isn't measured. It puts the knob back, so each row has
                // just one knob away from half.
                network.setKnob (knob, position);
                engine.setKnob (knob, position);
                if (position != 0.5)
                    measure();
            }

    const double before = findWorst (missing, Decibels (missing[0].size()));
    double least = before;
    // 22 frequencies, each 1.25 times the last, with 3 types, 4 widths and 25 gains make 6600
    // candidates. They are only calculated, so the engine isn't played again.
    for (const auto type : { BiquadType::peak, BiquadType::lowShelf, BiquadType::highShelf })
        for (double hz = 80; hz < 9000; hz *= 1.25)
            for (const double q : { 0.2, 0.3, 0.5, 0.8 })
                for (double gainDb = -6; gainDb <= 6; gainDb += 0.5)
                {
                    const FilterParameterSet filter{ type, std::round (hz), gainDb, 0, q };
                    Decibels dB;
                    for (const double tone : getResponseTones())
                        dB.push_back (respond (filter, tone));
                    // Of equal candidates the first stays, and if none improves on having no
                    // filter, the record keeps the empty one.
                    if (const double worst = findWorst (missing, dB); worst < least)
                    {
                        least = worst;
                        set = filter;
                    }
                }
    std::printf ("  output filter: %.1f dB at %.0f Hz, off by %.1f dB, was %.1f dB\n", set.gainDb, set.frequency, least,
                 before);
}
