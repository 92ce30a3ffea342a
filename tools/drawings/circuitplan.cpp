/*
 * Works out what a schematic of a circuit type has to show: parts with their nets, ports, supplies
 * and exposed values, and a text that sums them up. For a type with a stage sheet, NetlistReader
 * turns the lines of the netlist into parts, and addExposed() then lists the parameters that no
 * part stands for. For a type without one, the named pins become the ports and all parameters are
 * exposed. Nets are plain numbers that may be joined while reading, so they are brought to their
 * final value at the end of read(). The text is made last, from the finished plan.
 */
#include "drawings/circuitplan.h"

#include "spice/stagesheet.h"
#include "spice/tubemodels.h"

#include <map>

namespace
{
using Words = juce::StringArray;

/** The nets of a netlist by their names, which differ in case. */
class Nets
{
public:
    // Ground is named first and so gets id 0. As join() keeps the smaller id, whatever is joined
    // to ground ends up as 0.
    Nets() { idOf ("0"); }

    // Gives the id of a name and makes a new net for an unknown one, which leads itself at first.
    // "OUT" and "out" are the same net. Use has() to look without making one.
    int idOf (const juce::String& name)
    {
        const auto [found, isNew] = ids.emplace (name.toLowerCase(), (int) leaders.size());
        if (isNew)
            leaders.push_back (found->second);
        return found->second;
    }
    bool has (const juce::String& name) const { return ids.count (name.toLowerCase()) > 0; }
    // A net that no name leads to, so no later line can connect to it.
    int addUnnamed()
    {
        leaders.push_back ((int) leaders.size());
        return leaders.back();
    }
    // Makes one net of two by letting the larger leader point to the smaller. After join (5, 3)
    // and join (5, 2), 5 points to 3 and 3 to 2, so find (5) is 2. Joining a net with itself
    // changes nothing.
    void join (int a, int b)
    {
        a = find (a);
        b = find (b);
        leaders[(size_t) std::max (a, b)] = std::min (a, b);
    }
    // Ends because a leader is never larger than the id it stands for, so each step goes down
    // until an id leads itself.
    int find (int id) const
    {
        while (leaders[(size_t) id] != id)
            id = leaders[(size_t) id];
        return id;
    }
    // Counts the ids handed out, joined ones included. It is a bound for the numbers in the plan,
    // not the number of separate nets.
    int count() const { return (int) leaders.size(); }

private:
    std::map<juce::String, int> ids;
    std::vector<int> leaders;
};

/** Reads the parts out of the netlist of a stage. */
class NetlistReader
{
public:
    NetlistReader (CircuitPlan& result, const StageDefinition& sheet) : plan (result), stage (sheet)
    {
        for (const auto& line : juce::StringArray::fromLines (stage.acNetlist))
            if (auto words = Words::fromTokens (line, false);
                line.isNotEmpty() && !line.startsWithChar ('*') && !line.startsWithChar ('.'))
            {
                // Several spaces in a row leave empty words, which would shift the nodes and the
                // value from their fixed places.
                words.removeEmptyStrings();
                lines.push_back (words);
            }
    }

    // The order matters: a pot can be added once both its halves are read, and ports look for nets
    // that the parts have named.
    void read()
    {
        for (const auto& words : lines)
            readLine (words);
        for (const auto& [name, halves] : pots)
            addPot (name, halves);
        addPorts();

        // Ids are replaced by their leaders only here, because any line may still join nets that
        // earlier parts use.
        for (auto& part : plan.parts)
            for (auto& net : part.nets)
                net = nets.find (net);
        for (auto& port : plan.ports)
            port.net = nets.find (port.net);
        for (auto& net : plan.supplies)
            net = nets.find (net);
        plan.netCount = nets.count();
    }

private:
    /** What the wiper of a pot parts it into. */
    struct Pot
    {
        Words below, above; ///< between the wiper and the end of position 0, and of position 1
    };

    // The nodes must come in the order of the symbol's pins. The part keeps a pointer to the
    // symbol, so the symbol must outlive the plan.
    void add (const Symbol& symbol, const juce::String& name, std::initializer_list<juce::String> nodes)
    {
        std::vector<int> ids;
        for (const auto& node : nodes)
            ids.push_back (nets.idOf (node));
        plan.parts.push_back ({ &symbol, name, ids });
    }

