/*
 * Turns the netlist of a stage into the lines of one simulator run. Composer first reads the
 * switch positions and settles which input drives, since both decide which source lines survive.
 * Each line is then dropped, copied, or passed on to have a subcircuit expanded, a diode fitted, a
 * value worked out or the test source set. Only when these lines are in place are the unused input
 * grounded, measured values filled in and the analysis commands appended. Elements of an expanded
 * subcircuit carry the instance name as a suffix, by which the measured values find them.
 */
#include "spice/deckcomposer.h"

#include "spice/componentcodes.h"
#include "spice/diodemodels.h"
#include "spice/tubemodels.h"
#include "spice/variablescope.h"

namespace
{
juce::StringArray splitAtBlanks (const juce::String& line)
{
    auto words = juce::StringArray::fromTokens (line, " \t\r\n", "");
    words.removeEmptyStrings();
    return words;
}

juce::String firstWord (const juce::String& line) { return line.upToFirstOccurrenceOf (" ", false, false); }

/** The text between the first "{" and the first "}". */
juce::String getBraces (const juce::String& line)
{
    return line.fromFirstOccurrenceOf ("{", false, false).upToFirstOccurrenceOf ("}", false, false);
}

juce::String replaceBraces (const juce::String& line, double value)
{
    return line.upToFirstOccurrenceOf ("{", false, false) + toSpiceNumber (value) +
           line.fromFirstOccurrenceOf ("}", false, false);
}

bool hasBraces (const juce::String& line) { return line.containsChar ('{') && line.containsChar ('}'); }

/** A listed name matches the element itself; "xu3" and "u3" match all parts of an instance, such as both halves of a
    pot. */
bool isRemoved (const juce::String& element, const juce::String& listed)
{
    if (listed.startsWithIgnoreCase ("X"))
        return element.endsWithIgnoreCase ("." + listed);
    if (listed.startsWithIgnoreCase ("U"))
        return element.endsWithIgnoreCase (".X" + listed);
    return listed.isNotEmpty() && element.equalsIgnoreCase (listed);
}

// Serves a single request, because compose() moves the deck out at its end. Circuit and stage are
// held by reference, and the switch positions are written into the stage.
class Composer
{
public:
    Composer (II_circuit& owner, StageDefinition& definition, unsigned requestFlags, double scale)
        : circuit (owner), stage (definition), flags (requestFlags), supplyScale (scale)
    {
    }

    ComposedDeck compose (const juce::StringArray& source, const std::vector<spiceNamedValue>& acOverrides)
    {
        for (auto& entry : stage.switches)
            entry.position = circuit.getParameter (entry.name);

        // Settled before the loop, because addTestSource() needs it. When VA is the only test
        // source, deckSecondInput can't mean another input, so VA keeps driving.
        drivenFromB = has (deckSecondInput) && !isDrivenByVaAlone (source);
        for (const auto& line : source)
            addLine (line, source);

        // Has to follow the loop, since expanded subcircuits can name the inputs too.
        groundOtherInput();
        if (has (deckAc))
        {
            // The placeholders to fill come with the model lines, so this works only after the
            // expansion.
            applyOverrides (acOverrides);
            // Three points: 250, 500 and 750 Hz.
            deck.lines.add (".ac lin 3 250 750");
        }
        if (has (deckPoleZero))
            deck.lines.add (".pz 0 0 0 0 vol pz");
        if (has (deckOperatingPoint))
            deck.lines.add (".op");
        if (has (deckOutputImpedance))
            deck.lines.add ("Rout_OUTZ 0 " + getProbedNode() + " 100meg");
        return std::move (deck);
    }

private:
    bool has (DeckFlags flag) const { return (flags & flag) != 0; }

    static int findAcWord (const juce::StringArray& words) { return words.indexOf ("AC", true); }

    static bool isTestSource (const juce::String& line)
    {
        return line.startsWithIgnoreCase ("V") && findAcWord (juce::StringArray::fromTokens (line, " ", "")) >= 0;
    }

    static bool isDrivenByVaAlone (const juce::StringArray& source)
    {
        juce::StringArray names;
        for (const auto& line : source)
            if (isTestSource (line))
                names.add (firstWord (line));
        return names.size() == 1 && names[0].equalsIgnoreCase ("VA");
    }

