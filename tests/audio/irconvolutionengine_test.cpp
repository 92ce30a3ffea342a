/*
 * Checks the impulse response engine from setImpulse to the samples it returns, mostly against a
 * direct convolution of seeded noise. Where the head is allowed, the output has to be in time and
 * at the impulse's own level, however the impulse is divided between head and tail. Further tests
 * cover exchanging impulses while a signal runs, passing the signal through when nothing is
 * loaded, and the gain that normalisation and the sample rate give.
 */
#include "audio/irconvolutionengine.h"

#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "audio/irnormalization.h"
#include "audio/testsignals.h"

namespace
{
alignedbuffer<float> toBuffer (const std::vector<float>& values)
{
    alignedbuffer<float> buffer;
    buffer.copyFrom (values.data(), static_cast<int> (values.size()));
    return buffer;
}

// The signal is taken by value because processBlock overwrites it in place. The engine keeps its
// history, so a second call continues the signal of the first.
std::vector<float> run (irConvolutionEngine& engine, std::vector<float> signal, int channel = 0)
{
    engine.processBlock (signal.data(), static_cast<int> (signal.size()), channel);
    return signal;
}
} // namespace

TEST (IrConvolutionEngine, PlaysEverySampleOfTheImpulseInTimeAndAtItsLevel)
{
    irConvolutionEngine engine;
    const auto ones = toBuffer (std::vector<float> (600, 1.0f));
    ASSERT_TRUE (engine.setImpulse (&ones, nullptr, 44100, false, 1024, false, true));

    // A single pulse into 600 ones has to give exactly 600 ones. A sample lost or counted twice
    // where two sections of the impulse meet would show up as 0 or 2 at that index.
    for (int i = 0; i < 1000; ++i)
        ASSERT_NEAR (engine.processSample (i == 0 ? 1.0f : 0.0f, 0), i < 600 ? 1.0f : 0.0f, 1e-5f) << i;
}

TEST (IrConvolutionEngine, SoundsTheSameWithEveryHeadLength)
{
    const auto signal = makeNoise (3000, 2);

    // The lengths lie on and around powers of two, where an error at a boundary would show. The
    // longest head, 4096, exceeds even the longest impulse, 2500.
    for (int length : { 1, 17, 128, 129, 300, 2500 })
    {
        const auto left = makeNoise (length, 3), right = makeNoise (length, 4);
        const auto leftBuffer = toBuffer (left), rightBuffer = toBuffer (right);
        const auto expectedLeft = convolve (signal, left), expectedRight = convolve (signal, right);

        for (int longestHead : { -1, 1, 64, 256, 4096 })
        {
            irConvolutionEngine engine;
            // The head limit has to be set before setImpulse, which is the call that works with
            // it.
            engine.maxHeadLength = longestHead;
            ASSERT_TRUE (engine.setImpulse (&leftBuffer, &rightBuffer, 44100, false, 1024, false, true));
            // The left channel runs through the whole signal before the right one starts. The
            // right output still has to begin from silence, so the two channels can't share a
            // history.
            const auto outputLeft = run (engine, signal, 0), outputRight = run (engine, signal, 1);

            for (int i = 0; i < 3000; ++i)
            {
                ASSERT_NEAR (outputLeft[i], expectedLeft[i], 3e-4) << length << " head " << longestHead << " at " << i;
                ASSERT_NEAR (outputRight[i], expectedRight[i], 3e-4)
                    << length << " head " << longestHead << " at " << i;
            }
        }
    }
}

TEST (IrConvolutionEngine, WithoutAHeadOnlyTheTailRuns)
{
    for (int blockSize : { -5, 0, 1, 64 })
    {
        irConvolutionEngine engine;
        engine.maxHeadLength = 0;
        const auto unit = toBuffer ({ 1.0f });
        ASSERT_TRUE (engine.setImpulse (&unit, nullptr, 44100, false, blockSize, false, true));
        // Block sizes below 16 count as 16, so -5, 0 and 1 all delay the pulse by 15 samples and
        // 64 delays it by 63. The tail alone has twice the level. Channel 1 sounds although only a
        // left impulse was given.
        const int latency = std::max (blockSize, 16) - 1;

        for (int i = 0; i < 200; ++i)
            ASSERT_NEAR (engine.processSample (i == 0 ? 1.0f : 0.0f, 1), i == latency ? 2.0f : 0.0f, 1e-5f) << i;
    }
}

