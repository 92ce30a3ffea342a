/*
 * Draws the curves of the stages into memory that the caller owns and must keep as long as the
 * curves, which only point to it.
 */
#include "amps/simulation/shapertables.h"

#include "dsp/monotonecurve.h"

StageCurve buildShaperTable (const WaveshaperDescriptor& shaper, double bias, std::span<StageCurve::Line>& free)
{
    if (shaper.size == 0)
        return {};

    const auto memory = free.first ((size_t) shaper.size);
    free = free.subspan ((size_t) shaper.size);
    const StageCurve curve (memory, shaper.inputMin - bias, shaper.inputMax - bias,
                            [&] (double x) { return interpolateMonotone (shaper.points, x + bias); });
    const float atRest = curve (0);
    // The curve reads this same memory, so it now gives 0 at rest. The areas stay right: lowering
    // all lines alike changes each integral by -atRest x place, which getArea takes from start.
    for (auto& line : memory)
        line.start -= atRest;
    return curve;
}

StageCurve bendForLoop (const StageCurve& curve, std::span<StageCurve::Line> memory, double pole)
{
    if (pole <= 0)
        return curve;

    constexpr size_t points = 1024;
    std::array<Breakpoint, points + 1> heard;
    for (size_t i = 0; i <= points; ++i)
    {
        const double x = std::lerp (curve.getMin(), curve.getMax(), (double) i / points), y = curve ((float) x);
        // With pole 0.5, input 1 and output -0.5 the loop hears 0.25, so the new curve must give
        // -0.5 there.
        heard[i] = { (1 - pole) * x + pole * y, y };
    }
    size_t next = 1; // it is drawn from left to right
    return { memory, heard.front().x, heard.back().x,
             [&] (double x)
             {
                 // The search never goes back; it relies on StageCurve asking from left to right,
                 // and the clamp absorbs small overshoots at the ends.
                 while (next < points && heard[next].x < x)
                     ++next;
                 const auto &a = heard[next - 1], &b = heard[next];
                 return b.x > a.x ? std::lerp (a.y, b.y, std::clamp ((x - a.x) / (b.x - a.x), 0.0, 1.0)) : a.y;
             } };
}
