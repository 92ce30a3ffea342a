/*
 * Plays an installed module, a single circuit or a network from an XML file, each as one module on
 * an OfflineHost. An installed module is opened from the catalogue; for the other two,
 * describeModule makes an archive in memory, so that all three are loaded the same way. Calls come
 * in this order: change for the starting values, prepare, then play, with further changes between
 * blocks. Values for circuits pass through readCircuitValue, which reads the text by the type of
 * the parameter and holds components to their limits. What can't be found or read throws
 * RenderError.
 */
#include "circuit/circuitregistry.h"
#include "circuit/componentlimits.h"
#include "engine/hosting/jcmodule3rdparty.h"
#include "engine/modules/modulecatalogue.h"
#include "engine/modules/offlinehost.h"
#include "engine/modules/stereobuffer.h"
#include "render/player.h"
#include "spice/componentcodes.h"
#include "spice/spicecircuit.h"
#include "spice/stagesheetreader.h"
#include "storage/memoryarchive.h"
#include "storage/sharedfolder.h"

namespace
{
// Without a wish the first pin is taken. A wish must match a pin's name exactly, and the message
// lists the names there are.
juce::String getPinName (const juce::String& wanted, const juce::StringArray& pins, const juce::String& circuit)
{
    if (pins.isEmpty())
        throw RenderError (circuit + " has no pin on that side");
    if (wanted.isNotEmpty() && !pins.contains (wanted))
        throw RenderError (circuit + " has no pin " + wanted + ", but " + pins.joinIntoString (", "));
    return wanted.isEmpty() ? pins[0] : wanted;
}

/** A network of one circuit between a module input and a module output. */
juce::String describeCircuit (const RenderOptions& options)
{
    // This circuit is made only to ask for its pins; the one that plays is created by the module
    // from the text returned here.
    CircuitSetup setup;
    setup.typeName = options.name;
    setup.parameters = juce::ValueTree ("circuit");
    const auto circuit = createCircuitFloat (setup);
    if (circuit == nullptr)
        throw RenderError ("There is no circuit type " + options.name);

    juce::StringArray inputs, outputs;
    for (int i = 0; i < II_circuit::numPins; ++i)
    {
        inputs.add (circuit->getInputPinName (i));
        outputs.add (circuit->getOutputPinName (i));
    }
    // Numbers without a pin give empty names. They must go, or the first name could be an empty
    // one.
    inputs.removeEmptyStrings();
    outputs.removeEmptyStrings();

    juce::XmlElement network ("circuitnetwork");
    // The counter lives in the lambda, so the order of the calls sets the numbers: the input is 1,
    // the circuit 2, the output 3. findCircuit relies on that 2.
    auto add = [&network, suid = 0] (const juce::String& type) mutable
    {
        auto* element = network.createNewChildElement ("circuit");
        element->setAttribute ("SUID", ++suid);
        element->setAttribute ("stockname", type);
        return element;
    };
    // Pins are joined by giving them the same node name: "in" ties the module input to the
    // circuit, "out" the circuit to the module output.
    add ("moduleinput")->createNewChildElement ("nodemap")->setAttribute ("MODULEINPUT", "in");
    auto* element = add (options.name);
    element->setAttribute ("bIs64bit", options.doublePrecision ? 1 : 0);
    auto* pins = element->createNewChildElement ("nodemap");
    // If a pin is asked for all the same, getPinName reports that there is none on that side.
    if (!inputs.isEmpty() || options.inPin.isNotEmpty()) // generators have none
        pins->setAttribute (getPinName (options.inPin, inputs, options.name), "in");
    pins->setAttribute (getPinName (options.outPin, outputs, options.name), "out");
    add ("moduleoutput")->createNewChildElement ("nodemap")->setAttribute ("MODULEOUTPUT", "out");
    return network.toString();
}

/** True for the parts and voltages of a netlist. Its knobs and switches are none. */
bool isComponent (const II_circuit& circuit, const juce::String& name)
{
    // Circuits without a stage sheet have no components in this sense.
    const auto* sheet = stageSheets::find (circuit.getTypeName());
    return sheet != nullptr && !name.startsWith ("POSITION_") && !name.startsWith ("CPOT_") &&
           std::any_of (sheet->definition.values.begin(), sheet->definition.values.end(),
                        [&name] (const auto& entry) { return entry.name == name; });
}

/** Components are written as module descriptions have them: in ohms and farads, and a pot may name its taper, as in
    "10000 taper 7". */
juce::var readCircuitValue (II_circuit& circuit, const juce::String& name, const juce::String& text)
{
    // Text stays text, and a knob or switch is read by the type it has. What goes on from here is
    // a component, or a parameter without a value yet, which is read like one.
    const auto current = circuit.getParameterRaw (name);
    if (current.isString() || !(current.isVoid() || isComponent (circuit, name)))
        return readValueLike (current, text);

    const juce::String mark (" taper ");
    // "10000 taper 7" gives 10000 here. Without the mark the whole text is the number.
    const double value = readValueLike (0.0, text.upToFirstOccurrenceOf (mark, false, false));
    if (const auto limits = ComponentLimits::of (circuit, name); !limits.contain (value))
        throw RenderError (name + " must be " + limits.describe());

    // A pot keeps its present taper if the text names none: "10000" for a pot with taper 7 stays
    // at 7.
    const auto taper = text.contains (mark) ? toByte (text.fromFirstOccurrenceOf (mark, false, false).getIntValue())
                                            : taperOf (toE24ComponentCode (current));
    // A plain number has no room for a taper, so a tapered pot goes as a component code that
    // carries both.
    return taper == 0 ? juce::var (value) : juce::var (withTaper (resistorComponentCode (value), taper));
}

class ModulePlayer : public RenderPlayer
{
public:
    explicit ModulePlayer (const RenderOptions& o) : options (o)
    {
        // The host is filled in before the module is made, as the module is constructed with it.
        host.sampleRate = (float) options.rate;
        host.blockLength = options.block;
        // Stays false until prepare, so that changes before it don't notify the module one by one.
        host.streaming = false;
        std::unique_ptr<jSimpleArchive> archive;
        juce::String uuid;
        int resamplePreference = 0;
        if (options.what == RenderOptions::Source::module)
        {
            const auto& entry = findInstalledModule();
            uuid = entry.uuid;
            resamplePreference = entry.resamplePreference;
            archive = moduleCatalogue::getInstance().openModuleArchive (uuid, nullptr);
        }
        else
            archive = describeModule();

        // Gives both classes the same arguments. It moves the archive away, so it can be called
        // only once.
        const auto make = [&]<typename Module> (std::in_place_type_t<Module>)
        {
            module = std::make_unique<Module> (host, std::move (archive), juce::ValueTree(), juce::MemoryBlock(), uuid,
                                               resamplePreference, 0, false);
        };
        // A circuit or network leaves the uuid empty and so becomes a plain jcModule.
        if (uuid.equalsIgnoreCase (jcModule3rdParty::uuid))
            make (std::in_place_type<jcModule3rdParty>);
        else
            make (std::in_place_type<jcModule>);
        // A module without circuits counts as not loaded, unless it hosts a plug-in, which has its
        // sound from elsewhere.
        if (module->getCircuits().empty() && !module->hostsPlugin())
            throw RenderError (options.name + " can't be loaded");
        module->setChannelsInUse (options.getChannelCount());
        // Has to wait until here, because the values are given to circuits that the module has
        // created.
        if (options.what == RenderOptions::Source::network)
            setValues();
    }

