#pragma once

#include "ampmodels/modeltables.h"
#include "dsp/alut.h"
#include "dsp/monotonecurve.h"

/** The curve of a stage over the volts at its grid: rising, with a slope of 1 where it rests. */
struct TubeCurve
{
    const alut<double, 256>& table;

    double getInverseGain() const { return table.getXScale(); }
    double operator() (double volts) const { return table.evaluate (volts / getInverseGain()) * getInverseGain(); }
};

/** Where a curve begins and stops to bend. */
template <class Curve>
std::pair<double, double> findSpan (const Curve& curve, double furthest)
{
    const double low = curve (-furthest), high = curve (furthest), tolerance = 0.002 * std::abs (high - low);
    const double step = furthest / 2000;
    double from = -furthest, to = furthest;
    while (from < 0 && std::abs (curve (from + step) - low) < tolerance)
        from += step;
    while (to > 0 && std::abs (curve (to - step) - high) < tolerance)
        to -= step;
    return { from, to };
}

/** Picks points until the smooth curve through them stays close: closest where it rests, because that is where soft
   notes live. */
template <class Curve>
WaveshaperDescriptor makeShaper (ModelTables& tables, int size, double min, double max, const Curve& curve)
{
    constexpr int candidates = 512;
    constexpr size_t mostPoints = 48;
    constexpr double tolerance = 1e-4;
    std::vector<Breakpoint> all, points;
    for (int i = 0; i <= candidates; ++i)
    {
        const double x = min + i * (max - min) / candidates;
        all.push_back ({ x, curve (x) });
    }
    const double swing = std::abs (all.back().y - all.front().y);
    for (size_t i = 0; i < all.size(); i += candidates / 8)
        points.push_back (all[i]);
    while (points.size() < mostPoints)
    {
        const auto error = [&] (const Breakpoint& p)
        { return std::abs (interpolateMonotone (points, p.x) - p.y) / (0.05 * swing + std::abs (p.y)); };
        const auto worst = std::max_element (all.begin(), all.end(),
                                             [&] (const auto& a, const auto& b) { return error (a) < error (b); });
        if (error (*worst) < tolerance)
            break;
        points.insert (
            std::upper_bound (points.begin(), points.end(), worst->x, [] (double x, const auto& p) { return x < p.x; }),
            *worst);
    }
    return { size, min, max, tables.addTaper (std::move (points)) };
}
