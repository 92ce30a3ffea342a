/*
 * Runs samples through small circuit networks and checks the sound, the rate, the resting and the
 * probes of a module. ModuleWorld supplies the host and load(); what a case sets on the host has
 * to be set before load(), because loading also prepares the module. play() then pushes samples
 * through in blocks. A module keeps its filters, delays and resting state from one play() to the
 * next, so cases that compare two runs load a fresh module for each.
 */
#include "common/decibels.h"
#include "engine/core/registration.h"
#include "engine/modules/moduleworld.h"
#include <gtest/gtest.h>

struct ModulePlaying : testing::Test, ModuleWorld
{
    // A cosine in truth, so it starts at 1 and a frequency of 0 gives a steady 1.0 instead of
    // silence. The gain at 0 Hz is measured with that.
    static std::vector<float> sine (double frequency, double rate, int count)
    {
        std::vector<float> samples ((size_t) count);
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = (float) std::cos (juce::MathConstants<double>::twoPi * frequency * (double) i / rate);
        return samples;
    }

    /** The level of a sine in the later half of a recording. */
    static double measureGain (const std::vector<float>& samples, double frequency, double rate)
    {
        // Correlates the samples with a turning phasor at the one frequency. The phase of the
        // sound doesn't matter, since only the length of the sum is used at the end.
        std::complex<double> sum;
        // The first half is left out, so that filters and resamplers have settled before anything
        // is counted.
        const size_t half = samples.size() / 2;
        for (size_t i = half; i < samples.size(); ++i)
            sum += (double) samples[i] *
                   std::polar (1.0, -juce::MathConstants<double>::twoPi * frequency * (double) i / rate);
        // A real wave splits evenly between its positive and negative frequency, so the sum holds
        // half its level and is doubled. At 0 Hz both are the same and nothing is doubled: a
        // steady 1.0 gives 1.0.
        return std::abs (sum) / (double) half * (frequency == 0.0 ? 1.0 : 2.0);
    }
};

TEST_F (ModulePlaying, ChoosesItsRateWhenItIsPrepared)
{
    // Preference 0 keeps the engine's rate, 1 doubles it and 2 halves it. A rate of 96000 is
    // doubled only if the host asks for upsampling at any rate, and 22050 isn't halved further.
    const struct
    {
        float engineRate;
        int preference;
        bool alwaysUpsample;
        double circuitRate;
    } cases[] = {
        { 44100, 0, false, 44100 }, { 44100, 1, false, 88200 }, { 96000, 1, false, 96000 },
        { 96000, 1, true, 192000 }, { 44100, 2, false, 22050 }, { 22050, 2, false, 22050 },
    };
    for (auto& c : cases)
    {
        // Both host settings must be in place before load(), where the module is prepared and
        // picks its rate.
        host.sampleRate = c.engineRate;
        host.alwaysUpsample = c.alwaysUpsample;
        const auto module = load (wire(), {}, {}, c.preference);
        EXPECT_EQ (circuit (*module, 2).sampleRate, c.circuitRate) << c.engineRate << " " << c.preference;
    }

    host.sampleRate = 44100;
    // The circuit's own oversampling comes on top of the module's: 44100 x 2 x 2 = 176400.
    EXPECT_EQ (circuit (*load (wire (",bIsOversampled='1'"), {}, {}, 1), 2).sampleRate, 176400.0);

    // Side buffers come at the engine's rate, so a module with several inputs keeps it.
    const auto merge = load (network ({ "moduleinput:MODULEINPUT=a", "test:InA=a InB=b Out=c",
                                        "moduleinput secondary:MODULEINPUT=b", "moduleoutput:MODULEOUTPUT=c" }),
                             {}, {}, 1);
    // Preference 1 would give 88200 with a single input, as in the cases above.
    EXPECT_EQ (circuit (*merge, 2).sampleRate, 44100.0);
}

TEST_F (ModulePlaying, UpsamplingCostsALittleTreble)
{
    const auto module = load (wire(), {}, {}, 1);
    const struct
    {
        double frequency, dB;
    } cases[] = { { 0, -0.50 }, { 1000, -0.48 }, { 10000, -1.58 } };
    // One module serves all three frequencies. What is left of the previous sine dies away in the
    // first half, which measureGain skips.
    for (auto& c : cases)
    {
        const double gain = measureGain (play (*module, sine (c.frequency, 44100, 44100)), c.frequency, 44100);
        EXPECT_NEAR (20.0 * std::log10 (gain), c.dB, 0.01) << c.frequency;
    }
    // The same loss as the -0.50 dB above, held to a tighter limit: 20 x log10 (0.94406) = -0.50.
    EXPECT_NEAR (measureGain (play (*module, sine (0, 44100, 44100)), 0, 44100), 0.94406, 1e-5);
}