    // The first letter of an element's name tells its kind, as usual in SPICE. A letter without a
    // branch of its own is read as a resistor.
    void readLine (const Words& words)
    {
        const auto kind = words[0].toUpperCase()[0];
        if (kind == 'V')
            readSource (words);
        else if (kind == 'X')
            readSubcircuit (words);
        else if (kind == 'D')
            add (symbols::diode, words[0], { words[1], words[2] });
        else if (kind == 'L')
            add (symbols::inductor, words[0], { words[1], words[2] });
        else if (kind == 'Q')
            add (isPnp (words) ? symbols::pnp : symbols::npn, {}, { words[1], words[2], words[3] });
        else if (kind == 'J')
            add (symbols::njfet, words[0], { words[1], words[2], words[3] });
        else if (kind == 'G') // a tube whose gain stands in the netlist
            add (symbols::triode, {}, { words[2], words[3], words[1] });
        else
            readPassive (words, kind == 'C' ? symbols::capacitor : symbols::resistor);
    }

    // Sorts out the elements that stand for something else before it adds a part. Halves of a pot
    // are only collected here; addPot() makes the part of them later.
    void readPassive (const Words& words, const Symbol& symbol)
    {
        const auto value = words[3];
        // The element isn't drawn. Its two nets become one instead, so that what hangs on either
        // end is wired together.
        if (value.contains ("META_OUTZ")) // the output of the circuit in front
            return nets.join (nets.idOf (words[1]), nets.idOf (words[2]));
        if (words[0].startsWithIgnoreCase ("RLOAD")) // the circuits behind
            return;
        if (value.contains ("TRANNY_IMPEDANCE"))
            return add (symbols::transformer, "T1", { words[1], words[2], "Feedback", "0" });

        // Stays empty if the expression names no value of the sheet; the part then has no name.
        const auto parameter = findParameter (value);
        if (!value.contains ("POSITION_"))
            return add (symbol, parameter, { words[1], words[2] });
        // Two pots may share a parameter. Their elements end in the name of the pot.
        const auto instance = words[0].fromFirstOccurrenceOf (".", false, false);
        // Elements "Ra.TREBLE" and "Rb.TREBLE" with the same parameter meet in one entry. The one
        // whose value contains "1-POSITION_" becomes the half above the wiper, the other the half
        // below.
        auto& pot = pots[{ parameter, instance }];
        (value.contains ("1-POSITION_") ? pot.above : pot.below) = Words (words[1], words[2]);
    }

    /** The first value of the sheet that an expression names. */
    juce::String findParameter (const juce::String& expression) const
    {
        // The order within the expression decides, not that of the sheet: "{RPOT*(1-POSITION_A)}"
        // gives RPOT if the sheet has it. The name comes back in the sheet's spelling, which
        // isOfPart() needs, as it compares with case.
        for (const auto& word : Words::fromTokens (expression, "{}()*+-/", {}))
            for (const auto& entry : stage.values)
                if (entry.name.equalsIgnoreCase (word))
                    return entry.name;
        return {};
    }

    void addPot (const std::pair<juce::String, juce::String>& name, const Pot& pot)
    {
        // A pot with two wires is an adjustable resistor: its wiper is tied to an end, but not to ground.
        const auto& [below, above] = pot;
        if (below.isEmpty() || above.isEmpty())
        {
            const auto& used = below.isEmpty() ? above : below;
            // The nodes "0" and "n5" give the pins 0, n5, n5, with the wiper on n5. The nodes "n4"
            // and "n5" give n5, n4, n4.
            const auto tied = used[0] == "0" ? 1 : 0;
            return add (symbols::potentiometer, name.first, { used[1 - tied], used[tied], used[tied] });
        }
        // The wiper is the node that both halves share. With a and w below, and w and b above, it
        // is w, and the pins are a, b, w: the end of position 0, that of position 1, the wiper.
        const auto wiper = above.contains (below[1], true) ? below[1] : below[0];
        const auto otherEnd = [&] (const Words& half) { return half[0].equalsIgnoreCase (wiper) ? half[1] : half[0]; };
        add (symbols::potentiometer, name.first, { otherEnd (below), otherEnd (above), wiper });
    }

