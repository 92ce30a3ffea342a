/*
 * Turns the points of a table into cubic segments, and these into a grid that leads from an x to
 * its segment. conditionAndBuild() shapes the points, fits them once as they are to measure the
 * value and slope at 0, then fits them again with the scale and offset that follow. Each fit ends
 * in buildGrid(), which derives the lookup data from breakpoints and segments, so those must be
 * complete by then. resampleSecondBank() needs two built tables and goes through buildGrid()
 * again.
 */
#include "dsp/alut.h"

#include "dsp/plotimage.h"

#include <atomic>
#include <bit>
#include <limits>
#include <numeric>
#include <set>

template <typename T, int N>
TableResult alut<T, N>::conditionAndBuild (unsigned flags, double forcedInverseGain)
{
    if (pointCount == 0)
        return TableResult::noPoints;

    kind = (flags & tableLinear) != 0  ? SegmentKind::linear
           : (flags & tableAkima) != 0 ? SegmentKind::akima
                                       : SegmentKind::naturalCubic;

    // Comes before the extensions, whose points are stored behind the others and out of x order:
    // makeMonotonic() follows the order of storage.
    if ((flags & tableMonotonic) != 0)
        makeMonotonic();
    if ((flags & tableExtendLinear) != 0 && pointCount > 1)
        extendLinear();
    if ((flags & tableExtendFlat) != 0)
        extendFlat();

    fitSegments (kind, 1.0, 0.0);
    valueAtZero = evaluate (0);

    auto result = TableResult::built;
    if ((flags & tableNormaliseSlope) != 0)
    {
        // A slope of 4 gives 0.25: fitSegments() then moves x = 1 to 4, and the slope becomes 1. A
        // slope of exactly 0 gives infinity, which the next line turns away.
        const double inverseGain = forcedInverseGain != 0.0 ? forcedInverseGain : 1.0 / slopeAt (0);
        if (std::isfinite (inverseGain) && inverseGain != 0.0)
        {
            xScale = inverseGain;
        }
        else
        {
            // This also puts xScale back to 1 and valueAtZero to 0, so that the last fit leaves
            // the line as it is.
            installInvertingLine();
            result = TableResult::noSlope;
        }
    }

    fitSegments (kind, xScale, (flags & tableCentre) != 0 ? -valueAtZero : 0.0);
    slopeAtZero = slopeAt (0);
    return result;
}

// The end values decide the direction, then each point takes the largest or smallest value so far:
// 0, 2, 1, 3 becomes 0, 2, 2, 3. Equal ends leave the points alone.
template <typename T, int N>
void alut<T, N>::makeMonotonic()
{
    const auto first = pointY.begin(), end = first + pointCount;
    if (*(end - 1) > *first)
        std::partial_sum (first, end, first, [] (double a, double b) { return std::max (a, b); });
    else if (*(end - 1) < *first)
        std::partial_sum (first, end, first, [] (double a, double b) { return std::min (a, b); });
}

template <typename T, int N>
void alut<T, N>::extendLinear()
{
    const auto last = (size_t) pointCount - 1;
    const double x0 = pointX[0], y0 = pointY[0], xn = pointX[last], yn = pointY[last];
    const double width = std::abs (x0 - xn);
    const double lowSlope = (pointY[1] - y0) / (pointX[1] - x0);
    const double highSlope = (yn - pointY[last - 1]) / (xn - pointX[last - 1]);

    // Points from 0 to 10 get neighbours at -10, -20, 20 and 30. They count as points of the table
    // from here on, and widen its x range.
    addPoint (x0 - width, y0 - width * lowSlope);
    addPoint (x0 - 2.0 * width, y0 - 2.0 * width * lowSlope);
    addPoint (xn + width, yn + width * highSlope);
    addPoint (xn + 2.0 * width, yn + 2.0 * width * highSlope);
}

// For a natural cubic from 0 to 10, the upper end value is repeated at about 10.5, 20 and 210. A
// lone point has no span: its copies share its x, and fitSegments() drops them.
template <typename T, int N>
void alut<T, N>::extendFlat()
{
    const auto last = (size_t) pointCount - 1;
    const double x0 = pointX[0], y0 = pointY[0], xn = pointX[last], yn = pointY[last];
    const double span = xn - x0, edge = 0.05f * span;

    // Far points keep a natural spline flat; the other kinds don't need them.
    const double distances[] = { edge, span, 20.0 * span };
    const int count = kind == SegmentKind::naturalCubic ? 3 : 2;
    for (int i = 0; i < count; ++i)
        addPoint (xn + distances[i], yn);
    for (int i = 0; i < count; ++i)
        addPoint (x0 - distances[i], y0);
}

/** A stage whose sweep came out flat still passes its signal. */
template <typename T, int N>
void alut<T, N>::installInvertingLine()
{
    clear();
    for (const double x : { -10000.0, -10.0, -1.0, 0.0, 1.0, 10.0, 10000.0 })
        addPoint (x, -x);
    kind = SegmentKind::linear;
}