TEST_F (ModulePlaying, BlockLengthsDontChangeTheSound)
{
    for (int preference : { 0, 1, 2 })
    {
        const auto input = sine (440, 44100, 5000);
        // The reference runs in play()'s usual blocks of 64. Each run needs its own module, or the
        // second would start with the filter memory of the first.
        const auto expected = play (*load (wire(), {}, {}, preference), input);

        // The seed is fixed so that a failure can be repeated. Lengths run from 1 to 9, so many
        // blocks are odd, which is awkward where the rate is halved or doubled.
        juce::Random random (7);
        const auto uneven =
            play (*load (wire(), {}, {}, preference), input, [&random] { return 1 + random.nextInt (9); });
        // Compared exactly, without a tolerance: where a block ends must not change even the last
        // bit.
        EXPECT_EQ (uneven, expected) << "preference " << preference;
    }

    // Circuits that work through whole blocks, in front of a feedback loop, in it and behind it.
    const auto loadLoop = [&]
    {
        // Circuits 3, 4 and 5 form the loop through b, c and loop. Circuit 2 lies in front of it,
        // 6 and 7 behind it, and 6 also takes a, which went round the loop.
        auto module = load (network ({ "moduleinput:MODULEINPUT=in", "test,bIsOversampled='1':InA=in Out=a",
                                       "test:InA=a InB=loop Out=b", "test:InA=b Out=c", "test:InA=c InB=a Out=loop",
                                       "test,iPostLp_kHz='5':InA=b InB=a Out=d", "test:InA=d InB=c Out=e",
                                       "moduleoutput:MODULEOUTPUT=e" }));
        // Circuit 4 has a gain of 1 and so has 3, so this 0.3 is what a signal keeps on each turn
        // of the loop. With 1 it would pile up without end.
        circuit (*module, 5).gain = 0.3f;
        return module;
    };
    const auto input = sine (440, 44100, 1000);
    // Blocks of one sample leave no room for working ahead, so this run shows what the loop has to
    // sound like.
    const auto sampleBySample = play (*loadLoop(), input, [] { return 1; });
    // Makes sure that the loop really sounds; two silent runs would be equal too.
    EXPECT_GT (measureGain (sampleBySample, 440, 44100), 1);
    // The 1000 samples become six blocks of 150 and a last one of 100.
    EXPECT_EQ (play (*loadLoop(), input, [] { return 150; }), sampleBySample);

    // A tube stage that hears itself.
    registerAllCircuitTypes();
    // The net "out" is both an output and the second input of the same circuit, which makes the
    // shortest possible loop.
    const auto loadStage = [&]
    {
        return load (network (
            { "moduleinput:MODULEINPUT=in", "m30_f:InA=in InB=out OutC=out", "moduleoutput:MODULEOUTPUT=out" }));
    };
    const auto single = play (*loadStage(), input, [] { return 1; });
    EXPECT_GT (measureGain (single, 440, 44100), 0.01);
    EXPECT_EQ (play (*loadStage(), input, [] { return 150; }), single);
}

TEST_F (ModulePlaying, RestsInSilenceUntilItIsWokenOrHearsSomething)
{
    const auto module = load (wire());
    // The quiet samples aren't zero, but they are low enough to count as silence. That is why the
    // output is expected to be exactly zero and not a copy of them.
    const std::vector<float> quiet (64, 2e-6f), loud (64, 0.5f), none (64, 0.0f);

    EXPECT_EQ (play (*module, quiet), none);
    // Had the circuit run, its output pin would hold the 2e-6 of the input.
    EXPECT_EQ (circuit (*module, 2).getOutputPin (0).sample.left, 0.0f) << "no circuit ran";

    // Feeds silence until the circuits rest and returns how long that took. The limit of 500000
    // samples, about 11 seconds, ends the loop if they never do.
    const auto measureSeconds = [&] (size_t blockLength)
    {
        auto& output = circuit (*module, 2).getOutputPin (0).sample.left;
        size_t samples = 0;
        // The pin starts at 0 so that the loop is entered. A circuit that runs overwrites the mark
        // of 9 with its own result; a mark that is still there after a block means that nobody
        // ran.
        for (output = 0.0f; samples < 500000 && output != 9.0f; samples += blockLength)
        {
            output = 9.0f; // stays when the circuit rests
            play (*module, std::vector<float> (blockLength));
        }
        return (double) samples / 44100.0;
    };
    module->wake();
    // Being awake must not be audible: the circuits run, as the next line measures, yet the output
    // stays at zero.
    EXPECT_EQ (play (*module, quiet), none);
    EXPECT_NEAR (measureSeconds (64), 0.1, 0.01) << "knobs that glide are there before the next note";

    // The tail has to be a matter of time and not of blocks, so it is measured with long and very
    // short ones. With 4 samples, play() makes one block of 4, as it never goes past the end.
    for (const size_t blockLength : { 64, 4 })
    {
        // The block that wakes the module comes through whole, from its first sample on.
        EXPECT_EQ (play (*module, loud), loud);
        EXPECT_NEAR (measureSeconds (blockLength), 1.73, 0.02) << "the circuits play on for their tails";
    }
}

