/*
 * Turns a sheet into a chain of circuits whose pins find each other by net name, then plays
 * samples through it or works out small-signal responses. The constructor names the nets and
 * connects them, with the supply added last; prepare then finds the operating points and settles
 * the polarity of the feedback, and has to come before playing. Measuring walks the circuits in
 * signal order and combines the response of each, keeping simulated ones until a knob moves. The
 * XML is written from the same pins and values.
 */
#include "ampmodels/network.h"

#include "ampmodels/stacks.h"
#include "circuit/circuitregistry.h"
#include "circuit/componentlimits.h"
#include "circuit/preparation.h"
#include "spice/componentcodes.h"
#include "spice/simulator/simulatordeck.h"
#include "spice/simulator/smallsignal.h"

#include <stdexcept>

namespace
{
// Feedback comes a sample late, which makes some power stages sing at lower rates.
constexpr int oversampling = 4;

constexpr const char *inputNet = "in", *plateNet = "plates", *feedbackNet = "feedback";

// True only if the cast to a stage has succeeded, which is what lets the constructor use a
// static_cast afterwards.
bool bends (const II_circuit& circuit)
{
    const auto* stage = dynamic_cast<const AmpNetwork::Stage*> (&circuit);
    return stage != nullptr && (stage->nominalModel.kind == tubeStage || stage->nominalModel.kind == powerStage ||
                                stage->nominalModel.kind == followerStage);
}

/** The line of a tone stack names only its knobs. Its netlist, values and pot laws stand in the list of stacks. */
AmpSheet::Stage expandStack (AmpSheet::Stage stage, const StackRow& row)
{
    stage.type = row.netlist;
    // Values from the sheet win over those of the list. Positions are left out because the loop
    // over the pots below sets them.
    for (const auto& name : row.values.getAllKeys())
        if (!stage.values.containsKey (name) && !name.startsWith ("POSITION_") && name != "gm")
            stage.values.set (name, row.values[name]);

    constexpr std::array<const char*, 4> knobs{ "treble", "middle", "bass", "presence" };
    for (size_t i = 0; i < row.pots.size(); ++i)
    {
        const auto& pot = row.pots[i];
        if (pot.name.isEmpty())
            continue;
        // The pot is made as large as the largest share that its knob asks for, and the position
        // is divided by the same number. With scale 0.5, offset 0.5 and a largest share of 1, a
        // knob at half gives (0.5 * 0.5 + 0.5) / 1 = 0.75. Without an offset there is no
        // expression, and the knob's position goes to the pot as it is.
        const double largest = pot.getLargestShare();
        stage.values.set ("RPOT_" + pot.name,
                          "x" + juce::String (largest) + "/" + juce::String (StackRow::getPotLaw (pot.taper)));
        // A fixed pot stays at the end of its travel and gets no knob.
        if (pot.fixed)
            stage.values.set ("POSITION_RPOT_" + pot.name, "1");
        else
            stage.knobs.push_back ({ pot.followsGain ? "gain1" : knobs[i], "POSITION_RPOT_" + pot.name,
                                     pot.offset > 0 ? "(x*" + juce::String (pot.scale) + "+" +
                                                          juce::String (pot.offset) + ")/" + juce::String (largest)
                                                    : juce::String() });
    }
    return stage;
}

/** A resistor as the circuit keeps it: "47k", "47k/9" with its taper, or "x2/9" for twice what it has. */
juce::var readComponent (const juce::String& name, const juce::String& text, const juce::var& current)
{
    // "47k/9" splits into 47000 ohms and taper 9. With "x2/9" and a present value of 250k the
    // result is 500k with taper 9. If there is no slash, the taper of the present value is kept.
    const auto words = juce::StringArray::fromTokens (text, "/", "");
    const bool isResistor = name.startsWithIgnoreCase ("R"), isCapacitor = name.startsWithIgnoreCase ("C");
    // For other names the type of the present value decides whether the text stays text or becomes
    // a number.
    if (!isResistor && !isCapacitor)
        return current.isString() ? juce::var (text) : juce::var (text.getDoubleValue());
    if (isCapacitor)
        return capacitorComponentCode (parseSpiceNumber (text).value_or (0));

    const auto old = toE24ComponentCode (current);
    const double ohms = words[0].startsWithChar ('x') ? ohmsOf (old) * words[0].substring (1).getDoubleValue()
                                                      : parseSpiceNumber (words[0]).value_or (0);
    return withTaper (resistorComponentCode (ohms),
                      words.size() > 1 ? (juce::uint8) words[1].getIntValue() : taperOf (old));
}

/** In ohms or farads, as "render --network" reads it. */
juce::String writeComponent (II_circuit& circuit, const juce::String& name)
{
    // The type tells what a value is: a 64-bit integer holds ohms with a taper, a plain integer
    // under a name with C holds farads, and the rest is written as it stands.
    const auto value = circuit.getParameter (name);
    if (value.isInt64())
        return toSpiceNumber (ComponentLimits::of (circuit, name).hold (ohmsOf (value))) + " taper " +
               juce::String (taperOf (value));
    return value.isInt() && name.startsWithIgnoreCase ("C") ? toSpiceNumber (faradsOf (value)) : value.toString();
}
} // namespace

