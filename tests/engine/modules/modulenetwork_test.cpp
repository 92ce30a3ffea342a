/*
 * Loads modules from circuit networks written as text and checks the circuits that come out, the
 * complaints about faulty networks and the sound that passes through. The helpers of ModuleWorld
 * build the text, load it and collect what the module reports. The later tests go from the
 * structure to its effects: a module without an output, its role in a split, and the order in
 * which connected circuits read each other.
 */
#include "engine/modules/moduleworld.h"
#include <gtest/gtest.h>

struct ModuleNetwork : testing::Test, ModuleWorld
{
};

TEST_F (ModuleNetwork, BuildsCircuitsWithTheirFlagsPinsAndMaps)
{
    // The first circuit doesn't mention bIsSaggy and is saggy all the same, so that flag is on
    // unless it is set to 0, whereas the others are off by default. The element called other is
    // skipped.
    const auto module =
        load ("<circuitnetwork><other stockname='nonsense'/>"
              "<circuit SUID='4' stockname='test' bIs64bit='1' bIsOversampled='1' iPostLp_kHz='8' x='3' "
              "y='-2'><NodeMap InA='a' Out='b'/><ParameterMap isyncindex='SYNC'/>"
              "<parametertransformation fGain='x*2'/></circuit>"
              "<circuit SUID='5' stockname='test' bIsSaggy='0'/></circuitnetwork>");

    ASSERT_EQ (module->getCircuits().size(), 2u);
    auto& first = *module->getCircuits()[0];
    EXPECT_TRUE (first.isDouble && first.oversampled && first.saggy && first.usesTempo);
    EXPECT_EQ (first.postLowPassKHz, 8);
    EXPECT_EQ (first.getSchematicPosition().y, -2.0f);
    EXPECT_EQ (first.getInputNetName (0), "a");
    // Only isyncindex is mapped in the text, yet fTempo has a mapping too.
    EXPECT_EQ (first.getMappedName ("fTempo"), "TEMPO");
    // The x in the formula is the parameter's own value and not the circuit's position, which
    // would give 6.
    EXPECT_EQ ((double) first.getParameter ("fGain"), 2.0);
    auto& second = *module->getCircuits()[1];
    EXPECT_FALSE (second.isDouble || second.saggy || second.usesTempo);
    EXPECT_EQ (module->getMetaAttribute ("colour"), "red");
}

TEST_F (ModuleNetwork, ReportsWhatIsWrongWithAnArchive)
{
    const auto io = wire();
    const struct
    {
        juce::String network, complaint;
        // Circuits with the same SUID are reported but two remain, whereas a single unknown name
        // leaves none, not even the known ones beside it. Test counts as unknown because names are
        // compared with their capitals here.
        size_t circuitsLeft;
    } cases[] = {
        { "", "Wire: Error loading circuitnetwork.xml: ", 0 },
        { "<CircuitNetwork><circuit SUID='1' stockname='test'/></CircuitNetwork>", "Wire: The module has no circuits!",
          0 },
        { io.replace ("SUID='2'", "SUID='1'"), "Wire: The module has circuits with non-unique SUIDs", 2 },
        { network ({ "moduleinput", "Test", "moduleoutput", "fuzz" }),
          "Wire: Failed to load module 'Wire' because it refers to circuit(s): Test, fuzz not available in this "
          "program.",
          0 },
    };
    for (auto& c : cases)
    {
        // The complaints pile up over loads, so they are cleared to count those of this case
        // alone.
        complaints.clear();
        const auto module = load (c.network);
        // Stops the test if there is no complaint, as the next line reads the first one.
        ASSERT_EQ (complaints.size(), 1) << c.network;
        EXPECT_TRUE (complaints[0].startsWith (c.complaint)) << complaints[0];
        EXPECT_EQ (module->getCircuits().size(), c.circuitsLeft);
    }
}

TEST_F (ModuleNetwork, AModuleWithoutInputOrOutputIsDisabledForGoodAndPassesTheSound)
{
    const auto module = load (network ({ "moduleinput:MODULEINPUT=a", "test:InA=a" }));
    EXPECT_EQ (host.notices[0], "The module Wire is broken or incompatible and will be permanently disabled.");

    // The network has no moduleoutput. Enabling the module afterwards has no effect, and the input
    // comes out unchanged.
    module->setEnabled (true);
    EXPECT_FALSE (module->isEnabled());
    EXPECT_EQ (play (*module, { 0.5f, 0.25f }), (std::vector<float>{ 0.5f, 0.25f }));
}

TEST_F (ModuleNetwork, KnowsItsPlaceInASplit)
{
    const struct
    {
        juce::String name;
        juce::StringArray inputs;
        // The number of inputs alone doesn't settle the role: Vocoder and Split [2] both have two
        // and get 0 and 3.
        int role;
        bool takesChainInput;
    } cases[] = {
        { "Amp", { "moduleinput" }, 0, false },
        { "Vocoder", { "moduleinput", "moduleinput chaininput" }, 0, true },
        { "Merge", { "moduleinput", "moduleinput secondary", "moduleinput third" }, 7, false },
        { "Split [2]", { "moduleinput", "moduleinput secondary" }, 3, false },
        { "Split [1] [4]", { "moduleinput" }, 5, false },
    };
    for (auto& c : cases)
    {
        // load takes the module's name from this member, so it has to be set first.
        name = c.name;
        // A copy, because the number of inputs is compared below without the output added here.
        auto circuits = c.inputs;
        circuits.add ("moduleoutput");
        const auto module = load (network (circuits));
        EXPECT_EQ (module->getSplitRole(), c.role) << c.name;
        EXPECT_EQ (module->takesChainInput(), c.takesChainInput) << c.name;
        EXPECT_EQ (module->getInputCount(), c.inputs.size()) << c.name;
    }
}

TEST_F (ModuleNetwork, WhereBranchesMeetTheLongerOneIsASampleLate)
{
    // A feeds B and C, and C adds A and B.
    const auto branches = load (network ({ "moduleinput:MODULEINPUT=in", "test:InA=in Out=a", "test:InA=a Out=b",
                                           "test:InA=a InB=b Out=c", "moduleoutput:MODULEOUTPUT=c" }));
    // C adds the present A to the B of one sample before. At sample 0 that is 1 + 0, at sample 1
    // it is 0 + 1, and then both are silent.
    EXPECT_EQ (play (*branches, { 1, 0, 0 }), (std::vector<float>{ 1, 1, 0 }));

    // A loop reads itself as it was.
    const auto loop =
        load (network ({ "moduleinput:MODULEINPUT=in", "test:InA=in InB=a Out=a", "moduleoutput:MODULEOUTPUT=a" }));
    // The circuit adds its own last output to the input: 0.5 + 0, then 0 + 0.5, then 0.5 + 0.5.
    EXPECT_EQ (play (*loop, { 0.5f, 0, 0.5f }), (std::vector<float>{ 0.5f, 0.5f, 1 }));
}
