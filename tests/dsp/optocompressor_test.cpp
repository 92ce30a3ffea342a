/*
 * Drives light-dependent cells directly, with tones or with a side chain, and checks the
 * resistance or gain they reach. The cells remember from sample to sample, so a test lets one run
 * long enough to settle before it reads a value, and later steps build on the state left by
 * earlier ones.
 */
#include "dsp/optocompressor.h"

#include "common/decibels.h"

#include <gtest/gtest.h>

#include <numbers>

namespace
{
constexpr double rate = 48000.0;

/** The level that a cell settles at for a 1 kHz tone. */
template <typename Cell>
double peakOfTone (Cell& cell, float amplitude)
{
    float peak = 0.0f;
    // Only the last 2999 samples count, about 62 ms, so that the attack is over. A period is 48
    // samples, so the crest falls on a sample.
    for (int i = 0; i < 48000; ++i)
    {
        const float x = amplitude * (float) std::sin (2.0 * std::numbers::pi * 1000.0 * i / rate);
        const float y = cell.processSample (x, 0);
        if (i > 45000)
            peak = std::max (peak, std::abs (y));
    }
    return peak;
}
} // namespace

TEST (Photoresistor, RecoversAlongTheMeasuredCurve)
{
    Photoresistor resistor;
    resistor.prepare (rate);
    EXPECT_NEAR (resistor.resistanceAt (0), 380.7, 1.0);

    for (int i = 0; i < 100; ++i)
        resistor.expose (0, resistor.findPlace (0), 5.0, 1.0); // as bright as it gets
    EXPECT_LT (resistor.getResistance (0), resistor.resistanceAt (0));
    EXPECT_EQ (resistor.getResistance (1), 1e7);

    // After one second in the dark the divider is where it was measured.
    for (int i = 0; i < 48000; ++i)
        resistor.expose (0, resistor.findPlace (0), 0.0, 1.0);
    // -33.7 dB is a ratio of 0.0207, so the resistance has risen to about 303000.
    const double dB = decibels::fromGain (6400.0 / (6400.0 + resistor.getResistance (0)));
    EXPECT_NEAR (dB, -33.7, 1.5);
}

TEST (OptoCompressor, TurnsLoudTonesDownAndLeavesQuietOnesAlone)
{
    simpleOptoCompressor cell;
    cell.prepare (rate, true, { 0.5f, 6.0f, 0.0f, 80.0f, 20.0f });
    const double quiet = peakOfTone (cell, 1e-4f) / 1e-4;
    EXPECT_NEAR (quiet, 2.0, 0.05);
    EXPECT_NEAR (cell.getGainReductionDb(), 0.0, 0.3);

    const double loud = peakOfTone (cell, 1.0f);
    // The input peaks at 1, so loud is the gain itself; below 1.5, the reduction from 2 is about
    // 2.5 dB or more.
    EXPECT_LT (loud, 1.5);
    const double reduction = cell.getGainReductionDb();
    EXPECT_NEAR (decibels::fromGain (2.0 / loud), reduction, 0.3);

    cell.reset();
    // reset keeps the last reading, while switching the cell off sets it to 0.
    EXPECT_EQ (cell.getGainReductionDb(), reduction);
    cell.setEnabled (false);
    EXPECT_EQ (cell.getGainReductionDb(), 0.0);
}

TEST (OptoCompressor, ColouredCellsCompressToo)
{
    simpleOptoCompressor2 boxy;
    boxy.prepare (rate, true, { 0.3f, 0.0f, 0.0f, 80.0f, 20.0f });
    EXPECT_GT (peakOfTone (boxy, 0.01f) / 0.01, 1.5 * peakOfTone (boxy, 1.0f));

    simpleOptoCompressor3 bright;
    bright.prepare (rate, true, { 0.3f, 0.0f, 0.25f, 10.0f, 15.0f });
    EXPECT_GT (peakOfTone (bright, 0.01f) / 0.01, 1.2 * peakOfTone (bright, 1.0f));
}

TEST (FlatOptoCompressor, FollowsItsSideChainAndGlidesItsControls)
{
    flatOptoCompressor cell;
    cell.prepare (rate, {});
    const float dark = cell.processSample (1.0f, 0.0f, 0);
    EXPECT_NEAR (dark, 5.43f, 0.01f);

    cell.setCompressor (1.0f);
    // The new setting glides in: 243902.4 / 110000 is 2.217, so the gain comes down from 5.43 to
    // 3.217 within 2400 samples, or 50 ms.
    for (int i = 0; i < 2399; ++i)
        cell.processSample (1.0f, 0.0f, 0);
    EXPECT_GT (cell.processSample (1.0f, 0.0f, 0), 3.2f);
    const float settled = cell.processSample (1.0f, 0.0f, 0);
    EXPECT_NEAR (settled, 1.0f + 243902.4f / 110000.0f, 0.01f);

    for (int i = 0; i < 4800; ++i)
        cell.processSample (1.0f, 100.0f, 0);
    EXPECT_LT (cell.processSample (1.0f, 100.0f, 0), 1.2f);
}
