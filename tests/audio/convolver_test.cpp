/*
 * Checks the block convolver against a direct convolution of seeded noise. The tests fill a
 * Convolver through init, feed it one sample at a time and compare the output, which has twice the
 * level set by the scale and comes one block less one sample late. State carries over between
 * calls of run, so a signal can be split around an exchange or a reset.
 */
#include "audio/convolver.h"

#include <vector>

#include <gtest/gtest.h>

#include "audio/testsignals.h"

using flipconvolver::Convolver;

namespace
{
std::vector<float> run (Convolver& convolver, const std::vector<float>& signal)
{
    std::vector<float> output;

    for (float sample : signal)
        output.push_back (convolver.processSample (sample));

    return output;
}
} // namespace

TEST (PartitionedConvolver, GivesTwiceTheConvolutionLateByABlockLessOneSample)
{
    // The block size is rounded up to a power of two of at least 16, so 300 gives 512 and 1 gives
    // 16. The partition count is rounded up too: 1000 samples in blocks of 256 need 4.
    for (const auto& [request, length, blockSize, partitions] :
         { std::tuple{ 256, 1000, 256, 4 }, { 300, 1000, 512, 2 }, { 1, 100, 16, 7 }, { 16, 1, 16, 1 } })
    {
        const auto impulse = makeNoise (length, 1), signal = makeNoise (3000, 2);
        Convolver convolver;
        ASSERT_TRUE (convolver.init (request, impulse.data(), impulse.size(), 0.25f, true));
        EXPECT_EQ (convolver.getBlockSize(), blockSize);
        EXPECT_EQ (convolver.getPartitionCount(), partitions);

        const auto output = run (convolver, signal);
        const auto expected = convolve (signal, impulse);

        // The scale of 0.25 comes out as 0.5. With blocks of 256, samples 0 to 254 are silent and
        // sample 255 holds expected[0].
        for (int i = 0; i < 3000; ++i)
            ASSERT_NEAR (output[i], i < blockSize - 1 ? 0 : 0.5 * expected[i - (blockSize - 1)], 1e-4) << i;
    }
}

TEST (PartitionedConvolver, ExchangesTheImpulseWhileTheSignalRuns)
{
    // 300 and 290 samples both need 5 partitions of 64, which lets the second init keep the
    // signal's history.
    const auto first = makeNoise (300, 1), second = makeNoise (290, 2), signal = makeNoise (1000, 3);
    Convolver convolver;
    convolver.init (64, first.data(), first.size(), 0.5f, true);
    run (convolver, { signal.begin(), signal.begin() + 500 });
    convolver.init (64, second.data(), second.size(), 0.5f, false);
    const auto output = run (convolver, { signal.begin() + 500, signal.end() });
    const auto expected = convolve (signal, second);

    // What two blocks had already worked out still sounds.
    for (int i = 500 + 2 * 64; i < 1000; ++i)
        ASSERT_NEAR (output[i - 500], expected[i - 63], 1e-4) << i;

    // Another number of partitions starts from silence.
    convolver.init (64, first.data(), 100, 0.5f, false);
    // 100 samples need only 2 partitions. Silence in must give exact zeros out, so no history may
    // remain.
    EXPECT_EQ (run (convolver, std::vector<float> (300)), std::vector<float> (300));
}

TEST (PartitionedConvolver, ResetLeavesOnlyTheImpulse)
{
    const auto impulse = makeNoise (500, 1), signal = makeNoise (700, 2);
    Convolver convolver, fresh;

    for (auto* each : { &convolver, &fresh })
        each->init (64, impulse.data(), impulse.size(), 1.0f, true);

    run (convolver, signal);
    convolver.reset();
    EXPECT_EQ (run (convolver, signal), run (fresh, signal));
}

TEST (PartitionedConvolver, AnswersSilenceWhileItIsEmpty)
{
    Convolver convolver;
    EXPECT_EQ (convolver.processSample (1.0f), 0.0f);

    const float unit = 1.0f;
    EXPECT_FALSE (convolver.init (0, &unit, 1, 1.0f, true));
    // An impulse without samples is accepted, unlike a block size of 0, but the output stays
    // silent.
    EXPECT_TRUE (convolver.init (64, &unit, 0, 1.0f, true));
    EXPECT_EQ (convolver.processSample (1.0f), 0.0f);
}
