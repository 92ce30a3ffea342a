// Builds the presets of a bank from its description, with the engine itself: what it writes is what it would have
// saved.

#include "common/atomicfile.h"
#include "common/foreignxml.h"
#include "common/userdoor.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/engine.h"
#include "engine/modules/automationmap.h"
#include "engine/modules/automationtypes.h"
#include "engine/modules/modulecatalogue.h"
#include "storage/sharedfolder.h"
#include "storage/valuetreefile.h"

#include <iostream>
#include <juce_events/juce_events.h>
#include <span>
#include <stdexcept>

namespace
{
constexpr auto usage = R"(presets BANK.xml DATA_FOLDER BANK_FOLDER

<bank name="My Bank">
  <preset name="Crunch" id="32 HEX DIGITS" description="What it is for" outputadjustdb="-2">
    <pedal module="Overdrive" DRIVE="0.3"/>
    <amp module="tq47" GAIN_PRIMARY="0.6"/>
    <amp module="Cabinet"/>
    <effect module="..."/>
  </preset>
</bank>

The other attributes of a preset are settings of the engine, those of a module are its controls. A module with chain="B"
plays beside the others, in the second chain.
)";

struct Failure : std::runtime_error
{
    explicit Failure (const juce::String& text) : std::runtime_error (text.toStdString()) {}
};

/** What the system would tell the player ends the build: a preset that needs a word to the player isn't finished. */
struct StrictDoor : UserDoor
{
    static inline juce::String complaint;
    void notify (const juce::String&, const juce::String& text) override { complaint = text; }
    void ask (const UserQuestion& question, Answer) override { complaint = question.text; }
};

juce::String requireText (const juce::XmlElement& element, const char* attribute)
{
    const auto text = element.getStringAttribute (attribute);
    if (text.isEmpty())
        throw Failure ("A <" + element.getTagName() + "> has no " + attribute);
    return text;
}

/** The knobs that a host's automation, and its plain list of parameters, move: they run from 0 to 1. */
struct HostKnob
{
    const char* slot;
    const char* control;
};
constexpr HostKnob ampKnobs[] = { { "Amp gain", "GAIN_PRIMARY" },
                                  { "Amp gain", "GAIN_SECONDARY" },
                                  { "Bass", "BASS" },
                                  { "Mid", "MID" },
                                  { "Treble", "TREBLE" },
                                  { "Volume", "MASTER" },
                                  { "Volume", "MASTER_SECONDARY" },
                                  { "Knob 1", "PRESENCE" } };
constexpr HostKnob pedalKnobs[] = {
    { "Stomp gain", "DRIVE" }, { "Stomp tone", "TONE" }, { "Stomp volume", "LEVEL" }, { "Knob 2", "WAH" }
};

int findSlot (const char* name)
{
    for (int slot = 0; slot < getAutomationTypeCount(); ++slot)
        if (getAutomationTypeName (slot) == name)
            return slot;
    throw Failure ("Hosts know no slot " + juce::String (name));
}

/** The state of a new module whose knobs, as far as the preset sets them, follow the host. */
juce::ValueTree mapKnobsToHost (const juce::XmlElement& element)
{
    juce::ValueTree map ("automationmap");
    const auto add = [&] (std::span<const HostKnob> knobs)
    {
        for (const auto& knob : knobs)
            if (element.hasAttribute (knob.control))
            {
                automationMapEntry entry;
                entry.param_map = knob.control;
                entry.automation_type = findSlot (knob.slot);
                entry.target.fMax = entry.target.fTipMax = 1.0f;
                map.appendChild (entry.toTree(), nullptr);
            }
    };
    if (element.hasTagName ("pedal"))
        add (pedalKnobs);
    else
        add (ampKnobs);

    juce::ValueTree state ("module");
    state.appendChild (map, nullptr);
    return state;
}

