/*
 * Runs the basic circuits in small modules and compares their output with values worked out by
 * hand. One test takes the registered types through both precisions; the others wire up a circuit,
 * set its parameters, run single samples or sines and read the output pins. Many checks count
 * samples, because changed settings glide or fade while those given at the start apply at once.
 * Others give settings out of range, which must leave the output finite. Decibels become factors
 * by exp (dB / 8.656) throughout.
 */
#include "circuit/basic/compensators.h"
#include "circuit/basic/digitalbasic.h"
#include "circuit/basic/gains.h"
#include "circuit/basic/generators.h"
#include "circuit/basic/jcompensator.h"
#include "circuit/basic/levelindicator.h"
#include "circuit/basic/solidstatepoweramp.h"
#include "circuit/basic/splitters.h"
#include "circuit/basic/summation.h"
#include "circuit/basic/switches.h"
#include "circuit/wiredcircuit.h"

TEST (BasicCircuits, EveryTypeRunsInBothPrecisions)
{
    circuitTypeRegistry registry;
    registerDigitalBasicCircuits (registry);
    registerSummationCircuits (registry);
    // With an empty registry the loop below would pass without testing anything.
    ASSERT_FALSE (registry.getEntries().empty());

    for (const auto& entry : registry.getEntries())
    {
        double sums[2] = {};
        for (const bool isDouble : { false, true })
        {
            TestModule module;
            CircuitSetup setup{ .typeName = entry.typeName, .module = &module };
            // New pickups differ; these two are the same.
            setup.parameters.setProperty ("up", 6000.0, nullptr);
            setup.parameters.setProperty ("bnd", 0.7, nullptr);

            // The adder only serves as a source: its output pin is written by hand and it is never
            // run itself.
            auto& source = module.add<Adder<float>>();
            module.circuits.push_back ((isDouble ? entry.createDouble : entry.createFloat) (setup));
            auto& circuit = *module.circuits.back();
            EXPECT_EQ (circuit.isDouble, isDouble);
            circuit.declareParameters();
            // Each input pin that has a name gets the same signal, so the loop needs to know
            // nothing about the type.
            for (int i = 0; i < II_circuit::numPins; ++i)
                if (circuit.getInputPinName (i).isNotEmpty())
                    module.connect (source, "Out", circuit, circuit.getInputPinName (i).toRawUTF8());
            module.prepareAll (48000);
            // Both precisions start from the same seed, so circuits that draw random numbers get
            // the same sequence and their sums can be compared.
            SmallRandom::ofThisThread().seed (1);

            for (int i = 0; i < 4000; ++i)
            {
                const auto x = float (0.3 * std::sin (i * 0.1));
                source.getOutputPin (0).sample = { x, -x };
                (i < 3000 ? circuit.monoRoutine : circuit.stereoRoutine)();
                const auto& out = circuit.getOutputPin (0).sample;
                ASSERT_TRUE (std::isfinite (out.left) && std::isfinite (out.right)) << entry.typeName;
                sums[isDouble] += std::abs (out.left) + std::abs (out.right);
            }
        }
        // A silent circuit would make the ratio below meaningless, so some output is required
        // first.
        EXPECT_GT (sums[0], 0) << entry.typeName;
        EXPECT_NEAR (sums[0] / sums[1], 1, 1e-3) << entry.typeName;
    }
}

TEST (Gains, GlideToNewSettings)
{
    Wired<simplegain, double> gain;
    gain.set ("m_fGainCoeff", 0.0);
    // The glide takes 1024 samples: the first 1023 are still above 0, and the next one has to be
    // exactly 0 and stay there.
    for (int i = 1; i < 1024; ++i)
        ASSERT_GT (gain.mono (1), 0) << i;
    EXPECT_EQ (gain.mono (1), 0);
    EXPECT_EQ (gain.mono (1), 0);

    Wired<switchablegain> switchable ({ { "m_fGainCoeff", 0.5 } });
    EXPECT_EQ (switchable.mono (1), 0.5f);
    // Deselecting the gain glides from 0.5 to exactly 1 within 128 samples. After that a new
    // coefficient has no effect on the output.
    switchable.set ("m_iGainIsSelected", 0);
    for (int i = 1; i < 128; ++i)
        ASSERT_LT (switchable.mono (1), 1) << i;
    EXPECT_EQ (switchable.mono (1), 1);
    switchable.set ("m_fGainCoeff", 0.25);
    EXPECT_EQ (switchable.mono (1), 1) << "the setting waits for the switch";
}

