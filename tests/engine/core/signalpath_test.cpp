/*
 * Plays constant levels and chords through a SignalPath and looks at peaks and at the steps
 * between samples. The fixture owns the chains and the path over them, and each test adds modules,
 * switches something and plays on. An echo that counts its samples shows whether a module that is
 * off still runs. Everything happens on one thread, so after a change of the set-up settle() is
 * called before the sound is measured.
 */
#include "engine/core/signalpath.h"
#include "engine/modules/moduleworld.h"
#include <gtest/gtest.h>

namespace
{
constexpr double rate = 44100.0;

/** Repeats what it hears every 0.3 s; fGain of it comes back each time. */
template <typename T>
class TestEcho : public TestCircuit<T>
{
public:
    using TestCircuit<T>::TestCircuit;
    void reset() override { std::fill (line.begin(), line.end(), T (0)); }
    // 13230 samples at 44100 Hz are 0.3 s. The value follows the line, so a test that resizes it
    // also reports a longer echo.
    double getEchoSeconds() const override { return (double) line.size() / this->sampleRate; }
    void processMono() override
    {
        // The place holds what was stored one whole line ago; it is read before it is overwritten.
        // At a gain of 1 the echo never fades by itself.
        auto& repeated = line[position = (position + 1) % line.size()];
        const T heard = this->in (0).left + repeated;
        repeated = heard * this->gain;
        this->out (0).set (heard);
        ++samplesPlayed;
    }
    void processStereo() override { processMono(); }

    std::vector<T> line = std::vector<T> (13230);
    size_t position = 0;
    int samplesPlayed = 0;
};
} // namespace

/** A rig on one thread. */
struct SignalPathTest : testing::Test, ModuleWorld
{
    SignalPathTest()
    {
        // The registry is shared by all tests of the process, while the fixture is built for each
        // one, so the type is added just once.
        static const bool isRegistered = []
        {
            circuitTypeRegistry::getInstance().add<TestEcho> ("test echo", { "", "", "", "200101" });
            return true;
        }();
        juce::ignoreUnused (isRegistered);
        for (int chain = 0; chain < 2; ++chain)
            for (int sub = 0; sub < 3; ++sub)
                chains.setSubChainEnabled (chain, sub, true);
        path.monoize = false;
        path.prepare (rate, {});
        path.settle();
    }

    jcModule& add (const juce::String& network, int chain = 0, int subChain = 0)
    {
        auto module = load (network);
        auto& added = *module;
        // The chains own the module from here on; the reference stays usable because the object
        // itself isn't moved.
        chains.place (std::move (module), chain, subChain, -1, false);
        path.settle();
        return added;
    }

    /** Plays a constant, and returns the peak of what comes out. */
    float play (double seconds, float level, float rightGain = 1.0f)
    {
        float peak = 0.0f;
        alignedbuffer<float> left (64), right (64);
        float* const channels[] = { left.data(), right.data() };
        // Only whole blocks are played: 0.1 s are 4410 samples, so 68 blocks or 4352 samples.
        for (int i = 0; i < (int) (seconds * rate / 64); ++i)
        {
            left.fill (level);
            right.fill (level * rightGain);
            path.process (channels, channels, 64);
            if (path.takeStoppedModules())
                chains.renewStoppedModules();
            peak = std::max (peak, left.findPeak());
            // `last` outlives the call, so a step between two blocks or two calls counts as well.
            // Tests set `steepest` to 0 where they begin to measure.
            for (int sample = 0; sample < 64; ++sample)
                steepest = std::max (steepest, std::abs (std::exchange (last, left[sample]) - left[sample]));
        }
        return peak;
    }

    ModuleChains chains{ host.locks };
    SignalPath path{ chains, host.locks.audio };
    float last = 0.0f, steepest = 0.0f; ///< of all steps between two samples
};

TEST_F (SignalPathTest, WhatIsSwitchedOffRingsOutUnheardAndThenCostsNothing)
{
    auto& module = add (wire().replace ("'test'", "'test echo'"));
    auto& echo = dynamic_cast<TestEcho<float>&> (circuit (module, 2));
    const struct
    {
        const char* name;
        std::function<void (bool)> set;
    } switches[] = {
        { "the module", [&] (bool isOn) { module.setEnabled (isOn); } },
        { "its part of the chain", [&] (bool isOn) { chains.setSubChainEnabled (0, 0, isOn); } },
        { "clean mode", [&] (bool isOn) { path.routingMode = isOn ? SignalPath::normal : SignalPath::clean; } },
    };
    for (const auto& [what, set] : switches)
        for (const double feedback : { 0.3, 1.0 })
        {
            SCOPED_TRACE (juce::String (what) + " at " + juce::String (feedback));
            module.setParameter ("GAIN2", feedback);
            // The first echo already lifts 0.2 to 0.26 at a feedback of 0.3.
            EXPECT_GT (play (1.0, 0.2f), 0.25f);
            set (false);
            // The short fade after switching off isn't judged. The 15 s behind it must be silent,
            // even at a feedback of 1.0.
            play (0.05, 0.0f);
            EXPECT_EQ (play (15.0, 0.0f), 0.0f);
            const int played = echo.samplesPlayed;
            play (1.0, 0.5f);
            // Not one sample was processed, although there was input again.
            EXPECT_EQ (echo.samplesPlayed, played);

            play (0.1, 0.0f);
            set (true);
            EXPECT_LT (play (2.0, 0.0f), 1e-5f) << "nothing old sounds";
        }
}

