#pragma once

#include "dsp/mathkernel.h"
#include "dsp/splinesegments.h"
#include "dsp/twolanes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

/** How alut::conditionAndBuild() treats the points. Without tableAkima and tableLinear the segments are natural cubic
    splines. */
enum TableFlags : unsigned
{
    tableNormaliseSlope = 1, ///< scale the input so that the slope at 0 is 1, or by a forced inverse gain
    tableCentre = 2,         ///< shift the output so that the value at 0 is 0
    tableExtendFlat = 4,     ///< stay constant beyond both ends
    tableAkima = 8,
    tableLinear = 16,       ///< wins over tableAkima
    tableExtendLinear = 64, ///< go on with the end slopes beyond both ends
    tableMonotonic = 256    ///< let the curve never turn back
};

enum class TableResult
{
    built,
    noPoints, ///< nothing changed
    noSlope   ///< the curve is flat at 0; an inverting line of unit gain stands in for it
};

/** The lookup table of the system: a curve given by up to N - 1 points, fitted once with cubic segments and then
    evaluated for every sample. A second bank can hold another curve over the same breakpoints, to blend the two. */
template <typename T, int N>
class alut final : public mathkernel
{
public:
    /** Forgets all points; the curve of the last build stays until the next one. */
    void clear()
    {
        pointCount = 0;
        xFrom = xTo = 0.0;
        xScale = slopeAtZero = 1.0;
        valueAtZero = 0.0;
    }

    /** Adds a point, in any order, while there is room. Values that are no finite numbers are left out, and with
        `skipDuplicates` so is an x that the table holds already. */
    void addPoint (double x, double y, bool skipDuplicates = false)
    {
        if (pointCount >= N - 1 || !std::isfinite (x) || !std::isfinite (y))
            return;

        const T tolerance = std::abs ((T) x) * T (1e-8);
        if (skipDuplicates && std::any_of (pointX.begin(), pointX.begin() + pointCount,
                                           [&] (double other) { return std::abs (other - x) < tolerance; }))
            return;

        xFrom = pointCount == 0 ? x : std::min (xFrom, x);
        xTo = pointCount == 0 ? x : std::max (xTo, x);
        pointX[(size_t) pointCount] = x;
        pointY[(size_t) pointCount] = y;
        ++pointCount;
    }

    /** Makes the table from the points. `forcedInverseGain` is the input scale under tableNormaliseSlope; 0 takes it
        from the slope at 0. */
    TableResult conditionAndBuild (unsigned flags, double forcedInverseGain = 0.0);

    /** Fits segments to the points, with every x divided by `scale` and `yOffset` added to every y. */
    void fitSegments (SegmentKind, double scale, double yOffset);

    /** Puts the curve of `source` into the second bank. The table gets the breakpoints of both, so that both curves
       keep their shape: fitted to a few points where the other curve bends, the second one would run off. */
    void resampleSecondBank (const alut& source);

    T evaluate (T x) const { return valueAt (x, findSegment (x)); }

    /** weight x first bank + (1 - weight) x second bank. */
    T evaluateBlend (T x, T weight) const { return blendAt (x, weight, findSegment (x)); }

    /** The segment that holds x; the first and last segments go on beyond the ends.

        A grid leads to the few segments that may hold x. Most cells lie within a single one; in the others, a search
       with a fixed number of steps finds it. */
    int findSegment (T x) const
    {
        const auto cell = grid[(size_t) findCell (x)];
        int i = cell.first;
        if (cell.hasMore)
            for (int step = firstStep; step > 0; step /= 2)
                i += x >= starts[(size_t) (i + step)] ? step : 0;
        return i;
    }

    /** The same, first looking where the signal was last: mostly it is still there, and a processor that expects this
        needn't wait for the search. */
    [[gnu::always_inline]] int findSegment (T x, int last) const
    {
        return x >= starts[(size_t) last] && x < starts[(size_t) last + 1] ? last : findSegment (x);
    }

    /** What evaluate() and evaluateBlend() give, for an x of this segment. */
    T valueAt (T x, int segment) const
    {
        const auto i = (size_t) segment;
        return segments[i].valueAt (0, x - starts[i]);
    }

    T blendAt (T x, T weight, int segment) const
    {
        const auto i = (size_t) segment;
        const T t = x - starts[i];
        return weight * segments[i].valueAt (0, t) + (T (1) - weight) * segments[i].valueAt (1, t);
    }

    /** The same as the mean on a way within the segment. */
    T meanAt (T from, T to, int segment) const
    {
        const auto i = (size_t) segment;
        return segments[i].meanOver (from - starts[i], to - starts[i], [] (const T* banks) { return banks[0]; });
    }

