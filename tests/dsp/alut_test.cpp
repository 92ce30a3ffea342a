/*
 * Checks a lookup table that turns scattered points into polynomial segments. Points go in through
 * addPoint; then either fitSegments builds the segments directly with a given scale and offset, or
 * conditionAndBuild first normalises, centres, extends or straightens the curve as its flags ask.
 * Only after that do evaluate and findSegment have a curve to work on. resampleSecondBank lays a
 * second built table beside the first, and evaluateBlend mixes the two. The expected values are
 * mostly small cases that can be worked out by hand.
 */
#include "dsp/alut.h"

#include "dsp/plotimage.h"

#include <gtest/gtest.h>

namespace
{
using Points = std::vector<std::pair<double, double>>;

// Hands the points over in the order given, unsorted, and leaves the table unbuilt; the caller
// still has to fit or condition it.
template <typename Table = alut<double, 256>>
Table fill (const Points& points)
{
    Table table;
    for (const auto& [x, y] : points)
        table.addPoint (x, y);
    return table;
}
} // namespace

TEST (LookupTable, PassesThroughItsPointsInAnyOrder)
{
    for (const auto kind : { SegmentKind::linear, SegmentKind::naturalCubic, SegmentKind::akima })
    {
        auto table = fill ({ { 4, 0 }, { 2, 2 }, { 0, 0 }, { 2, 5 }, { 6, 1 } }); // the second point at 2 is dropped
        // The scale applies to the argument and the offset to the result, so evaluate (x) is the
        // curve at 2x, plus 1. For x = 1 that is the point at 2, and 2 + 1 = 3. Four points
        // remain, hence three segments.
        table.fitSegments (kind, 2.0, 1.0);
        EXPECT_EQ (table.getSegmentCount(), 3);
        for (const auto& [x, y] : Points{ { 0, 1 }, { 1, 3 }, { 2, 1 }, { 3, 2 } })
            EXPECT_NEAR (table.evaluate (x), y, 1e-12);
    }
}

TEST (LookupTable, DrawsNaturalSplinesWithoutCurvatureAtTheEnds)
{
    const auto segments = fitSplineSegments (SegmentKind::naturalCubic, { 0, 1, 2, 3 }, { 0, 1, 0, 1 });
    EXPECT_NEAR (segments[1].a2, -2.0, 1e-12);
    EXPECT_NEAR (segments[2].a2, 2.0, 1e-12);
    EXPECT_EQ (segments[0].a2, 0.0);
    // At the end of a segment of width 1 the second derivative is 2 * a2 + 6 * a3; half of it is
    // tested here, with a2 = 2 and a3 = -2/3.
    EXPECT_NEAR (segments[2].a2 + 3.0 * segments[2].a3, 0.0, 1e-12);
}

TEST (LookupTable, KeepsAStraightAkimaSegmentBetweenTwoBends)
{
    // Equal slopes on the left and equal slopes on the right: the segment between keeps its own slope.
    const auto segments = fitSplineSegments (SegmentKind::akima, { 0, 1, 2, 3, 4, 5 }, { 0, 1, 2, 5, 8, 11 });
    // The slopes are 1, 1, 3, 3, 3. At x = 2 both Akima weights are zero, which would give 0 / 0,
    // so the segment's own slope of 3 has to step in.
    EXPECT_EQ (segments[2].a1, 3.0);
    EXPECT_EQ (segments[2].a2, 0.0);

    // Segment slopes 0, 0, 1, 3, 0: the bend on the left is all on one side, the one on the right a quarter.
    const auto curved = fitSplineSegments (SegmentKind::akima, { 0, 1, 2, 3, 4, 5 }, { 0, 0, 0, 1, 4, 4 });
    EXPECT_NEAR (curved[2].a1, 0.0, 1e-12);
    EXPECT_NEAR (curved[2].valueAt (1.0), 1.0, 1e-12);
    // This is the slope at the right end. Akima weighs the neighbouring slopes 1 and 3 by the
    // changes beyond them, 3 and 1: (3 * 1 + 1 * 3) / 4 = 1.5.
    EXPECT_NEAR (curved[2].a1 + 2.0 * curved[2].a2 + 3.0 * curved[2].a3, 1.5, 1e-12);
}

