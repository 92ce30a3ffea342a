// What the standalone program's processor does besides the engine: the inputs of the player's interface.

#include "engine/core/audioprocessorgig.h"
#include "engine/core/enginerig.h"
#include <gtest/gtest.h>

struct GigProcessor : testing::Test, EngineRig
{
    // With the output adjustment at 0 dB the levels heard can be compared with the input directly.
    GigProcessor() { program.getEngine().setValue ("outputadjustdb", 0.0, true, true); }

    /** The loudest samples at the end of a tone. */
    std::pair<float, float> playTone (float left, float right, double seconds)
    {
        juce::AudioBuffer<float> block (2, 64);
        for (int start = 0; start < (int) (seconds * 48000); start += 64)
        {
            for (int i = 0; i < 64; ++i)
            {
                // 750 Hz at 48 kHz is one cycle in 64 samples, so each block holds a full cycle
                // with its exact peak, and the magnitude of the last block is the level.
                const auto x = (float) std::sin (juce::MathConstants<double>::twoPi * 750 * (start + i) / 48000);
                block.setSample (0, i, left * x);
                block.setSample (1, i, right * x);
            }
            program.processBlock (block, midi);
        }
        return { block.getMagnitude (0, 0, 64), block.getMagnitude (1, 0, 64) };
    }

    jAudioProcessorGigEnabled program;
};

TEST_F (GigProcessor, AGuitarIsAsLoudInOneInputAsInBoth)
{
    for (const int inputs : { 2, 1 })
        for (const auto& [left, right] : { std::pair (0.5f, 0.5f), std::pair (0.5f, 0.0f), std::pair (0.0f, 0.5f) })
        {
            // With a single input the right level means nothing, so a case that has sound there
            // alone is left out.
            if (inputs == 1 && left == 0.0f)
                continue;
            // The layout changes between releasing and preparing, never while the processor is
            // ready to play.
            program.releaseResources();
            program.setPlayConfigDetails (inputs, 2, 48000, 64);
            program.prepareToPlay (48000, 64);
            EXPECT_NEAR (playTone (left, right, 0.2).first, 0.5f, 0.01f) << inputs << ": " << left << " " << right;
        }
}

TEST_F (GigProcessor, StereoStaysStereoUntilACableIsPulled)
{
    program.getEngine().setValue ("monoize", 0, true, true);
    program.prepareToPlay (48000, 64);
    using Pair = std::pair<float, float>;
    const auto expect = [this] (float left, float right, double seconds, Pair heard)
    {
        const auto [l, r] = playTone (left, right, seconds);
        EXPECT_NEAR (l, heard.first, 0.005f) << left << " " << right << " for " << seconds;
        EXPECT_NEAR (r, heard.second, 0.005f) << left << " " << right << " for " << seconds;
    };
    // These steps build on each other in one processor. 9.5 s with a silent right input leave it
    // silent, and the pause changes nothing. One more second, with mere hum there, puts the left
    // on both sides, until a real signal brings stereo back.
    expect (0.4f, 0.2f, 0.5, { 0.4f, 0.2f });
    expect (0.4f, 0.0f, 9.5, { 0.4f, 0.0f });
    expect (0.0f, 0.0f, 20, { 0.0f, 0.0f });  // a pause
    expect (0.4f, 0.002f, 1, { 0.4f, 0.4f }); // hum
    expect (0.4f, 0.2f, 0.5, { 0.4f, 0.2f });
}
