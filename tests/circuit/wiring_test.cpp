/*
 * Checks how circuits are joined: by net names, by direct connections inside a TestModule, and by
 * the questions and changes that travel along those connections. Most tests wire a few Adders and
 * look at what arrives at the far end. The last two cover the test signals that can take the place
 * of a circuit's output.
 */
#include "circuit/moduleio.h"
#include "circuit/testmodule.h"

#include <gtest/gtest.h>

TEST (Wiring, FreshCircuitsAreSilentAndUnprepared)
{
    Adder<double> circuit (CircuitSetup{});
    EXPECT_EQ (circuit.sampleRate, -1.0);
    EXPECT_TRUE (circuit.isDouble);
    EXPECT_TRUE (circuit.isPinUnconnected (0, false));
    EXPECT_FALSE (circuit.isPinUnconnected (5, false)) << "a pin without a name isn't missing a cable";
    // Ones on the output beforehand prove that the zeros come from processStereo() and weren't
    // just left there.
    circuit.getOutputPin (0).sample = { 1, 1 };
    circuit.processStereo();
    EXPECT_EQ (circuit.getOutputPin (0).sample.left, 0);
    EXPECT_EQ (circuit.getOutputPin (0).sample.right, 0);
}

TEST (Wiring, NetNamesGoToTheFirstPinOfThatName)
{
    Adder<float> circuit (CircuitSetup{});
    EXPECT_TRUE (circuit.setPinNetName ("Side", "a"));
    EXPECT_EQ (circuit.getOutputNetName (1), "a") << "output 1 comes before input 2";
    EXPECT_EQ (circuit.getInputNetName (2), "");
    EXPECT_TRUE (circuit.setPinNetName ("Extra", "b"));
    EXPECT_EQ (circuit.getOutputNetName (2), "b");
    // Pin names are compared with their case, so "extra" isn't "Extra".
    EXPECT_FALSE (circuit.setPinNetName ("extra", "c"));
}

TEST (Wiring, OneNetFeedsEveryInputOnIt)
{
    Adder<float> from (CircuitSetup{}), to (CircuitSetup{});
    to.setPinNetName ("InA", "net");
    to.setPinNetName ("InB", "net");
    // A single call joins every input whose net has this name, here InA and InB, so the output
    // counts two consumers.
    to.connectInput (from.getOutputPin (0), "net");
    EXPECT_EQ (from.getOutputPin (0).consumers.size(), 2u);

    from.getOutputPin (0).sample = { 0.25f, -1 };
    to.processStereo();
    // The same sample arrives twice and is added: 0.25 + 0.25 on the left, -1 - 1 on the right.
    EXPECT_EQ (to.getOutputPin (0).sample.left, 0.5f);
    EXPECT_EQ (to.getOutputPin (0).sample.right, -2.0f);

    II_circuit* source = nullptr;
    juce::String pinName;
    EXPECT_TRUE (to.getInputSource (1, source, pinName));
    EXPECT_EQ (source, &from);
    EXPECT_EQ (pinName, "Out");
    EXPECT_FALSE (to.getInputSource (2, source, pinName));
    EXPECT_TRUE (to.isPinConnected ("InB"));
    EXPECT_FALSE (to.isPinConnected ("Extra"));
}

TEST (Wiring, RunOrderIsCollectedFromTheOutputBackwards)
{
    TestModule module;
    auto& input = module.add<moduleinput<float>> ("moduleinput");
    auto& a = module.add<Adder<float>>();
    auto& b = module.add<Adder<float>>();
    module.connect (input, "MODULEINPUT", a, "InA");
    module.connect (a, "Out", b, "InA");
    module.connect (input, "MODULEINPUT", b, "InB");

    std::vector<II_circuit*> workList;
    // The module input feeds both a and b, yet only a goes into the list. The false tells that
    // something was added; asking a afterwards adds nothing and gives true.
    EXPECT_FALSE (b.collectUpstreamCircuits (workList));
    EXPECT_EQ (workList, std::vector<II_circuit*>{ &a });
    EXPECT_TRUE (a.orderMark);
    EXPECT_TRUE (a.collectUpstreamCircuits (workList)) << "only the module input is left";
    EXPECT_EQ (workList.size(), 1u);
}

TEST (Wiring, ImpedanceIsAskedBackToTheModuleInput)
{
    TestModule module;
    auto& input = module.add<moduleinput<float>> ("moduleinput third");
    auto& a = module.add<Adder<double>>();
    auto& b = module.add<Adder<float>>();
    module.connect (input, "MODULEINPUT", a, "InA");
    module.connect (a, "Out", b, "InA");
    // The question goes from b through a to the module input, and passes an Adder<double> between
    // two of float.
    EXPECT_EQ (double (b.getOutputProperty (0, "OUTZ")), 25000.0);
    EXPECT_TRUE (b.getOutputProperty (0, "V").isVoid());
    EXPECT_TRUE (b.getOutputPropertyByPinName ("Nowhere", "outz").isVoid());
}

TEST (Wiring, QuestionsAndNewsEndInAFeedbackLoop)
{
    TestModule module;
    auto& a = module.add<Adder<float>>();
    auto& b = module.add<Adder<float>>();
    module.connect (a, "Out", b, "InA");
    module.connect (b, "Out", a, "InA");

    // Each circuit is the other's source, so the question comes back to a and has to end there
    // with a void answer instead of going round forever.
    EXPECT_TRUE (a.getOutputProperty (0, "outz").isVoid());
    a.parameterChanged ("<meta>", "outz");
    EXPECT_EQ (b.changes.size(), 1);
    EXPECT_EQ (a.changes.size(), 2) << "the change itself, and its echo from the loop";
}

TEST (Wiring, SweepsReachHalfTheRateAndStartAgain)
{
    TestSignal test;
    // A sweep without length leaves the signal switched off.
    test.startSweep (0.5, 0, 100, 48000);
    EXPECT_FALSE (test.isEnabled());

    constexpr int length = 4800;
    test.startSweep (0.5, length, 100, 48000);
    std::vector<double> first, second;
    for (int i = 0; i < length; ++i)
        first.push_back (test.nextSweepSample());
    for (int i = 0; i < length; ++i)
        second.push_back (test.nextSweepSample());
    // After 4800 samples the sweep begins again at its first phase, so both passes agree to the
    // last bit.
    EXPECT_EQ (first, second);
    EXPECT_NEAR (first[1], 0.5 * std::sin (100 * 2 * 3.14159265358979 / 48000), 1e-12);
    EXPECT_LT (first[length - 1] * first[length - 2], 0) << "near half the rate every sample changes its sign";
}

TEST (Wiring, TestBuffersReplaceTheChosenOutput)
{
    TestModule module;
    auto& circuit = module.add<Adder<float>>();
    module.prepareAll (48000);
    const std::vector<double> samples = { 0.5, -0.25 };
    circuit.setTestOutput (2);
    // The samples are multiplied by the last argument: 0.5 becomes 1 and -0.25 becomes -0.5.
    // Behind the end of the buffer comes silence.
    circuit.configureTestBuffer (2, samples, 2);
    for (const float expected : { 1.0f, -0.5f, 0.0f })
    {
        circuit.processWithTestBuffer();
        EXPECT_EQ (circuit.getOutputPin (2).sample.left, expected);
        EXPECT_EQ (circuit.getOutputPin (2).sample.right, expected);
    }
    // The third run counts too, although the buffer had ended.
    EXPECT_EQ (circuit.calls, 3);
}