    // Called once the starting values are set. From then on, change tells the module of each new
    // component value.
    void prepare() override
    {
        module->reprepare();
        host.streaming = true;
    }

    void change (const juce::String& name, const juce::String& value) override
    {
        if (options.what == RenderOptions::Source::module)
        {
            // LOAD isn't asked for as a parameter; an empty text stands in as its present value,
            // so that the new one is read as text.
            const bool isPlugin = module->hostsPlugin() && name.equalsIgnoreCase ("LOAD");
            const auto current = isPlugin ? juce::var ("") : module->getParameter (name);
            if (current.isVoid())
                throw RenderError (options.name + " has no control " + name);
            module->handleParameter (name, readValueLike (current, value), false);
            // That a plug-in failed to load shows only in its missing name. An empty value asks
            // for none and is let through.
            if (isPlugin && value.isNotEmpty() && module->getPluginName().isEmpty())
                throw RenderError ("No plug-in plays");
            return;
        }

        // A circuit's own parameter is reached like one of the front panel, which needs a name there.
        auto& circuit = findCircuit (name);
        // In a network, "3:GAIN" means the parameter GAIN of the circuit with SUID 3. A circuit on
        // its own needs no number.
        const auto parameter =
            options.what == RenderOptions::Source::circuit ? name : name.fromFirstOccurrenceOf (":", false, false);
        const auto current = circuit.getParameterRaw (parameter);
        if (current.isVoid())
            throw RenderError (circuit.getTypeName() + " has no parameter " + parameter);
        // The full name serves as the one on the panel, so "3:GAIN" and "4:GAIN" stay apart. A
        // parameter that already has a panel name keeps it, and the value goes there.
        if (circuit.getMappedName (parameter).isEmpty())
            circuit.setParameterMapEntry (parameter, name, true);
        module->setParameterOnAllCircuits (circuit.getMappedName (parameter),
                                           readCircuitValue (circuit, parameter, value), false);
        // Before prepare no notice is needed, since reprepare is still to come.
        if (host.streaming && isComponent (circuit, parameter))
            circuit.notifyModule(); // as the schematic does
    }

