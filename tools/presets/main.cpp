// Builds the presets of a bank from its description, with the engine itself: what it writes is what it would have
// saved.

#include "common/atomicfile.h"
#include "engine/core/audioprocessor.h"
#include "engine/modules/modulecatalogue.h"
#include "presets/leveling.h"
#include "presets/presetbuilder.h"
#include "spice/simulator/simulatoranswers.h"
#include "storage/jpresetmanager.h"
#include "storage/sharedfolder.h"
#include "storage/valuetreefile.h"

#include <iostream>
#include <juce_events/juce_events.h>

namespace
{
constexpr auto usage = R"(presets BANK.xml DATA_FOLDER BANK_FOLDER   builds a bank
presets --level BANK.xml DATA_FOLDER       plays every preset for a minute and makes them equally loud, in BANK.xml
presets --analyse DATA_FOLDER              works out what the simulator says of all its modules and presets, so that
                                           players needn't wait for it

<bank name="My Bank">
  <preset name="Crunch" id="32 HEX DIGITS" description="What it is for" outputadjustdb="-2">
    <pedal module="Overdrive" DRIVE="0.3"/>
    <amp module="tq47" GAIN_PRIMARY="0.6"/>
    <amp module="Cabinet" OUTPUT_DB="0"/>
    <effect module="..."/>
  </preset>
</bank>

The other attributes of a preset are settings of the engine, those of a module are its controls. A module with chain="B"
plays beside the others, in the second chain.
)";

// A failed write becomes a Failure, which main prints before it returns 1.
void write (const juce::File& file, const juce::MemoryBlock& data)
{
    if (const auto written = writeFileAtomically (file, data); written.failed())
        throw Failure (written.getErrorMessage());
}

// Saves two files: preset.dat holds the engine's own state, meta.vt the name and description,
// which buildRig leaves out of the engine. buildRig clears the engine first, so one engine can
// serve preset after preset.
void buildPreset (jcEngine& engine, const juce::XmlElement& preset, const juce::File& folder)
{
    buildRig (engine, preset);
    juce::ValueTree meta ("preset");
    for (const auto* name : { "name", "description" })
        meta.setProperty (name, preset.getStringAttribute (name), nullptr);

    juce::MemoryBlock state;
    engine.getPresetFromEngine (state);
    write (folder.getChildFile ("preset.dat"), state);
    write (folder.getChildFile ("meta.vt"), writeValueTree (meta));
}

// Presets are written one by one as they are built. The bank's own meta.vt and sort.txt follow
// after the last, so a preset that fails ends the build before either is written.
void buildBank (const juce::File& source, const juce::File& folder)
{
    const auto bank = readBank (source);
    jAudioProcessor processor;
    juce::StringArray order;
    for (const auto* preset : bank->getChildWithTagNameIterator ("preset"))
    {
        // The id names the preset's folder and its line in sort.txt, so ids must differ within a
        // bank: a second preset with the same id would overwrite the files of the first.
        order.add (requireText (*preset, "id"));
        buildPreset (processor.getEngine(), *preset, folder.getChildFile (order[order.size() - 1]));
    }

    write (folder.getChildFile ("meta.vt"), writeValueTree ({ "bank", { { "name", requireText (*bank, "name") } } }));
    // The ids stand in the order of the description, each line ended by CR LF, the last one too.
    // The length below is counted in bytes, as a character may need more than one in UTF-8.
    const auto lines = order.joinIntoString ("\r\n") + "\r\n";
    write (folder.getChildFile ("sort.txt"), { lines.toRawUTF8(), lines.getNumBytesAsUTF8() });
}

/** With another rate, a filter may need other attempts. */
void prepareAtUsualRates (jAudioProcessor& processor)
{
    for (const double rate : { 44100.0, 48000.0, 96000.0 })
        processor.prepareToPlay (rate, 512);
}

void analyseEverything()
{
    jAudioProcessor processor;
    auto& engine = processor.getEngine();
    const auto& catalogue = moduleCatalogue::getInstance();
    for (int i = 0; i < catalogue.size(); ++i)
    {
        // Without this the modules would pile up in the first chain; each is to be prepared alone.
        engine.clearChains();
        engine.insertModule (catalogue.getEntry (i)->uuid, 0, 0);
        prepareAtUsualRates (processor);
    }
    for (const auto& bank : jPresetManager::getInstance().getBanks())
        for (const auto& preset : bank.presets)
        {
            engine.loadPreset (preset.getIds());
            prepareAtUsualRates (processor);
        }
    // Written once, after the modules and presets are through, so a failure on the way writes
    // nothing.
    if (const auto written = SimulatorAnswers::getInstance().write(); written.failed())
        throw Failure (written.getErrorMessage());
}
} // namespace

int main (int argc, char** argv)
{
    const bool levels = argc == 4 && juce::String (argv[1]) == "--level",
               analyses = argc == 3 && juce::String (argv[1]) == "--analyse";
    // A build and a levelling both take three words, which makes argc 4; analysis takes two, which
    // makes it 3. Three words that don't begin with --level count as a build.
    if (argc != 4 && !analyses)
    {
        std::cerr << usage;
        return 1;
    }

    // Nothing is drawn here, and losing a display would end the program. Without a name, the first screen would be
    // taken.
    setenv ("DISPLAY", "none", 1);
    const juce::ScopedJuceInitialiser_GUI juceIsUp;
    // From here on, what the engine would tell a player lands in StrictDoor::complaint, which
    // buildRig checks.
    setUserDoor (std::make_unique<StrictDoor>());
    const auto getFile = [&] (int i)
    { return juce::File::getCurrentWorkingDirectory().getChildFile (juce::String::fromUTF8 (argv[i])); };
    try
    {
        // DATA_FOLDER is the second word, but the third after --level, where BANK.xml stands
        // between.
        const auto data = getFile (levels ? 3 : 2);
        if (!data.isDirectory())
            throw Failure ("There is no folder " + data.getFullPathName());
        setSharedFolder (data);
        if (analyses)
            analyseEverything();
        else if (levels)
            levelBank (getFile (2));
        else
            buildBank (getFile (1), getFile (3));
        return 0;
    }
    catch (const Failure& error)
    {
        std::cerr << "presets: " << error.what() << std::endl;
        return 1;
    }
}
