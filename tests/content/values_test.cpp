// What no part can be, and what is no number: the amplifier plays on.

#include "content/listener.h"
#include "engine/modules/modulecatalogue.h"
#include "engine/modules/offlinehost.h"
#include "engine/modules/stereobuffer.h"
#include "messagecollector.h"
#include "spice/pottapers.h"

#include <limits>

namespace
{
// Plays one catalogue module at a time through an OfflineHost. googletest builds a new fixture for
// each test, so each starts with a freshly opened Jackdaw 15.
class ComponentValues : public testing::Test
{
protected:
    ComponentValues()
    {
        setSharedFolder (dataFolder);
        registerEveryCircuitType();
        // The scan has to come before open, which looks the module up by name in the catalogue.
        scanModuleCatalogue();
        host.sampleRate = (float) rate;
        open ("Jackdaw 15");
    }

    // Replaces the module, so circuits and parameter trees found before belong to the old one;
    // call find again afterwards.
    void open (const juce::String& name)
    {
        const auto* entry = moduleCatalogue::getInstance().findByName (name);
        module = std::make_unique<jcModule> (
            host, moduleCatalogue::getInstance().openModuleArchive (entry->uuid, nullptr), juce::ValueTree(),
            juce::MemoryBlock(), entry->uuid, entry->resamplePreference, 0, false);
        module->reprepare();
    }

    II_circuit& find (const juce::String& type)
    {
        for (auto* circuit : module->getCircuits())
            if (circuit->getTypeName() == type)
                return *circuit;
        throw std::runtime_error ("no such circuit");
    }

    /** In decibels, when the supply has settled. */
    double listen()
    {
        auto samples = playSine (220, 1, rate, 0.1);
        for (size_t i = 0; i < samples.size(); i += 64)
        {
            stereobuffer block;
            // The block only refers to the samples, so the module writes its output over the
            // input, where the measurement below reads it.
            block.left.referTo (samples.data() + i, 64);
            block.channelsInUse = 1;
            module->processBlock (block, nullptr, nullptr, nullptr, nullptr, 64, 1, true);
        }
        // The first half is left out as settling time. The added 1e-6 keeps silence from becoming
        // the logarithm of zero: at 20 dB per decade it reads -120, below the -100 that the test
        // of the broken loop asks for.
        return toDb (measureTone (std::span (samples).last (samples.size() / 2), 220, rate) + 1e-6);
    }

    // Declared before the module that is built with it, and therefore destroyed after it.
    OfflineHost host;
    std::unique_ptr<jcModule> module;
    const MessageCollector heard;
};
} // namespace

TEST_F (ComponentValues, APresetWithImpossiblePartsPlaysAtOnce)
{
    const auto before = listen();
    const struct
    {
        const char *circuit, *parameter;
        double value;
    } cases[]{
        { "tubecircuit_standard_15", "R1", 1e-12 }, // for which the simulator would never end
        { "tubecircuit_standard_15", "R6", 0 },
        { "tubecircuit_standard_09", "R3", 1e15 },
        { "standard_powerstage_02b", "TRANNY_IMPEDANCE_OHM", 0 },
        { "standard_powerstage_02b", "fFeedbackGain", 1e300 },
        { "moduleinput", "fCircuitGainAdjustDB", 1000 },
    };
    for (const auto& [circuit, parameter, value] : cases)
    {
        // A juce::ValueTree is a handle to shared data, so writing through this copy changes the
        // tree that it was copied from.
        auto stored = find (circuit).getParameterTree();
        const auto old = stored[parameter];
        // setProperty would add an unknown name without complaint, and the case would then test
        // nothing.
        ASSERT_FALSE (old.isVoid()) << parameter;
        stored.setProperty (parameter, value, nullptr);
        module->prepare (true, true);
        EXPECT_TRUE (std::isfinite (listen())) << parameter;
        // Putting the old value back keeps the cases apart, and the level must return to within
        // 0.1 dB, so no bad state may outlive the bad part.
        stored.setProperty (parameter, old, nullptr);
        module->prepare (true, true);
        EXPECT_NEAR (listen(), before, 0.1) << parameter;
    }
    for (const auto& notice : heard.texts)
        EXPECT_FALSE (notice.contains ("could not be analysed")) << notice;
}