TEST_F (SignalPathTest, ALongEchoComesBackOutOfSilence)
{
    auto& module = add (wire().replace ("'test'", "'test echo'"));
    module.setParameter ("GAIN2", 0.5);
    dynamic_cast<TestEcho<float>&> (circuit (module, 2)).line.resize ((size_t) (5.0 * rate));
    play (0.1, 0.2f);
    // So far 4352 + 211648 = 216000 samples have been played, and the echo is due after 220500. It
    // falls into the next call, as 0.2 * 0.5 = 0.1.
    EXPECT_EQ (play (4.8, 0.0f), 0.0f);
    EXPECT_FLOAT_EQ (play (0.3, 0.0f), 0.1f);
}

TEST_F (SignalPathTest, ChainsAndChannelsTakeTheirTurnsWithoutAStep)
{
    auto& module = add (wire(), 0);
    add (wire(), 1);
    path.mixer.setDelayMs (1, 20.0);
    path.mixer.setMix (0.25f);
    path.settle();

    play (0.1, 0.4f, -0.5f); // the first sound begins at once
    steepest = 0.0f;
    for (int turn = 0; turn < 16; ++turn)
    {
        // Turns 0 and 1 leave both chains on, 2 and 3 switch them off, 4 and 5 on again, and so
        // forth. The last four turns change between one and two channels.
        if (turn < 12)
            chains.setSubChainEnabled (turn % 2, 0, turn / 2 % 2 == 0);
        else
            module.setChannelsInUse (1 + turn % 2);
        play (0.15, 0.4f, -0.5f);
    }
    // At less than 0.002 per sample, a change by 0.4 has to take more than 200 samples, about 4.5
    // ms.
    EXPECT_LT (steepest, 0.002f);
}

TEST_F (SignalPathTest, WhatIsOffInANewPresetClicksNeitherBehindADelayNorWhenItIsSwitchedOn)
{
    add (wire()).setEnabled (false);
    auto& module = add (wire(), 1);
    module.setEnabled (false);
    path.mixer.setDelayMs (1, 20.0);
    play (0.1, 0.4f);
    chains.prepare();
    path.settle();
    // `last` still holds a sample from before the cut, so a jump from the old sound to the new one
    // counts too.
    path.cut();
    steepest = 0.0f;
    play (0.5, 0.4f);
    module.setEnabled (true);
    play (0.1, 0.4f);
    EXPECT_LT (steepest, 0.002f);
}

/** A chord breaks off soon after a hard attack: into silence, as when another preset comes, or into a gap. */
TEST_F (SignalPathTest, WhatRingsOnIsNeverLouderThanFullScale)
{
    const auto playBlock = [this] (double time, float level, bool isGap)
    {
        std::array<float, 64> left{}, right{};
        // The four tones add up to at most 1.5 * 2.79, about 4.2, so the chord may go far beyond
        // full scale.
        for (size_t i = 0; i < left.size(); ++i)
            for (const double tone : { 1.0, 1.26, 1.5, 3.0 })
                left[i] += level / (float) tone * (float) std::sin (2 * M_PI * 82.4 * tone * (time + (double) i / rate));
        float* const channels[] = { left.data(), right.data() };
        if (isGap)
            path.processGap (channels, 64);
        else
            path.process (channels, channels, 64);
        const auto [lowest, highest] = std::minmax_element (left.begin(), left.end());
        return std::max (-*lowest, *highest);
    };

    for (const bool isGap : { false, true })
        for (int start = 0; start < 20; ++start)
            for (int length = 3; length < 8; ++length)
            {
                // 300 silent blocks, about 0.44 s, separate the runs. Then the chord lasts 3 to 7
                // blocks, 4 to 10 ms, and `start` shifts its phase, so that it breaks off at many
                // different points.
                for (int block = -300; block < length; ++block)
                    playBlock (0.01 * start + 64 * block / rate, block < 0 ? 0.0f : 1.5f, false);
                path.cut();
                float loudest = 0.0f;
                for (int block = 0; block < 10; ++block)
                    loudest = std::max (loudest, playBlock (0.0, 0.0f, isGap));
                EXPECT_LE (loudest, 1.0f) << start << " after " << length << (isGap ? " blocks, in a gap" : " blocks");
            }
}
