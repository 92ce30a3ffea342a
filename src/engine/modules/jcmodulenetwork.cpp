/*
 * Builds a module's circuits from the circuitnetwork.xml in its archive and joins them by the
 * names of their nets. Each element gets its parameters from the saved module state, else from the
 * default preset, and a copy goes into the state so that later changes are kept. Joining starts
 * only when all circuits exist, and the processing order is set up after that. One unknown circuit
 * type drops the whole network.
 */
#include "circuit/circuitregistry.h"
#include "common/foreignxml.h"
#include "common/userdoor.h"
#include "engine/modules/jcmodule.h"

namespace
{
/** For whoever builds module archives: the module stays, as far as it could be loaded. */
void complain (const juce::String& moduleName, const juce::String& text)
{
    askUser ({ moduleName, text, { "Go fix it!" } }, {});
}

bool isTempoParameter (const juce::String& name)
{
    // Case doesn't matter but the whole name must match: "isync" counts, "iSyncMode" doesn't.
    return juce::StringArray{ "iSync", "iSyncIndex", "iTremoloSync", "iTremoloSyncIndex" }.contains (name, true);
}
} // namespace

void jcModule::loadCircuitNetwork()
{
    juce::String problem;
    const auto network = parseForeignXml (moduleArchive->loadFileAsString ("circuitnetwork.xml"), &problem);
    if (network == nullptr)
        return complain (moduleName, "Error loading circuitnetwork.xml: " + problem);

    const auto defaultPreset = moduleArchive->loadValueTree ("default_preset.vt");
    juce::StringArray missing;

    // Rigs that were saved before a gain stage came go on without it, at the 0 dB with which it begins.
    const auto isSaved = moduleState.getChildWithName ("circuit").isValid();
    // With an empty tree, getCircuitState makes a state that holds only the type name and the
    // SUID. isSaved has to be read before the loop, since getCircuitState adds "circuit" children
    // to moduleState and a new module would look saved from then on.
    const auto findDefaults = [&] (const juce::XmlElement& element)
    { return isSaved && element.getBoolAttribute ("bCameLater") ? juce::ValueTree() : defaultPreset; };

    for (auto* element : network->getChildIterator())
    {
        // A file with another root tag thus yields no circuits and ends at the message about that
        // below.
        if (network->getTagName() != "circuitnetwork" || element->getTagName() != "circuit")
            continue;

        const int suid = element->getIntAttribute ("SUID");
        // The SUID is the key to a circuit's saved state, so two circuits with the same one would
        // share it. The first stays, the later one is left out. A missing SUID reads as 0, so a
        // second element without one is refused too.
        if (std::any_of (circuits.begin(), circuits.end(),
                         [suid] (auto& circuit) { return circuit->getInstanceIndex() == suid; }))
            complain (moduleName, "The module has circuits with non-unique SUIDs");
        else if (auto circuit = createCircuit (*element, findDefaults (*element)))
            circuits.push_back (std::move (circuit));
        else
            missing.add (element->getStringAttribute ("stockname"));
    }

    if (!missing.isEmpty())
    {
        // Leaves before anything is connected or ordered, with no circuit kept. The loop has gone
        // on to the end so that the message can list every missing type.
        deleteCircuits();
        askUser ({ moduleName,
                   "Failed to load module '" + moduleName + "' because it refers to circuit(s): " +
                       missing.joinIntoString (", ") + " not available in this program.",
                   { "Ok" } },
                 {});
        return;
    }

    if (circuits.empty())
        complain (moduleName, "The module has no circuits!");

    splitRole = findSplitRole();
    connectCircuits();

    order.setCircuits (circuits);
    // With brokenFlag set, processBlock returns at once and the block passes unchanged. An empty
    // module isn't marked as broken.
    if (!circuits.empty() && !order.isComplete())
    {
        brokenFlag = true;
        engine.showNotification ("The module " + moduleName +
                                 " is broken or incompatible and will be permanently disabled.");
    }
}

void jcModule::deleteCircuits()
{
    while (!circuits.empty())
        circuits.pop_back();
}