AmpNetwork::AmpNetwork (const AmpSheet& sheet) : Player (oversampling * comparisonRate)
{
    juce::String net (inputNet);
    for (auto stage : sheet.stages)
    {
        // "before" stands for the output of the previous stage, so a sheet can lead that net to a
        // pin other than the first input. It has to be replaced before add() hands the names to
        // the circuit.
        for (const auto& pin : stage.pins.getAllKeys())
            if (stage.pins[pin] == "before")
                stage.pins.set (pin, net);
        const bool isToneStack = stage.type == "tonestack";
        // The row is used at once, so a sheet with a tone stack has to name one that is in the
        // list.
        if (isToneStack)
            stage = expandStack (stage, *findStackRow (sheet.stack));
        auto& circuit = add (stage);
        // Only pins that the sheet left open are chained. The circuit has been added by now, so
        // the first stage drives "net1", the second "net2" and so on.
        if (circuit.getInputNetName (0).isEmpty())
            circuit.getInputPin (0).netName = net;
        if (circuit.getOutputNetName (0).isEmpty())
            circuit.getOutputPin (0).netName = "net" + juce::String (circuits.size());
        net = circuit.getOutputNetName (0);
        // Tone stacks stay out whatever the kind of their model, since the last two entries are
        // taken for the splitter and the power stage.
        if (!isToneStack && bends (circuit))
            tubes.push_back (&static_cast<Stage&> (circuit));
    }
    // Has to be checked first, because getSplitter() counts back two entries from the end.
    if (tubes.size() < 2)
        throw std::runtime_error ("An amplifier needs a splitter and a power stage");

    auto &splitter = getSplitter(), &power = getPowerStage();
    if (splitter.getOutputPinName (1).isNotEmpty())
        splitter.getOutputPin (1).netName = "phase_neg";
    power.setPinNetName ("InA_neg", "phase_neg");
    power.setPinNetName ("OutA", plateNet);
    power.setPinNetName ("Feedback", feedbackNet);
    // An input that the sheet has wired itself is left alone. prepare() looks for the feedback net
    // on this pin to decide whether a polarity has to be found.
    if (splitter.hasInputPin ("InB") && splitter.getInputNetName (splitter.findInputPin ("InB")).isEmpty())
        splitter.setPinNetName ("InB", feedbackNet);
    // The supply has to be the last circuit, as getSupply() takes the last one, and connect()
    // needs all nets to be named.
    addSupply (sheet.supply);
    connect();
}

II_circuit& AmpNetwork::add (const AmpSheet::Stage& stage)
{
    // Number 1 belongs to the module input, so the first circuit gets 2. With five circuits the
    // last has 6, and toXml() gives 7 to the module output.
    auto circuit = createCircuitDouble ({ .typeName = stage.type, .instanceIndex = (int) circuits.size() + 2 });
    if (circuit == nullptr)
        throw std::runtime_error (("There is no circuit " + stage.type).toStdString());

    for (const auto& name : stage.values.getAllKeys())
    {
        circuit->declareParameter (name, readComponent (name, stage.values[name], circuit->getParameterRaw (name)),
                                   true);
        // toXml() writes just the names noted here, so a value that is set without being noted
        // would be missing from the XML.
        given[circuit.get()].add (name);
    }
    for (const auto& pin : stage.pins.getAllKeys())
        if (!circuit->setPinNetName (pin, stage.pins[pin]))
            throw std::runtime_error ((stage.type + " has no pin " + pin).toStdString());
    for (const auto& knob : stage.knobs)
    {
        // A sheet may name the pot itself: "RPOT_X" turns into "POSITION_RPOT_X", because a knob
        // moves the position and not the resistance.
        const auto parameter = knob.parameter.startsWith ("RPOT_") ? "POSITION_" + knob.parameter : knob.parameter;
        if (circuit->getParameterRaw (parameter).isVoid())
            throw std::runtime_error ((stage.type + " has no parameter " + parameter).toStdString());
        if (knob.expression.isNotEmpty())
            circuit->setParameterTransformation (parameter, knob.expression, true);
        circuit->declareParameter (parameter, parameter.startsWith ("SWITCH") ? juce::var (0) : juce::var (0.5), true);
        // One knob may move several parameters, even in different circuits, so each name holds a
        // list.
        knobs[knob.name].push_back ({ circuit.get(), parameter });
        given[circuit.get()].addIfNotAlreadyThere (parameter);
    }
    circuits.push_back (std::move (circuit));
    return *circuits.back();
}

