/*
 * Turns tables of supporting points into lookup curves that give a potentiometer's share of
 * resistance at a position. Some tables are typed in, others are computed by exponential and
 * turned round by mirrored while the constant list is initialised. The first request builds a
 * curve for every entry, and later requests pick from that same set by id.
 */
#include "spice/pottapers.h"

#include <cmath>
#include <vector>

namespace
{
using Points = std::vector<std::pair<double, double>>; // position, share of the resistance

/** Passes c in the middle and 1 at the end. The points beyond both ends keep the curve smooth up to them. */
Points exponential (double c)
{
    Points points;
    // The exponent is 2 ln(c) at position 0 and shrinks to 0 at position 1, so the share runs from
    // c squared through c to 1: for c = 0.3 that is 0.09, 0.3 and 1. The clamp holds the outer
    // points level, so -0.1 also gives 0.09.
    for (double x = -0.1; x < 1.1; x += 0.025)
        points.emplace_back (x, std::exp ((1.0 - juce::jlimit (0.0, 1.0, x)) * std::log (c) * 2.0));
    return points;
}

Points mirrored (Points points)
{
    for (auto& point : points)
        point.first = 1.0 - point.first;
    return points;
}

// The place in the list below decides the id, first entry 1, so inserting or reordering entries
// changes what existing ids mean.
struct Taper
{
    const char* name;
    Points points;
};

/** Tapers 1 to 32. HV is the share of the resistance at half travel. */
const std::vector<Taper> tapers{
    { "Super linear", { { 0, 0 }, { 0.5, 0.5 }, { 1, 1 } } },
    { "Linear 99", { { 0, 0 }, { 0.5, 0.5 }, { 1, 1 }, { 0.995, 1 }, { 0.005, 0 } } },
    { "Linear 95", { { 0, 0 }, { 0.5, 0.5 }, { 1, 1 }, { 0.95, 1 }, { 0.05, 0 } } },
    { "Audio HV = 30%", { { 0, 0 }, { 1, 1 }, { 0.5, 0.3 } } },
    { "Audio HV = 25%", { { 0, 0 }, { 1, 1 }, { 0.5, 0.25 } } },
    { "Audio HV = 20%", { { 0, 0 }, { 1, 1 }, { 0.5, 0.2 } } },
    { "Audio HV = 15%", { { 0, 0 }, { 1, 1 }, { 0.5, 0.15 }, { 0.25, 0.0495 } } },
    { "Audio HV = 10%", { { 0, 0 }, { 1, 1 }, { 0.5, 0.1 }, { 0.25, 0.025 } } },
    { "Audio HV = 5%", { { 0, 0 }, { 1, 1 }, { 0.5, 0.05 }, { 0.25, 0.0125 }, { 0.375, 0.01875 } } },
    { "Log HV = 30%", exponential (0.3) },
    { "Log HV = 25%", exponential (0.25) },
    { "Log HV = 20%", exponential (0.2) },
    { "Log HV = 15%", exponential (0.15) },
    { "Log HV = 10%", exponential (0.1) },
    { "Log HV = 5%", exponential (0.05) },
    { "S-curve strong",
      { { 0, 0 }, { 1, 1 }, { 0.5, 0.5 }, { 0.6, 0.75 }, { 0.4, 0.25 }, { 0.9, 0.99 }, { 0.1, 0.01 } } },
    { "S-curve medium", { { 0, 0 }, { 1, 1 }, { 0.5, 0.5 }, { 0.67, 0.8 }, { 0.33, 0.2 } } },
    { "S-curve little", { { 0, 0 }, { 1, 1 }, { 0.5, 0.5 }, { 0.75, 0.85 }, { 0.25, 0.15 } } },
    { "Inv Audio HV = 30%", { { 1, 0 }, { 0, 1 }, { 0.5, 0.3 } } },
    { "Inv Audio HV = 25%", { { 1, 0 }, { 0, 1 }, { 0.5, 0.25 } } },
    { "Inv Audio HV = 20%", { { 1, 0 }, { 0, 1 }, { 0.5, 0.2 } } },
    { "Inv Audio HV = 15%", { { 1, 0 }, { 0, 1 }, { 0.5, 0.15 }, { 0.75, 0.0495 } } },
    { "Inv Audio HV = 10%", { { 1, 0 }, { 0, 1 }, { 0.5, 0.1 }, { 0.75, 0.025 } } },
    { "Inv Audio HV = 5%", { { 1, 0 }, { 0, 1 }, { 0.5, 0.05 }, { 0.75, 0.0125 }, { 0.625, 0.01875 } } },
    { "Inv Log HV = 30%", mirrored (exponential (0.3)) },
    { "Inv Log HV = 25%", mirrored (exponential (0.25)) },
    { "Inv Log HV = 20%", mirrored (exponential (0.2)) },
    { "Inv Log HV = 15%", mirrored (exponential (0.15)) },
    { "Inv Log HV = 10%", mirrored (exponential (0.1)) },
    { "Inv Log HV = 5%", mirrored (exponential (0.05)) },
    { "Dnlop Hot Potz II",
      { { 0, 0 },
        { 1, 1 },
        { 0.0625, 0.015 },
        { 0.125, 0.03 },
        { 0.2, 0.05 },
        { 0.25, 0.06 },
        { 0.35, 0.18 },
        { 0.4, 0.35 },
        { 0.45, 0.525 },
        { 0.5, 0.7 },
        { 0.55, 0.87 },
        { 0.575, 0.93 },
        { 0.6, 0.975 },
        { 0.65, 1 } } },
    { "Dnlop Hot Potz II (b)",
      { { 0, 0 },
        { 1, 1 },
        { 0.1, 0.06 },
        { 0.2, 0.18 },
        { 0.3, 0.35 },
        { 0.4, 0.525 },
        { 0.5, 0.7 },
        { 0.6, 0.87 },
        { 0.65, 0.93 },
        { 0.7, 0.975 },
        { 0.8, 1 },
        { 0.9, 1 } } },
};

using Curve = alut<double, 256>;

std::vector<Curve> buildCurves()
{
    // Sized up front so that curve i belongs to taper i, which the lookup by id relies on.
    std::vector<Curve> curves (tapers.size());
    for (size_t i = 0; i < tapers.size(); ++i)
    {
        for (const auto& [x, y] : tapers[i].points)
            curves[i].addPoint (x, y, true);
        curves[i].conditionAndBuild (0);
    }
    return curves;
}
} // namespace

const alut<double, 256>& getPotTaper (juce::uint8 id)
{
    // Built once, on the first call, which must come after the list of tapers is initialised. The
    // returned references stay valid because the vector is never changed afterwards.
    static const auto curves = buildCurves();
    // Ids start at 1 and indices at 0: id 4 reads index 3, while 0 and 33 both fall back to index
    // 0, the straight line.
    return curves[id >= 1 && id <= curves.size() ? size_t (id) - 1 : 0];
}