std::unique_ptr<II_circuit> jcModule::createCircuit (const juce::XmlElement& element,
                                                     const juce::ValueTree& defaultPreset)
{
    CircuitSetup setup;
    setup.typeName = element.getStringAttribute ("stockname");
    setup.instanceIndex = element.getIntAttribute ("SUID");
    setup.parameters = getCircuitState (setup.typeName, setup.instanceIndex, defaultPreset);
    setup.archive = moduleArchive.get();
    setup.module = this;

    auto circuit = element.getBoolAttribute ("bIs64bit") ? createCircuitDouble (setup) : createCircuitFloat (setup);
    if (circuit == nullptr)
        return nullptr;

    // Attributes that are missing read as false or 0, except bIsSaggy, which is then true.
    circuit->acOnly = element.getBoolAttribute ("bAConly");
    circuit->saggy = element.getBoolAttribute ("bIsSaggy", true);
    circuit->simplified = element.getBoolAttribute ("bSimplified");
    circuit->obfuscatedUi = element.getBoolAttribute ("bObfuscatedUI");
    circuit->oversampled = element.getBoolAttribute ("bIsOversampled");
    circuit->postLowPassKHz = element.getIntAttribute ("iPostLp_kHz");
    circuit->setSchematicPosition ({ (float) element.getIntAttribute ("x"), (float) element.getIntAttribute ("y") });

    for (auto* map : element.getChildIterator())
    {
        const bool isParameterMap = map->getTagName().equalsIgnoreCase ("parametermap");
        for (int i = 0; i < map->getNumAttributes(); ++i)
        {
            const auto& name = map->getAttributeName (i);
            const auto& value = map->getAttributeValue (i);
            if (map->getTagName().equalsIgnoreCase ("nodemap"))
                circuit->setPinNetName (name, value);
            else if (map->getTagName().equalsIgnoreCase ("parametertransformation"))
                circuit->setParameterTransformation (name, value, true);
            else if (isParameterMap)
            {
                circuit->setParameterMapEntry (name, value, true);
                circuit->usesTempo = circuit->usesTempo || isTempoParameter (name);
            }
        }
        // setTempo reaches the circuit under the name "TEMPO". For example, iSync="SYNC" in a
        // parametermap sets usesTempo, and this entry then ties fTempo to the tempo.
        if (isParameterMap && circuit->usesTempo)
            circuit->setParameterMapEntry ("fTempo", "TEMPO", true);
    }
    return circuit;
}

juce::ValueTree jcModule::getCircuitState (const juce::String& typeName, int suid, const juce::ValueTree& defaultPreset)
{
    if (auto stored = moduleState.getChildWithProperty ("suid", suid); stored.isValid())
        return stored;

    // A copy, so that the player's changes become part of the module's state.
    auto state = defaultPreset.getChildWithProperty ("suid", suid).createCopy();
    // Reached when the preset has no child with this SUID, or when the preset itself is an empty
    // tree.
    if (!state.isValid())
        state = juce::ValueTree ("circuit", { { "circuitname", typeName }, { "suid", suid } });
    moduleState.appendChild (state, nullptr);
    return state;
}

void jcModule::connectCircuits()
{
    // Each named output is offered to all circuits, its own included. A pin without a net name is
    // passed over and doesn't end the search.
    for (auto& source : circuits)
        for (int i = 0; i < II_circuit::numPins; ++i)
            if (const auto& netName = source->getOutputNetName (i); netName.isNotEmpty())
                for (auto& circuit : circuits)
                    circuit->connectInput (source->getOutputPin (i), netName);

    // In a loop of its own, because a circuit may get an input from one that stands later in the
    // list.
    for (auto& circuit : circuits)
        circuit->connectionsComplete();
}

int jcModule::findSplitRole() const
{
    // The module's name has the last word.
    for (int branch = 5; branch >= 1; --branch)
        if (moduleName.contains ("[" + juce::String (branch) + "]"))
            return branch + 1;

    const auto countTypes = [this] (const char* text)
    {
        return std::count_if (circuits.begin(), circuits.end(),
                              [text] (auto& circuit) { return circuit->getTypeName().contains (text); });
    };
    // "[3]" in the name has given 4 above, and the highest branch found wins. Without such a mark,
    // fewer than two module inputs give 0. The longer text below contains "moduleinput", so those
    // circuits are counted here as well: two inputs give 1 if one of them is a chain input, else
    // 7.
    if (countTypes ("moduleinput") < 2)
        return 0;
    return countTypes ("moduleinput chaininput") > 0 ? 1 : 7;
}
