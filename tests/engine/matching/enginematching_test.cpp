/*
 * Plays noise and sine tones through the engine and through single EngineMatching objects, to
 * check that a learned correction sounds like its target and survives saving, reloading and
 * changes made during playback. The fixture first writes a darkened noise spectrum into the shared
 * folder; the tests then name it as the target, start learning, play about ten seconds of plain
 * noise and compare 8 kHz with 200 Hz. Noise comes from one seeded generator, so each run hears
 * the same samples. Settings stay in the engine until changed or cleared, so loops over both sides
 * switch one off before the next.
 */
#include "dsp/genfilter.h"
#include "engine/core/enginerig.h"
#include "engine/matching/actprofile.h"
#include "engine/matching/enginematching.h"
#include "engine/matching/frequencyprofile.h"
#include "folders.h"
#include <gtest/gtest.h>
#include <random>
#include <thread>

struct EngineMatchingTest : testing::Test, EngineRig
{
    EngineMatchingTest()
    {
        getSourceFolder()
            .getChildFile ("content/K5_act.xml")
            .copyFileTo (getSharedFolder().getChildFile ("K5_act.xml"));

        // The target: less treble.
        darken.setHighShelf (48000.0, 2500.0, -12.0, 0.5);
        // Ten seconds at 48000 Hz are 480000 samples, which is what the loop below feeds in, so
        // the target is complete when it is written.
        frequencyprofile target ("input_options", 48000.0, 10.0, -60.0);
        for (int i = 0; i < 480000; ++i)
            target.addSample (darken.processSample (noise(), 0));
        target.loadFromFile (1.0, true);
        writeActProfile (getSharedFolder().getChildFile ("profiles/dark.actprofile"), 48000.0, target.getSpectrum());
    }

    float noise() { return white (random); }

    // Plays whole blocks of 64, so the length is rounded up: 0.01 seconds are 480 samples, but 8
    // blocks or 512 samples are played. Only the left channel carries noise.
    void playNoise (double seconds)
    {
        juce::AudioBuffer<float> block (2, 64);
        for (int start = 0; start < (int) (seconds * 48000.0); start += 64)
        {
            block.clear();
            for (int i = 0; i < 64; ++i)
                block.setSample (0, i, noise());
            processor.processBlock (block, midi);
        }
    }

    /** How much quieter the left channel plays 8 kHz than 200 Hz. */
    static double measureTreble (std::function<void (juce::AudioBuffer<float>&)> process)
    {
        double levels[2];
        for (int tone = 0; tone < 2; ++tone)
        {
            juce::AudioBuffer<float> block (2, 480);
            // One block is 10 ms and holds exactly 2 periods of 200 Hz or 80 of 8 kHz, so
            // restarting the sine in each block leaves no jump. Another block length or tone could
            // break that.
            for (int n = 0; n < 100; ++n)
            {
                for (int i = 0; i < 480; ++i)
                    block.setSample (0, i,
                                     0.1f * (float) std::sin (juce::MathConstants<double>::twoPi * i *
                                                              (tone == 0 ? 200.0 : 8000.0) / 48000.0));
                block.copyFrom (1, 0, block, 0, 0, 480);
                process (block);
            }
            // Only the last of the 100 blocks is measured; the 99 before it give filters and fades
            // almost a second to settle.
            levels[tone] = block.getRMSLevel (0, 0, 480);
        }
        // The result is negative when the treble is quieter: a quarter of the level gives about
        // -12 dB.
        return 20.0 * std::log10 (levels[1] / levels[0]);
    }
    double measureTreble (jAudioProcessor& player)
    {
        return measureTreble ([&] (auto& block) { player.processBlock (block, midi); });
    }

    genfilter<float> darken;
    std::mt19937 random{ 1 };
    std::uniform_real_distribution<float> white{ -0.2f, 0.2f };
};

