/*
 * Plays single stages through the kernels that chooseKernel picks for them and compares the output
 * with sums done by hand. A test describes the ports and settings of a stage, gets a design, and
 * has makeKernelRoutine bind it to the pins and signal paths of a TestStage. Filters that are
 * plain gains and curves that are straight lines make each result a product of known factors.
 * Kernels with memory run for many samples before they are read. The typed tests repeat everything
 * in float and double.
 */
#include "common/decibels.h"
#include "spice/kernels/kernelchoice.h"

#include <gtest/gtest.h>

namespace
{
/** A stage whose filters only multiply, each by a number of its own, so that the output tells which blocks ran. */
template <typename T>
struct TestStage
{
    // The stage holds pointers into these arrays and to the two signal paths, so they are declared
    // before it and must stay where they are while it runs.
    std::array<SamplePair, 5> sources; // what feeds the inputs
    std::array<InputPin, 8> inputs;
    std::array<OutputPin, 8> outputs;
    StageSignalPath<T> nominal, sag;
    KernelStage<T> stage{ inputs.data(), outputs.data(), nominal, sag };

    TestStage()
    {
        // The first five inputs get a source; the other three keep what InputPin gives them by
        // default.
        for (size_t i = 0; i < sources.size(); ++i)
            inputs[i].source = &sources[i];

        // Different primes, so that a product tells which filters were passed: 110 on the left
        // from 0.5 can only be 0.5 * 2, the curve's 10, and 11.
        setGain (nominal.pathInA_OutA, 2);
        setGain (nominal.pathInB_OutA, 3);
        setGain (nominal.pathInA_OutB, 5);
        setGain (nominal.pathInB_OutB, 7);
        setGain (nominal.pathOutA_OutC, 11);
        setGain (nominal.pathOutB_OutD, 13);
        setGain (nominal.pathOutA_OutE, 17);
        setGain (nominal.pathOutB_OutE, 19);
        setCurves (nominal.transferTableA, 10, 100);
        setCurves (nominal.transferTableB, 20, 200);
    }

    static void setGain (typename StageSignalPath<T>::PathFilter& filter, double gain)
    {
        polefilter_base fit;
        fit.stagingBlock.gain = gain;
        fit.fitValid = true;
        filter.beginCoefficientChange (fit, 0);
    }

    /** Straight lines of these slopes, for the nominal and the sagged supply. */
    static void setCurves (alut<T, 256>& table, double nominalSlope, double sagSlope)
    {
        // The sagged curve is built as a table of its own and then resampled into the second bank
        // of the nominal one. Both must be built before that, and the kernels blend the two banks
        // by the supply level.
        alut<T, 256> sagged;
        for (const double x : { -1000.0, 0.0, 1000.0 })
        {
            table.addPoint (x, nominalSlope * x);
            sagged.addPoint (x, sagSlope * x);
        }
        table.conditionAndBuild (tableLinear);
        sagged.conditionAndBuild (tableLinear);
        table.resampleSecondBank (sagged);
    }

    void run (const KernelDesign& design, bool mono) { makeKernelRoutine (stage, design, mono)(); }

    /** Until a curve, which is heard as its mean between two samples, has settled. */
    void settle (const KernelDesign& design, bool mono)
    {
        for (int i = 0; i < 30; ++i)
            run (design, mono);
    }
};

// Lower-case letters are inputs and upper-case ones outputs. The search minds the case, so "aA"
// means InA and OutA.
StageDefinition definitionOf (int kind, const juce::String& ports)
{
    StageDefinition stage;
    stage.kind = kind;
    stage.hasInA = ports.contains ("a");
    stage.hasInB = ports.contains ("b");
    stage.hasOutA = ports.contains ("A");
    stage.hasOutB = ports.contains ("B");
    stage.hasOutC = ports.contains ("C");
    stage.hasOutD = ports.contains ("D");
    stage.hasOutE = ports.contains ("E");
    return stage;
}

juce::String nameFor (int kind, const juce::String& ports, const KernelSettings& settings = {}, bool optionB = false)
{
    auto stage = definitionOf (kind, ports);
    stage.kernelOptionB = optionB;
    return kernelName (chooseKernel (stage, settings));
}
} // namespace