TEST (LookupTable, NormalisesAndCentresATransferCurve)
{
    auto table = fill ({ { -1, 2.5 }, { 0, 0.5 }, { 1, -1.5 } });
    EXPECT_EQ (table.conditionAndBuild (tableLinear | tableNormaliseSlope | tableCentre), TableResult::built);
    // The curve falls by 2 per unit, so its argument is scaled by 1 / -2. That turns the
    // breakpoints round: the point at 1 now lies at 1 / -0.5 = -2 and comes first.
    EXPECT_NEAR (table.getXScale(), -0.5, 1e-9);
    EXPECT_NEAR (table.getValueAtZero(), 0.5, 1e-12);
    EXPECT_NEAR (table.getBreakpoint (0), -2.0, 1e-9);
    // 0.5 * -0.5 = -0.25, where the curve is 1.0; less the 0.5 at zero, that leaves 0.5.
    EXPECT_NEAR (table.evaluate (0.5), 0.5, 1e-9);

    // A scale that is passed in takes the place of the measured one.
    table.conditionAndBuild (tableLinear | tableNormaliseSlope, 4.0);
    EXPECT_EQ (table.getXScale(), 4.0);

    auto flat = fill ({ { -1, 2 }, { 0, 2 }, { 1, 2 } });
    EXPECT_EQ (flat.conditionAndBuild (tableAkima | tableNormaliseSlope), TableResult::noSlope);
    // Without a slope there is nothing to divide by, yet the table still answers, and not with the
    // constant 2.
    EXPECT_NEAR (flat.evaluate (0.3), -0.3, 1e-12);
    EXPECT_EQ (fill ({}).conditionAndBuild (tableAkima), TableResult::noPoints);
}

TEST (LookupTable, ExtendsTheCurveBeyondItsEnds)
{
    const Points ramp{ { 0, 0 }, { 1, 1 }, { 2, 2 } };
    auto flat = fill (ramp);
    flat.conditionAndBuild (tableExtendFlat | tableAkima);
    // Four points are added to the three for Akima; without that flag, below, there are six, the
    // last of them 40 beyond the end.
    EXPECT_EQ (flat.getPointCount(), 7);
    EXPECT_NEAR (flat.evaluate (3.5), 2.0, 1e-9);
    EXPECT_NEAR (flat.evaluate (-100.0), 0.0, 1e-6);

    auto spline = fill (ramp);
    spline.conditionAndBuild (tableExtendFlat);
    EXPECT_EQ (spline.getPointCount(), 9);
    EXPECT_EQ (spline.getXTo(), 42.0);

    auto steep = fill (ramp);
    steep.conditionAndBuild (tableExtendLinear | tableLinear);
    EXPECT_NEAR (steep.evaluate (10.0), 10.0, 1e-12);

    // Four more points would make 44, more than the table can hold, so the extension has to stop
    // at 41.
    alut<double, 42> full;
    for (int i = 0; i < 40; ++i)
        full.addPoint (i, i);
    full.conditionAndBuild (tableExtendFlat | tableAkima);
    EXPECT_EQ (full.getPointCount(), 41);
}

TEST (LookupTable, MakesACurveMonotonicInItsOwnDirection)
{
    const auto valuesOf = [] (const std::vector<double>& y)
    {
        alut<double, 256> table;
        for (size_t i = 0; i < y.size(); ++i)
            table.addPoint ((double) i, y[i]);
        table.conditionAndBuild (tableMonotonic | tableLinear);
        std::vector<double> result;
        for (size_t i = 0; i < y.size(); ++i)
            result.push_back (table.getPointY ((int) i));
        return result;
    };
    // The ends decide the direction. From 0 to 2 the curve rises, so the dip to 0.5 is lifted to
    // 1; from 3 to 0 it falls, so the bump of 2 is cut to 1. With equal ends there is no direction
    // and the peak stays.
    EXPECT_EQ (valuesOf ({ 0, 1, 0.5, 2 }), (std::vector<double>{ 0, 1, 1, 2 }));
    EXPECT_EQ (valuesOf ({ 3, 1, 2, 0 }), (std::vector<double>{ 3, 1, 1, 0 }));
    EXPECT_EQ (valuesOf ({ 1, 5, 1 }), (std::vector<double>{ 1, 5, 1 }));
}

