/*
 * Checks a sample buffer in its two roles: as owner of aligned memory, which grows without losing
 * its contents, and as a view of foreign samples, whose length it must not change.
 */
#include "dsp/alignedbuffer.h"

#include <gtest/gtest.h>

#include <cstdint>

TEST (AlignedBuffer, KeepsItsSamplesAlignedAndZeroedWhileItGrows)
{
    alignedbuffer<float> buffer (5);
    buffer.fill (2.0f);
    // Growing to less than the present length changes nothing.
    buffer.grow (3);
    EXPECT_EQ (buffer.length(), 5);
    buffer.grow (100);
    EXPECT_EQ (reinterpret_cast<std::uintptr_t> (buffer.data()) % 32, 0u);
    EXPECT_EQ (buffer[4], 2.0f);
    EXPECT_EQ (buffer[5], 0.0f);

    buffer.copyFrom (alignedbuffer<float> (10), 10);
    EXPECT_EQ (buffer.length(), 100);
    buffer.resize (0);
    EXPECT_NE (buffer.data(), nullptr);
}

TEST (AlignedBuffer, LeavesTheSizeOfForeignSamplesAlone)
{
    double samples[] = { 1.0, -4.0, 2.0 };
    alignedbuffer<double> buffer;
    buffer.referTo (samples, 3);
    buffer.resize (10);
    buffer.grow (10);
    buffer.copyFrom (alignedbuffer<double> (9), 9, 0, 3);
    EXPECT_EQ (buffer.length(), 3);
    EXPECT_EQ (buffer.findPeak(), 4.0);
    EXPECT_EQ (buffer.findMax (1), 2.0);
    // findMax compares signed values, while findPeak takes magnitudes.
    EXPECT_EQ (buffer.findMax (1, 1), -4.0);

    // Copying a view gives a buffer with its own memory.
    alignedbuffer<double> copy (buffer);
    copy.normaliseToPeak (1.0);
    EXPECT_TRUE (copy.owns());
    EXPECT_EQ (copy[1], -1.0);
    EXPECT_EQ (samples[1], -4.0);
}