TEST (KernelChoice, NeedsTheExactPorts)
{
    // The second set asks for sag and slew as well as acOnly, to show that acOnly wins where a
    // stage has a linear form.
    const KernelSettings all{ .sag = true, .slew = true }, linear{ .acOnly = true, .sag = true, .slew = true };

    EXPECT_EQ (nameFor (tubeStage, "aA"), "kernelPoleTable");
    EXPECT_EQ (nameFor (diodeStage, "aA", all), "kernelPoleSlewTable2D");
    EXPECT_EQ (nameFor (transistorStage, "aA", linear), "kernelPoleOnly");
    EXPECT_EQ (nameFor (tubeStage, "aABD", { .slew = true }), "kernelTwinPoleSlewTablePoleB");
    EXPECT_EQ (nameFor (tubeStage, "aABCD", linear), "kernelTwinPolePolePoleB");
    EXPECT_EQ (nameFor (tubeStage, "abAC", { .sag = true }), "kernelDualPoleTable2DPole");
    EXPECT_EQ (nameFor (tubeStage, "abABE", all), "kernelTwinDualPoleSlewTable2DMerge");
    EXPECT_EQ (nameFor (tubeStage, "abABE", all, true), "kernelTwinDualPoleDirectSlewTable2DMerge");
    // OutE mixes OutA and OutB, so without OutB no kernel fits and the stage is bypassed rather
    // than played in part.
    EXPECT_EQ (nameFor (tubeStage, "aAE"), "bypass");
    EXPECT_EQ (nameFor (tubeStage, "A"), "bypass");

    // Linear networks and followers have no curve, so sag and slew change nothing in their choice.
    EXPECT_EQ (nameFor (linearNetwork, "abAB", all), "kernelTwinDualPole");
    EXPECT_EQ (nameFor (followerStage, "aA", all), "kernelPoleOnly");
    EXPECT_EQ (nameFor (linearNetwork, "aAC"), "bypass");

    // The clipper is less strict than the tube: it keeps its curve and slew limiter in spite of
    // acOnly, and surplus outputs don't lead to a bypass. The op-amp likewise ignores OutE and
    // sag, but acOnly takes its clamp away.
    EXPECT_EQ (nameFor (clipperStage, "aABCDE", linear), "kernelPoleSlewTableDryClamp");
    EXPECT_EQ (nameFor (opampStage, "aAE", { .sag = true }), "kernelPoleClamp");
    EXPECT_EQ (nameFor (opampStage, "abA", { .slew = true }), "kernelDualPoleSlewClamp");
    EXPECT_EQ (nameFor (opampStage, "abA", linear), "kernelDualPole");

    EXPECT_EQ (nameFor (spareDiodeStage, "aA"), "bypass");
    EXPECT_EQ (nameFor (powerSupply, "aA"), "bypass");
    EXPECT_EQ (nameFor (diodeNoiseGate, ""), "kernelGateBlend");
    EXPECT_EQ (nameFor (phaserStage, "", { .oscillatorType = 1 }), "kernelPhaserSine");
    EXPECT_EQ (nameFor (phaserStage, "", { .oscillatorType = -1 }), "kernelPhaserTriangle");
}

TEST (KernelChoice, PlacesTheLoadOfAPowerStage)
{
    // The name shows each setting: acOnly gives Linear, sag gives Table2D and neither gives Table.
    // The impedance algorithm picks the place of the load, and the last digit is the number of
    // speaker filters. An algorithm outside the known range must end in a bypass.
    EXPECT_EQ (nameFor (powerStage, "", { .acOnly = true, .fourFilters = true, .impedanceAlgorithm = 1 }),
               "kernelPushPullLinearSplitLoad4");
    EXPECT_EQ (nameFor (powerStage, "", { .sag = true }), "kernelPushPullTable2DLoadIron2");
    EXPECT_EQ (nameFor (powerStage, "", { .impedanceAlgorithm = 3 }), "kernelPushPullTableIronTapLoad2");
    EXPECT_EQ (nameFor (powerStage, "", { .impedanceAlgorithm = 4 }), "bypass");
    EXPECT_EQ (nameFor (powerStage, "", { .impedanceAlgorithm = -1 }), "bypass");
}