TEST (LookupTable, BlendsTwoCurvesOverTheSameBreakpoints)
{
    auto table = fill<alut<float, 256>> ({ { -1, -1 }, { 0, 0 }, { 1, 1 } });
    auto sagged = fill<alut<float, 256>> ({ { -3, -1.5 }, { 0.5, 0.25 }, { 3, 1.5 } });
    table.conditionAndBuild (tableLinear);
    sagged.conditionAndBuild (tableLinear);
    table.resampleSecondBank (sagged);
    EXPECT_EQ (table.evaluate (0.5f), 0.5f);
    // A blend of 1 is the table's own curve and 0 is the second one, which has half the slope.
    // Halfway at -0.5 gives the mean of -0.5 and -0.25, which is -0.375.
    EXPECT_EQ (table.evaluateBlend (0.5f, 1.0f), 0.5f);
    EXPECT_NEAR (table.evaluateBlend (0.5f, 0.0f), 0.25f, 1e-6f);
    EXPECT_NEAR (table.evaluateBlend (-0.5f, 0.5f), -0.375f, 1e-6f);
}

TEST (LookupTable, BothCurvesKeepTheirShape)
{
    // As far apart as the curves of a power tube: few points, and none of them where the other curve bends.
    auto table = fill<alut<double, 256>> ({ { -30, 8 }, { -9, 7.9 }, { 17, -60 }, { 20, -70 }, { 75, -71 } });
    auto sagged = fill<alut<double, 256>> ({ { -30, 4 }, { -5, 3.9 }, { 28, -50 }, { 30, -51 }, { 72, -51 } });
    table.conditionAndBuild (tableNormaliseSlope | tableCentre | tableExtendFlat | tableAkima);
    // The second curve takes the first one's scale, so that both are read with the same argument.
    sagged.conditionAndBuild (tableNormaliseSlope | tableCentre | tableExtendFlat | tableAkima, table.getXScale());

    // Kept from before the resampling, which must not alter the first curve, not even when it is
    // repeated twenty times.
    const auto nominal = table;
    for (int times = 0; times < 20; ++times)
        table.resampleSecondBank (sagged);
    for (double x = -300; x <= 300; x += 0.7)
    {
        ASSERT_NEAR (table.evaluateBlend (x, 1), nominal.evaluate (x), 1e-9) << x;
        ASSERT_NEAR (table.evaluateBlend (x, 0), sagged.evaluate (x), 1e-9) << x;
    }
    EXPECT_EQ (table.getXScale(), nominal.getXScale()) << "the next second curve is made with it";
}

TEST (LookupTable, KeepsItsCurveBesideAnotherAtEveryScale)
{
    auto table =
        fill<alut<double, 256>> ({ { -30, 8 }, { -9, 7.9 }, { -5.7, 5 }, { 17, -60 }, { 20, -70 }, { 75, -71 } });
    for (double scale = -0.06; scale > -0.07; scale -= 0.0001)
    {
        table.conditionAndBuild (tableNormaliseSlope | tableCentre | tableAkima, scale);
        const auto nominal = table;
        // Here the second curve has the very breakpoints of the first, and around a hundred scales
        // are tried, because the scaled breakpoints round differently at each.
        table.resampleSecondBank (nominal);
        for (double x = -1200; x < 500; x += 10)
            ASSERT_NEAR (table.evaluate (x), nominal.evaluate (x), 1e-9) << x << " at " << scale;
    }
}