TEST_F (ModulePlaying, SwingsInTimeAreWhereTheSongIsAfterAPause)
{
    registerAllCircuitTypes();
    const auto song = sine (441, 44100, 44100 * 20);
    auto withPause = song;
    // Silent from second 1 until 5000 samples after second 17, much longer than a tail, so the
    // circuits come to rest in between.
    std::fill (withPause.begin() + 44100, withPause.begin() + 44100 * 17 + 5000, 0.0f);
    for (const juce::String type : { "frequencymodulator:In=in Out=out", "vibratoSESP_circuit:In=in Out=out",
                                     "tube_tremolo:InA=in OutA=out" })
    {
        // Loads a module whose effect is locked to a tempo of 100 and plays the samples from its
        // start, so both runs begin at the same place in the song.
        const auto playInTime = [&] (const std::vector<float>& samples)
        {
            const auto module =
                load (network ({ "moduleinput:MODULEINPUT=in", type, "moduleoutput:MODULEOUTPUT=out" }));
            for (const auto& [parameter, value] : { std::pair{ "iSync", 1 }, { "fTempo", 100 } })
                module->getCircuits()[1]->setParameter (parameter, value, true);
            return play (*module, samples);
        };
        const auto expected = playInTime (song), heard = playInTime (withPause);
        double loudest = 0, farthest = 0;
        // Compares just the last second. The sound has been back for nearly two seconds by then,
        // so what remains is a difference in the position of the swing.
        for (size_t i = 44100 * 19; i < heard.size(); ++i)
        {
            loudest = std::max<double> (loudest, std::abs (expected[i]));
            farthest = std::max<double> (farthest, std::abs (heard[i] - expected[i]));
        }
        // Without this, an effect that gives no sound at all would pass the next check.
        EXPECT_GT (loudest, 0.1) << type;
        EXPECT_LT (farthest, 0.01) << type;
    }
}

TEST_F (ModulePlaying, EchoesComeAfterALongSilence)
{
    registerAllCircuitTypes();
    std::vector<float> click (44100 * 4);
    // A single sample of 1, then nothing for four seconds. The echo has to come out although the
    // input has long been silent.
    click[0] = 1;
    const struct
    {
        const char *type, *line, *time;
        double value;
    } echoes[] = { { "delay_circuit", "fDelayLineAllocateMS", "fDelayLineCurrentMS", 3000 },
                   { "chorus_circuit", "fDelayLineMS", "fDelayDepth", 0.6 } };
    for (const auto& [type, line, time, value] : echoes)
    {
        const auto module = load (network ({ "moduleinput:MODULEINPUT=in", juce::String (type) + ":In=in Out=out",
                                             "moduleoutput:MODULEOUTPUT=out" }));
        // Gives the line room for five seconds before the time within it is set. The reprepare()
        // afterwards lets the circuits prepare themselves with the new values.
        module->getCircuits()[1]->setParameter (line, 5000.0, true);
        module->getCircuits()[1]->setParameter (time, value, true);
        module->reprepare();
        const auto heard = play (*module, click);
        // Looks from second 2 on, later than the 1.73 seconds that a plain wire plays on. A module
        // that rested by then would swallow the echo.
        EXPECT_GT (*std::max_element (heard.begin() + 44100 * 2, heard.end()), 0.5f) << type;
    }
}