void insertModule (jcEngine& engine, const juce::XmlElement& element)
{
    const int subChain = juce::StringArray ("pedal", "amp", "effect").indexOf (element.getTagName());
    if (subChain < 0)
        throw Failure ("A preset holds pedals, amps and effects, not <" + element.getTagName() + ">");

    const auto name = requireText (element, "module");
    const int chain = element.getStringAttribute ("chain") == "B" ? 1 : 0;
    auto* const module = engine.insertModule (moduleCatalogue::getInstance().getUuidByName (name), chain, subChain, -1,
                                              false, mapKnobsToHost (element));
    if (module == nullptr)
        throw Failure (moduleCatalogue::getInstance().explainMissing (name));

    for (int i = 0; i < element.getNumAttributes(); ++i)
    {
        const auto& control = element.getAttributeName (i);
        if (control == "module" || control == "chain")
            continue;

        const auto current = module->getParameter (control);
        const auto text = element.getAttributeValue (i);
        if (current.isVoid())
            throw Failure (name + " has no control " + control);
        module->setParameterOnAllCircuits (control,
                                           current.isString()   ? juce::var (text)
                                           : current.isDouble() ? juce::var (text.getDoubleValue())
                                                                : juce::var (text.getIntValue()),
                                           false);
    }
}

void write (const juce::File& file, const juce::MemoryBlock& data)
{
    if (const auto written = writeFileAtomically (file, data); written.failed())
        throw Failure (written.getErrorMessage());
}

void buildPreset (jcEngine& engine, const juce::XmlElement& preset, const juce::File& folder)
{
    engine.clearEverythingRelatedToPreset();
    for (const auto* element : preset.getChildIterator())
        insertModule (engine, *element);

    juce::ValueTree meta ("preset");
    for (int i = 0; i < preset.getNumAttributes(); ++i)
    {
        const auto& name = preset.getAttributeName (i);
        if (name == "name" || name == "description")
            meta.setProperty (name, preset.getAttributeValue (i), nullptr);
        else if (name != "id")
            engine.setValue (name, preset.getDoubleAttribute (name), true, true);
    }

    juce::MemoryBlock state;
    engine.getPresetFromEngine (state);
    write (folder.getChildFile ("preset.dat"), state);
    write (folder.getChildFile ("meta.vt"), writeValueTree (meta));
}

void buildBank (const juce::File& source, const juce::File& folder)
{
    if (!source.existsAsFile())
        throw Failure ("There is no file " + source.getFullPathName());
    if (!getSharedFolder().isDirectory())
        throw Failure ("There is no folder " + getSharedFolder().getFullPathName());

    juce::String error;
    const auto bank = parseForeignXml (source, &error);
    if (bank == nullptr || !bank->hasTagName ("bank"))
        throw Failure (source.getFullPathName() + " describes no bank. " + error);

    jAudioProcessor processor;
    juce::StringArray order;
    for (const auto* preset : bank->getChildWithTagNameIterator ("preset"))
    {
        order.add (requireText (*preset, "id"));
        buildPreset (processor.getEngine(), *preset, folder.getChildFile (order[order.size() - 1]));
        if (StrictDoor::complaint.isNotEmpty())
            throw Failure (requireText (*preset, "name") + ": " + StrictDoor::complaint);
    }

    write (folder.getChildFile ("meta.vt"), writeValueTree ({ "bank", { { "name", requireText (*bank, "name") } } }));
    const auto lines = order.joinIntoString ("\r\n") + "\r\n";
    write (folder.getChildFile ("sort.txt"), { lines.toRawUTF8(), lines.getNumBytesAsUTF8() });
}
} // namespace

int main (int argc, char** argv)
{
    if (argc != 4)
    {
        std::cerr << usage;
        return 1;
    }

    unsetenv ("DISPLAY"); // nothing is drawn here, and losing a display would end the program
    const juce::ScopedJuceInitialiser_GUI juceIsUp;
    setUserDoor (std::make_unique<StrictDoor>());
    const auto getFile = [&] (int i)
    { return juce::File::getCurrentWorkingDirectory().getChildFile (juce::String::fromUTF8 (argv[i])); };
    try
    {
        setSharedFolder (getFile (2));
        buildBank (getFile (1), getFile (3));
        return 0;
    }
    catch (const Failure& error)
    {
        std::cerr << "presets: " << error.what() << std::endl;
        return 1;
    }
}