    // The order of the tests matters: a diode or a subcircuit call with braces never gets to
    // addValue(). E lines and .func definitions keep their braces, and what no test claims is
    // copied unchanged.
    void addLine (const juce::String& line, const juce::StringArray& source)
    {
        if (line.isEmpty() || line.startsWithChar (';') || isSwitchedOff (firstWord (line)))
            return;

        if (line.startsWithIgnoreCase ("X"))
            expandSubcircuit (line);
        else if (line.startsWithIgnoreCase ("D"))
            addDiode (splitAtBlanks (line), source);
        else if (hasBraces (line) && !line.startsWithIgnoreCase ("E") && !line.startsWithIgnoreCase (".func"))
            addValue (line);
        else if (isTestSource (line))
            addTestSource (line);
        else
            deck.lines.add (line);
    }

    // A switch position outside its list removes nothing; position 1 removes the names of the
    // second entry.
    bool isSwitchedOff (const juce::String& element) const
    {
        for (const auto& entry : stage.switches)
            if (juce::isPositiveAndBelow (entry.position, int (entry.removedAt.size())))
                for (const auto& listed : entry.removedAt[size_t (entry.position)])
                    if (isRemoved (element, listed))
                        return true;
        return false;
    }

    void addValue (const juce::String& line)
    {
        const auto expression = getBraces (line);
        double value = evaluateSpiceExpression (circuit, expression, stage.values, nullptr, nullptr);
        // The expression, not the element's name, marks a supply. If {V1} is 300, a scale of 0.5
        // makes it 150; from 0.99 upwards supplies stay as they are.
        if (expression.startsWithIgnoreCase ("V") && supplyScale < 0.99)
            value *= supplyScale;

        deck.lines.add (replaceBraces (line, value));
    }

    // Keeps the one driving source and drops the other test sources. An amplitude of 1 makes the
    // output voltage the transfer function itself: "VA InA 0 AC 5" becomes "VA InA 0 AC 1". If
    // "AC" is the last word, set() appends the 1.
    void addTestSource (const juce::String& line)
    {
        if (!firstWord (line).equalsIgnoreCase (drivenFromB ? "VB" : "VA"))
            return;
        auto words = juce::StringArray::fromTokens (line, " ", "");
        words.set (findAcWord (words) + 1, "1");
        deck.lines.add (words.joinIntoString (" "));
    }

    /** The model's name comes from the player's preset, so it only counts when it names a model that exists. */
    void addDiode (const juce::StringArray& words, const juce::StringArray& source)
    {
        // Tried in turn are the preset's model, the text that the stage's values hold for this
        // diode, and "D", which is a row of the table and so is found.
        const auto chosen = circuit.getParameterRaw (words[0]).toString();
        if (addDiode (words, chosen, source))
            return;
        for (const auto& entry : stage.values)
            if (entry.name.equalsIgnoreCase (words[0]) && addDiode (words, entry.text, source))
            {
                notifyAbout (circuit, "The diode model \"" + chosen + "\" is unknown. " + words[0] + " stays a " +
                                          entry.text + ".");
                return;
            }
        addDiode (words, "D", source);
    }

    // False means that the model is unknown and the deck untouched, so the caller can try another
    // one.
    bool addDiode (const juce::StringArray& words, const juce::String& model, const juce::StringArray& source)
    {
        // A model of the table brings its own line along. One that the source defines gets into
        // the deck through addLine(), so here only its name is looked up.
        juce::String name;
        if (const auto* row = findDiodeModel (model))
        {
            name = row->modelName;
            deck.lines.add (row->modelLine);
        }
        else
            for (const auto& line : source)
                if (const auto modelWords = splitAtBlanks (line);
                    modelWords[0].equalsIgnoreCase (".model") && modelWords[1].equalsIgnoreCase (model))
                    name = modelWords[1];

        if (name.isEmpty())
            return false;
        deck.lines.add (words[0] + " " + words[1] + " " + words[2] + " " + name);
        return true;
    }

    // The blanks around a name keep longer names from matching. With both VA and VB in the source,
    // flags 34 (32 + 2) drive from B and ground InA; with VA alone they ground InB.
    void groundOtherInput()
    {
        // The impedance of the second output is measured with "VA" still driving when there is no other source.
        const bool groundA = has (deckOutputImpedance) ? drivenFromB : has (deckSecondInput);
        for (auto& line : deck.lines)
            line = line.replace (groundA ? " InA " : " InB ", " 0 ", true);
    }