template <typename T>
class Kernels : public testing::Test
{
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE (Kernels, Precisions);

TYPED_TEST (Kernels, RunTheirChain)
{
    struct Case
    {
        const char* ports;
        bool acOnly, sag, option;
        float left, second; // outputs 0 and 1 on the left; -1 where nothing may be written
    };

    // Inputs: 0.5 on InA, 0.25 on InB, 1 and 2 on the direct inputs. The supply has sagged to 0.75, so that the curves
    // have the slopes 32.5 and 65.
    for (const auto& [ports, acOnly, sag, option, left, second] : {
             // With a supply of 0.75 the slope of curve A is 0.75 * 10 + 0.25 * 100 = 32.5. In
             // "aABD" OutD then hears 0.5 * 5 * 65 * 13 = 2112.5. In the last case the direct
             // inputs are added before the curves: (1.75 + 1) * 10 * 17 + (4.25 + 2) * 20 * 19 =
             // 467.5 + 2375 = 2842.5.
             Case{ "aA", true, true, false, 1, -1 },
             Case{ "aA", false, true, false, 32.5f, -1 },
             Case{ "aA", false, false, false, 10, -1 },
             Case{ "aAC", false, false, false, 110, -1 },
             Case{ "aABD", false, true, false, 32.5f, 2112.5f },
             Case{ "abA", true, false, false, 1.75f, -1 },
             Case{ "abAB", false, true, false, 56.875f, 276.25f },
             Case{ "abABCD", true, false, false, 19.25f, 55.25f },
             Case{ "abABE", true, false, false, 110.5f, -1 },
             Case{ "abABE", false, false, true, 2842.5f, -1 },
         })
    {
        TestStage<TypeParam> test;
        const auto dual = juce::String (ports).contains ("b");
        // The right channel is the left one negated, so a kernel that mixes up the channels gives
        // the wrong sign.
        test.sources = { { { 0.5f, -0.5f }, { 0.25f, -0.25f }, {}, { 1, -1 }, { 2, -2 } } };
        // The supply level comes in on the right channel of the first input after the signal
        // inputs, which is the second pin for a stage with one input and the third for a stage
        // with two.
        test.sources[dual ? 2 : 1].right = 0.75f;
        // A marker that survives only if the kernel leaves the second output alone.
        test.outputs[1].sample.set (-1);

        auto stage = definitionOf (tubeStage, ports);
        stage.kernelOptionA = option;
        const auto design = chooseKernel (stage, { .acOnly = acOnly, .sag = sag });
        const auto name = kernelName (design);

        test.settle (design, false);
        EXPECT_NEAR (test.outputs[0].sample.left, left, 1e-3) << name;
        EXPECT_NEAR (test.outputs[0].sample.right, -left, 1e-3) << name;
        EXPECT_NEAR (test.outputs[1].sample.left, second, 1e-3) << name;

        test.settle (design, true);
        EXPECT_NEAR (test.outputs[0].sample.left, left, 1e-3) << name;
        // The right input is still the negated one, so equal outputs show that a mono kernel works
        // out the left channel and copies it.
        EXPECT_EQ (test.outputs[0].sample.right, test.outputs[0].sample.left) << name;
    }
}

TYPED_TEST (Kernels, SoundTheSameInBlocksAndSampleBySample)
{
    const auto play = [] (const char* ports, const KernelSettings& settings, bool mono, size_t blockLength)
    {
        // Each call starts with a fresh stage, so that no filter or curve memory passes from one
        // block length to the other.
        TestStage<TypeParam> test;
        polefilter_base fit;
        const auto turnTo = [&] (double hz)
        {
            // Three real poles and a zero at the origin give the filters a memory, which the plain
            // gains of TestStage lack. The crossfades started below make their coefficients move
            // as well while blocks are being played.
            fit.setFromPathResult (48000, { -6.28 * hz, -6.28 * 2 * hz, -6.28 * 20 * hz }, { 0 }, {}, {}, 0);
            for (auto* filter : { &test.nominal.pathInA_OutA, &test.nominal.pathInB_OutB, &test.nominal.pathOutA_OutC })
                filter->beginCrossfade (fit, 0.002);
        };
        test.nominal.slewLimiterA.configure (48000, 48000, false);

        // The outputs start at zero because both pins are recorded below, even for a stage that
        // drives just one.
        std::array<std::array<SamplePair, 32>, 2> in, out{};
        // Each wire pairs the sample a pin normally reads with the array that holds a whole block
        // of it. In a stage with one input the second wire carries the supply level, which
        // therefore changes from sample to sample.
        const std::array inputs{ BlockWire{ &test.sources[0], in[0].data() },
                                 BlockWire{ &test.sources[1], in[1].data() } };
        const std::array outputs{ BlockWire{ &test.outputs[0].sample, out[0].data() },
                                  BlockWire{ &test.outputs[1].sample, out[1].data() } };
        const auto routine =
            makeKernelRoutine (test.stage, chooseKernel (definitionOf (tubeStage, ports), settings), mono);

        std::vector<float> heard;
        for (size_t start = 0; start < 960; start += blockLength)
        {
            // Retunes at 0, 320 and 640, to 100, 420 and 740 Hz. The block length must divide 320,
            // or start would step over these places and the two ways of playing would change their
            // filters at different times.
            if (start % 320 == 0)
                turnTo (100.0 + (double) start);
            for (size_t i = 0; i < blockLength; ++i)
                for (size_t pin = 0; pin < 2; ++pin)
                    in[pin][i] = { std::sin (0.1f * (float) ((pin + 1) * (start + i))),
                                   std::sin (0.07f * (float) ((pin + 1) * (start + i))) };
            routine.runBlock ({ inputs, outputs }, (int) blockLength);
            // Stored sample by sample and then pin by pin, so the order doesn't depend on the
            // block length and the vectors can be compared directly.
            for (size_t i = 0; i < blockLength; ++i)
                for (const auto& pin : out)
                    heard.insert (heard.end(), { pin[i].left, pin[i].right });
        }
        return heard;
    };

    // The comparison is exact, without a tolerance: a block routine must do the same arithmetic in
    // the same order as the routine for one sample.
    for (const char* ports : { "aA", "aAC", "aABCD", "abAC", "abABCD", "abABE" })
        for (const auto& settings : { KernelSettings{}, KernelSettings{ .sag = true, .slew = true } })
            for (const bool mono : { true, false })
                EXPECT_EQ (play (ports, settings, mono, 32), play (ports, settings, mono, 1)) << ports << mono;
}

TYPED_TEST (Kernels, ClampClippersAndOpamps)
{
    TestStage<TypeParam> test;
    const auto output = [&] (int kind, float input)
    {
        test.sources[0] = { input, 0 };
        test.settle (chooseKernel (definitionOf (kind, "aA"), {}), true);
        return test.outputs[0].sample.left;
    };
    // The op-amp has no curve here, just the gain of 2, so 1.5 gives 3 and 2.5 would give 5 but
    // stops at 4.5.
    EXPECT_NEAR (output (opampStage, 1.5f), 3, 1e-5);
    EXPECT_EQ (output (opampStage, 2.5f), 4.5f);
    // The clamp must turn a NaN into a number. The stage is used again below, so the clipper's
    // results also show that the NaN doesn't stay in the first filter.
    EXPECT_EQ (output (opampStage, std::numeric_limits<float>::quiet_NaN()), -4.5f);
    // 0.1 * 2 * 10 = 2 from the curve, plus the 0.1 of the input itself. With -1 the sum is -21,
    // which ends at the lower limit.
    EXPECT_NEAR (output (clipperStage, 0.1f), 2.1f, 1e-5) << "the curve and the dry signal";
    EXPECT_EQ (output (clipperStage, -1), -4.5f);
}

TYPED_TEST (Kernels, FlushTinyValuesOfTheSecondInputOfTubes)
{
    TestStage<TypeParam> test;
    // Far above the smallest float, so 3 * 1e-20 wouldn't vanish through rounding. A zero on the
    // output means that the kernel flushed the input on purpose.
    test.sources[1].left = 1e-20f;
    test.run (chooseKernel (definitionOf (tubeStage, "abAB"), { .acOnly = true }), true);
    EXPECT_EQ (test.outputs[0].sample.left, 0.0f);
    test.run (chooseKernel (definitionOf (linearNetwork, "abAB"), {}), true);
    EXPECT_GT (test.outputs[0].sample.left, 0.0f);
}

TYPED_TEST (Kernels, ALimiterFollowsNoFasterThanItsSlewRate)
{
    slewRateLimiter<TypeParam> limiter;
    limiter.configure (48000, 48000, false); // a volt per sample
    EXPECT_TRUE (limiter.isActive());
    TypeParam last = 0, fastest = 0;
    for (int i = 0; i < 50; ++i)
    {
        // The target is 100 away and each sample may move by about 1, so 50 samples get near 50.
        // The bound of 40 leaves room for the lag of the low-pass.
        const auto now = limiter.processSample (100, 0);
        fastest = std::max (fastest, now - last);
        last = now;
    }
    EXPECT_GT (last, 40);
    EXPECT_LT (fastest, 1.2) << "the low-pass behind it rings a little";
    EXPECT_EQ (limiter.processSample (0, 1), 0) << "the channels are independent";

    // With the flag set, a rate given earlier stays and the 1 is ignored. With the flag false the
    // new value counts, and 0 switches the limiter off.
    limiter.configure (48000, 1, true);
    EXPECT_EQ (limiter.getSlewRate(), 48000) << "it was set before";
    limiter.configure (48000, 0, false);
    EXPECT_FALSE (limiter.isActive());
}

namespace
{
template <typename T>
void prepare (KernelStage<T>& stage)
{
    stage.outputTransformer.prepare (1, 1, 48000);
    // These two gains multiply to 1/8, the factor by which the expected feedback is divided in the
    // test below.
    stage.transformerGain = T (0.5);
    stage.feedbackGain = T (0.25);
    stage.postLowPass.sampleRate = 48000;
    stage.postLowPass.updateCoefficients();
    for (auto& channel : stage.speakerFilters)
        for (size_t i = 0; i < 4; ++i)
        {
            channel[i].type = "eq"; // flat
            channel[i].sampleRate = 48000;
            // All four filters together multiply by 2 * 3 * 4 * 5 = 120, the first two alone by 6,
            // so the output tells how many of them ran.
            channel[i].outputGainDb = decibels::fromGain (double (i + 2)); // 2, 3, 4 and 5 times
            channel[i].updateCoefficients();
        }
}
} // namespace

TYPED_TEST (Kernels, APowerStageSeesItsSpeakerWhereTheLoadIsPlaced)
{
    struct Case
    {
        LoadPlacement placement;
        bool fourFilters;
        double output, feedback; // gains of the speaker filters in either
    };
    // The transformer passes a first small step almost unchanged.
    for (const auto& [placement, four, output, feedback] : {
             // For ironTapLoad the feedback is taken ahead of the speaker filters, hence its gain
             // of 1. In the other placements it hears the speaker as the output does.
             Case{ LoadPlacement::ironLoad, true, 120, 120 },
             Case{ LoadPlacement::splitLoad, true, 120, 120 },
             Case{ LoadPlacement::loadIron, true, 120, 120 },
             Case{ LoadPlacement::ironTapLoad, true, 120, 1 },
             Case{ LoadPlacement::ironLoad, false, 6, 6 },
             Case{ LoadPlacement::splitLoad, false, 6, 6 },
             Case{ LoadPlacement::ironTapLoad, false, 6, 1 },
         })
        for (const auto mono : { true, false })
        {
            TestStage<TypeParam> test;
            prepare (test.stage);
            test.sources[0] = { 1e-3f, 2e-3f };
            // The two phases of the push-pull stage arrive on inputs 0 and 3, and the stage
            // amplifies input 3 minus input 0. That is 3e-3 on the left and nothing on the right.
            test.sources[3] = { 4e-3f, 2e-3f };
            const PushPullDesign design{ stageCurve::table, placement, four };
            for (int i = 0; i < 12; ++i) // until the tap of the feedback has settled
                test.run (design, mono);

            // This is 0.06, so four filters give 7.2 on the output and 0.9 on the feedback, and
            // two give 0.36 and 0.045.
            const double difference = 3e-3 * 2 * 10; // through the first filter and the curve
            EXPECT_NEAR (test.outputs[0].sample.left, difference * output, difference * output * 0.01)
                << kernelName (design);
            EXPECT_NEAR (test.outputs[1].sample.left, difference * feedback / 8, difference * feedback / 8 * 0.01)
                << kernelName (design);
            EXPECT_NEAR (test.outputs[0].sample.right, mono ? test.outputs[0].sample.left : 0, 1e-6)
                << "equal phases cancel";
        }
}

TYPED_TEST (Kernels, ATransformerPassesNoConstantLevelAndSaturates)
{
    irontransformer<TypeParam> transformer;
    transformer.prepare (1, 1, 48000);
    TypeParam v = 0;
    EXPECT_NEAR (transformer.processSample (1, 0), 1, 0.01);
    // Ten seconds at 48 kHz, long enough for a constant input to fade away.
    for (int i = 0; i < 480000; ++i)
        v = transformer.processSample (1, 0);
    EXPECT_NEAR (v, 0, 0.01);

    // The input stays at 1, so the full step below also shows that prepare clears the history: a
    // transformer that still remembered the level would give about 0.
    transformer.prepare (0, 1, 48000);
    EXPECT_NEAR (transformer.processSample (1, 0), 1, 0.01) << "an ideal core is still a transformer";
}

TYPED_TEST (Kernels, ANoiseGateMovesToItsOtherSwitchPosition)
{
    TestStage<TypeParam> test;
    // For a noise gate the sag path holds the filters of the other switch position. It gets 8
    // where the nominal path has 2, so the output shows how far the blend has gone.
    TestStage<TypeParam>::setGain (test.sag.pathInA_OutA, 8);
    test.stage.gateLowPass.setLowPass (48000, 100, 0.7);
    test.stage.gateBypassed = true;
    test.sources[0] = { 1, 5 };

    const auto gate = chooseKernel (definitionOf (diodeNoiseGate, "aA"), {});
    // After a single sample the low-pass has hardly moved, so the gate must still sound like the
    // nominal path: 1 * 2.
    test.run (gate, false);
    EXPECT_NEAR (test.outputs[0].sample.left, 2, 0.01);
    // A tenth of a second, which is many time constants of a 100 Hz low-pass.
    for (int i = 0; i < 4800; ++i)
        test.run (gate, false);
    EXPECT_NEAR (test.outputs[0].sample.left, 8, 0.01);
    EXPECT_NEAR (test.outputs[0].sample.right, 40, 0.05);
}

TYPED_TEST (Kernels, BothSidesOfANoiseGateOpenWithTheLouderOne)
{
    // Both ways round, so that a gate which listens to one fixed channel fails.
    for (const bool isLeftLouder : { true, false })
    {
        TestStage<TypeParam> test;
        TestStage<TypeParam>::setGain (test.sag.pathInA_OutA, 8);
        test.stage.gateLowPass.setLowPass (48000, 100, 0.7);
        test.sources[0] = { isLeftLouder ? 0.1f : 0.01f, isLeftLouder ? 0.01f : 0.1f }; // the curve makes 1 of 0.1

        const auto gate = chooseKernel (definitionOf (diodeNoiseGate, "aA"), {});
        for (int i = 0; i < 4800; ++i)
            test.run (gate, false);
        // Divided by its own input, since the quiet side must get the same gain of 8 as the loud
        // one although its own level is ten times lower.
        EXPECT_NEAR (test.outputs[0].sample.left / test.sources[0].left, 8, 0.01);
        EXPECT_NEAR (test.outputs[0].sample.right / test.sources[0].right, 8, 0.01);
    }
}

TYPED_TEST (Kernels, APhaserSweepsBothChannelsTogether)
{
    TestStage<TypeParam> test;
    test.stage.phaserBlock = std::make_unique<phaserWorkBlock<TypeParam>>();
    auto& block = *test.stage.phaserBlock;
    for (size_t i = 0; i < block.rows.size(); ++i)
        block.rows[i] = TypeParam (1 / (1 + i * 1e-3));
    // The table turns a sweep frequency into a position from 0.002 to 1. It is built before the
    // sweep range of 80 to 320 Hz is set.
    for (const double hz : { 10.0, 100.0, 1000.0, 5000.0 })
        block.positionTable.addPoint (hz, hz / 5000);
    block.positionTable.conditionAndBuild (tableLinear);
    block.setStageCount (40);
    block.restart (1, 48000);
    block.updatePhaserSweepRange (80, 320);
    block.setPhaserFeedback (20, TypeParam (0.3));

    for (const auto sine : { true, false })
    {
        double sum = 0;
        for (int i = 0; i < 48000; ++i)
        {
            // Both channels get the same signal, so they can differ only if each had a sweep of
            // its own.
            test.sources[0].set (std::sin (i * 0.1));
            test.run (PhaserDesign{ sine }, false);
            const auto& out = test.outputs[0].sample;
            ASSERT_LT (std::abs (out.left), 1.5) << "only the feedback makes it louder";
            ASSERT_EQ (out.left, out.right);
            sum += double (out.left) * out.left;
        }
        // The input alone has a sum of squares of about 24000, so this bound merely rules out a
        // silent output.
        EXPECT_GT (sum, 1000);
    }

    // No feedback makes it howl, and speeds and ranges that are no numbers don't lead out of the table.
    block.setPhaserFeedback (0, 5);
    block.setSpeed (std::numeric_limits<double>::quiet_NaN(), 48000);
    block.setSpeed (1e308, 48000);
    block.updatePhaserSweepRange (std::numeric_limits<double>::quiet_NaN(), 1e300);
    for (int i = 0; i < 100000; ++i)
        test.run (PhaserDesign{ true }, false);
    EXPECT_TRUE (std::isfinite (test.outputs[0].sample.left));
}