TEST (Gains, TakeDecibels)
{
    Wired<simplegainDb> gain ({ { "m_fGainDb", -6.0 } });
    // -6 dB gives exp (-0.693), about 0.5, for both channels.
    EXPECT_FLOAT_EQ (gain.stereo (1, 2).left, std::exp (-6 / 8.656f));
    EXPECT_FLOAT_EQ (gain.stereo (1, 2).right, 2 * std::exp (-6 / 8.656f));
    // The lowest float serves as minus infinity and has to give a factor of exactly 0.
    Wired<switchablegainDb> silent ({ { "m_fGainDb", -3.4028234663852886e38 } });
    EXPECT_EQ (silent.mono (1), 0);

    // What one takes away the other gives back, also while a knob moves both.
    Wired<simplegainDb> softer, louder;
    softer.set ("m_fGainDb", -30.0);
    louder.set ("m_fGainDb", 30.0);
    // The two factors must be reciprocal at every step, not just at the end. If they glided in a
    // straight line from 1 to 32 and to 1/32, their product halfway would be about 16.5 * 0.516 =
    // 8.5.
    for (int i = 0; i < 1100; ++i)
        ASSERT_NEAR (louder.mono (softer.mono (1)), 1, 1e-3) << i;

    // A damaged preset may ask for more than a float holds, and for silence behind it.
    Wired<simplegainDb> wild ({ { "m_fGainDb", 1256.0 } });
    // exp (1256 / 8.656) is far beyond a float, and infinity times 0 is not a number. The first
    // gain therefore has to stay finite for the second to silence it.
    EXPECT_EQ (silent.mono (wild.mono (1)), 0);
}

TEST (Switches, PassTheSelectedInput)
{
    // Index 7 selects the last of eight inputs, so positions count from 0.
    Wired<switch_4> eight ({ { "iSwitchIndex", 7 } });
    eight.input (7) = { 0.5f, -0.5f };
    eight.circuit.stereoRoutine();
    EXPECT_EQ (eight.output().right, -0.5f);
    EXPECT_EQ (eight.circuit.getUpstreamInputFilter(), 7);

    Wired<switch_2> two ({ { "iSwitchIndex", 5 } });
    EXPECT_EQ (two.mono (1), 0) << "there is no such input";
    // Positions are held to 0 to 7 whatever the number of inputs: -1 becomes 0, and 99 becomes 7
    // even on this switch, where index 5 is already silent.
    for (const auto& [position, pin] : { std::pair (-1, 0), { 99, 7 }, { 1, 1 } })
    {
        EXPECT_TRUE (two.circuit.parameterChanged ("iSwitchIndex", position)) << "the module has to rewire";
        EXPECT_EQ (two.circuit.getUpstreamInputFilter(), pin);
        EXPECT_EQ (two.circuit.getImpedanceInput(), pin);
    }
    EXPECT_FALSE (two.circuit.parameterChanged ("other", 1));
}

TEST (Switches, TellTheCircuitsBehindOfTheirNewSource)
{
    Wired<switch_2> relay;
    auto& behind = relay.module.add<Adder<float>>();
    relay.module.connect (relay.circuit, "Out", behind, "InA");
    relay.set ("iSwitchIndex", 1);
    // The circuit connected to the output receives this change when the switch moves, since its
    // source is now another one.
    EXPECT_EQ (behind.changes.joinIntoString (" "), "<meta>=outz");

    relay.circuit.declareParameter ("iSwitchIndex", 0, true);
    // Here the position changes without parameterChanged. The first stage of preparation must
    // already take it over, before anything else is run.
    relay.circuit.prepareStage1();
    EXPECT_EQ (relay.circuit.getImpedanceInput(), 0) << "the analyses of a new preset ask for it";
}