    T blendMeanAt (T from, T to, T weight, int segment) const
    {
        const auto i = (size_t) segment;
        return segments[i].meanOver (from - starts[i], to - starts[i],
                                     [weight] (const T* banks) { return banks[1] + weight * (banks[0] - banks[1]); });
    }

    /** The areas under the curves of both banks, from the first breakpoint to an x of the segment. */
    Two getAreas (T x, int segment) const
    {
        const auto i = (size_t) segment;
        return areas[i] + segments[i].getAreas ((double) x - (double) starts[i]);
    }

    /** No other curve has the same number, except for copies. */
    unsigned getCurveNumber() const { return curveNumber; }

    T slopeAt (T x) const { return (evaluate (x + T (0.001)) - evaluate (x - T (0.001))) * T (500); }

    int getPointCount() const { return pointCount; }
    double getPointX (int i) const { return pointX[(size_t) i]; }
    double getPointY (int i) const { return pointY[(size_t) i]; }
    double getXFrom() const { return xFrom; }
    double getXTo() const { return xTo; }
    double getXScale() const { return xScale; } ///< the table maps v to the curve at v x xScale
    double getSlopeAtZero() const { return slopeAtZero; }
    double getValueAtZero() const { return valueAtZero; } ///< before centring
    int getSegmentCount() const { return segmentCount; }
    double getBreakpoint (int i) const { return breakpoints[(size_t) i]; }

    void appendPlotImage (std::vector<plotImageEntry>&, int width, int height, const PlotPanel& = {}) override;
    void getPlotSamples (double& from, double& to, std::vector<double>& values) override;

private:
    static constexpr int gridSize = 1024;

    struct GridCell
    {
        std::uint16_t first : 15, hasMore : 1; ///< the first segment that may hold an x of the cell
    };

    int findCell (T x) const
    {
        return (int) std::min (T (gridSize - 1), std::max (T (0), (x - starts[0]) * cellsPerUnit));
    }

    /** The curves of both banks from one breakpoint to the next: a0 + a1 t + a2 t^2 + a3 t^3. */
    struct Segment
    {
        T a0[2] = {}, a1[2] = {}, a2[2] = {}, a3[2] = {};

        T valueAt (size_t bank, T t) const { return ((a3[bank] * t + a2[bank]) * t + a1[bank]) * t + a0[bank]; }

        /** `choose` makes one number of those of both banks. */
        template <class Choose>
        T meanOver (T s, T t, const Choose& choose) const
        {
            const T both = s + t, product = s * t, square = both * both;
            return (choose (a0) + T (1.0 / 2) * both * choose (a1)) +
                   (T (1.0 / 3) * (square - product) * choose (a2) +
                    T (1.0 / 4) * both * (square - 2 * product) * choose (a3));
        }

        SplineSegment<T> get (size_t bank) const { return { a0[bank], a1[bank], a2[bank], a3[bank] }; }

        void set (size_t bank, const SplineSegment<T>& s)
        {
            a0[bank] = s.a0;
            a1[bank] = s.a1;
            a2[bank] = s.a2;
            a3[bank] = s.a3;
        }

        Two getAreas (double length) const
        {
            const Two t (length), square = t * t;
            return t * (Two::load (a0) + Two (1.0 / 2) * t * Two::load (a1)) +
                   t * square * (Two (1.0 / 3) * Two::load (a2) + Two (1.0 / 4) * t * Two::load (a3));
        }
    };

    void buildGrid();
    void makeMonotonic();
    void extendLinear();
    void extendFlat();
    void installInvertingLine();

    int firstStep = 0;
    T cellsPerUnit = 0;
    std::array<T, 2 * N> starts{}; ///< left ends of the segments, then nothing that an x could reach
    std::array<GridCell, gridSize> grid{};
    std::array<Segment, N> segments{};
    std::array<Two, N> areas{}; ///< up to the left end of each segment
    unsigned curveNumber = 0;

    int pointCount = 0;
    std::array<double, N> pointX{}, pointY{};
    int segmentCount = 0;
    std::array<double, N> breakpoints{}; ///< left ends of the segments and the right end of the last one
    double xFrom = 0.0, xTo = 0.0;
    double xScale = 1.0, slopeAtZero = 1.0, valueAtZero = 0.0;
    SegmentKind kind = SegmentKind::naturalCubic;
};

extern template class alut<float, 50>; // compensators
extern template class alut<double, 50>;
extern template class alut<float, 256>;  // transfer curves of the stages
extern template class alut<double, 256>; // and potentiometer tapers
extern template class alut<float, 512>;  // transformer curves
extern template class alut<double, 512>;
extern template class alut<double, 42>; // phasers
