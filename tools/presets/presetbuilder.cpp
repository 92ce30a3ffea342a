/*
 * Reads the description of a bank and turns a <preset> into a rig in the engine. buildRig clears
 * the engine, has insertModule put in one module for each child element, and then applies the
 * preset's remaining attributes as engine settings. A module goes in with an automation map from
 * mapKnobsToHost, so that the host's parameters move the knobs the preset names. An unknown
 * module, control or element throws Failure at once, while complaints that come through the user
 * door are looked at when the rig stands.
 */
#include "presets/presetbuilder.h"

#include "common/foreignxml.h"
#include "engine/modules/automationmap.h"
#include "engine/modules/automationtypes.h"
#include "engine/modules/modulecatalogue.h"

#include <span>

// A missing attribute and an empty one fail alike, as both read as empty text.
juce::String requireText (const juce::XmlElement& element, const char* attribute)
{
    const auto text = element.getStringAttribute (attribute);
    if (text.isEmpty())
        throw Failure ("A <" + element.getTagName() + "> has no " + attribute);
    return text;
}

std::unique_ptr<juce::XmlElement> readBank (const juce::File& source)
{
    if (!source.existsAsFile())
        throw Failure ("There is no file " + source.getFullPathName());

    juce::String error;
    auto bank = parseForeignXml (source, &error);
    if (bank == nullptr || !bank->hasTagName ("bank"))
        throw Failure (source.getFullPathName() + " describes no bank. " + error);
    return bank;
}

namespace
{
/** The knobs that a host's automation, and its plain list of parameters, move. */
struct HostKnob
{
    // Must be spelled as getAutomationTypeName has it, or findSlot throws.
    const char* slot;
    const char* control;
};
// Two controls may share a slot: a preset that sets both GAIN_PRIMARY and GAIN_SECONDARY gets two
// entries for "Amp gain", so one host parameter moves both.
constexpr HostKnob ampKnobs[] = { { "Amp gain", "GAIN_PRIMARY" },
                                  { "Amp gain", "GAIN_SECONDARY" },
                                  { "Bass", "BASS" },
                                  { "Mid", "MID" },
                                  { "Treble", "TREBLE" },
                                  { "Volume", "MASTER" },
                                  { "Volume", "MASTER_SECONDARY" },
                                  { "Knob 1", "PRESENCE" } };
// No slot here occurs in ampKnobs, so a pedal and an amplifier in one rig don't turn together.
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

/** The host moves a knob as far as a hand can turn it. */
MappingTarget findWayOfKnob (const jSimpleArchive& module, const char* control)
{
    ControlRange range{ .type = ControlType::continuous, .fMax = 1 };
    // Both faces are looked at, and where both have the knob, gui_rack.xml wins. A knob without
    // fMax is passed over, which leaves the range set above; other limits that are missing count
    // as 0.
    for (const auto* view : { "gui_pedal.xml", "gui_rack.xml" })
        if (const auto face = module.loadXml (view))
            if (const auto* knob = face->getChildByAttribute ("MapName", control);
                knob != nullptr && knob->hasAttribute ("fMax"))
            {
                range.fMin = knob->getDoubleAttribute ("fMin");
                range.fMax = knob->getDoubleAttribute ("fMax");
                range.fTipMin = knob->getDoubleAttribute ("fTipMin");
                range.fTipMax = knob->getDoubleAttribute ("fTipMax");
            }
    return MappingTarget::forControl (range);
}

/** The state of a new module whose knobs, as far as the preset sets them, follow the host. */
juce::ValueTree mapKnobsToHost (const juce::XmlElement& element, const jSimpleArchive& module)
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
                entry.target = findWayOfKnob (module, knob.control);
                map.appendChild (entry.toTree(), nullptr);
            }
    };
    // Effects take the amplifier's table too, so an effect with a BASS attribute follows the
    // "Bass" slot.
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
    // The position in this list is the number of the sub-chain: 0 for a pedal, 1 for an amp, 2 for
    // an effect. Another tag gives -1.
    const int subChain = juce::StringArray ("pedal", "amp", "effect").indexOf (element.getTagName());
    if (subChain < 0)
        throw Failure ("A preset holds pedals, amps and effects, not <" + element.getTagName() + ">");

    const auto name = requireText (element, "module");
    const int chain = element.getStringAttribute ("chain") == "B" ? 1 : 0;
    const auto uuid = moduleCatalogue::getInstance().getUuidByName (name);
    // The archive is opened before the module goes in because the automation map needs the knob
    // ranges from its faces. If it can't be opened, nothing is inserted and the failure below
    // explains why.
    const auto archive = moduleCatalogue::getInstance().openModuleArchive (uuid, nullptr);
    auto* const module =
        archive == nullptr ? nullptr
                           : engine.insertModule (uuid, chain, subChain, -1, false, mapKnobsToHost (element, *archive));
    if (module == nullptr)
        throw Failure (moduleCatalogue::getInstance().explainMissing (name));
    if (subChain == 2) // what stands behind the amplifier plays both sides
        module->setChannelsInUse (2);

    for (int i = 0; i < element.getNumAttributes(); ++i)
    {
        const auto& control = element.getAttributeName (i);
        if (control == "module" || control == "chain")
            continue;

        // The type of the control's present value decides how the text is read. "0.7" becomes 0.7
        // for a double, but 0 for a whole number.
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
} // namespace

void buildRig (jcEngine& engine, const juce::XmlElement& preset)
{
    engine.clearEverythingRelatedToPreset();
    for (const auto* element : preset.getChildIterator())
        insertModule (engine, *element);
    // These values are read as numbers, so text that isn't one counts as 0.
    for (int i = 0; i < preset.getNumAttributes(); ++i)
        if (const auto& name = preset.getAttributeName (i); name != "name" && name != "description" && name != "id")
            engine.setValue (name, preset.getDoubleAttribute (name), true, true);
    // The complaint is static and isn't cleared here: once one has come, later calls fail as well.
    if (StrictDoor::complaint.isNotEmpty())
        throw Failure (requireText (preset, "name") + ": " + StrictDoor::complaint);
}