TEST (IrConvolutionEngine, ExchangesImpulsesOfOneLengthWithoutAGap)
{
    const auto first = makeNoise (700, 1), second = makeNoise (700, 2), signal = makeNoise (3000, 3);
    const auto firstBuffer = toBuffer (first), secondBuffer = toBuffer (second);
    irConvolutionEngine engine;
    engine.setImpulse (&firstBuffer, nullptr, 44100, true, 1024, false, true);
    run (engine, { signal.begin(), signal.begin() + 1500 });
    engine.setImpulse (&secondBuffer, nullptr, 44100, true, 1024, false, false);
    const auto output = run (engine, { signal.begin() + 1500, signal.end() });
    const auto expected = convolve (signal, second);

    // Sample 2000 reaches back 699 samples to 1301, before the exchange at 1500. It only fits if
    // the engine kept the input it had heard under the first impulse.
    for (int i = 2000; i < 3000; ++i)
        ASSERT_NEAR (output[i - 1500], expected[i], 3e-4) << i;

    // Another length can't take the history over.
    const auto shortBuffer = toBuffer ({ 0.0f, 1.0f });
    engine.setImpulse (&shortBuffer, nullptr, 44100, true, 1024, false, false);
    EXPECT_EQ (run (engine, { 3.0f, 0.0f, 0.0f }), (std::vector<float>{ 0.0f, 3.0f, 0.0f }));
}

TEST (IrConvolutionEngine, PassesTheSignalWithoutAnImpulse)
{
    irConvolutionEngine engine;
    const auto signal = makeNoise (100, 1);
    EXPECT_EQ (run (engine, signal), signal);

    // The right impulse is one sample shorter than the left, and unequal lengths are refused.
    const auto left = toBuffer (makeNoise (1000, 1)), shorter = toBuffer (makeNoise (999, 1));
    const alignedbuffer<float> empty;
    engine.setImpulse (&left, nullptr, 44100, false, 1024, false, true);
    EXPECT_TRUE (engine.isLoaded());
    EXPECT_FALSE (engine.setImpulse (&left, &shorter, 44100, false, 1024, false, true));
    // A refused impulse also unloads the one that was there before, so the signal passes unchanged
    // again.
    EXPECT_FALSE (engine.isLoaded());
    EXPECT_EQ (run (engine, signal, 1), signal);
    EXPECT_FALSE (engine.setImpulse (&empty, nullptr, 44100, false, 1024, false, true));
    EXPECT_FALSE (engine.setImpulse (nullptr, nullptr, 44100, false, 1024, false, true));
    EXPECT_FALSE (engine.loadFile ("/nowhere/missing.wav", 44100, true, -1, 1024, false));
    EXPECT_EQ (run (engine, signal), signal);
}

TEST (IrConvolutionEngine, SetsTheLevelByTheFirstHalfAndTheSampleRate)
{
    // The first output for an input of 1 is the first sample of the left impulse times the gain,
    // which makes the gain readable from one call.
    const auto levelOf =
        [] (const std::vector<float>& left, const std::vector<float>& right, double rate, bool normalise)
    {
        irConvolutionEngine engine;
        const auto leftBuffer = toBuffer (left), rightBuffer = toBuffer (right);
        engine.setImpulse (&leftBuffer, right.empty() ? nullptr : &rightBuffer, rate, false, 1024, normalise, true);
        return engine.processSample (1.0f, 0);
    };

    const float reference = 8.698977e-4f;
    // Only the first half, { 2, 2 }, is measured. Its RMS is 2, so the first sample comes out as 2
    // / 2 times the reference.
    EXPECT_FLOAT_EQ (levelOf ({ 2, 2, 9, 9 }, {}, 44100, true), reference);
    // Both channels share one gain: the mean square of 1, 1, 3 and 3 is 5, so the left sample of 1
    // is divided by the root of 5.
    EXPECT_FLOAT_EQ (levelOf ({ 1, 1, 9, 9 }, { 3, 3, 0, 0 }, 44100, true), reference / std::sqrt (5.0f));
    // Half of one sample is no sample at all, so there is nothing to measure and the level stays.
    EXPECT_FLOAT_EQ (levelOf ({ 0.5f }, {}, 44100, true), 0.5f);
    EXPECT_FLOAT_EQ (levelOf ({ 0, 0, 1, 1 }, {}, 44100, true), 0.0f); // silence has no level to match
    // Even without normalisation the impulse is scaled by 44100 / 48000 = 0.91875.
    EXPECT_FLOAT_EQ (levelOf ({ 1 }, {}, 48000, false), 0.91875f);

    // This switch is global and turns off the scaling by sample rate as well. It has to be turned
    // on again at the end, or later tests in the same process would see other levels.
    setIrNormalization (false);
    EXPECT_FLOAT_EQ (levelOf ({ 1 }, {}, 48000, false), 1.0f);
    setIrNormalization (true);
}