TEST_F (EngineMatchingTest, LearnsWhatItHearsAndKeepsTheCorrectionInThePreset)
{
    // The same filter that coloured the target sets the expected value, because learning from
    // white noise should arrive at just that filter.
    const double wanted = measureTreble (
        [this] (auto& block)
        {
            for (int i = 0; i < block.getNumSamples(); ++i)
                block.setSample (0, i, darken.processSample (block.getSample (0, i), 0));
        });
    ASSERT_LT (wanted, -6.0);

    for (const juce::String side : { "pickupprofile", "profile" })
    {
        engine().setValue (side + "filename", "profiles/dark.opus", true, true);
        engine().setValue (side + "now", 1, true, true);
        playNoise (5.0);
        EXPECT_NEAR ((double) engine().getValue (side + "progress"), 0.5, 0.01);
        EXPECT_EQ ((int) engine().getValue (side + "enable"), 0);
        // Together with the 5.0 seconds before, this makes 10.1, a little more than the ten
        // seconds that learning takes. Progress then reads 2 and the correction has switched
        // itself on.
        playNoise (5.1);
        EXPECT_EQ ((int) engine().getValue (side + "progress"), 2);
        EXPECT_EQ ((int) engine().getValue (side + "progress"), 2) << "as long as anybody asks";
        EXPECT_EQ ((int) engine().getValue (side + "enable"), 1);
        EXPECT_NEAR (measureTreble (processor), wanted, 1.0);

        jAudioProcessor other;
        other.prepareToPlay (44100.0, 64);
        juce::MemoryBlock state;
        processor.getStateInformation (state);
        other.setStateInformation (state.getData(), (int) state.getSize());
        // The preset was loaded at 44100 Hz, so the correction has to follow the change of rate.
        // The measurement needs 48000 Hz, since its tones are computed for that.
        other.prepareToPlay (48000.0, 64);
        EXPECT_NEAR (measureTreble (other), wanted, 1.0);
        EXPECT_EQ (other.getEngine().getValue (side + "filename").toString(), "profiles/dark.opus");

        engine().setValue (side + "amount", 0.0, true, true);
        EXPECT_NEAR (measureTreble (processor), 0.0, 0.5);
        // At amount 0 the tone controls still colour the sound a little, hence the 0.5 dB above;
        // switched off, 0.01 dB has to do. This also keeps the first side out of the second side's
        // measurement.
        engine().setValue ("deactivate_act", side == "profile" ? 1 : 0, true, true);
        EXPECT_EQ ((int) engine().getValue (side + "enable"), 0);
        EXPECT_NEAR (measureTreble (processor), 0.0, 0.01);
    }
}

TEST_F (EngineMatchingTest, SavingLosesNothingThatIsTurnedDownOrOff)
{
    for (const juce::String side : { "pickupprofile", "profile" })
    {
        const auto set = [&] (jAudioProcessor& player, const char* name, double value)
        { player.getEngine().setValue (side + name, value, true, true); };
        const auto get = [&] (jAudioProcessor& player, const char* name)
        { return (double) player.getEngine().getValue (side + name); };
        // Takes a preset through its blocks and into a new player, so nothing can survive in
        // memory by accident. The optional change edits the blocks that have this side's enable
        // property; an empty function must not be called, hence the check.
        const auto saveAndLoad = [&] (jAudioProcessor& saved, std::function<void (juce::ValueTree&)> change = {})
        {
            juce::MemoryBlock state, changed;
            saved.getEngine().getPresetFromEngine (state);
            std::vector<PresetBlock> blocks;
            EXPECT_EQ (readPresetBlocks (state, blocks), PresetFault::none);
            for (auto& block : blocks)
                if (block.tree.hasProperty (side + "enable") && change)
                    change (block.tree);
            writePresetBlocks (blocks, changed);

            auto loaded = std::make_unique<jAudioProcessor>();
            loaded->prepareToPlay (48000.0, 64);
            EXPECT_TRUE (loaded->getEngine().setPresetToEngine (changed));
            return loaded;
        };

        engine().setValue (side + "filename", "profiles/dark.opus", true, true);
        // Sending 0 starts learning just as 1 does in the test above; the progress of 2 below
        // depends on it.
        engine().setValue (side + "now", 0, true, true);
        playNoise (10.1);
        ASSERT_EQ (get (processor, "progress"), 2.0);
        const double whole = measureTreble (processor);
        set (processor, "amount", 0.5);
        const double half = measureTreble (processor);
        EXPECT_LT (half, -1.0);
        EXPECT_GT (half, whole + 1.0);

        set (processor, "enable", 0.0);
        const auto off = saveAndLoad (processor);
        EXPECT_EQ (get (*off, "enable"), 0.0);
        EXPECT_EQ (get (*off, "amount"), 0.5);
        EXPECT_NEAR (measureTreble (*off), 0.0, 0.01);

        // Saves for a second time, from a player in which the correction was never on. What it
        // learned must still be there at full strength, although the amount was 0.5 throughout.
        const auto on = saveAndLoad (*off);
        set (*on, "enable", 1.0);
        EXPECT_NEAR (measureTreble (*on), half, 0.05);
        set (*on, "amount", 1.0);
        EXPECT_NEAR (measureTreble (*on), whole, 0.05);
        set (*on, "amount", 0.0);
        EXPECT_NEAR (measureTreble (*on), 0.0, 0.2) << "but for the low-pass of the tone controls";

        // Records used to hold what was heard, without its amount.
        set (*on, "amount", 1.0);
        const auto old = saveAndLoad (*on, [] (auto& record) { record.removeProperty ("amount", nullptr); });
        EXPECT_NEAR (measureTreble (*old), whole, 0.01);

        // Removes this side's correction, which would otherwise add to the one the next side
        // learns.
        engine().clearEverythingRelatedToPreset();
    }
}