// Wires the supply by the order of its named outputs: the first two feed the power stage, the
// third the splitter, and the last one the other stages with a VPP pin. With three outputs the
// splitter shares its net with them, with four it has its own. The splitter and power stage have
// to be known already.
void AmpNetwork::addSupply (const AmpSheet::Stage& stage)
{
    auto& supply = add (stage);
    supply.setPinNetName ("Drain", plateNet);
    juce::StringArray nets;
    for (int i = 0; i < II_circuit::numPins; ++i)
        if (const auto name = supply.getOutputPinName (i); name.isNotEmpty())
        {
            supply.getOutputPin (i).netName = "supply_" + name;
            nets.add ("supply_" + name);
        }

    getPowerStage().setPinNetName ("HT", nets[0]);
    getPowerStage().setPinNetName ("HT2", nets[1]);
    for (auto& circuit : circuits)
        if (circuit->hasInputPin ("VPP"))
            circuit->setPinNetName ("VPP", circuit.get() == &getSplitter() ? nets[2] : nets[nets.size() - 1]);
}

// May run again after nets were renamed: the consumers of each named output are cleared first, so
// no pin stays tied to a net that it has left.
void AmpNetwork::connect()
{
    for (auto& from : circuits)
        for (int i = 0; i < II_circuit::numPins; ++i)
            if (auto& pin = from->getOutputPin (i); pin.netName.isNotEmpty())
            {
                if (pin.netName == plateNet)
                    output = &pin.sample;
                pin.consumers.clear();
                for (auto& to : circuits)
                    to->connectInput (pin, pin.netName);
            }
    // No circuit drives the input net, so its pins read a member of this object directly. The
    // network therefore has to stay at its address once it is connected.
    for (auto& circuit : circuits)
        for (int i = 0; i < II_circuit::numPins; ++i)
            if (auto& pin = circuit->getInputPin (i); pin.netName == inputNet)
                pin.source = &input;
}

void AmpNetwork::prepare()
{
    measured.clear();
    getPowerStage().declareParameter ("fTransformerSaturation", 1.0 / oversampling, true); // it counts samples
    prepareInPhases (circuits);

    // Negative feedback has to arrive with the sign that makes it negative.
    auto &splitter = getSplitter(), &power = getPowerStage();
    // The sign is measured at 1 kHz from the feedback pin to the first output of the splitter. If
    // it is negative, the second output takes the net "phase" and drives InA of the power stage;
    // otherwise the first one does. This needs the operating points found above, and the new names
    // take effect only through connect().
    if (const int pin = splitter.findInputPin ("InB"); pin >= 0 && splitter.getInputNetName (pin) == feedbackNet)
    {
        constexpr std::array hz{ 1000.0 };
        const bool crossed = measureStage (splitter, "InB", "OutA", hz)[0].real() < 0;
        splitter.getOutputPin (crossed ? 1 : 0).netName = "phase";
        splitter.getOutputPin (crossed ? 0 : 1).netName = "phase_neg";
        power.setPinNetName ("InA", "phase");
        connect();
    }
    for (auto& circuit : circuits)
    {
        // Done after the wiring is final. From here on the sample rate is set, so setKnob() passes
        // changes on to the circuits at once.
        circuit->preparePhase = 4;
        circuit->sampleRate = rate;
        circuit->applyParameters();
    }
    reset();
}

// Clears the output samples too, since circuits early in the list read what later ones, such as
// the supply, left there on the previous sample.
void AmpNetwork::reset()
{
    for (auto& circuit : circuits)
    {
        circuit->initFromParameters();
        circuit->monoRoutine = circuit->getProcessRoutine (true);
        for (int i = 0; i < II_circuit::numPins; ++i)
            circuit->getOutputPin (i).sample = {};
    }
}