TEST (Switches, SmoothOnesFadeAndWaitForTheModule)
{
    Wired<switch_2_smooth_digital> fader;
    // Input 0 carries 1 and input 1 carries -1, so the result shows both which input sounds and
    // how far the fade has come.
    const auto run = [&] (int samples)
    {
        for (int i = 0; i < samples; ++i)
        {
            fader.input (1) = { -1, -1 };
            fader.mono (1);
        }
        return fader.output().left;
    };

    EXPECT_EQ (run (1), 1);
    fader.set ("iSwitchIndex", 1);
    // The fade out loses a hundredth per sample, so 50 samples leave 0.5 and 101 are enough for
    // silence. Only then is the module asked to rewire.
    EXPECT_NEAR (run (50), 0.5, 1e-4);
    EXPECT_EQ (fader.circuit.getUpstreamInputFilter(), 0) << "the old input still sounds";
    EXPECT_EQ (fader.module.rewireRequests, 0);
    EXPECT_EQ (run (51), 0);
    EXPECT_EQ (fader.module.rewireRequests, 1);
    EXPECT_EQ (run (500), 0) << "nothing runs behind the new input yet";
    // This call does more than read: it tells the switch that the module has taken up the new
    // input. The output stayed at 0 for 500 samples before it, and the fade in begins after it.
    EXPECT_EQ (fader.circuit.getUpstreamInputFilter(), 1);
    EXPECT_NEAR (run (50), -0.5, 1e-4);
    EXPECT_EQ (run (51), -1);

    fader.set ("iSwitchIndex", 0);
    run (101);
    // With a fade time of 300 samples in the module, the switch stays silent for 299 more samples
    // after the new input has been taken up.
    fader.module.fadeSeconds = 300 / fader.circuit.sampleRate;
    EXPECT_EQ (fader.circuit.getUpstreamInputFilter(), 0);
    EXPECT_EQ (run (299), 0) << "the stages that the same knob switches still change";
    EXPECT_GT (run (10), 0);
}

TEST (Splitters, SelectTheirOutputs)
{
    // 0 selects the first output, 1 both and 2 the second. Values outside that range silence both.
    for (const auto& [select, a, b] : { std::tuple (0, 1, 0), { 1, 1, 1 }, { 2, 0, 1 }, { 3, 0, 0 }, { -1, 0, 0 } })
    {
        Wired<splitter> split;
        split.set ("iSelect", select);
        split.stereo (0.5f, -0.5f);
        EXPECT_EQ (split.output (0).right, -0.5f * float (a)) << select;
        EXPECT_EQ (split.output (1).left, 0.5f * float (b)) << select;
    }
}

TEST (Splitters, BlendTwoStreams)
{
    Wired<splittermerger> merger;
    merger.input (1) = { 0.25f, 0.5f };
    // The blend starts in the middle: 0.5 * 1 + 0.5 * 0.25 = 0.625.
    EXPECT_EQ (merger.mono (1), 0.625f);
    EXPECT_EQ (merger.circuit.getParameterRaw ("TEXTLEFTPERCENT").toString(), "50");
    merger.set ("m_fBlend", 0.333);
    // The left share of 66.7 is cut to 66 and the right text is the remainder, 34, so that both
    // add up to 100. The names are found in any case.
    EXPECT_EQ (merger.circuit.getParameterRaw ("textLeftPercent").toString(), "66");
    EXPECT_EQ (merger.circuit.getParameterRaw ("textRightPercent").toString(), "34");

    merger.set ("m_fBlend", 1.0);
    merger.set ("m_isBInverted", 1);
    EXPECT_EQ (merger.mono (1), -0.25f);

    merger.set ("m_fBlend", 0.0);
    merger.set ("fPanLeftPercent", 150.0);
    // A pan beyond 100 percent doesn't turn the left channel negative: { 1, 1 } becomes { 0, 2 }.
    // The inverted second input has no part in it at a blend of 0.
    EXPECT_EQ (merger.stereo (1, 1).left, 0);
    EXPECT_EQ (merger.stereo (1, 1).right, 2);
}