    void play (float* const* channels, int count) override
    {
        // The block refers to the caller's memory, so the result replaces the input there. In mono
        // the right side is left alone, as channels[1] is null.
        stereobuffer block;
        block.left.referTo (channels[0], count);
        if (options.stereo)
            block.right.referTo (channels[1], count);
        block.channelsInUse = options.getChannelCount();
        module->deliverSwitchNews();
        module->processBlock (block, nullptr, nullptr, nullptr, nullptr, count, options.getChannelCount(), true);
    }

private:
    const moduleCatalogueEntry& findInstalledModule() const
    {
        // A folder given with --shared goes first; the usual one is looked for only if none is
        // set.
        if (getSharedFolder() == juce::File())
            locateSharedFolder();
        scanModuleCatalogue();
        const auto& catalogue = moduleCatalogue::getInstance();
        // The name is tried before the uuid, so either can be given.
        const auto* entry = catalogue.findByName (options.name);
        if (entry == nullptr)
            entry = catalogue.findByUuid (options.name);
        if (entry == nullptr)
            throw RenderError (getSharedFolder() == juce::File()
                                   ? "Name the data folder that holds the module: --shared FOLDER"
                                   : catalogue.explainMissing (options.name));
        return *entry;
    }

    std::unique_ptr<MemoryArchive> describeModule() const
    {
        auto archive = std::make_unique<MemoryArchive>();
        archive->add ("meta.xml", "<module name=\"" + options.name + "\"/>");
        if (options.what == RenderOptions::Source::circuit)
            archive->add ("circuitnetwork.xml", describeCircuit (options));
        else
        {
            auto network = readNetwork();
            // Each pass registers the first sheet left and removes it, which ends the loop. The
            // new types must be known before the module is made, as its circuits may be of them,
            // and the network handed on holds no sheets.
            while (auto* sheet = network->getChildByName ("sheet"))
            {
                StageSheet stage;
                if (const auto result =
                        readStageSheet (sheet->getStringAttribute ("stockname"), sheet->getAllSubText(), stage);
                    result.failed())
                    throw RenderError (result.getErrorMessage());
                registerStage (circuitTypeRegistry::getInstance(), std::move (stage));
                network->removeChildElement (sheet, true);
            }
            archive->add ("circuitnetwork.xml", network->toString());
        }
        return archive;
    }

    std::unique_ptr<juce::XmlElement> readNetwork() const
    {
        const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (options.name);
        if (!file.existsAsFile())
            throw RenderError ("There is no file " + options.name);
        auto network = juce::parseXML (file);
        if (network == nullptr)
            throw RenderError (options.name + " is no XML file");
        return network;
    }

    /** Where the circuits of a network start: values NAME="VALUE", as module descriptions have them. */
    void setValues()
    {
        // The file is read once more, since the archive is already handed to the module. Circuits
        // without a <values> element keep what they have.
        const auto network = readNetwork();
        for (auto* circuit : module->getCircuits())
            if (const auto* element = network->getChildByAttribute ("SUID", juce::String (circuit->getInstanceIndex())))
                if (const auto* values = element->getChildByName ("values"))
                    for (int i = 0; i < values->getNumAttributes(); ++i)
                    {
                        const auto& name = values->getAttributeName (i);
                        circuit->declareParameter (
                            name, readCircuitValue (*circuit, name, values->getAttributeValue (i)), true);
                    }
    }

    /** "SUID:NAME" in a network; a circuit on its own is the second of three. */
    II_circuit& findCircuit (juce::String name) const
    {
        // "3:R1" gives 3. A name that doesn't begin with a number gives 0.
        const int suid = options.what == RenderOptions::Source::circuit
                             ? 2
                             : name.upToFirstOccurrenceOf (":", false, false).getIntValue();
        for (auto* circuit : module->getCircuits())
            if (circuit->getInstanceIndex() == suid)
                return *circuit;
        throw RenderError ("The network has no circuit for " + name + ": write SUID:NAME");
    }

    // A copy, so the player doesn't depend on how long the caller keeps its options.
    const RenderOptions options;
    // Declared before the module, so that it is destroyed after it.
    OfflineHost host;
    std::unique_ptr<jcModule> module;
};
} // namespace

std::unique_ptr<RenderPlayer> createModulePlayer (const RenderOptions& options)
{
    return std::make_unique<ModulePlayer> (options);
}