    // VA and VB add nothing but in a power supply, where mains and a rectifier are drawn in their
    // place. Every other source is noted as a supply.
    void readSource (const Words& words)
    {
        const bool isTest = words[0].equalsIgnoreCase ("VA") || words[0].equalsIgnoreCase ("VB");
        if (isTest && stage.kind == powerSupply)
        {
            // These names hold a space, and the words of a netlist line never do, so they can't
            // meet a net of the sheet.
            add (symbols::sine, {}, { "mains 1", "mains 2" });
            add (symbols::bridge, "Rectifier", { "mains 1", "mains 2", words[1], words[2] });
        }
        if (isTest)
            return;
        // Noted even if no symbol follows, because the net is a supply no matter where its voltage
        // comes from.
        plan.supplies.push_back (nets.idOf (words[1]));
        if (!stage.inputPorts.contains (words[1], true)) // else the supply of the module feeds it
            add (symbols::voltage, words[0], { words[1], words[2] });
    }

    // The model is the last word, and its record in the tube library decides the symbol. A kind
    // that is neither triode nor tetrode is drawn as an opamp.
    void readSubcircuit (const Words& words)
    {
        const auto model = words[words.size() - 1];
        const auto name = words[0].substring (1); // "XU1" is "U1"
        for (const auto& record : tubeModelLibrary())
            if (record.name.equalsIgnoreCase (model))
            {
                if (record.kind == "triode")
                    return add (symbols::triode, name, { words[1], words[2], words[3] });
                if (record.kind == "tetrode")
                    return add (symbols::tetrode, name, { words[1], words[2], words[3], words[4] });
                // The input that the library calls "pos" is the inverting one.
                return add (symbols::opamp, name, { words[1], words[2], words[3] });
            }
        // No record has the name of the model: a debug build stops here, any other leaves the part
        // out.
        jassertfalse;
    }

    // Looks for the model's own line in the whole netlist, with single spaces between its words. A
    // transistor without such a line counts as NPN.
    bool isPnp (const Words& words) const
    {
        const auto model = words[words.size() - 1];
        return stage.acNetlist.containsIgnoreCase (".model " + model + " PNP");
    }

    void addPorts()
    {
        for (const auto* list : { &stage.inputPorts, &stage.outputPorts })
            for (const auto& name : *list)
                plan.ports.push_back ({ name, findPort (name), list == &stage.inputPorts });
    }

    // Tries the name itself, then an alias in either direction, then the name without its first
    // letter. Each lookup asks has() first, since idOf() would make the missing net and so always
    // succeed.
    int findPort (const juce::String& name)
    {
        if (nets.has (name))
            return nets.idOf (name);
        for (const auto& [a, b] : stage.nodeAliases)
            if ((a.equalsIgnoreCase (name) && nets.has (b)) || (b.equalsIgnoreCase (name) && nets.has (a)))
                return nets.idOf (a.equalsIgnoreCase (name) ? b : a);
        if (stage.kind == powerSupply && nets.has (name.substring (1))) // "VHT" is the voltage of "HT"
            return nets.idOf (name.substring (1));
        // The port still gets a valid net number, though nothing else is on that net.
        return nets.addUnnamed();
    }