TEST (LevelIndicator, ReadsDecibels)
{
    Wired<simple_level_indicator> meter ({ { "m_fNormalizationDb", 3.0 } });
    const auto level = [&] (const char* name) { return double (meter.circuit.getParameterRaw (name)); };
    // Silence reads as a finite floor, here about -128 + 3 = -125 dB, instead of minus infinity.
    EXPECT_NEAR (level ("m_fLevelsLeft"), 8.656 * std::log (3.783558e-07) + 3, 0.01);
    for (int i = 0; i < 48000; ++i)
        meter.stereo (i % 2 == 0 ? 1.0f : -1.0f, 0.5f);
    EXPECT_NEAR (level ("m_flevelsleft"), 3, 0.01);
    // Half the level reads 6 dB lower, so the right channel shows about -3 where the left shows 3.
    EXPECT_NEAR (level ("m_fLevelsRight"), 3 - 8.656 * std::log (2), 0.01);
    EXPECT_EQ (meter.stereo (0.1f, 0.2f).right, 0.2f);
    // The live level is only handed out by getParameterRaw. The parameter tree doesn't receive it
    // and still reads 0.
    EXPECT_EQ (double (meter.circuit.getParameterTree()["m_fLevelsLeft"]), 0);
}

TEST (Generators, MakeSinesAndNoise)
{
    Wired<sine_generator> sine ({ { "m_fFrequency", 1000.0 }, { "m_fChannelPhaseDiff", 0.5 } });
    sine.circuit.stereoRoutine();
    // The first sample has phase 0, so it takes a second one to see a single step of the phase.
    // The right channel leads by 0.5 radians.
    sine.circuit.stereoRoutine();
    EXPECT_NEAR (sine.output().left, std::sin (0.1308958), 1e-6);
    EXPECT_NEAR (sine.output().right, std::sin (0.1308958 + 0.5), 1e-6);
    sine.set ("m_fAmplitude", 0.0);
    for (int i = 0; i < 2399; ++i)
        sine.circuit.monoRoutine();
    EXPECT_NE (sine.output().left, 0);
    sine.circuit.monoRoutine();
    sine.circuit.monoRoutine();
    EXPECT_EQ (sine.output().left, 0) << "a new amplitude takes 50 ms";

    Wired<white_noise, double> noise ({ { "fGain", 0.5 } });
    float lowest = 9, highest = -9;
    for (int i = 0; i < 20000; ++i)
    {
        // The noise is added to the input of 1. Only this call runs a sample; the next line reads
        // the same one again, so both extremes come from the same 20000 samples.
        lowest = std::min (lowest, noise.mono (1));
        highest = std::max (highest, noise.output().left);
    }
    EXPECT_NEAR (lowest, 0.5, 0.002);
    EXPECT_NEAR (highest, 1.4995, 0.002);
    EXPECT_LE (highest, 1.4995f);

    Wired<test_5> clipped;
    // A loud low tone is clipped at exactly 0.5, while a tone of 10 kHz hardly gets through.
    EXPECT_EQ (clipped.peakAt (50, 10), 0.5);
    EXPECT_LT (clipped.peakAt (10000, 1), 0.01);
}

TEST (Compensators, BendAndClip)
{
    // The expected value fits atan (1000 * x) / 1000, so a huge amount must not shrink the output
    // to nothing.
    EXPECT_NEAR ((Wired<atan_compensator> ({ { "m_fAmount", 1e9 } }).mono (1)), std::numbers::pi / 2000, 1e-5);
    // At an amount of 0, atan (a * x) / a would divide 0 by 0. Its limit is x itself, so the
    // signal has to pass.
    EXPECT_NEAR ((Wired<atan_compensator> ({ { "m_fAmount", 0.0 } }).mono (0.7f)), 0.7, 1e-6);

    Wired<log_compensator> bent ({ { "m_fAmount", 4.0 } });
    // The curve is log (1 + a * x) / a, here log (1 + 4 * 0.5) / 4, mirrored for negative input.
    EXPECT_NEAR (bent.mono (0.5f), std::log (3) / 4, 1e-6);
    EXPECT_EQ (bent.stereo (0.5f, -0.5f).right, -bent.output().left);
    EXPECT_EQ (bent.mono (0), 0);

    Wired<vpp_compensator> supply ({ { "fVPP", -4.0 } });
    // The setting spans from peak to peak and its sign doesn't matter: -4 clips at 2 and -2.
    EXPECT_EQ (supply.stereo (5, -5).left, 2);
    EXPECT_EQ (supply.output().right, -2);
}