TEST_F (EngineMatchingTest, ChangesWhileItPlays)
{
    engine().setValue ("profilefilename", "profiles/dark.opus", true, true);
    engine().setValue ("profilenow", 1, true, true);

    std::atomic<bool> isDone{ false };
    // While this thread runs it alone may use the noise generator and the midi buffer. Nothing
    // before the join may leave the test early, because destroying a thread that is still joinable
    // ends the program.
    std::thread host (
        [&]
        {
            while (!isDone)
                playNoise (0.01);
        });
    while ((double) engine().getValue ("profileprogress") < 2.0)
        juce::Thread::sleep (1);
    for (int i = 0; i < 20; ++i)
    {
        engine().setValue ("profileamount", i / 20.0, true, true);
        engine().setValue ("profileenable", i % 3 != 0, true, true);
        // True for 6 and 13: the preset is reloaded in the middle of playing, and the other side
        // begins to learn on top.
        if (i % 7 == 6)
        {
            juce::MemoryBlock state;
            processor.getStateInformation (state);
            engine().setPresetToEngine (state);
            engine().setValue ("pickupprofilenow", 0, true, true);
        }
    }
    engine().clearEverythingRelatedToPreset();
    isDone = true;
    host.join();
    // Waits for the join, as it uses the same processor. The comparison is exact: after clearing,
    // no trace of a filter may be left.
    EXPECT_EQ (play (0.1f, 0.1f, 2048).first, 0.1f);
}

TEST_F (EngineMatchingTest, ToneControlsHaveNamesThatPanelsMayExtend)
{
    // Set with a prefix and in lower case, read back without the prefix and in capitals: both must
    // reach the same control.
    engine().setValue ("mixer om_low", 6.0, true, true);
    EXPECT_EQ ((double) engine().getValue ("OM_LOW"), 6.0);
    EXPECT_EQ ((double) engine().getValue ("mixer im_lpf"), 15000.0);
    engine().clearEverythingRelatedToPreset();
    EXPECT_EQ ((double) engine().getValue ("OM_LOW"), 0.0);
}

/** A filter that jumps under a low note thumps. */
TEST (EngineMatching, SweepsItsToneControlsAtAnyRateInBlocksOfAnyLength)
{
    for (const auto& [rate, length] : { std::pair (48000.0, 480), { 192000.0, 480 }, { 48000.0, 8 } })
    {
        juce::CriticalSection lock;
        EngineMatching matching (EngineMatching::Place::instrument, lock);
        matching.prepare (rate);
        stereobuffer block;
        block.allocate (length);
        block.channelsInUse = 1;

        genfilter<double> aboveTheNote;
        aboveTheNote.setHighPass (rate, 500.0, 0.7);
        // The time lives on between calls, so the sine continues without a break and any jump
        // found comes from the filter.
        auto measureThump = [&, time = 0] (double seconds) mutable
        {
            double loudest = 0.0;
            for (const int end = time + (int) (seconds * rate); time < end;)
            {
                for (int i = 0; i < length; ++i, ++time)
                    block.left[i] = (float) std::sin (juce::MathConstants<double>::twoPi * 51.3 * time / rate);
                matching.process (block, length);
                // The two channels of the high-pass serve as two stages in series, each with its
                // own memory. They push the note far down, so that what remains is the thump.
                for (int i = 0; i < length; ++i)
                    loudest = std::max (loudest, std::abs (aboveTheNote.processSample (
                                                     aboveTheNote.processSample (block.left[i], 0), 1)));
            }
            return loudest;
        };
        // The onset of the note and the settling of the filters would count as a thump, so this
        // result is dropped.
        measureThump (0.5);
        for (int i = 0; i < 20; ++i) // each time at another place of the note
        {
            // Swings by 24 dB between calls. In 0.2 seconds the note makes 10.26 turns, so each
            // change meets it about a quarter turn further on.
            matching.setBand (0, i % 2 == 0 ? 12.0 : -12.0);
            EXPECT_LT (measureThump (0.2), 0.015) << rate << ", " << length;
        }
    }
}

TEST_F (EngineMatchingTest, DeletesOnlyProfilesOfInstruments)
{
    const auto profiles = getSharedFolder().getChildFile ("profiles");
    profiles.getChildFile ("input_options/Bass.actprofile").create();
    const auto remove = [this] (const char* name)
    { return engine().setValue ("user_profile_dropdown_delete", name, true, true); };
    // This name would lead out of the instruments' folder to the target written by the fixture,
    // which has to survive, as the last line checks.
    EXPECT_FALSE (remove ("../dark"));
    EXPECT_TRUE (remove ("Bass"));
    EXPECT_FALSE (remove ("Bass"));
    EXPECT_TRUE (profiles.getChildFile ("dark.actprofile").existsAsFile());
}