TEST_F (ModulePlaying, SideInputsWithoutABufferAreSilent)
{
    const auto module = load (network ({ "moduleinput:MODULEINPUT=a", "moduleinput secondary:MODULEINPUT=b",
                                         "moduleinput third:MODULEINPUT=c", "test:InA=a InB=b Out=ab",
                                         "test:InA=ab InB=c Out=abc", "moduleoutput:MODULEOUTPUT=abc" }));
    stereobuffer main{ alignedbuffer<float> (4), alignedbuffer<float> (4), 2 }, side1 = main, side2 = main;
    // Fills the buffers anew on each run, because the module writes its output over the main one.
    // The last sample of the block is read, where the shorter delays have passed.
    const auto run = [&] (stereobuffer* first, stereobuffer* second)
    {
        main.left.fill (1);
        main.right.fill (2);
        side1.left.fill (10);
        side2.right.fill (200);
        module->processBlock (main, first, second, nullptr, nullptr, 4, 2, true);
        return std::pair (std::lround (main.left[3]), std::lround (main.right[3]));
    };
    run (&side1, &side2); // branches of different length: the first samples are still on their way
    // Left is 1 + 10 and right is 2 + 200. Each side input sounds on one channel only, so swapped
    // inputs or channels would show.
    EXPECT_EQ (run (&side1, &side2), std::pair (11l, 202l));
    // A null buffer adds nothing, and nothing of the 200 from the run before may linger.
    EXPECT_EQ (run (&side1, nullptr), std::pair (11l, 2l));
    EXPECT_EQ (run (nullptr, nullptr), std::pair (1l, 2l));
}

TEST_F (ModulePlaying, FollowsTheTempo)
{
    // Connects iSync instead of the gain, so that the circuit has a use for the tempo.
    const auto module = load (wire().replace ("<parametermap fGain='GAIN2'/>", "<parametermap iSync='SYNC'/>"));
    auto& changes = circuit (*module, 2).changes;

    EXPECT_EQ (circuit (*module, 2).getParameterRaw ("fTempo"), juce::var (120.0));
    module->setTempo (90);
    // The same tempo again must not reach the circuit, so a single entry is expected below.
    module->setTempo (90);
    EXPECT_EQ (changes.joinIntoString (" "), "fTempo=90.0");
}

TEST_F (ModulePlaying, StepsAsideForTheOutputActStage)
{
    auto archive = std::make_unique<MemoryArchive>();
    archive->add ("circuitnetwork.xml", wire());
    // Built by hand because load() passes 0 and false as the last two arguments.
    jcModule cabinet (host, std::move (archive), {}, {}, "uuid", 0, 1, true);
    EXPECT_FALSE (cabinet.isActive (true));
    EXPECT_TRUE (cabinet.isActive (false));
    cabinet.setEnabled (false);
    EXPECT_FALSE (cabinet.isActive (false));
}

TEST_F (ModulePlaying, ProbesMeasureACircuit)
{
    const auto module = load (network ({ "moduleinput:MODULEINPUT=in", "test:InA=in Out=a", "test:InA=a Out=b",
                                         "test:InA=a Out=nowhere", "moduleoutput:MODULEOUTPUT=b" }));
    // Makes up for the 0.5 that scales the signal below, so the probe reads the signal's own
    // numbers.
    circuit (*module, 3).setParameter ("fGain", 2.0, false);

    const std::vector<double> signal{ 1, 2, 3, 4 };
    measurementProbe behind (4), unreached (4);
    // Probes and signals count circuits from 0, while network() numbers them from 1: place 2 is
    // the circuit with SUID 3.
    module->addProbe (2, 0, behind);
    module->addProbe (3, 0, unreached);
    module->setTestSetting (1, 0, signal, 0.5);
    module->runTestMeasurement (9, true);

    std::vector<double> block;
    // Nine samples fill two blocks of four. The first holds 1 to 4, the second zeros, and the
    // ninth sample starts a third block.
    EXPECT_EQ (behind.read (block), 2);
    EXPECT_EQ (block, (std::vector<double>{ 0, 0, 0, 0 })) << "the signal plays once";
    // The output of this circuit leads nowhere, so it isn't run and its probe gets nothing.
    EXPECT_EQ (unreached.read (block), 0);

    module->setTestSetting (1, 0, signal, 0.5);
    module->runTestMeasurement (3, true);
    behind.read (block);
    // The leading 0 is the ninth sample of the first run; the three new ones complete that block.
    EXPECT_EQ (block, (std::vector<double>{ 0, 1, 2, 3 }));
}