    /** Gives every tube of the linearised deck the transconductance that was measured for it: "gm.v1a" is the {gm} of
        the lines that instance v1a became. */
    void applyOverrides (const std::vector<spiceNamedValue>& overrides)
    {
        for (const auto& [name, value] : overrides)
        {
            // "gm.v1a" gives "{gm}" and ".v1a"; the blank added after the instance keeps it from
            // matching ".v1ab". A name without a dot has no instance and fills its placeholder in
            // all lines.
            const auto placeholder = "{" + name.upToFirstOccurrenceOf (".", false, false) + "}";
            const auto instance = name.fromFirstOccurrenceOf (".", true, false);
            for (auto& line : deck.lines)
                if (instance.isEmpty() || line.containsIgnoreCase (instance + " "))
                    line = line.replace (placeholder, toSpiceNumber (value), true);
        }
    }

    juce::String getProbedNode() const
    {
        const auto port = stage.hasOutE           ? "OutE"
                          : has (deckSecondInput) ? (stage.hasOutD ? "OutD" : "OutB")
                          : stage.hasOutC         ? "OutC"
                                                  : "OutA";
        // An alias pair has no direction, so the port may stand on either side, and the other side
        // is the name to probe.
        for (const auto& [first, second] : stage.nodeAliases)
        {
            if (first.equalsIgnoreCase (port))
                return second;
            if (second.equalsIgnoreCase (port))
                return first;
        }
        return port;
    }

    void expandSubcircuit (const juce::String& call);
    void addSwitch (const juce::String& instance, const juce::StringArray& nodes);
    void addModelLine (const tubeModelRecord& model, const juce::String& modelLine, const juce::String& instance,
                       const juce::StringArray& nodes);
    void noteSlewRate (const juce::String& model, const juce::StringArray& nodes);
    juce::String evaluateOpampValue (const juce::String& line, const juce::String& model);

