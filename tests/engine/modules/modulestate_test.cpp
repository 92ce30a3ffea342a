/*
 * Checks what a module takes from its default preset and from a saved state, and what it hands
 * back when it is saved. Most cases load a module, change it, pass its state tree or block of
 * circuit states to a second load() and look at the circuits there. A value in the saved state
 * goes before the default preset, and the preset before the circuit's own default. ValueTrees
 * share their data when they are copied, so trees that are used again go in through createCopy().
 */
#include "engine/modules/moduleworld.h"
#include "storage/sharedfolder.h"
#include <gtest/gtest.h>

struct ModuleState : testing::Test, ModuleWorld
{
    // The shape in which a preset and a saved state keep a circuit. The suid ties it to the
    // circuit with that number in the network, so 2 is the one in the middle of wire().
    static juce::ValueTree circuitTree (int suid, double gain)
    {
        return { "circuit", { { "circuitname", "test" }, { "suid", suid }, { "fGain", gain } } };
    }

    // Names no circuit, so it suits wire(), which has just one test circuit.
    double gainOf (jcModule& module) const { return module.getCircuitParameter ("fGain"); }
};

TEST_F (ModuleState, EditsOfACircuitThatOnlyTheDefaultPresetKnowsAreKept)
{
    defaultPreset = { "module", {}, { circuitTree (2, 3.0) } };
    const auto module = load (wire(), juce::ValueTree ("module"));
    EXPECT_EQ (gainOf (*module), 3.0);

    // GAIN2 is the name that network() gives to fGain of circuit 2.
    module->setParameter ("GAIN2", 5.0);
    // The state that was loaded had no entry for this circuit, so saving has to add one, or the
    // edit would be lost.
    EXPECT_EQ (gainOf (*load (wire(), module->getStateTree ({}))), 5.0);
    // The preset tree is shared with the archive. An edit written straight into it would turn up
    // here as 5.
    EXPECT_EQ (gainOf (*load (wire(), juce::ValueTree ("module"))), 3.0) << "the default preset stays as it is";
    EXPECT_EQ (gainOf (*load (wire(), { "module", {}, { circuitTree (2, 4.0) } })), 4.0);
}

TEST_F (ModuleState, ARigGoesOnWithoutAStageThatCameLater)
{
    defaultPreset = { "module", {}, { circuitTree (2, 3.0), circuitTree (3, 5.0) } };
    // The flags go to circuit 3 alone. The state is copied because several loads use the same
    // tree.
    const auto loadWith = [&] (const char* flags, const juce::ValueTree& state)
    {
        return load (network ({ "moduleinput:MODULEINPUT=in", "test:InA=in Out=a",
                                "test," + juce::String (flags) + ":InA=a Out=out", "moduleoutput:MODULEOUTPUT=out" }),
                     state.createCopy());
    };
    // Knows circuit 2 but not 3, like a rig that was saved before the third circuit existed.
    const juce::ValueTree saved ("module", {}, { circuitTree (2, 4.0) });
    const auto old = loadWith ("bCameLater='1'", saved);
    // The circuit keeps its declared gain of 1, which lets the sound pass unchanged, and not the 5
    // of the preset.
    EXPECT_EQ (circuit (*old, 3).gain, 1);
    // Saving must not turn the missing stage into one that takes the preset's 5 on the next load.
    EXPECT_EQ (circuit (*loadWith ("bCameLater='1'", old->getStateTree ({})), 3).gain, 1)
        << "and when it is saved again";
    EXPECT_EQ (circuit (*loadWith ("", saved), 3).gain, 5) << "any other stage starts as the module does";
    EXPECT_EQ (circuit (*loadWith ("bCameLater='1'", juce::ValueTree ("module")), 3).gain, 5) << "nothing was saved";
}

TEST_F (ModuleState, CarriesMapsNameAndPictures)
{
    const juce::ValueTree state (
        "module", { { "cb_a", "oak.jpg" }, { "ck_a", "knob.png" }, { "CB_b", "oak.jpg" } },
        { { "midimap", {}, { { "one", { { "bIsCC", true }, { "iWhichNoteOrCC", 7 }, { "param_map", "GAIN2" } } } } } });
    const auto module = load (wire(), state.createCopy());

    const auto named = module->getStateTree ("Crunch");
    EXPECT_EQ (named.getChildWithName ("midimap").getChild (0)["iWhichNoteOrCC"], juce::var (7));
    // A map that the state didn't have isn't made up on saving.
    EXPECT_FALSE (named.getChildWithName ("automationmap").isValid());
    // The name given in the call before is remembered; an empty one doesn't erase it.
    EXPECT_EQ (module->getStateTree ({})["MODULE_FRIENDLY_NAME"], juce::var ("Crunch"));
    // Two properties name oak.jpg, but it is listed once. The picture under ck_a isn't part of
    // this list.
    EXPECT_EQ (module->getCustomImageNames(), juce::StringArray ("oak.jpg"));

    module->removeStatePropertiesMatching ("cb_*");
    EXPECT_TRUE (module->getCustomImageNames().isEmpty());
    EXPECT_EQ (module->getParameter ("ck_a"), juce::var ("knob.png"));
}