bool AmpNetwork::hasKnob (const juce::String& name) const { return knobs.count (name) > 0; }

void AmpNetwork::setKnob (const juce::String& name, double position)
{
    measured.clear(); // a pot is the source of the stages behind it, too
    // An unknown name throws here, so ask hasKnob() first.
    for (const auto& [circuit, parameter] : knobs.at (name))
    {
        // The cast cuts off decimals: a switch set to 0.8 stays at 0.
        const auto value = parameter.startsWith ("SWITCH") ? juce::var ((int) position) : juce::var (position);
        circuit->declareParameter (parameter, value, true);
        if (circuit->sampleRate > 0)
            circuit->parameterChanged (parameter, circuit->getParameter (parameter));
    }
}

void AmpNetwork::play (std::span<float> samples)
{
    // Every run starts from the same state, so results don't depend on what was played before.
    reset();
    for (auto& sample : samples)
    {
        input.set (sample);
        // The order of the list is the order of the signal. A net that leads back to an earlier
        // circuit arrives one sample late.
        for (auto& circuit : circuits)
            circuit->monoRoutine();
        sample = output->left;
    }
}

/** A low-pass, a high-pass or a low shelf that raises the lows. */
static std::complex<double> respond (II_circuit& filter, double hz)
{
    // Frequency relative to the corner, so s is j at the corner itself. A low shelf of 6 dB gives
    // about 2 far below it and 1 far above.
    const std::complex<double> s (0, hz / (double) filter.getParameter ("filter_00-freq"));
    const auto type = filter.getParameter ("filter_00-cType").toString();
    const double gain = std::pow (10.0, (double) filter.getParameter ("filter_00-db") / 20);
    return (type == "hp" ? s : type == "ls" ? gain + s : 1.0) / (1.0 + s);
}

Responses AmpNetwork::measure (const juce::String& net, Stage& to, std::span<const double> frequencies,
                               const char* plate)
{
    // Holds the response of each net reached so far, relative to the starting net, which counts as
    // 1. If that net belongs to a tube with a coupling capacitor, it starts with the loss from the
    // plate to the output instead.
    std::map<juce::String, Responses> nets{ { net, Responses (frequencies.size(), 1.0) } };
    for (auto* tube : tubes)
        if (getPlateNet (*tube) == net)
            nets[net] = measurePlateCoupling (*tube, frequencies);
    // Paths add up as complex numbers, so phase counts where they meet. A net that hasn't been
    // reached adds nothing.
    const auto addTo = [&] (Responses& sum, const juce::String& from, auto&& gainAt)
    {
        if (const auto source = nets.find (from); source != nets.end())
            for (size_t i = 0; i < sum.size(); ++i)
                sum[i] += source->second[i] * gainAt (i);
    };

    for (auto& circuit : circuits)
    {
        Responses result (frequencies.size());
        if (auto* stage = dynamic_cast<Stage*> (circuit.get()))
        {
            // Other tubes end a path: their output nets get no entry, so nothing behind them is
            // counted unless it is reached another way.
            if (stage != &to && std::find (tubes.begin(), tubes.end(), stage) != tubes.end())
                continue;
            for (const char* pin : { "InA", "InB" })
                if (const int index = stage->findInputPin (pin);
                    index >= 0 && nets.count (stage->getInputNetName (index)) > 0)
                {
                    const auto response = measureStage (*stage, pin, stage == &to ? plate : "OutA", frequencies);
                    addTo (result, stage->getInputNetName (index), [&] (size_t i) { return response[i]; });
                }
            // Only circuits in front of the target count. If no path reaches it the result is all
            // zeros; the exception at the end is for a stage that isn't in the list.
            if (stage == &to)
                return result;
        }
        else if (circuit->getTypeName().startsWith ("simplegain"))
        {
            const double gain = circuit->getParameter ("m_fGainCoeff");
            addTo (result, circuit->getInputNetName (0), [&] (size_t) { return gain; });
        }
        else if (circuit->getTypeName().startsWith ("summation"))
            for (int pin = 0; pin < 2; ++pin)
            {
                const double gain = circuit->getParameter ("weight" + juce::String (pin));
                addTo (result, circuit->getInputNetName (pin), [&] (size_t) { return gain; });
            }
        else if (circuit->getTypeName() == "s_filter_1st_1") // what a capacitor makes somewhere
            addTo (result, circuit->getInputNetName (0), [&] (size_t i) { return respond (*circuit, frequencies[i]); });
        else if (circuit->getTypeName().startsWith ("s_filter")) // the engine has the same equaliser
            addTo (result, circuit->getInputNetName (0), [] (size_t) { return 1.0; });
        nets[circuit->getOutputNetName (0)] = result;
    }
    throw std::runtime_error (("Nothing leads to " + to.getTypeName()).toStdString());
}