TEST (LookupTable, FindsSegmentsWhereverTheSignalJumps)
{
    auto table = fill<alut<double, 512>> ({});
    // With breakpoints at the squares, the segment of x is the whole part of its root. 511 points
    // make 510 segments, so the last index is 509.
    for (int i = 0; i < 511; ++i)
        table.addPoint (i * i, 0.5 * i);
    table.fitSegments (SegmentKind::linear, 1.0, 0.0);

    for (int step = 0; step < 2000; ++step)
    {
        // Runs from -5000 to 264999 in large jumps, past both ends of the table, which reaches
        // from 0 to 260100. As the breakpoints are whole numbers, x + 0.25 lies in the same
        // segment as x.
        const double x = (step * 7919) % 270000 - 5000;
        const int expected = std::clamp ((int) std::sqrt (std::max (0.0, x)), 0, 509);
        ASSERT_EQ (table.findSegment (x), expected) << x;
        ASSERT_EQ (table.findSegment (x + 0.25), expected) << x;
    }
    EXPECT_EQ (table.findSegment (std::nan ("")), 0);
}

TEST (LookupTable, FindsSegmentsOfVeryDifferentWidths)
{
    alut<float, 50> table;
    std::vector<float> edges;
    // The edges are powers of two from 2^-20 to 2^19, so the widest segment is 2^38 times as wide
    // as the narrowest.
    for (int i = 0; i < 40; ++i)
        edges.push_back (std::pow (2.0f, (float) i - 20.0f));
    for (const float x : edges)
        table.addPoint (x, x);
    table.fitSegments (SegmentKind::linear, 1.0, 0.0);

    for (int i = 0; i < 39; ++i)
    {
        EXPECT_EQ (table.findSegment (edges[(size_t) i]), i);
        // A breakpoint belongs to the segment that it starts; the largest float below the next one
        // still belongs here.
        EXPECT_EQ (table.findSegment (std::nextafter (edges[(size_t) i + 1], 0.0f)), i);
    }
    EXPECT_EQ (table.findSegment (INFINITY), 38);
    EXPECT_EQ (table.findSegment (-INFINITY), 0);
}

TEST (LookupTable, LeavesOutPointsThatAreNoNumbersOrThere)
{
    alut<double, 256> table;
    table.addPoint (std::nan (""), 1.0);
    table.addPoint (1.0, INFINITY);
    EXPECT_EQ (table.getPointCount(), 0);
    EXPECT_EQ (table.evaluate (3.0), 0.0);

    table.addPoint (1000.0, 1.0, true);
    // A point this close to an existing one counts as the same point.
    table.addPoint (1000.000001, 2.0, true);
    EXPECT_EQ (table.getPointCount(), 1);
}

TEST (LookupTable, ShowsItsCurve)
{
    auto table = fill ({ { 0, 0 }, { 1, 1 } });
    table.fitSegments (SegmentKind::linear, 1.0, 0.0);
    double from, to;
    std::vector<double> values;
    table.getPlotSamples (from, to, values);
    // The plot shows a quarter of the curve's width more on either side. Its last sample lies one
    // step of 1.5 / 15000 before the end, and the curve runs on straight beyond its points.
    EXPECT_EQ (from, -0.25);
    EXPECT_EQ (to, 1.25);
    ASSERT_EQ (values.size(), 15000u);
    EXPECT_NEAR (values.back(), 1.25 - 1.5 / 15000.0, 1e-9);

    std::vector<plotImageEntry> images;
    table.appendPlotImage (images, 60, 40);
    const auto& image = images.at (0).image;
    // Rows count downwards, so 36 of 40 is near the bottom.
    EXPECT_GT (image.getPixelAt (4, 36).getBrightness(), 0.3f); // rises from the lower left
    EXPECT_GT (image.getPixelAt (55, 4).getBrightness(), 0.3f);
    EXPECT_LT (image.getPixelAt (4, 4).getBrightness(), 0.1f);
}