template <typename T, int N>
void alut<T, N>::fitSegments (SegmentKind newKind, double scale, double yOffset)
{
    const double factor = 1.0 / scale;
    std::vector<std::pair<double, double>> points;
    // addPoint() lets in finite values only, but the scale can still push an x out of range.
    for (size_t i = 0; i < (size_t) pointCount; ++i)
        if (const double x = factor * pointX[i]; std::isfinite (x))
            points.emplace_back (x, yOffset + pointY[i]);

    const auto byX = [] (const auto& a, const auto& b) { return a.first < b.first; };
    const auto sameX = [] (const auto& a, const auto& b) { return (T) a.first == (T) b.first; };
    // A negative scale reverses the points, so they are sorted after scaling. Of equal x the first
    // one added stays. The comparison in T also merges points that differ only as doubles, which
    // would leave a segment without width.
    std::stable_sort (points.begin(), points.end(), byX);
    points.erase (std::unique (points.begin(), points.end(), sameX), points.end());

    std::vector<double> x, y;
    for (const auto& point : points)
    {
        x.push_back (point.first);
        y.push_back (point.second);
    }

    const auto fitted = fitSplineSegments (newKind, x, y);
    // Only the first bank is written. A second curve has to be resampled again after each fit.
    for (size_t k = 0; k < fitted.size(); ++k)
        segments[k].set (0, { (T) fitted[k].a0, (T) fitted[k].a1, (T) fitted[k].a2, (T) fitted[k].a3 });

    std::copy (x.begin(), x.end(), breakpoints.begin());
    segmentCount = (int) fitted.size();
    // Without a segment, as with a lone point, the table becomes a constant.
    if (fitted.empty())
        segments[0].set (0, { x.empty() ? T (0) : (T) y[0] });
    buildGrid();
}

template <typename T, int N>
void alut<T, N>::buildGrid()
{
    starts.fill (std::numeric_limits<T>::quiet_NaN()); // compares false with every x
    // A constant needs its start too, as findCell() measures from starts[0]. The search may look
    // past the last segment; the array has room for that, and the NaN there refuses the step.
    for (size_t i = 0; i < (size_t) std::max (1, segmentCount); ++i)
        starts[i] = (T) breakpoints[i];

    // Goes upwards because each area builds on the one before: segments with areas 2 and 3 give 0,
    // 2, 5. The first entry stays 0.
    for (int i = 1; i < segmentCount; ++i)
        areas[(size_t) i] = getAreas (starts[(size_t) i], i - 1);
    static std::atomic<unsigned> lastNumber{ 0 };
    curveNumber = ++lastNumber;

    const T width = (T) breakpoints[(size_t) segmentCount] - starts[0];
    cellsPerUnit = width > 0 ? T (gridSize) / width : T (0);

    std::array<int, gridSize> population{};
    // Counts with the same findCell() as the lookup, so that both round alike at the edge of a
    // cell.
    for (int i = 1; i < segmentCount; ++i)
        ++population[(size_t) findCell (starts[(size_t) i])];

    int before = 0;
    for (size_t cell = 0; cell < gridSize; ++cell)
    {
        // If segments 1 and 2 both start in cell 7, that cell gets first = 0 and a search, and
        // cell 8 gets first = 2.
        grid[cell] = { (std::uint16_t) before, population[cell] > 0 };
        before += population[cell];
    }
    // The largest power of two within the fullest cell's count: 5 starts give the steps 4, 2, 1,
    // which reach up to 7. Without inner starts it is 0, and no search runs.
    firstStep = (int) std::bit_floor ((unsigned) *std::max_element (population.begin(), population.end()));
}

template <typename T, int N>
void alut<T, N>::resampleSecondBank (const alut& source)
{
    std::set<T> edges;
    const auto addEdges = [&edges] (const alut& table)
    {
        const double factor = 1.0 / table.xScale; // to the last bit as fitSegments() has it
        for (int i = 0; i < table.pointCount; ++i)
            edges.insert ((T) (factor * table.pointX[(size_t) i]));
    };
    addEdges (*this);
    // The breakpoints of both have to fit into N entries.
    if (pointCount + source.pointCount <= N) // otherwise this table's own are close enough
        addEdges (source);
    if (edges.empty())
        return;

    // Takes the cubic in force at x and moves its origin there. Part of a cubic is the same cubic,
    // so cutting a segment doesn't bend the curve.
    const auto segmentFrom = [] (const alut& table, T x)
    {
        const auto i = (size_t) table.findSegment (x);
        return table.segments[i].get (0).measuredFrom (x - table.starts[i]);
    };
    // The loop overwrites segments that it has yet to read, hence the copy.
    const auto first = *this;
    size_t i = 0;
    for (const T edge : edges)
    {
        breakpoints[i] = edge;
        segments[i].set (0, segmentFrom (first, edge));
        segments[i].set (1, segmentFrom (source, edge));
        ++i;
    }
    // The last edge is only a right end; its segment serves just where it is the only one.
    segmentCount = (int) edges.size() - 1;
    buildGrid();
}

template <typename T, int N>
void alut<T, N>::appendPlotImage (std::vector<plotImageEntry>& list, int width, int height, const PlotPanel& drawPanel)
{
    list.push_back (
        { renderCurveImage ([this] (float x) { return (float) evaluate ((T) x); }, width, height,
                            (float) (xFrom / xScale), (float) (xTo / xScale), false, juce::Colours::black, drawPanel),
          {},
          {} });
}

/** The range is a quarter wider than the points on each side, to show how the ends go on. */
template <typename T, int N>
void alut<T, N>::getPlotSamples (double& from, double& to, std::vector<double>& values)
{
    constexpr int count = 15000;
    const double margin = (xTo - xFrom) * 0.25;
    from = (xFrom - margin) / xScale;
    to = (xTo + margin) / xScale;

    const T start = (T) from, range = (T) to - start;
    values.resize (count);
    // Points from 0 to 4 at scale 1 are shown from -1 to 5 in steps of 0.0004; the last sample
    // lies one step before the end.
    for (int i = 0; i < count; ++i)
        values[(size_t) i] = evaluate (range * (T (1) / T (count)) * (T) i + start);
}

// The bodies above are visible only here, so a further pair of T and N needs its own line to link.
template class alut<float, 50>;
template class alut<double, 50>;
template class alut<float, 256>;
template class alut<double, 256>;
template class alut<float, 512>;
template class alut<double, 512>;
template class alut<double, 42>;