TEST (Compensators, PickupsDifferUntilTheyAreStored)
{
    Wired<pickup_compensator> first, second;
    const auto settings = [] (auto& pickup)
    { return pickup.circuit.getParameter ("up").toString() + pickup.circuit.getParameter ("bnd").toString(); };
    // A new pickup draws its own values, while the stored one below keeps those it is given.
    EXPECT_NE (settings (first), settings (second));

    Wired<pickup_compensator> stored ({ { "up", 5000.0 }, { "bnd", 2.0 }, { "db", 8.656 } });
    // 8.656 dB is a factor of e. Far below the resonance at 5000 Hz only this gain acts; at the
    // resonance the bnd of 2 doubles it.
    EXPECT_NEAR (stored.peakAt (100, 0.1), 0.1 * std::numbers::e, 0.001);
    EXPECT_NEAR (stored.peakAt (5000, 0.1), 0.2 * std::numbers::e, 0.01) << "the Q is the height of the resonance";
}

TEST (Compensators, DrawnCurveInvertsAndFlattens)
{
    Wired<j_compensator, double> drawn;
    EXPECT_NEAR (drawn.peakAt (1000, 0.001) / 0.001, 5, 0.15) << "fGain is the slope in the middle";
    // At a slope of 5 an input of 10 would reach 50, so this shows the flat ends of the curve.
    EXPECT_LT (drawn.peakAt (1000, 10), 2.2);

    EXPECT_LT ((Wired<j_compensator>().mono (0.01f)), (Wired<j_compensator>().mono (0))) << "it inverts";
    drawn.set ("fGain", 0.0);
    // A gain of 0 doesn't silence the circuit but leaves a slope of 1.
    EXPECT_NEAR (drawn.peakAt (1000, 0.001) / 0.001, 1, 0.03);
}

TEST (SolidStatePoweramp, ClipsAtItsRating)
{
    Wired<solidstate_poweramp> amplifier;
    const double gain = std::exp (34 / 8.656);
    EXPECT_NEAR (amplifier.peakAt (1000, 0.1), 0.1 * gain, 0.05);
    // The gain is about 50.8, so an input of 100 would ask for some 5080 and the output stops at
    // its limit.
    EXPECT_NEAR (amplifier.peakAt (100, 100), 88.125, 0.5);
    amplifier.set ("fWatts", -1.0);
    // A negative rating must give silence, not a value that isn't a number.
    EXPECT_NEAR (amplifier.peakAt (100, 100), 0, 1e-3);
}

TEST (Summation, WeighsAndGlides)
{
    TestModule module;
    auto& mixer = module.add<summation_circuit<float, 3>>();
    auto& source = module.add<Adder<float>>();
    for (const auto* pin : { "In0", "In1", "In2" })
        module.connect (source, "Out", mixer, pin);
    mixer.declareParameter ("weight2", 0.0, true);
    module.prepareAll (48000);
    source.getOutputPin (0).sample = { 1, -1 };
    mixer.stereoRoutine();
    // Weights start at 1 and weight2 is 0, so two of the three inputs add up: -1 - 1 = -2.
    EXPECT_EQ (mixer.getOutputPin (0).sample.right, -2);

    mixer.parameterChanged ("WEIGHT1", 0.5);
    // Weights count from 0, so three inputs have no weight3 and this setting is ignored. The
    // result is 1 + 0.5 + 0 = 1.5; mono takes the left input for both channels.
    mixer.parameterChanged ("weight3", 7.0);
    for (int i = 0; i < 1024; ++i)
        mixer.monoRoutine();
    EXPECT_EQ (mixer.getOutputPin (0).sample.right, 1.5f);

    auto& decibel = module.add<summation_db_circuit<double, 2>>();
    module.connect (source, "Out", decibel, "In0");
    module.connect (source, "Out", decibel, "In1");
    decibel.declareParameter ("weightdb0", -3.4028235e38, true);
    decibel.declareParameter ("weightdb1", 6.0, true);
    module.prepareAll (48000);
    decibel.monoRoutine();
    // The first input is silenced by the lowest float and the second is raised by 6 dB, so about 2
    // remains. Weights declared before preparing need no glide, so one sample is enough.
    EXPECT_FLOAT_EQ (decibel.getOutputPin (0).sample.left, std::exp (6 / 8.656f));
}