    II_circuit& circuit;
    StageDefinition& stage;
    const unsigned flags;
    const double supplyScale;
    bool drivenFromB = false;
    ComposedDeck deck;
};

// The model comes from the parameter named after the instance, not from the last word of the call,
// which only marks a relay. "XV1A 5 6 7 T" gives the instance "V1A" with nodes 5, 6 and 7. An
// empty parameter adds nothing to the deck.
void Composer::expandSubcircuit (const juce::String& call)
{
    auto nodes = splitAtBlanks (call);
    const auto instance = firstWord (call).substring (1);
    const auto field = nodes[nodes.size() - 1];
    nodes.remove (nodes.size() - 1);
    nodes.remove (0);

    if (field.equalsIgnoreCase ("relay2"))
    {
        addSwitch (instance, nodes);
        return;
    }

    const auto modelName = circuit.getParameterRaw (instance).toString();
    if (modelName.isEmpty())
        return;

    // Flags 12 (AC and pole-zero) take the "pz" variant of a model; flags 34 contain the output
    // impedance and take "dc".
    const bool linearised = (flags & (deckDcSweep | deckOutputImpedance | deckOperatingPoint)) == 0;
    for (const auto& model : tubeModelLibrary())
        if (model.name.equalsIgnoreCase (modelName) && model.variant == (linearised ? "pz" : "dc"))
        {
            if (has (deckAc))
                noteSlewRate (modelName, nodes);
            for (const auto& line : model.lines)
                addModelLine (model, line, instance, nodes);
            return;
        }

    notifyAbout (circuit, "Could not find Spice source code for subcircuit: " + modelName +
                              ". The preset will be in an undetermined state.");
}

/** A two-way switch: two ends and the common node. */
void Composer::addSwitch (const juce::String& instance, const juce::StringArray& nodes)
{
    // Position 0 joins nodes[0] to the common nodes[2], position 1 joins nodes[1], each through a
    // milliohm. Any other value leaves both ends open.
    const int position = circuit.getParameter (instance + "_SWITCH");
    if (position == 0 || position == 1)
        deck.lines.add ("R." + instance + " " + nodes[position] + " " + nodes[2] + " 0.001");
}

void Composer::noteSlewRate (const juce::String& modelName, const juce::StringArray& nodes)
{
    double rate = -1;
    for (const auto& model : tubeModelLibrary())
        if (model.displayName.equalsIgnoreCase (modelName) && model.parameters.containsKey ("slewrate"))
        {
            rate = model.parameters["slewrate"].getDoubleValue();
            break;
        }
    // Without a positive rate the deck keeps its -1, which stands for no limit.
    if (rate <= 0)
        return;
    if (nodes.contains ("OutA") || nodes.contains ("SlewRateOutA"))
        deck.slewRateA = rate;
    if (nodes.contains ("OutB") || nodes.contains ("SlewRateOutB"))
        deck.slewRateB = rate;
}

// Fits one line of a model to one instance: pins become the nodes of the call by position, while
// element names and inner nodes get the instance as a suffix. That keeps two tubes of the same
// model apart in one deck.
void Composer::addModelLine (const tubeModelRecord& model, const juce::String& modelLine, const juce::String& instance,
                             const juce::StringArray& nodes)
{
    auto words = splitAtBlanks (modelLine);
    if (words.isEmpty())
        return;

    const auto mapNode = [&] (const juce::String& node) -> juce::String
    {
        // Ground is common to the whole deck and must keep its name.
        if (node == "0")
            return node;
        const int pin = model.pins.indexOf (node, true);
        return pin >= 0 ? nodes[pin] : node + "." + instance;
    };

    const auto type = juce::CharacterFunctions::toUpperCase (words[0][0]);
    if (type != '.')
        words.set (0, words[0] + "." + instance);

    const bool isSource = type == 'G' || type == 'E';
    // G and E have two output and two control nodes, unless an expression starting with "value"
    // replaces the control nodes. For types not listed no node is mapped.
    const int nodeCount = isSource && !words[3].startsWithIgnoreCase ("value")     ? 4
                          : isSource || juce::String ("RCLDB").containsChar (type) ? 2
                                                                                   : 0;
    for (int i = 1; i <= nodeCount; ++i)
        words.set (i, mapNode (words[i]));
    auto line = words.joinIntoString (" ");

    // V(plate,cathode) in expressions refers to nodes too.
    if (isSource || type == 'B')
        for (int i = 1; i <= line.length() - 4; ++i)
            if (line.substring (i, i + 2).equalsIgnoreCase ("V("))
            {
                // The line may grow here, but i moves on past this "V(", so it isn't mapped again.
                // In instance V1A, with the pin plate on node 5, "V(plate,x)" becomes
                // "V(5,x.V1A)".
                const int end = line.indexOfChar (i, ')');
                if (end < 0)
                    break;
                auto references = juce::StringArray::fromTokens (line.substring (i + 2, end), ",", "");
                for (auto& reference : references)
                    reference = mapNode (reference.trim());
                line = line.substring (0, i + 2) + references.joinIntoString (",") + line.substring (end);
            }

    // Only op-amps are worked out here; the {gm} of a tube has to survive until applyOverrides().
    const auto* shown = findTubeModelByDisplayName (model.name);
    if (shown != nullptr && shown->kind == "opamp" && hasBraces (line))
        line = evaluateOpampValue (line, model.name);
    deck.lines.add (line);
}

/** Replaces the names of an op-amp's data, such as its open-loop gain, and works the expression out. */
juce::String Composer::evaluateOpampValue (const juce::String& line, const juce::String& modelName)
{
    juce::StringPairArray parameters (true);
    for (const auto& model : tubeModelLibrary())
        if (model.displayName.equalsIgnoreCase (modelName))
            parameters.addArray (model.parameters);

    // Parameters go in as text, so the evaluator meets numbers where their names stood. The nodes
    // outside the braces stay as addModelLine() mapped them.
    auto expression = getBraces (line);
    for (const auto& name : parameters.getAllKeys())
        expression = expression.replace (name, parameters[name]);
    return replaceBraces (line, evaluateSpiceExpression (circuit, expression, stage.values, nullptr, nullptr));
}
} // namespace

ComposedDeck composeDeck (II_circuit& circuit, StageDefinition& stage, const juce::StringArray& source, unsigned flags,
                          double supplyScale, const std::vector<spiceNamedValue>& acOverrides)
{
    // Each call gets a Composer of its own, so no lines carry over from one deck to the next.
    return Composer (circuit, stage, flags, supplyScale).compose (source, acOverrides);
}