Responses AmpNetwork::measureOpenLoop (Stage& stage, std::span<const double> frequencies, const char* node)
{
    auto response = measureStage (stage, "InA", node, frequencies);
    // When both inputs hang on one net they move together, so their responses are added.
    if (const int second = stage.findInputPin ("InB");
        second >= 0 && stage.getInputNetName (second) == stage.getInputNetName (stage.findInputPin ("InA")))
        std::transform (response.begin(), response.end(), measureStage (stage, "InB", node, frequencies).begin(),
                        response.begin(), std::plus<>());
    return response;
}

Responses AmpNetwork::measurePlateCoupling (Stage& stage, std::span<const double> frequencies)
{
    if (!stage.hasOutputPin ("OutC"))
        return Responses (frequencies.size(), 1.0);
    // Both are measured from the same input, so the gain of the tube cancels: -50 at OutA and -45
    // at OutC leave 0.9.
    auto response = measureStage (stage, "InA", "OutC", frequencies);
    const auto plate = measureStage (stage, "InA", "OutA", frequencies);
    for (size_t i = 0; i < response.size(); ++i)
        response[i] /= plate[i];
    return response;
}

Responses AmpNetwork::measureStage (Stage& stage, const juce::String& pin, const juce::String& node,
                                    std::span<const double> frequencies)
{
    // The key holds the number of frequencies, not their values, so between two clearings a given
    // count has to stand for the same list.
    auto& result = measured[{ &stage, pin + node + juce::String (frequencies.size()) }];
    if (!result.empty())
        return result;

    auto& model = stage.nominalModel;
    const bool second = pin == "InB";
    // The deck has to be built before the run takes its lines. The second input has a deck of its
    // own.
    stage.buildAnalysisDeck (model, deckAc | (second ? deckSecondInput : 0u), 0, 1.0);
    SimulatorRun run (second ? model.acDeckLinesB : model.acDeckLinesA, model.nodeAliases);
    for (const double hz : frequencies)
    {
        auto responses = measureNodes (run, hz);
        // Dividing by the voltage at the pin takes out the level of the source and whatever is
        // lost in front of the pin.
        result.push_back (responses[run.findNode (node)] / responses[run.findNode (pin)]);
    }
    return result;
}

std::unique_ptr<juce::XmlElement> AmpNetwork::toXml() const
{
    auto network = std::make_unique<juce::XmlElement> ("circuitnetwork");
    const auto addCircuit = [&] (int suid, const juce::String& type)
    {
        auto* element = network->createNewChildElement ("circuit");
        element->setAttribute ("SUID", suid);
        element->setAttribute ("stockname", type);
        return element;
    };
    addCircuit (1, "moduleinput")->createNewChildElement ("nodemap")->setAttribute ("MODULEINPUT", inputNet);
    // Net names are read from the pins as they are now, so after prepare() the file has the
    // polarity that was found for the splitter.
    for (const auto& circuit : circuits)
    {
        auto* element = addCircuit (circuit->getInstanceIndex(), circuit->getTypeName());
        element->setAttribute ("bIs64bit", 1);
        auto* pins = element->createNewChildElement ("nodemap");
        for (int i = 0; i < II_circuit::numPins; ++i)
        {
            if (circuit->getInputNetName (i).isNotEmpty())
                pins->setAttribute (circuit->getInputPinName (i), circuit->getInputNetName (i));
            if (circuit->getOutputNetName (i).isNotEmpty())
                pins->setAttribute (circuit->getOutputPinName (i), circuit->getOutputNetName (i));
        }
        if (const auto names = given.find (circuit.get()); names != given.end())
        {
            auto* values = element->createNewChildElement ("values");
            for (const auto& name : names->second)
                values->setAttribute (name, writeComponent (*circuit, name));
        }
    }
    addCircuit ((int) circuits.size() + 2, "moduleoutput")
        ->createNewChildElement ("nodemap")
        ->setAttribute ("MODULEOUTPUT", plateNet);
    return network;
}