TEST_F (ComponentValues, PartsThatNoFilterFitsLeaveNothingBehind)
{
    open ("Veloria");
    const auto before = listen();
    auto parts = find ("veloria_output").getParameterTree();
    // A deep copy, because a second handle would change along with the parts.
    const auto old = parts.createCopy();
    for (const auto* resistor : { "R4", "R6" })
        parts.setProperty (resistor, 0.0, nullptr);
    module->prepare (true, true);
    // The level is of no interest here; the run only gives the impossible parts a chance to leave
    // something behind.
    listen();
    parts.copyPropertiesFrom (old, nullptr);
    module->prepare (true, true);
    EXPECT_NEAR (listen(), before, 0.1);
}

/** Whatever a preset asks for, the echo behind it must not ring with it for minutes. */
TEST_F (ComponentValues, NoGainIsEndless)
{
    for (const auto& [name, control, value] : { std::tuple{ "Brickyard", "LEVEL", 90000.0 },
                                                { "Lantern", "MAKEUP", 1e9 },
                                                { "Candlewick", "DEPTH", -1e30 } })
    {
        Player player (RenderOptions::Source::module, name, rate, { { control, value } });
        EXPECT_LE (measurePeak (player.play (playSine (220, 0.2, rate, 0.2))), 1000) << name;
    }
}

TEST_F (ComponentValues, ALoopThatWentWrongStartsAfresh)
{
    const auto before = listen();
    find ("standard_powerstage_02b").getOutputPin (1).sample.set (std::numeric_limits<double>::quiet_NaN());
    // A comparison with NaN is false, so this passes only if the output is truly quiet and not
    // itself NaN.
    EXPECT_LT (listen(), -100) << "until the parameter thread gets to it";
    module->deliverSwitchNews();
    EXPECT_NEAR (listen(), before, 0.1);
}

/** Two resistors divide the signal, the lower one a pot with a capacitor beside it. */
TEST (Rendering, TakesPartsInOhmsAndFarads)
{
    const juce::TemporaryFile file (".xml");
    // The circuit's own values replace the sheet's defaults: R1 becomes 30k and the pot gets taper
    // 7. At position 1 the gain is 10k / (30k + 10k) = 0.25. At 1 kHz the 100 pF are about 1.6
    // megohms and do not show.
    ASSERT_TRUE (file.getFile().replaceWithText (R"(<circuitnetwork>
<sheet stockname="divider">
kind     linearNetwork
inputs   InA
outputs  OutA
[values]
R1            10k
C1            100p
RPOT          10k  taper 1
POSITION_RPOT 1
[circuit]
VA InA 0 0 AC 1 0
R1 InA OutA {R1}
C1 OutA 0 {C1}
R1.XU1 0 OutA {RPOT*POSITION_RPOT}
</sheet>
<circuit SUID="1" stockname="moduleinput"><nodemap MODULEINPUT="in"/></circuit>
<circuit SUID="2" stockname="divider"><nodemap InA="in" OutA="out"/><values R1="30000" RPOT="10000 taper 7"/></circuit>
<circuit SUID="3" stockname="moduleoutput"><nodemap MODULEOUTPUT="out"/></circuit>
</circuitnetwork>)"));

    Player player (RenderOptions::Source::network, file.getFile().getFullPathName(), rate);
    const auto listen = [&] { return measure (player, 1000, 0.1).first / 0.1; };
    EXPECT_NEAR (listen(), 0.25, 0.001);
    const double half = getPotTaper (7).evaluate (0.5);
    // The changes add up, as one player takes them all. At half position the gain is 10k * half /
    // (30k + 10k * half), or half / (3 + half); a pot of 20k turns the 3 into 1.5, and R1 of 4.8k
    // makes it 4.8 / 20 = 0.24. Last, 1e-4 F are about 1.6 ohms at 1 kHz, which leaves less than
    // 0.001.
    for (const auto& [name, value, gain] : { std::tuple{ "POSITION_RPOT", "0.5", half / (3 + half) },
                                             { "RPOT", "2e4", half / (1.5 + half) },
                                             { "R1", "4.8e3", half / (0.24 + half) },
                                             { "C1", "1e-4", 0 } })
    {
        // The number before the colon is the SUID of the circuit in the file, here the divider.
        player.choose ("2:" + juce::String (name), value);
        EXPECT_NEAR (listen(), gain, 0.001) << name;
    }
    // Suffixes belong to the sheet: 10k is read there, but 47k is refused here.
    for (const auto* nothing : { "0", "-47000", "47k", "much" })
        EXPECT_THROW (player.choose ("2:R1", nothing), RenderError) << nothing;
}