    CircuitPlan& plan;
    const StageDefinition& stage;
    Nets nets;
    std::vector<Words> lines;
    std::map<std::pair<juce::String, juce::String>, Pot> pots;
};

bool isOfPart (const CircuitPlan& plan, const juce::String& parameter)
{
    return std::any_of (plan.parts.begin(), plan.parts.end(), [&] (const Part& p) { return p.name == parameter; });
}

/** Whatever a stage declares and no part stands for. A sheet may list resistors and capacitors that it doesn't use. */
bool isFree (const CircuitPlan& plan, const StageDefinition& stage, const juce::String& parameter)
{
    // The first letter decides, whatever its case. Names with "CPOT_" are excepted and go on to
    // the tests below.
    const bool isPart = parameter.startsWithIgnoreCase ("R") ||
                        (parameter.startsWithIgnoreCase ("C") && !parameter.startsWith ("CPOT_"));
    if (isPart || parameter.startsWith ("POSITION_") || parameter.startsWith ("META_") || isOfPart (plan, parameter))
        return false;
    // The voltage of a supply comes from the supply.
    for (const auto& line : juce::StringArray::fromLines (stage.acNetlist))
        if (line.startsWithIgnoreCase ("V") && line.endsWithIgnoreCase ("{" + parameter + "}") &&
            stage.inputPorts.contains (
                line.fromFirstOccurrenceOf (" ", false, false).upToFirstOccurrenceOf (" ", false, false), true))
            return false;
    return true;
}

/** A text that is a number is one: crossovers keep their frequencies so. */
juce::String wordFor (const juce::String& name, const juce::var& value)
{
    // Plain ints are not isInt64() and reach the last line, so whole numbers and resistor codes
    // are told apart by their type, not by their size.
    if (value.isInt64()) // the code of a resistor
        return name.startsWith ("RPOT") ? symbols::adjustable.word : symbols::resistor.word;
    // "440.0" becomes a float, while "on" and an empty text go on to the next test.
    if (value.isString() && value.toString().isNotEmpty() && value.toString().containsOnly ("-0123456789."))
        return "exposed_float";
    if (value.isString())
        return "exposed_string";
    if (value.isBinaryData())
        return "exposed_memoryblock";
    return value.isDouble() ? "exposed_float" : "exposed_integer";
}

// Goes down the tree and puts the names of the levels before that of the parameter: gain in a
// child "eq" of a child "amp" is "amp-eq-gain". The test for what is wanted gets this full name.
void addExposed (CircuitPlan& plan, const juce::ValueTree& parameters, const juce::String& path,
                 const std::function<bool (const juce::String&)>& isWanted)
{
    for (int i = 0; i < parameters.getNumProperties(); ++i)
    {
        const auto name = parameters.getPropertyName (i).toString();
        if (name != "instname" && isWanted (path + name))
            plan.exposed.push_back ({ wordFor (name, parameters[name]), path + name });
    }
    for (const auto& child : parameters)
    {
        const auto name = path + child["instname"].toString();
        // A child with a "cType" becomes one entry of its own. Its parameters are neither listed
        // singly nor put to isWanted, and the type's name decides between the two words.
        if (child.hasProperty ("cType"))
            plan.exposed.push_back (
                { plan.typeName.contains ("1st") ? "tweak_genfilter_1st" : "tweak_genfilter_2nd", name });
        else
            addExposed (plan, child, name + "-", isWanted);
    }
}

// Entries are parted by semicolons, their fields by spaces. A part gives its word, its name and
// then its nets in pin order, so the net numbers must be final before.
juce::String describe (const CircuitPlan& plan)
{
    juce::String text;
    text << plan.typeName << ";" << plan.title;
    for (const auto& part : plan.parts)
    {
        text << ";" << part.symbol->word << " " << part.name;
        for (const int net : part.nets)
            text << " " << net;
    }
    for (const auto& port : plan.ports)
        text << ";" << port.name << " " << port.net;
    for (const auto& value : plan.exposed)
        text << ";" << value.word << " " << value.name;
    return text;
}
} // namespace

CircuitPlan planCircuit (const circuitTypeEntry& type)
{
    CircuitPlan plan;
    plan.typeName = type.typeName;
    plan.title = type.description;
    // Made for its parameter tree and the names of its pins; it doesn't run here.
    const auto circuit = createCircuitFloat ({ .typeName = type.typeName, .instanceIndex = 1 });

    if (const auto* sheet = stageSheets::find (type.typeName))
    {
        NetlistReader (plan, sheet->definition).read();
        // Must follow read(), because isFree() looks among the parts of the plan.
        addExposed (plan, circuit->getParameterTree(), {},
                    [&] (const juce::String& name) { return isFree (plan, sheet->definition, name); });
        if (std::any_of (sheet->definition.values.begin(), sheet->definition.values.end(),
                         [] (const auto& value) { return value.name.startsWith ("<idle"); }))
            plan.exposed.push_back ({ "exposed_textreport", "textStats" });
    }
    else
    {
        // Pins without a name are skipped. Each named one gets a net of its own, and the outputs
        // count on where the inputs ended.
        for (int i = 0; i < II_circuit::numPins; ++i)
            if (const auto& name = circuit->getInputPinName (i); name.isNotEmpty())
                plan.ports.push_back ({ name, plan.netCount++, true });
        for (int i = 0; i < II_circuit::numPins; ++i)
            if (const auto& name = circuit->getOutputPinName (i); name.isNotEmpty())
                plan.ports.push_back ({ name, plan.netCount++, false });
        addExposed (plan, circuit->getParameterTree(), {}, [] (const juce::String&) { return true; });
    }
    plan.text = describe (plan);
    return plan;
}
