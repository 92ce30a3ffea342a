/*
 * Builds a curve of node voltages over the swept input and reads it between its points. append has
 * to fill the curve before refine can add points where it is steep; at() then interpolates. The
 * lists of inputs and values run in parallel, with inputs ascending, and a node that the circuit
 * lacks keeps an empty list throughout.
 */
#include "spice/simulator/sweptcurve.h"

#include "common/numbers.h"

#include <algorithm>
#include <cmath>

SweptCurve::SweptCurve (SimulatorRun& simulation) : run (simulation)
{
    // In the order of the enum Node, whose values index the names and lists.
    const std::array<const char*, numNodes> wanted{ "OutA", "OutB", "dcinput", "dcoutput", "cathode" };
    for (size_t i = 0; i < numNodes; ++i)
        names[i] = run.findNode (wanted[i]);
}

void SweptCurve::truncate (size_t newSize)
{
    inputs.resize (std::min (inputs.size(), newSize));
    for (auto& list : values)
        list.resize (std::min (list.size(), newSize));
}

SweptCurve::Points SweptCurve::sweep (double from, double to, double step)
{
    run.command ("destroy all");
    run.command ("dc vdcinput " + numberText (from) + " " + numberText (to) + " " + numberText (step));

    Points points;
    points.inputs = run.getReal ("v-sweep");
    for (size_t i = 0; i < numNodes; ++i)
        if (names[i].isNotEmpty())
        {
            points.values[i] = run.getReal (names[i]);
            // A sweep that broke off may leave lists of different lengths. The inputs shrink to
            // the shortest, so an index into them is good for the other lists too.
            points.inputs.resize (std::min (points.inputs.size(), points.values[i].size()));
        }
    return points;
}

void SweptCurve::insert (size_t position, const Points& points, size_t first, size_t last)
{
    const auto add = [=] (std::vector<double>& list, const std::vector<double>& source)
    {
        if (!source.empty())
            list.insert (list.begin() + std::ptrdiff_t (position), source.begin() + std::ptrdiff_t (first),
                         source.begin() + std::ptrdiff_t (last));
    };
    add (inputs, points.inputs);
    for (size_t i = 0; i < numNodes; ++i)
        add (values[i], points.values[i]);
}

bool SweptCurve::append (double from, double to, double step)
{
    const auto points = sweep (from, to, step);
    size_t first = 0;
    // Drops what the curve already covers: with an end at 1 V, a sweep of 1, 1.5 and 2 V adds the
    // last two. This keeps the inputs ascending, which at() needs for its search.
    while (!inputs.empty() && first < points.inputs.size() && points.inputs[first] <= inputs.back())
        ++first;

    size_t last = first;
    const auto isFinite = [&] (size_t i)
    {
        return std::all_of (points.values.begin(), points.values.end(),
                            [&] (const auto& list) { return list.empty() || std::isfinite (list[i]); });
    };
    // The first point that isn't finite ends the part, even if later ones are, since those would
    // have grown out of it.
    while (last < points.inputs.size() && isFinite (last))
        ++last;

    insert (inputs.size(), points, first, last);
    return last > first;
}

void SweptCurve::refine (double largestMove, bool lessInput)
{
    const auto output = [&] (size_t i) { return getValue (outA, i) - (lessInput ? getValue (dcInput, i) : 0.0); };
    constexpr int deepest = 5;
    constexpr double finest = 1e-7;
    constexpr size_t mostPoints = 3000; // a curve that still jumps then is noise of a short-circuited op-amp

    for (int depth = 0; depth < deepest; ++depth)
    {
        bool refined = false;
        // From the end backwards, so that inserted points don't shift the intervals still to be
        // visited.
        for (size_t i = inputs.size() - 1; i > 0 && inputs.size() < mostPoints; --i)
        {
            const double from = inputs[i - 1], width = inputs[i] - from;
            const double parts = std::ceil (std::abs (output (i) - output (i - 1)) / largestMove);
            if (parts < 2 || width < finest)
                continue;

            // A move of 0.7 V with 0.2 V allowed gives 4 parts, so 0.1 V of input is stepped by
            // 0.025 V. The sweep ends half a step early to keep rounding from measuring point i
            // again, and its first point is skipped below because it is point i - 1.
            const double step = width / std::min (parts, 32.0);
            const auto points = sweep (from, from + width - 0.5 * step, step);
            if (points.inputs.size() > 1)
            {
                insert (i, points, 1, points.inputs.size());
                refined = true;
            }
        }
        if (!refined)
            break;
    }
}

double SweptCurve::at (Node node, double input) const
{
    if (!has (node) || inputs.empty())
        return 0.0;

    const auto& y = values[node];
    const auto& x = inputs;
    // The first point beyond the input. Outside the curve there is no extrapolation: the value at
    // the nearer end holds.
    const auto above = size_t (std::upper_bound (x.begin(), x.end(), input) - x.begin());
    if (above == 0 || x.size() < 2)
        return y.front();
    if (above == x.size())
        return y.back();

    // A cubic whose slope at each point is that of the parabola through it and its neighbours.
    const size_t i = above - 1;
    const auto secant = [&] (size_t k) { return (y[k + 1] - y[k]) / (x[k + 1] - x[k]); };
    const auto slope = [&] (size_t k)
    {
        if (k == 0)
            return secant (0);
        if (k + 1 == x.size())
            return secant (k - 1);
        const double left = x[k] - x[k - 1], right = x[k + 1] - x[k];
        // Each secant is weighted with the width of the other side, so the closer neighbour counts
        // more. For y = x² at 0, 1 and 3 the secants are 1 and 4, and the slope at 1 is (1 * 2 + 4
        // * 1) / 3 = 2, as it should be.
        return (secant (k - 1) * right + secant (k) * left) / (left + right);
    };
    const double width = x[i + 1] - x[i], t = (input - x[i]) / width;
    // Slopes per interval instead of per volt, because t runs from 0 to 1.
    const double s0 = slope (i) * width, s1 = slope (i + 1) * width, rise = y[i + 1] - y[i];
    return y[i] + t * (s0 + t * (3 * rise - 2 * s0 - s1 + t * (s0 + s1 - 2 * rise)));
}
