/*
 * Checks that circuits which convolve with an impulse start to do so when the impulse is chosen on
 * a module that is already loaded. The fixture points the shared folder at a temporary one with
 * small impulse files, and the test plays a click before and after the choice. The impulse delays
 * by one sample, so its effect shows in where the click comes out.
 */
#include "engine/modules/moduleworld.h"
#include "models/cabinet/convolutioncircuits.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>
#include <juce_audio_formats/juce_audio_formats.h>

/** A module with a cabinet circuit, whose impulse is a single sample, one sample late. */
struct ModuleCabinet : testing::Test, ModuleWorld
{
    ModuleCabinet()
    {
        // The registry outlives the fixture, so the circuits are registered only if an earlier
        // test hasn't done it.
        if (circuitTypeRegistry::getInstance().find ("composite_convolution") == nullptr)
            registerConvolutionCircuits (circuitTypeRegistry::getInstance());

        setSharedFolder (folder);
        const auto library = folder.getChildFile ("composite ir");
        writeImpulse (folder.getChildFile ("late.wav"));
        writeImpulse (library.getChildFile ("cabs/Late/0.wav"));
        library.getChildFile ("mikes/Near").createDirectory();
    }

    ~ModuleCabinet() override
    {
        // The former folder is set again before the temporary one is deleted, so that the shared
        // folder never names a deleted one.
        setSharedFolder (previousFolder);
        folder.deleteRecursively();
    }

    static void writeImpulse (const juce::File& file)
    {
        file.getParentDirectory().createDirectory();
        const float samples[2] = { 0, 1 };
        const float* const channels[] = { samples };
        // The writer takes over the released stream and closes the file when it is destroyed at
        // the end of this function.
        std::unique_ptr<juce::AudioFormatWriter> writer (
            juce::WavAudioFormat().createWriterFor (file.createOutputStream().release(), 44100, 1, 32, {}, 0));
        writer->writeFromFloatArrays (channels, 1, 2);
    }

    // Initialised before the constructor's body runs, and so before setSharedFolder replaces the
    // value it keeps.
    const juce::File previousFolder = getSharedFolder();
    const juce::File folder = juce::File::createTempFile ("cabinets");
};

TEST_F (ModuleCabinet, SoundsAsSoonAsItsImpulseIsChosen)
{
    const struct
    {
        juce::String type;
        std::vector<std::pair<const char*, juce::var>> choices;
    } cases[] = {
        { "composite_convolution", { { "iUsesHead", 1 }, { "cFileName", "late.wav" } } },
        { "convolution_circuit", { { "cFileName", "late.wav" } } },
        { "convolution_circuit_ext", { { "mike_inches", 0 }, { "mike_name", "Near" }, { "cab_name", "Late" } } },
    };

    for (const auto& c : cases)
    {
        const auto module = load (
            network ({ "moduleinput:MODULEINPUT=in", c.type + ":In=in Out=out", "moduleoutput:MODULEOUTPUT=out" }));
        std::vector<float> impulse (2000);
        impulse[1500] = 1;
        EXPECT_NEAR (play (*module, impulse)[1500], 1, 1e-5) << c.type;

        // Circuit 1 is the one between the module's input and output, as circuits keep the order
        // of the network.
        for (const auto& [parameter, value] : c.choices)
            module->getCircuits()[1]->setParameter (parameter, value, true);

        const auto output = play (*module, impulse);
        // Before the choice the click passes unchanged at sample 1500. Afterwards that sample is
        // silent and the click is at 1501, where only a small level is asked for because the
        // circuits may scale it.
        EXPECT_NEAR (output[1500], 0, 1e-6) << c.type;
        EXPECT_GT (output[1501], 1e-4) << c.type;
    }
}