TEST_F (ModuleState, CircuitStatesSurviveAndDamagedOnesDoNoHarm)
{
    const auto module = load (wire());
    auto& source = circuit (*module, 2);
    source.keepsState = true;

    juce::MemoryBlock saved;
    module->saveCircuitStates (saved);
    // The circuit says that it keeps a state, but the state is empty, so nothing is written, not
    // even a header.
    EXPECT_TRUE (saved.isEmpty());

    source.state = juce::MemoryBlock ("profile", 7);
    module->saveCircuitStates (saved);
    // Eight bytes of header and the seven of "profile". Asserted, as the damaged blocks below are
    // cut from these 15 bytes.
    ASSERT_EQ (saved.getSize(), 15u);
    // The new circuit has keepsState off, so a state is handed over on loading without asking for
    // it.
    EXPECT_EQ (circuit (*load (wire(), {}, saved), 2).state, source.state);

    // Cuts the saved block to a size, writes another length into its header and returns how many
    // bytes reached the circuit. The length lies in bytes 4 to 7, so it can be written only if the
    // block has at least 8.
    const auto damaged = [&] (size_t size, int length)
    {
        auto block = saved;
        block.setSize (size);
        if (size >= 8)
            block.copyFrom (&length, 4, 4);
        return circuit (*load (wire(), {}, block), 2).state.getSize();
    };
    // One byte short: the header promises 7, but only 6 follow it.
    EXPECT_EQ (damaged (14, 7), 0u);
    // Not even the header is complete.
    EXPECT_EQ (damaged (7, 7), 0u);
    EXPECT_EQ (damaged (15, -1), 0u);
    // The largest 32-bit int, to which the 8 of the header can't be added without overflow.
    EXPECT_EQ (damaged (15, 0x7fffffff), 0u);

    const auto row = network (
        { "moduleinput:MODULEINPUT=in", "test:InA=in Out=a", "test:InA=a Out=out", "moduleoutput:MODULEOUTPUT=out" });
    const auto several = load (row);
    for (const int i : { 2, 3 })
    {
        circuit (*several, i).keepsState = true;
        // Gives "pr" to circuit 2 and "pro" to circuit 3, so states that were swapped or read from
        // the wrong place would differ.
        circuit (*several, i).state = juce::MemoryBlock ("profile", (size_t) i);
    }
    several->saveCircuitStates (saved);
    for (const int i : { 2, 3 })
        EXPECT_EQ (circuit (*load (row, {}, saved), i).state, circuit (*several, i).state) << i;
}

TEST_F (ModuleState, NeighbourValuesAreKeptOnceEach)
{
    const auto module = load (wire());
    module->setModuleMeta ("SpeakerImpedanceGen2", "8");
    // The same name in other letters replaces the value and doesn't add a second one.
    module->setModuleMeta ("speakerimpedancegen2", "16");
    module->subscribeModuleMeta ("SpeakerImpedanceGen2");
    module->subscribeModuleMeta ("speakerimpedancegen2");

    EXPECT_EQ (module->getModuleMeta ("SpeakerImpedanceGen2"), juce::var ("16"));
    EXPECT_EQ (module->getMetaSubscriptions().size(), 1);
    // One message for each value that was set; they stay queued because nothing here delivers
    // them. Asserted since the next line reads the second.
    ASSERT_EQ (host.messages.size(), 2u);
    EXPECT_EQ (host.messages[1].name, "modulemetachanged");
}

TEST_F (ModuleState, SavesItselfInTheFolderOfItsKindUnderAPlainName)
{
    // Has to be set before load(), which writes it into the module's meta.xml. The first word
    // becomes the folder's name below.
    name = "Profile Player";
    const auto module = load (wire());
    // The shared folder belongs to the whole program, so it is put back at the end. The checks in
    // between are EXPECT and not ASSERT, because an ASSERT would leave before that.
    const auto others = getSharedFolder();
    setSharedFolder ({});
    EXPECT_FALSE (module->createFolderModule ("Mine"));

    // Only picks an unused path. Nothing exists there until createDirectory(), which is what the
    // next check relies on.
    const auto data = juce::File::createTempFile ("");
    setSharedFolder (data);
    EXPECT_FALSE (module->createFolderModule ("Mine")) << "its disk is away";
    data.createDirectory();
    EXPECT_FALSE (module->createFolderModule ("Mine")) << "and this is the place for it";
    data.getChildFile ("modules").createDirectory();
    EXPECT_TRUE (module->createFolderModule ("Mine"));
    EXPECT_EQ (host.savedPreset.getParentDirectory().getFileName(), "Profile");
    // The host just notes the path, so this shows where the module would be saved without a file
    // being read.
    EXPECT_EQ (host.savedPreset.getFileName(), "Mine.k4module");
    EXPECT_TRUE (module->createFolderModule ("../Mine"));
    EXPECT_EQ (host.savedPreset.getParentDirectory().getFileName(), "Profile") << "no name leads elsewhere";
    setSharedFolder (others);
    data.deleteRecursively();
}
